/*
 * Tests how client tables are parsed, replaced and looked up. A table text has a header line, a
 * description line that is skipped, and then its rows. CheckText reports a fault through its
 * second argument, ReadText takes over the rows or throws, and InitCSVConfig loads the saved copy
 * or the built-in table. The first tests use a small table of their own, while later ones send
 * replies through EventCtrl and query the real managers. Those are singletons, so several tests
 * load them again before they end.
 */
#include <gmock/gmock.h>

#include "client/config/csv_config_proxy.h"
#include "client/config/csv_helper.h"
#include "client/config/event_config.h"
#include "client/config/guide_config.h"
#include "client/config/hero_config.h"
#include "client/config/item_config.h"
#include "client/config/language_config.h"
#include "client/config/rank_config.h"
#include "client/config/skill_config.h"
#include "client/config/string_config.h"
#include "client/config/text_config.h"
#include "client/config/world_par_config.h"
#include "client/core/file_utils.h"
#include "client/core/game_event_type.h"
#include "engine/base/hash.h"
#include "tests/client/client_test.h"

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

// The default of `text` is "-" rather than an empty string, so a result shows when an empty cell
// or a missing column left the field alone. A column is bound by its full header, including the
// part in brackets.
struct Thing {
    int id = 0;
    std::string text = "-";
    std::vector<int> numbers;
    std::vector<std::string> names;

    COLUMNS(Thing, COLUMN("id(k:u)", id), COLUMN("text(v:s)", text), COLUMN("numbers(list:u)", numbers),
            COLUMN("names(list:s)", names))
};
struct Things : ConfigManager<Things, Thing> {
    static constexpr const char* CONFIG_NAME = "things";

    // Writes the rows in table order. The cells 2, b, 1:2 and x:y become `2[b]1,2,<x><y> `, where
    // the angle brackets make empty names visible.
    std::string all() const {
        std::string lines;
        for (const Thing* row : GetAllConfig()) {
            lines += std::to_string(row->id) + "[" + row->text + "]";
            for (const int number : row->numbers) lines += std::to_string(number) + ",";
            for (const std::string& name : row->names) lines += "<" + name + ">";
            lines += ' ';
        }
        return lines;
    }
};

class Tables : public ClientTest {};

// Columns are found by their header and not by position, unknown ones are ignored, and the case of
// a header counts. Rows stay in the order of the text. Blank lines, lines that start with # and
// rows with a key of 0 or below are skipped.
TEST_F(Tables, AreReadWithCommentsQuotesAndMissingColumns) {
    const std::string head = "id(k:u),text(v:s),numbers(list:u),names(list:s)\nwhat it is,,,\n";
    // Each pair holds a table and what all() must return for it. The cell `a::` is a list of three
    // names, the last two empty, hence `<a><><>`. In quotes, a cell may contain commas and line
    // breaks, and a doubled quote stands for one.
    const std::pair<std::string, std::string> cases[] = {
        {head, ""},
        {head + "2,b,1:2,x:y\n1,a,3,z\n", "2[b]1,2,<x><y> 1[a]3,<z> "},
        {head + "1,\"a, \"\"b\"\"\nc\",,\n", "1[a, \"b\"\nc] "},
        {head + "1,,,\r\n2,  b  ,,\r\n", "1[-] 2[b] "},
        {head + "# a note\n\n 1 ,a#b,\" 7 \",a::\n", "1[a#b]7,<a><><> "},
        {head + "0,not a row,,\n-1,nor this,,\n3,c,,", "3[c] "},
        {"text(v:s),new column,id(k:u)\n,,\na,ignored,1\n", "1[a] "},
        {"id(k:u),Text(v:s)\n,\n1,headers match exactly\n", "1[-] "},
    };
    for (const auto& [text, rows] : cases) {
        // Every case gets a new table, so that rows from the previous case can't hide a failure.
        Things things;
        std::string fault;
        EXPECT_TRUE(things.CheckText(text, fault)) << fault;
        things.ReadText(text);
        EXPECT_EQ(things.all(), rows) << text;
    }
}

// If an empty reply or a web page replaced a table, the player would lose all heroes.
TEST_F(Tables, WithoutRowsOrOfAnotherFormatAreRefused) {
    const std::string head = "id(k:u),text(v:s)\nwhat it is,\n";
    Things things;
    things.ReadText(head + "1,a\n");
    std::string fault;
    // In order: no text, a page without the id column, a table without rows, and one whose only
    // row is skipped because its key is 0.
    for (const std::string& text : {std::string(), std::string("<html>\n<body>\n</body>"), head, head + "0,no row\n"})
        EXPECT_FALSE(things.CheckText(text, fault)) << text;
    EXPECT_TRUE(things.CheckText(head + "2,b\n", fault)) << fault;
}

TEST_F(Tables, ReportErrorsAndKeepTheirRows) {
    const std::string head = "id(k:u),text(v:s),numbers(list:u)\n,,\n";
    const std::pair<std::string, const char*> cases[] = {
        {head + "1,a,\nx,b,\n", "line 4, column id(k:u)"},
        {head + "1.5,a,\n", "\"1.5\" is not a number"},
        {head + "99999999999,a,\n", "is not a number"},
        {head + "1,a,3:\n", "column numbers(list:u)"},
        {head + "1,a,3: :4\n", "column numbers(list:u)"},
        {head + "1,a,\n2,b,\n1,c,\n", "two rows with the key 1"},
        {head + "1,a\n", "line 3"},
        {head + "1,a,,\n", "line 3"},
        {head + "1,\"a,\n", "line 3"},
        {"id(k:u),ID(k:u)\n,\n", "line 1"},
    };
    Things things;
    things.ReadText(head + "9,kept,\n");
    // Held across the failed reads and the final good one, to show that a row outlives its
    // replacement.
    const Thing* kept = things.GetConfig(9);
    for (const auto& [text, message] : cases) {
        std::string fault;
        EXPECT_FALSE(things.CheckText(text, fault)) << text;
        EXPECT_THAT(fault, HasSubstr(message)) << text;
        EXPECT_THROW(things.ReadText(text), std::runtime_error);
        EXPECT_EQ(things.all(), "9[kept] ") << text;
    }
    // Windows may still use a row when a newer table arrives from the server.
    things.ReadText(head + "9,new,\n");
    EXPECT_EQ(kept->text, "kept");
    EXPECT_EQ(things.GetConfig(9)->text, "new");
}

TEST_F(Tables, UseTheServersCopyUnlessItIsBroken) {
    tipsconfigManager& tips = tipsconfigManager::Instance();
    const size_t builtIn = tips.GetAllConfig().size();
    const std::string saved = CSVHelper::SavedPath("tips_mobile"), text = "ID(k:u),tips(v:s)\n,\n7,from the server\n";
    // The saved copy below has one row, so the row count tells the two sources apart only if the
    // built-in table has more.
    ASSERT_GT(builtIn, 1u);

    // The byte order mark must become part of neither the first header nor the MD5, which is
    // compared with that of the plain text.
    FileUtils::saveFileCheckDir("\xEF\xBB\xBF" + text, saved);
    tips.InitCSVConfig();
    EXPECT_EQ(tips.GetAllConfig().size(), 1u);
    EXPECT_EQ(tips.md5, FileUtils::GetStringMD5(text));

    // The last row has one cell instead of two, which makes the whole copy unusable. The built-in
    // rows take over, and the file is set aside as .bad, so the next start doesn't stumble over it
    // again.
    FileUtils::saveFileCheckDir(text + "half a row", saved);
    tips.InitCSVConfig();
    EXPECT_EQ(tips.GetAllConfig().size(), builtIn);
    EXPECT_NE(tips.md5, FileUtils::GetStringMD5(text));
    EXPECT_TRUE(hasLogged("tips_mobile: the saved copy can't be read"));
    EXPECT_FALSE(FileUtils::checkFile(saved));
    EXPECT_TRUE(FileUtils::checkFile(saved + ".bad"));
}

TEST_F(Tables, LoadOnlyChangedTablesAndSkipBrokenOnes) {
    WorldParconfigManager::Instance().InitConfigByStr("id(k:u),val(v:u)\n,\n1,10\n");
    CsvConfigProxy& tables = CsvConfigProxy::inst();
    tables.OnEnter();
    int done = 0;
    EventCtrl::inst().AddHandler<>(GameEventType::EVENT_CSV_UPDATE, engine::Action<>([&] { ++done; }));
    const std::string current = tipsconfigManager::Instance().md5;
    // An equal MD5 means there is nothing to load, so the event comes at once and no request is
    // queued. A different one queues a request and holds the event back until the reply.
    tables.UpdateConfig({{"tips_mobile", current}});
    EXPECT_EQ(done, 1);
    EXPECT_EQ(NetManager::inst().queueLength(), 0u);
    tables.UpdateConfig({{"tips_mobile", "another"}});
    EXPECT_EQ(done, 1) << "the login must wait until the changed table is loaded";
    EXPECT_EQ(NetManager::inst().queueLength(), 1u);

    const std::string good = engine::toBase64("ID(k:u),tips(v:s)\n,\n7,new\n");
    GC_Load_Csv_Rspd reply;
    // The first three entries fail for different reasons: a key that isn't a number, a name that
    // isn't a table, and content that isn't Base64. The good one comes last, which shows that a
    // failure doesn't end the loop.
    reply.fileContentList = {{"hero_mobile", engine::toBase64("id(k:u)\nabout\nx\n")},
                             {"../../outside", good},
                             {"rank_mobile", "*isn't valid Base64*"},
                             {"tips_mobile", good}};
    EventCtrl::inst().ServerRspd(reply);
    EXPECT_EQ(done, 2);
    EXPECT_EQ(tipsconfigManager::Instance().GetConfig(7)->tips, "new");
    EXPECT_FALSE(HeroconfigManager::Instance().GetAllConfig().empty());
    // A broken table must not reach the disk, where the next start would read it, and an unknown
    // name must not become a path.
    EXPECT_THAT(engine::Files::list(CSVHelper::NewConfigPath(), "*"), ElementsAre("tips_mobile.csv"));
    EXPECT_FALSE(FileUtils::checkFile(folder + "/outside.csv"));
    // The singleton outlives this test. Once the saved copy is deleted, it loads its built-in rows
    // again.
    FileUtils::checkDelete(CSVHelper::SavedPath("tips_mobile"));
    tipsconfigManager::Instance().InitCSVConfig();
}

TEST_F(Tables, AreUpdatedEvenIfTheDiskIsFull) {
    CsvConfigProxy& tables = CsvConfigProxy::inst();
    // A file stands where a directory is needed, so saving fails. The rows and the MD5 must still
    // come from the reply; with the old MD5, the table would count as changed again at the next
    // comparison.
    engine::Files::write(folder + "/gamedata", "nothing can be saved below a file");
    const std::string text = "ID(k:u),tips(v:s)\n,\n7,new\n";
    tables.OnEnter();
    GC_Load_Csv_Rspd reply;
    reply.fileContentList = {{"tips_mobile", engine::toBase64(text)}};
    EventCtrl::inst().ServerRspd(reply);
    EXPECT_EQ(tipsconfigManager::Instance().md5, FileUtils::GetStringMD5(text));
    ASSERT_TRUE(tipsconfigManager::Instance().GetConfig(7));
    tipsconfigManager::Instance().InitCSVConfig();
}

TEST_F(Tables, MissingRowsCountAsZero) {
    const HeroconfigManager& heroes = HeroconfigManager::Instance();
    const LevelUpconfigManager& levels = LevelUpconfigManager::Instance();
    // Existing ids are taken from the first rows, so the test doesn't depend on particular ones.
    const int hero = heroes.GetAllConfig().at(0)->ID, talent = TalentConfigManager::Instance().GetAllConfig().at(0)->ID;
    const std::pair<const char*, int> answers[] = {
        {"hero", heroes.GetHeroCombat(1, 1)},
        {"hero level 0", heroes.GetHeroCombat(hero, 0)},
        {"best power", heroes.GetHeroMaxCombat(1)},
        {"experience", levels.GetLevelUpExp(1, 1)},
        {"experience of level 0", levels.GetLevelUpExp(hero, 0)},
        {"experience beyond the top", levels.GetLevelUpExp(hero, 21)},
        {"cost beyond the top", levels.GetLevelUpCast(hero, 22).at(0)},
        {"talent", TalentConfigManager::Instance().GetTalentEffectValue(1, 1)},
        {"talent level 0", TalentConfigManager::Instance().GetTalentEffectValue(talent, 0)},
        {"talent level 99", TalentConfigManager::Instance().GetTalentEffectValue(talent, 99)},
        {"world parameter", WorldParconfigManager::Instance().GetValue(-5)},
    };
    for (const auto& [caseName, answer] : answers) EXPECT_EQ(answer, 0) << caseName;

    // An unknown hero has an empty cost list, while a known one beyond the top level has a list
    // that starts with 0. The `.at(0)` above relies on this, as it would throw on an empty list.
    EXPECT_THAT(levels.GetLevelUpCast(1, 1), ElementsAre());
    // Makes sure that the zeros above don't come from a lookup that finds nothing at all.
    EXPECT_GT(heroes.GetHeroCombat(hero, 1), 0);
    EXPECT_EQ(TrialConfigManager::Instance().GetHeroTrialConfig(hero, 999), nullptr);
    EXPECT_EQ(RankconfigManager::Instance().GetGroupConfig(999), nullptr);
    EXPECT_EQ(EventsConfigManger::Instance().GetConfigByWin(3, 999), nullptr);
    EXPECT_EQ(GuideconfigManager::Instance().GetConfigByGroup(1, 999), nullptr);
    EXPECT_EQ(SystemLanguageConfigManager::Instance().GetCurrLanguageId("Klingon"), -1);
    EXPECT_EQ(CsvConfigProxy::inst().GetCfgManangerByName("nothing"), nullptr);
}

// ReadText leaves old rows as they were, but a second InitConfigByStr writes into the existing row
// of a key, so a pointer held since the first login sees 10 become 11. A row that has disappeared
// is no longer found, yet its old pointer still reads 20.
TEST_F(Tables, WorldParametersKeepTheirAddressesAtTheNextLogin) {
    WorldParconfigManager parameters;
    parameters.InitConfigByStr("id(k:u),val(v:u),desc(v:s)\n,,\n1,10,\n2,20,\n");
    const WorldParconfig *kept = parameters.GetConfig(1), *gone = parameters.GetConfig(2);
    parameters.InitConfigByStr("id(k:u),val(v:u),desc(v:s)\n,,\n1,11,\n3,30,\n");
    EXPECT_EQ(parameters.GetConfig(1), kept);
    EXPECT_EQ(kept->val, 11);
    EXPECT_EQ(gone->val, 20);
    EXPECT_EQ(parameters.GetConfig(2), nullptr);
    EXPECT_EQ(parameters.GetValue(3), 30);
}

// An id leads to the English text, and this one to its translation.
TEST_F(Tables, TextsAreFoundByIdAndThenTranslated) {
    CsvConfigProxy& tables = CsvConfigProxy::inst();
    stringTableconfigManager& texts = stringTableconfigManager::Instance();
    // The cell holds a backslash and an n, not a line break. In this form it is also the key of
    // the translation, so the lookup has to come before the escape is replaced and {0} is filled
    // in.
    const std::string english = "Two\\nlines of {0}";
    texts.ReadText("id(k:u),val(v:s)\n,\n1," + english + "\n2,only English\n");
    tables.GetCfgManangerByName("CN_str_mobile")->ReadText("key,value\n,\n" + english + ",{0} CN\n");

    EXPECT_EQ(texts.GetString(1, 5), "Two\nlines of 5");
    GameConfig::LanguageId = 10001;
    EXPECT_EQ(texts.GetString(1, 5), "5 CN");
    EXPECT_EQ(texts.GetString(2), "only English");
    // Without a row, the id itself serves as the text.
    EXPECT_EQ(texts.GetString(3), "3");
    GameConfig::LanguageId = 77;
    EXPECT_EQ(texts.GetString(2), "only English");

    // Both tables are shared, so their real rows must be back before other tests read them.
    tables.ReloadCsvFile("stringtable_mobile");
    tables.ReloadCsvFile("CN_str_mobile");
}

TEST_F(Tables, ForbiddenWordsAreFoundDespiteGaps) {
    ForbiddenConfigManager& words = ForbiddenConfigManager::Instance();
    words.ReadText("id(k:u),forbiden_words(v:s)\n,\n1,bad\n2,坏\n");
    // Spaces, & and the wide space are gaps, and a masked text loses them: the second case shrinks
    // to `abadbad`, which gives one `a` and six stars. A star replaces a character, not a byte, so
    // 坏 becomes one star. Without a hit the result is empty, not the original text, and case
    // matters.
    const std::pair<const char*, const char*> cases[] = {
        {"good", ""}, {"a b a d&b\u3000ad", "a******"}, {"坏人", "*人"}, {"Bad", ""}, {"", ""}};
    for (const auto& [text, masked] : cases) {
        EXPECT_EQ(words.GetGuildSensitiveContent(text), masked) << text;
        EXPECT_EQ(words.GetSensitiveContent(text), *masked != 0) << text;
    }
    words.InitCSVConfig();
}

// Semicolons split only at the outer level, so `{2;3}` stays one element. An empty element is kept
// between 3 and 4 but dropped in front of an inner brace.
TEST_F(Tables, ParseArraysInBraces) {
    EXPECT_THAT(CSVHelper::ConvertToArrayData("{1;{2;3};4}"), ElementsAre("1", "{2;3}", "4"));
    EXPECT_THAT(CSVHelper::ConvertToArrayData("{1;;{2};3;;4}"), ElementsAre("1", "{2}", "3", "", "4"));
    EXPECT_THAT(CSVHelper::ConvertToArrayData("no array"), ElementsAre());
    // Malformed input may either throw or give an empty list. The `throw 0` turns the second
    // outcome into the first, so both pass.
    for (const char* broken : {"{1;2", "1;{2}", "{1;{2}", "{;1}", "{a{1};2}", "{}1}{"})
        EXPECT_ANY_THROW({
            if (CSVHelper::ConvertToArrayData(broken).empty()) throw 0;
        }) << broken;
    EXPECT_THAT(CSVHelper::ArrayDataConvertToInt({"1", "-2"}), ElementsAre(1, -2));
    EXPECT_THROW(CSVHelper::ArrayDataConvertToFloat({"1.5", "x"}), std::runtime_error);
}

}  // namespace

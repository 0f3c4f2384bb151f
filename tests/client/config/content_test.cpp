// Checks the tables, texts and pictures that designers make. Each test lists all its faults at the end, with file and
// row.
#include <algorithm>
#include <cmath>
#include <map>
#include <regex>
#include <set>

#include "client/battle/board/battle_assets.h"
#include "client/config/csv_config_proxy.h"
#include "client/config/hero_config.h"
#include "client/config/item_config.h"
#include "client/config/rank_config.h"
#include "client/config/skill_config.h"
#include "client/config/string_config.h"
#include "client/config/task_config.h"
#include "client/config/text_id.h"
#include "client/core/helper.h"
#include "engine/base/csv.h"
#include "engine/render/picture.h"
#include "engine/toolkit/layout.h"
#include "engine/toolkit/package.h"
#include "engine/toolkit/transition.h"
#include "tests/client/client_test.h"
#include "tests/numbers_in.h"

namespace {

// A table with all its columns, including those that only the server reads.
struct Sheet {
    // One row of data. Its cells stand in the same order as the sheet's columns, and `number` is
    // the line that the reader reports, for use in messages.
    struct Line {
        int number;
        std::vector<std::string> cells;
    };
    std::string name;
    std::vector<std::string> columns;  // in lower case, without the type in brackets
    std::vector<Line> lines;

    // Ignores case, so "languageID" finds "languageid". An unknown header throws, which ends the
    // test: without the column there is nothing to compare, and a wrong index would blame innocent
    // rows.
    size_t column(std::string header) const {
        std::transform(header.begin(), header.end(), header.begin(), [](unsigned char c) { return std::tolower(c); });
        const auto found = std::find(columns.begin(), columns.end(), header);
        if (found == columns.end()) throw std::runtime_error(name + " has no column " + header);
        return static_cast<size_t>(found - columns.begin());
    }
    std::string location(const Line& line) const { return name + ".csv:" + std::to_string(line.number) + ": "; }
};

// Gathers the faults of one test and offers the raw sheets beside the client's own config
// managers. Tests read a sheet where they need columns or line numbers, and a manager where they
// need parsed rows.
class Content : public ClientTest {
  protected:
    // Also runs after an ASSERT has ended the test, so the faults found before it aren't lost.
    ~Content() override {
        std::string list;
        for (const std::string& fault : m_faults) list += "\n  " + fault;
        EXPECT_TRUE(m_faults.empty()) << m_faults.size() << " faults:" << list;
    }
    void addFault(const std::string& text) { m_faults.push_back(text); }

    static const Sheet& loadSheet(const std::string& name) {
        // Shared by all tests of the program, so each table is parsed once. A map doesn't move its
        // entries when it grows, so a reference to one sheet stays valid while further sheets are
        // loaded.
        static std::map<std::string, Sheet> cache;
        const auto [entry, isNew] = cache.try_emplace(name);
        Sheet& sheet = entry->second;
        if (!isNew) return sheet;
        sheet.name = name;
        // A missing file is treated as an empty text, which has no header row and so ends in the
        // exception below.
        const std::string text = engine::loadTextAsset("Config/" + name).value_or("");
        engine::CsvReader reader(text);
        if (!reader.next()) throw std::runtime_error("there is no table " + name);
        for (const std::string_view header : reader.cells()) {
            // "ID(int)" becomes "id". Without a bracket, find() returns npos and substr() takes
            // the whole header.
            std::string column(header.substr(0, header.find('(')));
            std::transform(column.begin(), column.end(), column.begin(),
                           [](unsigned char c) { return std::tolower(c); });
            sheet.columns.push_back(column);
        }
        // Skips the row below the headers, which isn't data. The loop after it starts with the
        // third row.
        reader.next();
        while (reader.next()) sheet.lines.push_back({reader.line(), {reader.cells().begin(), reader.cells().end()}});
        return sheet;
    }
    // Reports only the first step that fails, as one wrong number often spoils the next comparison
    // too. Steps count from 1: 5, 7, 7 fails at step 3 with "7, 7", but passes if `strictly` is
    // false. A list with fewer than two numbers passes.
    template <class Numbers>
    void requireRising(const std::string& label, const Numbers& numbers, bool strictly = true) {
        for (size_t i = 1; i < std::size(numbers); ++i)
            if (numbers[i] < numbers[i - 1] || (strictly && numbers[i] == numbers[i - 1]))
                return addFault(label + " doesn't rise at step " + std::to_string(i + 1) + ": " +
                                std::to_string(numbers[i - 1]) + ", " + std::to_string(numbers[i]));
    }
    // Returns one number of each row.
    template <class Row, class Read>
    static std::vector<int> numbersOf(const std::vector<const Row*>& rows, Read read) {
        // `read` can be a pointer to a member, as std::invoke accepts that like a function. The
        // order of the rows is kept, which requireRising() depends on.
        std::vector<int> numbers;
        for (const Row* row : rows) numbers.push_back(std::invoke(read, *row));
        return numbers;
    }

  private:
    std::vector<std::string> m_faults;
};

TEST_F(Content, EveryTableCanBeRead) {
    const CsvConfigProxy& tables = CsvConfigProxy::inst();
    for (const std::string& name : tables.TableNames()) {
        // The checks build on each other: the client's parser sees only a text that exists, and
        // loadSheet(), which throws for a missing table, is called only after both have passed.
        const auto text = engine::loadTextAsset("Config/" + name);
        std::string why;
        if (!text)
            addFault(name + " is missing");
        else if (!tables.GetCfgManangerByName(name)->CheckText(*text, why))
            addFault(name + ": " + why);
        else if (loadSheet(name).lines.empty())
            addFault(name + " is empty");
    }
}

TEST_F(Content, ReferencedRowsExist) {
    // Each value of `column` must exist in `toColumn`. A cell may hold a list of values. With `mayBeNone`, 0 stands for
    // no reference.
    static constexpr struct {
        // Tables are named without their ending "_mobile", which the loop adds. Columns may be in
        // any case, as Sheet::column() ignores it.
        const char *table, *column, *toTable, *toColumn;
        bool mayBeNone;
    } references[] = {
        {"hero", "skill", "skill", "id", false},
        {"hero", "limit_rank", "rank", "id", false},
        {"hero", "id", "item", "id", false},
        {"hero", "id", "levelupcost", "id", false},
        {"hero", "id", "trial", "hero", false},
        {"levelupcost", "id", "hero", "id", false},
        {"trial", "hero", "hero", "id", false},
        {"trial", "reward_id", "item", "id", false},
        {"skill", "buffid", "buff", "id", true},
        {"chest", "id", "item", "id", false},
        {"chest", "limit_rk", "rank", "id", false},
        {"chest", "item", "item", "id", true},
        {"gift", "id", "item", "id", false},
        {"gift", "item_id", "item", "id", true},
        {"headportrait", "id", "item", "id", false},
        {"rank", "unlock", "hero", "id", true},
        {"rank", "task_chest", "chest", "id", false},
        {"rank", "preview_chest", "chest", "id", false},
        {"rank", "shop_chest", "chest", "id", false},
        {"rank", "gift", "chest", "id", true},
        {"gloryroad", "rank", "rank", "id", false},
        {"gloryroad", "item_id", "item", "id", false},
        {"activitygift", "item_id", "item", "id", false},
        {"expeditionreward", "type", "item", "id", false},
        {"expeditionlevelup", "floorStars", "expeditionreward", "star", false},
        {"expeditionlevelup", "upperStars", "expeditionreward", "star", false},
        {"events", "type", "eventsbanner", "id", false},
        {"shop", "item_id", "item", "id", false},
        {"talent", "condition", "talent", "id", true},
        {"systemlanguage", "languageID", "language", "id", false},
    };
    for (const auto& one : references) {
        const Sheet &from = loadSheet(one.table + std::string("_mobile")),
                    &to = loadSheet(one.toTable + std::string("_mobile"));
        const size_t column = from.column(one.column), toColumn = to.column(one.toColumn);
        // Values are compared as text and not as numbers, so "07" wouldn't match "7".
        std::set<std::string> values;
        for (const Sheet::Line& line : to.lines) values.insert(line.cells[toColumn]);
        // A cell "12:15" is checked as "12" and as "15", and each one that is lacking gives a
        // fault of its own. "0" passes if the reference is optional, or if the target has such a
        // row.
        for (const Sheet::Line& line : from.lines)
            for (const std::string& value : Helper::StrToStrArray(line.cells[column], ':'))
                if (!values.contains(value) && !(one.mayBeNone && value == "0"))
                    addFault(from.location(line) + one.column + " " + value + " isn't in " + to.name);
    }
}

// Returns the placeholders of a text, such as "{0", "{name" or "<img src='gem'".
std::multiset<std::string> placeholders(const std::string& text) {
    // A multiset, because a translation may change the order of the placeholders but must use each
    // of them equally often.
    std::multiset<std::string> all;
    for (size_t at = 0; (at = text.find_first_of("{<", at)) != std::string::npos; ++at) {
        // Other tags, such as those for colour, are passed over, so a translation may differ in
        // them.
        if (text[at] == '<' && text.compare(at, 4, "<img") != 0) continue;
        // The closing character is left out. A "{" placeholder ends at "=" already: "{name=Bob}"
        // gives "{name", so what follows the "=" may be translated. If no end is found, the rest
        // of the text is taken, and a broken placeholder shows up as a difference.
        all.insert(text.substr(at, text.find_first_of(text[at] == '<' ? ">" : "=}", at) - at));
    }
    return all;
}

// Leaves out 1, which some languages write as a word.
std::multiset<int> numbersOutsidePlaceholders(const std::string& text) {
    // Covers every tag, not only images, so that digits inside one don't count. The blank put in
    // its place keeps neighbours apart: "3{0}4" gives 3 and 4, not 34.
    static const std::regex placeholder("[{<][^}>]*[}>]");
    const std::vector<int> found = numbersIn(std::regex_replace(text, placeholder, " "));
    std::multiset<int> all(found.begin(), found.end());
    // Erasing by value removes all copies of 1, not just one.
    all.erase(1);
    return all;
}

TEST_F(Content, TextsAreTranslatedWithTheirPlaceholdersAndNumbers) {
    // The account windows use these texts directly, without a table.
    std::set<std::string> used = {"获取验证码", "重新获取({0})"};
    // Each row names a table and its fields to translate. This list drives the test: a field that
    // isn't entered here is not checked, and its translations are reported as unused at the end.
    const Sheet& translated = loadSheet("translation_mobile");
    for (const Sheet::Line& entry : translated.lines) {
        // The cell must hold the full name of the table, as no ending is added here.
        const Sheet& from = loadSheet(entry.cells[translated.column("file")]);
        for (const std::string& field : Helper::StrToStrArray(entry.cells[translated.column("field")], ':')) {
            const size_t column = from.column(field);
            for (const Sheet::Line& line : from.lines) {
                const std::string& text = line.cells[column];
                if (text.empty()) addFault(from.location(line) + field + " is empty");
                // Stored as it stands in the sheet, with line breaks still written as two
                // characters. The last loop compares it with raw cells, which have the same form.
                used.insert(text);
                for (const char* language : {"CN_str_mobile", "TW_str_mobile"}) {
                    // The general manager has no GetString(), so the cast picks the type that
                    // looks up texts.
                    const auto* table =
                        dynamic_cast<const StrConfigManager*>(CsvConfigProxy::inst().GetCfgManangerByName(language));
                    std::string key = text;
                    // Sheets write a line break as a backslash and an n, while the language table
                    // is asked with a real one. The search goes on from the replaced place, so a
                    // text with several breaks is converted in full.
                    for (size_t at = 0; (at = key.find("\\n", at)) != std::string::npos;) key.replace(at, 2, "\n");
                    const std::string& translation = table->GetString(key);
                    // A result equal to the key counts as no translation, so a text that is meant
                    // to stay the same in Chinese would be reported as well.
                    if (translation == key)
                        addFault(from.location(line) + "\"" + text + "\" isn't in " + language);
                    else if (placeholders(translation) != placeholders(text))
                        addFault(from.location(line) + "\"" + text + "\" has other placeholders in " + language);
                    else if (numbersOutsidePlaceholders(translation) != numbersOutsidePlaceholders(text))
                        addFault(from.location(line) + "\"" + text + "\" has other numbers in " + language);
                }
            }
        }
    }
    // The opposite direction: a translation whose source text has been changed or removed. It has
    // to come last, when `used` holds the texts of all the fields.
    for (const char* language : {"CN_str_mobile", "TW_str_mobile"})
        for (const Sheet::Line& line : loadSheet(language).lines)
            if (!used.contains(line.cells[0]))
                addFault(loadSheet(language).location(line) + "nothing has the text " + line.cells[0]);
}

TEST_F(Content, EveryTextIdOfTheProgramExists) {
    // With an empty list the loop would pass without checking anything.
    EXPECT_GT(TextId::all().size(), 30u);
    for (const int id : TextId::all())
        if (!stringTableconfigManager::Instance().GetConfig(id)) addFault("there is no text " + std::to_string(id));
}

// Compares the colours by how many heroes they have of each quality, so that none is favoured. On
// the way it checks each hero's links to skill and rank.
TEST_F(Content, EachColourHasHeroesOfTheSameQualities) {
    std::map<E_HeroColor, std::multiset<int>> qualities;
    std::set<int> skills;
    for (const Heroconfig* hero : HeroconfigManager::Instance().GetAllConfig()) {
        qualities[hero->colour].insert(hero->quality);
        // insert() tells whether the skill is new. Of two heroes with the same one, the second is
        // reported.
        if (!skills.insert(hero->skill).second) addFault(hero->name + " shares a skill");
        const SkillConfig* skill = SkillInfoConfigManager::Instance().GetConfig(hero->skill);
        // A skill that doesn't exist is passed over, as ReferencedRowsExist reports it.
        if (skill && skill->colour != static_cast<int>(hero->colour))
            addFault(hero->name + "'s skill has another colour");
        const Rankconfig* rank = RankconfigManager::Instance().GetConfig(hero->limit_rank);
        // The link must hold both ways: the rank that a hero names has to list that hero, and
        // exactly once.
        if (!rank || std::count(rank->unlock.begin(), rank->unlock.end(), hero->ID) != 1)
            addFault(hero->name + " isn't unlocked by the rank " + std::to_string(hero->limit_rank));
    }
    EXPECT_EQ(qualities.size(), 4u);
    // The colour with the lowest number is the measure. Qualities 1, 1, 2 against 1, 2, 2 is a
    // fault, although both have three heroes.
    for (const auto& [colour, heroes] : qualities)
        if (heroes != qualities.begin()->second)
            addFault("colour " + std::to_string(static_cast<int>(colour)) + " has other heroes than the first");
}

TEST_F(Content, CostsAndStrengthRiseWithEachLevel) {
    for (const Heroconfig* hero : HeroconfigManager::Instance().GetAllConfig()) {
        // One value for each level from 1 to 21. There are only 20 costs, since a cost leads from
        // one level to the next.
        if (hero->power_add.size() != 21) addFault(hero->name + " has power for another number of levels than 21");
        requireRising(hero->name + "'s power", hero->power_add);
    }
    for (const LevelUpConfig* hero : LevelUpconfigManager::Instance().GetAllConfig()) {
        // Turns the costs from one triple per level into one series each for cards, gold and
        // runes, so that each can be checked for rising.
        std::vector<int> parts[3];
        for (int level = 0; level < 20; ++level) {
            const std::vector<int>& cost = hero->level[level];
            if (cost.size() != 3) {
                addFault(hero->name + " lacks a cost at level " + std::to_string(level + 1));
                // Leaves the series short but equally long. The levels before the gap are still
                // checked.
                break;
            }
            for (size_t i = 0; i < 3; ++i) parts[i].push_back(cost[i]);
        }
        // Index 20 is level 21, the last one. Its single 0 marks that no further level can be
        // bought.
        if (hero->level[20] != std::vector<int>{0}) addFault(hero->name + " doesn't end at level 21");
        // Cards and runes may stay the same from one level to the next. Gold and experience must
        // grow each time.
        requireRising(hero->name + "'s cards", parts[0], false);
        requireRising(hero->name + "'s gold", parts[1]);
        requireRising(hero->name + "'s runes", parts[2], false);
        requireRising(hero->name + "'s experience", hero->exp);
    }
    const auto& ranks = RankconfigManager::Instance().GetAllConfig();
    requireRising("cups of the ranks", numbersOf(ranks, &Rankconfig::cup));
    requireRising("gold of the ranks", numbersOf(ranks, &Rankconfig::gold));
    // Without cups a player must still have a rank, so the first has to begin at 0.
    if (ranks.front()->cup != 0) addFault("the first rank needs cups");

    // The last level costs nothing, because no other one follows.
    const auto withoutLast = [](std::vector<int> numbers) {
        // The list was passed by value, so the caller's numbers stay whole.
        numbers.pop_back();
        return numbers;
    };
    const auto& bases = BaseconfigManager::Instance().GetAllConfig();
    requireRising("hit points of the base", numbersOf(bases, &Baseconfig::health_point));
    requireRising("runes of the base", numbersOf(bases, &Baseconfig::stone_max));
    requireRising("experience of the base", withoutLast(numbersOf(bases, &Baseconfig::exp)));
    const auto& mines = GoldCarconfigManager::Instance().GetAllConfig();
    requireRising("gold of the mine", withoutLast(numbersOf(mines, &GoldCarconfig::cost_gold)));
    requireRising("runes of the mine", withoutLast(numbersOf(mines, &GoldCarconfig::cost_stone)));

    const auto& road = gloryroadconfigManager::Instance().GetAllConfig();
    requireRising("cups of the glory road", numbersOf(road, &gloryroadconfig::value));
    for (const gloryroadconfig* reward : road) {
        // A reward must lie above the cups of its own rank and at most at those of the next. With
        // ranks at 200 and 400 cups, 201 to 400 is right and 200 is a fault. The last rank has no
        // next one and so no upper limit.
        const Rankconfig *rank = RankconfigManager::Instance().GetConfig(reward->rank),
                         *next = RankconfigManager::Instance().GetConfig(reward->rank + 1);
        if (rank && (reward->value <= rank->cup || (next && reward->value > next->cup)))
            addFault("glory road " + std::to_string(reward->ID) + " lies outside its rank");
    }
    // Grouped by type, because sums rise only among achievements of the same type. Within a type
    // they keep the order of the table.
    std::map<int, std::vector<int>> achievements;
    for (const AchieveConfig* one : AchieveconfigManager::Instance().GetAllConfig())
        achievements[one->type].push_back(one->sum);
    for (const auto& [type, sums] : achievements) requireRising("achievements of type " + std::to_string(type), sums);
    constexpr int playerLevel = 99;
    // Asking for a type that isn't there adds an empty list, so its absence is reported as a wrong
    // number. The loop over the types is done by then and doesn't see the new entry.
    if (achievements[playerLevel].size() != bases.size()) addFault("each player level needs its achievement");
}

// Checks only the pictures that exist already. Those of other features are still to be drawn.
TEST_F(Content, RanksAndAvatarsHavePictures) {
    const auto requirePicture = [&](const std::string& name, const std::string& user) {
        // The part before the first slash is the folder of pictures, the rest is the name:
        // "RankIcon/gold" is looked up as "gold" in "RankIcon".
        const size_t slash = name.find('/');
        if (!engine::Pictures::has(name.substr(0, slash), name.substr(slash + 1)))
            addFault(user + ": there is no picture " + name);
    };
    for (const Rankconfig* rank : RankconfigManager::Instance().GetAllConfig()) {
        requirePicture("RankIcon/" + rank->resource, rank->name);
        requirePicture("MainRankIcon/" + rank->resource, rank->name);
        requirePicture("common/" + rank->group_resource, rank->name);
    }
    // An avatar has no picture of its own but uses the small icon of the item with the same ID.
    // Avatars without an item are left to ReferencedRowsExist.
    for (const HeadPortraitConfig* avatar : HeadPortraitConfigManager::Instance().GetAllConfig())
        if (const Itemconfig* item = ItemconfigManager::Instance().GetConfig(avatar->ID))
            requirePicture("headicon/" + item->icon_small, avatar->name);
}

// Some texts contain a number instead of a placeholder.
TEST_F(Content, NumbersInTextsMatchTheTables) {
    // Looks a row up by its first column, which must therefore be the ID. The first match counts.
    const auto cell = [](const Sheet& sheet, const std::string& id, const char* column) {
        for (const Sheet::Line& line : sheet.lines)
            if (line.cells[0] == id) return line.cells[sheet.column(column)];
        return std::string();
    };
    const auto parameter = [&](int id) {
        return std::atoi(cell(loadSheet("worldpar_mobile"), std::to_string(id), "val").c_str());
    };
    const auto require = [&](const std::string& where, const std::string& text, const std::string& part) {
        if (text.find(part) == std::string::npos) addFault(where + ": \"" + text + "\" should say \"" + part + "\"");
    };
    const Sheet& avatars = loadSheet("headportrait_mobile");
    // Only avatars of type 1 name a rank in their text. The full stop belongs to the search: for
    // value 1, "rank 1." isn't found in "rank 12.", whereas "rank 1" would be.
    for (const Sheet::Line& line : avatars.lines)
        if (line.cells[avatars.column("type")] == "1")
            require(avatars.location(line), line.cells[avatars.column("dec")],
                    "rank " + line.cells[avatars.column("value")] + ".");

    constexpr int minutesSavedPerVideo = 50110;
    // The parameter is in minutes and the text in hours, so 240 demands "4h". The division drops a
    // remainder: 270 would demand "4h" too.
    require("text 100101", cell(loadSheet("stringtable_mobile"), "100101", "val"),
            std::to_string(parameter(minutesSavedPerVideo) / 60) + "h");
}

TEST_F(Content, EveryHeroHasPicturesAndAnimations) {
    engine::ui::Package* figures = engine::ui::Package::add("heroes");
    // Everything below reads from the package, so the test ends here if it can't be loaded.
    // ClientTest removes the package afterwards.
    ASSERT_TRUE(figures);
    for (const Heroconfig* hero : HeroconfigManager::Instance().GetAllConfig()) {
        const Itemconfig* card = ItemconfigManager::Instance().GetConfig(hero->ID);
        if (!card || !engine::Pictures::has("HeroCard", card->icon_small) ||
            !engine::Pictures::has("HeroBanner", hero->resource2))
            addFault(hero->name +
                     " has no card or banner: draw content/figures/<name>.txt, or mend the names in the tables");
        // Figures are named by the hero's ID, not by the name that the tables show.
        const engine::ui::PackageComponent* figure = figures->component(std::to_string(hero->ID));
        if (!figure) {
            addFault(hero->name + " has no figure");
            // Clips and the moment of the hit are read from the figure, so they can't be checked
            // without one.
            continue;
        }
        // Clips are the transitions in the figure's layout. They are read from the layout, so no
        // object has to be built for this.
        std::set<std::string> clips;
        for (const engine::LayoutElement& part : figure->layout()->children)
            if (part.tag == "transition") clips.insert(part.text("name"));
        for (const char* clip : {"idle", "run", "attack", "gethit", "standby", "death"})
            if (!clips.contains(clip)) addFault(hero->name + " can't " + clip);
        // The battle takes the moment of the hit from HerosInfo.txt, not from the animation. Both must agree.
        const Hero* assets = HerosInfo::inst().getHeroInfoByID(hero->ID);
        // The label's time is asked of a transition, and that belongs to a built object. It is
        // needed just for this one number and disposed of at once.
        engine::ui::Component* body = engine::ui::Package::createObject("heroes", figure->name);
        const double hitTime = body->transition("attack")->labelTime("hit");
        body->dispose();
        // The blow falls 0.2 s after delayAtkTime has passed. With a delay of 0.3 the label must
        // stand at 0.5 s, and anything from about 0.485 to 0.515 is accepted, which allows for
        // rounding to frames.
        if (!assets || std::abs(assets->delayAtkTime + 0.2 - hitTime) > 0.015)
            addFault(hero->name + " strikes after " + std::to_string(hitTime) +
                     " s: HerosInfo.txt has another delayAtkTime");
    }
}

}  // namespace

/*
 * Packs content and publishes updates with the build's tools, then starts the game to see what
 * players would get. The fixture tests work in folder(), where `packaged` holds a linked app and a
 * copied tree of served files; a test puts its changed content beside it, fills the gaps with
 * links to the built content, and hands the result to the publish command. The starts of the game
 * share that folder, so each one finds what the earlier ones installed. The last test needs
 * neither game nor server and checks the pack tool alone.
 */
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <cstdlib>

#include "client/core/file_utils.h"
#include "client/core/game_config.h"
#include "client/resources/script_source.h"
#include "engine/files/files.h"
#include "engine/render/picture.h"
#include "tests/play/play_test.h"
#include "tools/source_dir.h"

#include <gmock/gmock.h>

using testing::HasSubstr;
namespace fs = std::filesystem;

// Runs the game as players get it: packaged by the build's tools, with a server that offers updates.
class PackagedGame : public PlayTest {
  protected:
    TestGame::Options options() { return {.folder = folder(), .publishedFolder = folder() + "/packaged"}; }
    // Link the app, but copy the server's files, because the test changes them.
    void SetUp() override {
        fs::create_directories(folder() + "/packaged");
        // The target is absolute because a relative one would be looked up from the link's own
        // folder, not from the working directory.
        fs::create_directory_symlink(fs::absolute("tests/packaged/app"), folder() + "/packaged/app");
        fs::copy("tests/packaged/served", folder() + "/packaged/served", fs::copy_options::recursive);
    }
    // A failed assertion leaves only this function. The caller goes on, but the test is marked as
    // failed.
    static void run(const std::string& command) { ASSERT_EQ(std::system(command.c_str()), 0) << command; }
    // Returns what the command printed if it failed, or an empty text if it succeeded.
    std::string errorOf(const std::string& command) {
        const std::string output = folder() + "/said.txt";
        const bool isDone = std::system((command + " >" + output + " 2>&1").c_str()) == 0;
        // The added space keeps the text from being empty when a command fails without a word, so
        // that it can't be taken for success.
        return isDone ? "" : engine::Files::read(output).value_or("") + " ";
    }

    std::string publishCommand(const std::string& content, int version) {
        // The version must stay the last word: one test cuts the command at its last space to
        // leave the version out.
        return "tools/publish " + content + " '" + sourceDir() + "/keys' " + folder() + "/packaged " +
               std::to_string(version);
    }
    // Links all built content that the test hasn't replaced.
    static void linkMissingFiles(const std::string& content) {
        // The iterator visits a folder before its contents, so the folder already exists when its
        // files are linked.
        for (const fs::directory_entry& entry : fs::recursive_directory_iterator("content")) {
            const fs::path to = content / fs::relative(entry.path(), "content");
            if (entry.is_directory())
                fs::create_directories(to);
            else if (!fs::exists(to))
                fs::create_symlink(fs::absolute(entry.path()), to);
        }
    }
    // Publishes an update with a new emblem, a changed text on the loading screen, and a script that patches the
    // settings.
    void publishUpdate() {
        const std::string changed = folder() + "/changed", content = folder() + "/content";
        fs::create_directories(changed + "/pictures");
        // The copy must come before the emblem is written, because without an overwrite option it
        // fails on files that already exist.
        fs::copy(sourceDir() + "/content/pictures/MainRankIcon", changed + "/pictures/MainRankIcon",
                 fs::copy_options::recursive);
        // The width of 77 is the mark by which the tests tell the new emblem from the packaged
        // one, through emblemWidth().
        engine::Files::write(changed + "/pictures/MainRankIcon/" + emblem + ".svg",
                             R"(<svg xmlns="http://www.w3.org/2000/svg" width="77" height="77">)"
                             R"(<rect width="77" height="77" fill="#ff00ff"/></svg>)");
        run("tools/pack " + changed + " " + content);
        const std::string screen = "/ui/LoadingUI/loadingUI.xml";
        std::string layout = engine::Files::read("content" + screen).value();
        // "Draw a line" has 11 characters. If the layout no longer contains it, find returns npos
        // and replace throws, which fails the test.
        layout.replace(layout.find("Draw a line"), 11, "Paint a line");
        FileUtils::saveFileCheckDir(layout, content + screen);
        FileUtils::saveFileCheckDir(patchedScript, content + "/scripts/luaHotfix/ui/SettingView.lua");
        // This comes after the files above are saved. A link made earlier could lead those writes
        // into the built content that other tests use.
        linkMissingFiles(content);
        run(publishCommand(content, GameConfig::BaseGameVersion + 1));
    }
    // A missing picture gives 0, which satisfies "not 77" but never "77". The first start
    // therefore also checks that the game was entered.
    static float emblemWidth() {
        const auto picture = engine::Pictures::find("MainRankIcon", emblem);
        return picture ? picture->width : 0;
    }
    static constexpr const char* emblem = "rank_01";
    // The test also compares this text with the script that the game loads, so it must arrive
    // unchanged to the last byte.
    static constexpr const char* patchedScript =
        "patch('SettingView', 'OnShown', function(self)\n"
        "    original()\n"
        "    self:contentPane().titleText:setText('Mended')\n"
        "end)\n";
};

TEST_F(PackagedGame, InstallsPublishedUpdates) {
    // Only one truth value comes back from the other process, so all checks are joined into it.
    // The last start runs in this process and can report each check by itself.
    ASSERT_TRUE(TestGame::runInOtherProcess([&] {
        TestGame game(options());
        return game.enterGame() && emblemWidth() != 77 && game.server().fileRequestCount(".kelx") == 0 &&
               FileUtils::checkFile(PathUtil::ASSET_BUNDLE_LOCAL() + "UIRes/mainui.kelx");
    })) << "the first start must copy the app's own bundles and download none";
    publishUpdate();
    ASSERT_TRUE(TestGame::runInOtherProcess([&] {
        TestGame game(options());
        // The changed text must be looked for before enterGame, while the loading screen is still
        // there. The result is kept in a variable, so that the screenshot is taken even if the
        // text never came.
        const bool opensAnew = game.waitFor([&] { return game.text("LoadingView/n10").starts_with("Paint a line"); });
        const bool entered = game.enterGame();
        game.saveScreenshot("packaged-updated");
        return opensAnew && entered && emblemWidth() == 77 && game.server().fileRequestCount(".kelx") == 2 &&
               ScriptSource::load("luaHotfix/ui/SettingView") == patchedScript;
    })) << "the second start must download only the changed bundles and show them";
    // Nothing was published since the second start, so this one must find the bundles already
    // installed.
    TestGame& game = start(options());
    ASSERT_TRUE(game.enterGame());
    EXPECT_EQ(emblemWidth(), 77);
    EXPECT_EQ(game.server().fileRequestCount(), 2) << "only the version and the list of patches may be downloaded";
    ASSERT_TRUE(game.openSettings());
    EXPECT_TRUE(game.waitFor([&] { return game.text("SettingView/titleText") == "Mended"; }))
        << "the patch must replace this method";
}

// The update renames a part that the loading screen needs, so the game can't start with it.
TEST_F(PackagedGame, RecoversFromALayoutThatStopsTheStart) {
    const std::string content = folder() + "/content", screen = "/ui/LoadingUI/loadingUI.xml";
    std::string layout = engine::Files::read("content" + screen).value();
    const size_t at = layout.find("name=\"bar\"");
    ASSERT_NE(at, std::string::npos);
    // The old and the new name both take 10 characters with their quotes, so the rest of the
    // layout stays as it was.
    layout.replace(at, 10, "name=\"row\"");
    FileUtils::saveFileCheckDir(layout, content + screen);
    linkMissingFiles(content);
    const std::string command = publishCommand(content, GameConfig::BaseGameVersion + 1);
    ASSERT_NE(std::system(command.c_str()), 0) << "the tool must refuse a layout that breaks the start";
    run(command + " --anyway");
    const auto start = [&] { return TestGame::runInOtherProcess([&] { return TestGame(options()).enterGame(); }); };
    // The count includes the start that succeeds: two failures and then a success give 3. If no
    // start succeeds, the loop ends at 5 and the check fails.
    int starts = 1;
    while (!start() && starts < 5) ++starts;
    EXPECT_EQ(starts, 3);
}

// The tool must refuse mistakes, explain them, and leave the published files as they are.
TEST_F(PackagedGame, IsProtectedFromPublishingMistakes) {
    const std::string content = folder() + "/content", scripts = content + "/scripts/luaHotfix/";
    // So far the folder holds nothing but links to the built content, so there is no change to
    // publish.
    linkMissingFiles(content);
    const std::string version = folder() + "/packaged/served/" + PathUtil::HOT_UPDATE_REMOTE() + "channel.txt";
    const std::string before = engine::Files::read(version).value();
    const std::string right = publishCommand(content, GameConfig::BaseGameVersion + 1);
    const std::string versionHint = "take " + std::to_string(GameConfig::BaseGameVersion + 1);
    EXPECT_THAT(errorOf(right), HasSubstr("`ninja content`")) << "unchanged content must be refused with a hint";
    // The folder here is spelled with a double l, while the tool must point to the existing one
    // with a single l.
    FileUtils::saveFileCheckDir("x = 1", scripts + "controller/HeroSys.lua");
    EXPECT_THAT(errorOf(right), HasSubstr("luaHotfix/controler/"));
    // Removes the links as well as the misplaced script. remove_all doesn't follow links, so the
    // built scripts remain.
    fs::remove_all(scripts);
    // The function breaks off in the second line, and the message must name that line.
    FileUtils::saveFileCheckDir("x = 1\npatch('SettingView', 'OnShown', function(self", scripts + "ui/SettingView.lua");
    EXPECT_THAT(errorOf(right), HasSubstr("SettingView.lua:2:"));
    // With a valid change in place, only the version can be the reason for the next refusals: one
    // is too low, the other far too high.
    FileUtils::saveFileCheckDir(patchedScript, scripts + "ui/SettingView.lua");
    EXPECT_THAT(errorOf(publishCommand(content, GameConfig::BaseGameVersion)), HasSubstr(versionHint));
    EXPECT_THAT(errorOf(publishCommand(content, GameConfig::BaseGameVersion + 100'000)), HasSubstr(versionHint));
    EXPECT_THAT(errorOf(right.substr(0, right.rfind(' '))), HasSubstr("usage"))
        << "a missing version number must be reported";
    const std::string ownKeys = sourceDir() + "/keys", otherKeys = folder() + "/keys";
    run(sourceDir() + "/tools/keys " + otherKeys);
    // The change is made in a copy, because the correct command is needed again below.
    std::string foreign = right;
    EXPECT_THAT(errorOf(foreign.replace(right.find(ownKeys), ownKeys.size(), otherKeys)), HasSubstr("other keys"));
    // Compared only after all the refusals, so it covers every one of them.
    EXPECT_EQ(engine::Files::read(version), before);

    run(right);
    EXPECT_THAT(errorOf(right), HasSubstr("must be higher")) << "the same version can't be published twice";
    // Making the app again in this folder must not reset the version number.
    run("tools/publish --app content '" + sourceDir() + "/keys' " + folder() + "/packaged");
    EXPECT_THAT(errorOf(right), HasSubstr("must be higher"));
}

// A restored file is older than the packed one, and must be packed all the same.
TEST(Pack, PacksAnOlderFileThatIsPutBack) {
    // The process number keeps test runs at the same time out of each other's folders.
    const std::string folder = testing::TempDir() + "pack-" + std::to_string(getpid());
    const std::string table = folder + "/content/tables/shop_mobile.csv";
    // Saves the table with a chosen age, packs it, and returns the packed text. The age must be
    // set after saving, which would otherwise make the file new.
    const auto packed = [&](const std::string& text, int daysAgo) {
        FileUtils::saveFileCheckDir(text, table);
        fs::last_write_time(table, fs::file_time_type::clock::now() - std::chrono::days(daysAgo));
        EXPECT_EQ(std::system(("tools/pack " + folder + "/content " + folder + "/made").c_str()), 0);
        return engine::Files::read(folder + "/made/tables/shop_mobile.csv");
    };
    EXPECT_EQ(packed("old", 2), "old");
    EXPECT_EQ(packed("new", 0), "new");
    // The table is now two days old and the packed file only moments. A tool that packs only files
    // newer than its output would leave "new" here.
    EXPECT_EQ(packed("old", 2), "old");
    fs::remove_all(folder);
}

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

// What players get, from the first start on: the app and its server, made by the build's own tools.
class PackagedGame : public PlayTest {
  protected:
    Practice::Options options() { return {.folder = folder(), .packaged = folder() + "/packaged"}; }
    // The server of this run may change its files.
    void SetUp() override {
        fs::create_directories(folder() + "/packaged");
        fs::create_directory_symlink(fs::absolute("tests/packaged/app"), folder() + "/packaged/app");
        fs::copy("tests/packaged/served", folder() + "/packaged/served", fs::copy_options::recursive);
    }
    static void run(const std::string& command) { ASSERT_EQ(std::system(command.c_str()), 0) << command; }
    // What it said when it refused; empty when it didn't.
    std::string refusal(const std::string& command) {
        const std::string said = folder() + "/said.txt";
        const bool isDone = std::system((command + " >" + said + " 2>&1").c_str()) == 0;
        return isDone ? "" : engine::Files::read(said).value_or("") + " ";
    }

    std::string publish(const std::string& content, int version) {
        return "tools/publish " + content + " '" + keysDir() + "' " + folder() + "/packaged " + std::to_string(version);
    }
    // All that is built, with other files in the place of some.
    static void addTheRest(const std::string& content) {
        for (const fs::directory_entry& entry : fs::recursive_directory_iterator("content")) {
            const fs::path to = content / fs::relative(entry.path(), "content");
            if (entry.is_directory())
                fs::create_directories(to);
            else if (!fs::exists(to))
                fs::create_symlink(fs::absolute(entry.path()), to);
        }
    }
    // A designer draws the emblem of the first rank anew and writes on the loading screen, and a method of the settings
    // is mended by script.
    void publishNewer() {
        const std::string changed = folder() + "/changed", content = folder() + "/content";
        fs::create_directories(changed + "/pictures");
        fs::copy(sourceDir() + "/content/pictures/MainRankIcon", changed + "/pictures/MainRankIcon",
                 fs::copy_options::recursive);
        engine::Files::write(changed + "/pictures/MainRankIcon/" + emblem + ".svg",
                             R"(<svg xmlns="http://www.w3.org/2000/svg" width="77" height="77">)"
                             R"(<rect width="77" height="77" fill="#ff00ff"/></svg>)");
        run("tools/pack " + changed + " " + content);
        const std::string screen = "/ui/LoadingUI/loadingUI.xml";
        std::string layout = engine::Files::read("content" + screen).value();
        layout.replace(layout.find("Draw a line"), 11, "Paint a line");
        FileUtils::saveFileCheckDir(layout, content + screen);
        FileUtils::saveFileCheckDir(mended, content + "/scripts/luaHotfix/ui/SettingView.lua");
        addTheRest(content);
        run(publish(content, GameConfig::BaseGameVersion + 1));
    }
    static float emblemWidth() {
        const auto picture = engine::Pictures::find("MainRankIcon", emblem);
        return picture ? picture->width : 0;
    }
    static constexpr const char* emblem = "rank_01";
    static constexpr const char* mended =
        "patch('SettingView', 'OnShown', function(self)\n"
        "    original()\n"
        "    self:contentPane().titleText:setText('Mended')\n"
        "end)\n";
};

TEST_F(PackagedGame, FollowsTheServer) {
    ASSERT_TRUE(Practice::earlier([&] {
        Practice game(options());
        return game.enterGame() && emblemWidth() != 77 && game.server().fileCount(".kelx") == 0 &&
               FileUtils::checkFile(PathUtil::ASSET_BUNDLE_LOCAL() + "UIRes/mainui.kelx");
    })) << "the first start copies the app's own bundles";
    publishNewer();
    ASSERT_TRUE(Practice::earlier([&] {
        Practice game(options());
        const bool opensAnew = game.waitFor([&] { return game.text("LoadingView/n10").starts_with("Paint a line"); });
        const bool entered = game.enterGame();
        game.picture("packaged-updated");
        return opensAnew && entered && emblemWidth() == 77 && game.server().fileCount(".kelx") == 2 &&
               ScriptSource::load("luaHotfix/ui/SettingView") == mended;
    })) << "only what changed is fetched";
    Practice& game = start(options());
    ASSERT_TRUE(game.enterGame());
    EXPECT_EQ(emblemWidth(), 77);
    EXPECT_EQ(game.server().fileCount(), 2) << "the version and the list of patches";
    ASSERT_TRUE(game.openSettings());
    EXPECT_TRUE(game.waitFor([&] { return game.text("SettingView/titleText") == "Mended"; }))
        << "the method that the patch replaces";
}

// An operator's slip: the loading screen looks for a part that the published layout lacks.
TEST_F(PackagedGame, OutlivesALayoutThatEndsIt) {
    const std::string content = folder() + "/content", screen = "/ui/LoadingUI/loadingUI.xml";
    std::string layout = engine::Files::read("content" + screen).value();
    const size_t at = layout.find("name=\"bar\"");
    ASSERT_NE(at, std::string::npos);
    layout.replace(at, 10, "name=\"row\"");
    FileUtils::saveFileCheckDir(layout, content + screen);
    addTheRest(content);
    const std::string command = publish(content, GameConfig::BaseGameVersion + 1);
    ASSERT_NE(std::system(command.c_str()), 0) << "it is refused";
    run(command + " --anyway");
    const auto start = [&] { return Practice::earlier([&] { return Practice(options()).enterGame(); }); };
    int starts = 1;
    while (!start() && starts < 5) ++starts;
    EXPECT_EQ(starts, 3);
}

// An operator who is tired. Players keep what they have, and he reads what to do.
TEST_F(PackagedGame, IsSparedWhatAnOperatorDidntMean) {
    const std::string content = folder() + "/content", scripts = content + "/scripts/luaHotfix/";
    addTheRest(content);
    const std::string version = folder() + "/packaged/served/" + PathUtil::HOT_UPDATE_REMOTE() + "channel.txt";
    const std::string before = engine::Files::read(version).value();
    const std::string right = publish(content, GameConfig::BaseGameVersion + 1);
    const std::string next = "take " + std::to_string(GameConfig::BaseGameVersion + 1);
    EXPECT_THAT(refusal(right), HasSubstr("`ninja content`")) << "nothing is changed";
    FileUtils::saveFileCheckDir("x = 1", scripts + "controller/HeroSys.lua");
    EXPECT_THAT(refusal(right), HasSubstr("luaHotfix/controler/"));
    fs::remove_all(scripts);
    FileUtils::saveFileCheckDir("x = 1\npatch('SettingView', 'OnShown', function(self", scripts + "ui/SettingView.lua");
    EXPECT_THAT(refusal(right), HasSubstr("SettingView.lua:2:"));
    FileUtils::saveFileCheckDir(mended, scripts + "ui/SettingView.lua");
    EXPECT_THAT(refusal(publish(content, GameConfig::BaseGameVersion)), HasSubstr(next));
    EXPECT_THAT(refusal(publish(content, GameConfig::BaseGameVersion + 100'000)), HasSubstr(next));
    EXPECT_THAT(refusal(right.substr(0, right.rfind(' '))), HasSubstr("usage")) << "the number is forgotten";
    const std::string keys = folder() + "/keys";
    run(sourceDir() + "/tools/keys " + keys);
    std::string foreign = right;
    EXPECT_THAT(refusal(foreign.replace(right.find(keysDir()), keysDir().size(), keys)), HasSubstr("other keys"));
    EXPECT_EQ(engine::Files::read(version), before);

    run(right);
    EXPECT_THAT(refusal(right), HasSubstr("must be higher")) << "published twice";
    // Whoever makes the app anew in this folder still knows which numbers are taken.
    run("tools/publish --app content '" + keysDir() + "' " + folder() + "/packaged");
    EXPECT_THAT(refusal(right), HasSubstr("must be higher"));
}

// An old file that is put back keeps the time at which it was written.
TEST(Pack, TakesBackWhatIsTakenBack) {
    const std::string folder = testing::TempDir() + "pack-" + std::to_string(getpid());
    const std::string table = folder + "/content/tables/shop_mobile.csv";
    const auto packed = [&](const std::string& text, int daysAgo) {
        FileUtils::saveFileCheckDir(text, table);
        fs::last_write_time(table, fs::file_time_type::clock::now() - std::chrono::days(daysAgo));
        EXPECT_EQ(std::system(("tools/pack " + folder + "/content " + folder + "/made").c_str()), 0);
        return engine::Files::read(folder + "/made/tables/shop_mobile.csv");
    };
    EXPECT_EQ(packed("old", 2), "old");
    EXPECT_EQ(packed("new", 0), "new");
    EXPECT_EQ(packed("old", 2), "old");
    fs::remove_all(folder);
}

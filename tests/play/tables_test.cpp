/*
 * Starts the game against a server whose tables and texts were edited beforehand, and checks what
 * the player then gets to see. Each test passes its edit to the fixture, which copies the content
 * into the test's own folder, changes the copy and only then starts the server on it. An edit that
 * doesn't find its text fails the test. One test also mends a table while the server is running,
 * to see the waiting game go on.
 */
#include <filesystem>
#include <fstream>

#include "client/config/string_config.h"
#include "client/config/world_par_config.h"
#include "engine/files/files.h"
#include "tests/play/play_test.h"
#include "tools/source_dir.h"

// Designers change tables and texts on the server. Games load them when they start.
class TableUpdate : public PlayTest {
  protected:
    // Starts a server with a copy of the tables, changed by `change`.
    TestGame& startWithOwnTables(const std::function<void(const std::string& folder)>& change) {
        const std::string content = folder() + "/content";
        std::filesystem::create_directories(content);
        // Without a recursive option this copies only the files directly inside each folder. It
        // throws if a file already exists in the target, so a test can call this method just once.
        for (const char* part : {"tables", "texts"})
            std::filesystem::copy(sourceDir() + "/content/" + part, content + "/" + part);
        change(content);
        return start(
            {.folder = folder(), .configureServer = [=](server::Options& options) { options.content = content; }});
    }
    // Replaces only the first match. A file that can't be read counts as empty, so it fails the
    // assertion too. The assertion leaves this function but not the test that called it.
    static void replace(const std::string& file, const std::string& from, const std::string& to) {
        std::string text = engine::Files::read(file).value_or("");
        const size_t at = text.find(from);
        ASSERT_NE(at, std::string::npos) << from << " isn't in " << file;
        engine::Files::write(file, text.replace(at, from.size(), to));
    }
};

TEST_F(TableUpdate, ChangesAPriceAndAText) {
    TestGame& game = startWithOwnTables([](const std::string& content) {
        // The line break ties the number to the start of a row, and the last comma keeps 100 from
        // matching the beginning of a longer price such as 1000.
        replace(content + "/tables/worldpar_mobile.csv", "\n30004,100,", "\n30004,75,");
        replace(content + "/tables/stringtable_mobile.csv", "\n11011,You have used this code already",
                "\n11011,Once is enough");
    });
    ASSERT_TRUE(game.enterGame());
    EXPECT_EQ(WorldParconfigManager::Instance().GetValue(30004), 75);
    EXPECT_EQ(stringTableconfigManager::Instance().GetString(11011), "Once is enough");
}

TEST_F(TableUpdate, IsIgnoredIfItsTableIsUnreadable) {
    TestGame& game = startWithOwnTables([](const std::string& content) {
        replace(content + "/tables/stringtable_mobile.csv", "\n11011,", "\nnot a number,");
    });
    ASSERT_TRUE(game.enterGame());
    EXPECT_EQ(stringTableconfigManager::Instance().GetString(11011), "You have used this code already");
}

// The game must not start without the parameters, or all prices and limits would be 0.
TEST_F(TableUpdate, IsAwaitedWhileTheParametersAreMissing) {
    const std::string file = folder() + "/content/tables/worldpar_mobile.csv";
    TestGame& game =
        startWithOwnTables([&](const std::string& content) { replace(file, "val(v:u)", "another name(v:u)"); });
    ASSERT_TRUE(game.waitFor("NoticeView") && game.tap("NoticeView/cover"));
    EXPECT_TRUE(game.waitFor("NetLongTimeView"));
    // A passing test uses up the whole wait, as neither page may show.
    EXPECT_FALSE(game.waitFor([&] { return game.shows("PolicyLoginView") || game.shows("MainView"); }, 10));
    replace(file, "another name(v:u)", "val(v:u)");
    ASSERT_TRUE(game.enterGame());
    EXPECT_GT(WorldParconfigManager::Instance().GetValue(30004), 0);
}

TEST_F(TableUpdate, ShowsANewHeroOnTheHeroesPage) {
    TestGame& game = startWithOwnTables([](const std::string& content) {
        // The new row goes in front of Pip's, yet the page is expected to list it after him. So
        // the place below doesn't simply follow the order of the file.
        replace(content + "/tables/hero_mobile.csv", "\n20002,Pip,",
                "\n20099,Newcomer,1,1,1,1,1:2,Nobody knows him yet.,30005,hero_20002,hero_20002,hero_20002,0,0,"
                "throw_soft,land_leaf,fall_green,0,arrive_green,0\n20002,Pip,");
    });
    ASSERT_TRUE(game.enterGame());
    ASSERT_TRUE(game.tap("MainView/botomlist/1"));
    game.run(1);
    const std::string place = "HeroView/ui_box/0/herolist/4";  // the place after Pip, who has the same colour
    EXPECT_EQ(game.text(place + "/name"), "Newcomer");
    ASSERT_TRUE(game.tap(place));
    game.run(0.5);
    EXPECT_EQ(game.text("HeroInfoView/tiptitle"), "Newcomer");
}

#include "engine/files/files.h"

#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include "tests/engine/engine_test.h"

using engine::Files;
using engine::Preferences;

namespace {

using FilesTest = EngineTest;

unsigned rightsOf(const std::string& path) {
    struct stat about {};
    return stat(path.c_str(), &about) == 0 ? about.st_mode & 0777u : 0u;
}

TEST_F(FilesTest, AreWrittenWholeAndReadWhole) {
    const std::string path = folder + "/file";
    EXPECT_FALSE(Files::read(path));
    EXPECT_FALSE(Files::read(folder)) << "a folder is no file";
    const std::string bytes("a\0\r\n\xff", 5);
    EXPECT_TRUE(Files::write(path, bytes));
    EXPECT_EQ(Files::read(path), bytes);
    EXPECT_TRUE(Files::append(path, "中"));
    EXPECT_EQ(Files::read(path), bytes + "中");
    EXPECT_TRUE(Files::write(path, "", true));
    EXPECT_EQ(Files::read(path), "");
    EXPECT_EQ(rightsOf(path), 0600u) << "also when others could read the old one";
    EXPECT_EQ(rightsOf(Files::persistentFolder()), 0700u);

    // What can't be written leaves the old file and no rest behind.
    EXPECT_TRUE(Files::write(path, "old"));
    Files::createFolders(path + ".new");
    EXPECT_FALSE(Files::write(path, "new"));
    EXPECT_EQ(Files::read(path), "old");
    EXPECT_FALSE(Files::write(folder + "/missing/file", "x"));
    EXPECT_TRUE(logged("can't write"));
    EXPECT_TRUE(Files::remove(path));
    EXPECT_FALSE(Files::remove(path));
}

// The game runs twice in one folder.
TEST_F(FilesTest, TwoProgramsMayWriteTheSameOne) {
    const std::string path = folder + "/file", texts[] = {std::string(100, 'a'), std::string(30'000, 'b')};
    Files::write(path, texts[0]);
    const pid_t other = fork();
    int torn = 0, failed = 0;
    for (int i = 0; i < 3000; ++i) {
        failed += Files::write(path, texts[other ? 0 : 1]) ? 0 : 1;
        const std::string seen = Files::read(path).value_or("");
        torn += seen == texts[0] || seen == texts[1] ? 0 : 1;
    }
    if (other == 0) _exit(torn + failed == 0 ? 0 : 1);
    int status = 0;
    waitpid(other, &status, 0);
    EXPECT_EQ(status, 0);
    EXPECT_EQ(torn + failed, 0);
    EXPECT_EQ(Files::list(folder, "*.new").size(), 0u);
}

TEST_F(FilesTest, AreListedByPattern) {
    for (const char* name : {"b.csv", "a.csv", "a.txt", "ab.csv", "csv"}) Files::write(folder + "/" + name, "");
    using Names = std::vector<std::string>;
    EXPECT_EQ(Files::list(folder, "*.csv"), (Names{"a.csv", "ab.csv", "b.csv"}));
    EXPECT_EQ(Files::list(folder, "?.*"), (Names{"a.csv", "a.txt", "b.csv"}));
    EXPECT_EQ(Files::list(folder + "/missing", "*"), Names{});
}

TEST_F(FilesTest, NamesFromOutsideStayInTheirFolder) {
    for (const char* name : {"hero_mobile", "a-b.2.csv", "A"}) EXPECT_TRUE(Files::isSafeName(name)) << name;
    for (const char* name : {"", ".", "..", "a/b", "/a", "..\\a", ".hidden", "a..b", "a b", "a.", "ä"})
        EXPECT_FALSE(Files::isSafeName(name)) << name;
    EXPECT_FALSE(Files::isSafeName(std::string_view("a\0b", 3)));
}

TEST_F(FilesTest, TextAssetsAreFoundWithoutExtension) {
    for (const char* place : {"/tables", "/texts"}) Files::createFolders(Files::contentFolder() + place);
    Files::write(Files::contentFolder() + "/tables/hero.csv", "table");
    Files::write(Files::contentFolder() + "/texts/en.xml", "text");
    EXPECT_EQ(engine::loadTextAsset("Config/hero"), "table");
    EXPECT_EQ(engine::loadTextAsset("Config/en"), "text");
    EXPECT_FALSE(engine::loadTextAsset("Config/none"));
}

TEST_F(FilesTest, PreferencesOutliveTheProgram) {
    EXPECT_EQ(Preferences::getInt("sound", 1), 1);
    EXPECT_FALSE(Preferences::getText("name"));
    Preferences::setInt("sound", -7);
    Preferences::setText("name", "a \"b\"\n中");
    Preferences::setText("empty", "");
    Preferences::setText("number", "5");
    Preferences::setInt("gone", 1);
    Preferences::remove("gone");
    Preferences::reload();
    EXPECT_EQ(Preferences::getInt("sound", 1), -7);
    EXPECT_EQ(Preferences::getText("name"), "a \"b\"\n中");
    EXPECT_EQ(Preferences::getText("empty"), "") << "empty isn't absent";
    EXPECT_EQ(Preferences::getText("number"), "5");
    EXPECT_FALSE(Preferences::has("gone"));
    for (const std::string& name : Files::list(Files::persistentFolder(), "*"))
        EXPECT_EQ(rightsOf(Files::persistentFolder() + "/" + name), 0600u) << name;
}

TEST_F(FilesTest, BrokenPreferencesAreSetAsideAndBeginAnew) {
    Preferences::setInt("sound", 3);
    const std::string path = Files::persistentFolder() + "/" + Files::list(Files::persistentFolder(), "*")[0];
    for (const char* broken : {"", "{\"sound\":", "[1]", "rubbish"}) {
        log.clear();
        Files::write(path, broken);
        Preferences::reload();
        EXPECT_EQ(Preferences::getInt("sound", 1), 1) << broken;
        EXPECT_TRUE(logged("preferences")) << broken;
        Preferences::setInt("sound", 4);
        Preferences::reload();
        EXPECT_EQ(Preferences::getInt("sound", 1), 4) << broken;
        EXPECT_EQ(Files::read(path + ".bad"), broken);
    }
}

// Where a program that starts now keeps what players win.
std::string playersFolder(const std::string& home, bool isBySudo, uid_t account = ::geteuid()) {
    const std::string told = testing::TempDir() + "halfboard_folder" + std::to_string(::getpid());
    const auto tell = [&] {
        if (account != ::geteuid() && ::setuid(account) != 0) ::_exit(1);
        unsetenv("XDG_DATA_HOME");
        setenv("HOME", home.c_str(), 1);
        isBySudo ? setenv("SUDO_UID", "1", 1) : unsetenv("SUDO_UID");
        Files::setPersistentFolder("");  // as it is at the start
        const std::string& folder = Files::persistentFolder();
        const bool isGood = Files::write(folder + "/tried", "") && Files::remove(folder + "/tried");
        ::rmdir(folder.c_str());  // unless somebody plays here
        ::_exit(isGood && Files::write(told, folder) ? 0 : 1);
    };
    const pid_t child = ::fork();
    if (child == 0) tell();
    int status = -1;
    ::waitpid(child, &status, 0);
    EXPECT_EQ(status, 0);
    const std::string folder = Files::read(told).value_or("");
    Files::remove(told);
    return folder;
}

TEST_F(FilesTest, WhatPlayersWinIsKeptWhereTheyCanReadItAgain) {
    const std::string home = folder + "/home", within = "/.local/share/halfboard";
    Files::createFolders(home);
    EXPECT_EQ(playersFolder(home, false), home + within);
    EXPECT_EQ(playersFolder(home, true), home + within);

    if (::geteuid() != 0) GTEST_SKIP() << "only root can be somebody else";
    const uid_t homeless = 1'000'000 + static_cast<uid_t>(::getpid());
    const std::string shared = "/var/tmp/halfboard-" + std::to_string(homeless);
    EXPECT_EQ(playersFolder("/proc/none", false, homeless), shared);
    std::filesystem::create_directory(shared);
    std::filesystem::permissions(shared, std::filesystem::perms::all);
    EXPECT_EQ(playersFolder("/proc/none", false, homeless), "/tmp/halfboard-" + std::to_string(homeless))
        << "a stranger came first";
    ::rmdir(shared.c_str());

    // What one writes with sudo into somebody's home he couldn't read.
    ASSERT_EQ(::chown(home.c_str(), 1, 1), 0);
    std::filesystem::remove_all(home + "/.local");
    for (const std::string& open : {folder, home}) ASSERT_EQ(::chmod(open.c_str(), 0777), 0);
    EXPECT_EQ(playersFolder(home, true, homeless), shared);
    EXPECT_EQ(playersFolder(home, false, homeless), home + within) << "a container's home may be anybody's";
}

}  // namespace

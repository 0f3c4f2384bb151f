#include "engine/files/files.h"

#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include "tests/engine/engine_test.h"

using engine::Files;
using engine::Preferences;

namespace {

using FilesTest = EngineTest;

unsigned permissionsOf(const std::string& path) {
    struct stat about {};
    return stat(path.c_str(), &about) == 0 ? about.st_mode & 0777u : 0u;
}

TEST_F(FilesTest, WriteReplacesTheWholeFileOrLeavesTheOldOne) {
    const std::string path = folder + "/file";
    EXPECT_FALSE(Files::read(path));
    EXPECT_FALSE(Files::read(folder)) << "reading a folder must fail";
    const std::string bytes("a\0\r\n\xff", 5);
    EXPECT_TRUE(Files::write(path, bytes));
    EXPECT_EQ(Files::read(path), bytes);
    EXPECT_TRUE(Files::append(path, "中"));
    EXPECT_EQ(Files::read(path), bytes + "中");
    EXPECT_TRUE(Files::write(path, "", true));
    EXPECT_EQ(Files::read(path), "");
    EXPECT_EQ(permissionsOf(path), 0600u)
        << "a private file must be unreadable for others, whatever the old one allowed";
    EXPECT_EQ(permissionsOf(Files::persistentFolder()), 0700u);

    // A write that fails leaves the old file unchanged.
    EXPECT_TRUE(Files::write(path, "old"));
    Files::createFolders(path + ".new");
    EXPECT_FALSE(Files::write(path, "new"));
    EXPECT_EQ(Files::read(path), "old");
    EXPECT_FALSE(Files::write(folder + "/missing/file", "x"));
    EXPECT_TRUE(hasLogged("can't write"));
    EXPECT_TRUE(Files::remove(path));
    EXPECT_FALSE(Files::remove(path));
}

// Two running games may use the same data folder.
TEST_F(FilesTest, TwoProgramsCanWriteTheSameFile) {
    const std::string path = folder + "/file", texts[] = {std::string(100, 'a'), std::string(30'000, 'b')};
    Files::write(path, texts[0]);
    const pid_t other = fork();
    int damaged = 0, failed = 0;
    for (int i = 0; i < 3000; ++i) {
        failed += Files::write(path, texts[other ? 0 : 1]) ? 0 : 1;
        const std::string content = Files::read(path).value_or("");
        damaged += content == texts[0] || content == texts[1] ? 0 : 1;
    }
    if (other == 0) _exit(damaged + failed == 0 ? 0 : 1);
    int status = 0;
    waitpid(other, &status, 0);
    EXPECT_EQ(status, 0);
    EXPECT_EQ(damaged + failed, 0);
    EXPECT_EQ(Files::list(folder, "*.new").size(), 0u);
}

TEST_F(FilesTest, ListsFilesByPattern) {
    for (const char* name : {"b.csv", "a.csv", "a.txt", "ab.csv", "csv"}) Files::write(folder + "/" + name, "");
    using Names = std::vector<std::string>;
    EXPECT_EQ(Files::list(folder, "*.csv"), (Names{"a.csv", "ab.csv", "b.csv"}));
    EXPECT_EQ(Files::list(folder, "?.*"), (Names{"a.csv", "a.txt", "b.csv"}));
    EXPECT_EQ(Files::list(folder + "/missing", "*"), Names{});
}

TEST_F(FilesTest, OnlyPlainFileNamesAreSafe) {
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

TEST_F(FilesTest, PreferencesAreStoredAndReadAgain) {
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
    EXPECT_EQ(Preferences::getText("empty"), "") << "an empty value must not count as a missing one";
    EXPECT_EQ(Preferences::getText("number"), "5");
    EXPECT_FALSE(Preferences::has("gone"));
    for (const std::string& name : Files::list(Files::persistentFolder(), "*"))
        EXPECT_EQ(permissionsOf(Files::persistentFolder() + "/" + name), 0600u) << name;
}

TEST_F(FilesTest, BrokenPreferencesFileIsRenamedAndReplaced) {
    Preferences::setInt("sound", 3);
    const std::string path = Files::persistentFolder() + "/" + Files::list(Files::persistentFolder(), "*")[0];
    for (const char* broken : {"", "{\"sound\":", "[1]", "rubbish"}) {
        log.clear();
        Files::write(path, broken);
        Preferences::reload();
        EXPECT_EQ(Preferences::getInt("sound", 1), 1) << broken;
        EXPECT_TRUE(hasLogged("preferences")) << broken;
        Preferences::setInt("sound", 4);
        Preferences::reload();
        EXPECT_EQ(Preferences::getInt("sound", 1), 4) << broken;
        EXPECT_EQ(Files::read(path + ".bad"), broken);
    }
}

// Returns the data folder that the game chooses when it starts with this home folder and account.
std::string chosenDataFolder(const std::string& home, bool withSudo, uid_t account = ::geteuid()) {
    const std::string resultFile = testing::TempDir() + "halfboard_folder" + std::to_string(::getpid());
    const auto reportFolder = [&] {
        if (account != ::geteuid() && ::setuid(account) != 0) ::_exit(1);
        unsetenv("XDG_DATA_HOME");
        setenv("HOME", home.c_str(), 1);
        withSudo ? setenv("SUDO_UID", "1", 1) : unsetenv("SUDO_UID");
        Files::setPersistentFolder("");  // unset, as at the start of the program
        const std::string& folder = Files::persistentFolder();
        const bool isWritable = Files::write(folder + "/tried", "") && Files::remove(folder + "/tried");
        ::rmdir(folder.c_str());  // deletes the folder only if it is empty
        ::_exit(isWritable && Files::write(resultFile, folder) ? 0 : 1);
    };
    const pid_t child = ::fork();
    if (child == 0) reportFolder();
    int status = -1;
    ::waitpid(child, &status, 0);
    EXPECT_EQ(status, 0);
    const std::string folder = Files::read(resultFile).value_or("");
    Files::remove(resultFile);
    return folder;
}

TEST_F(FilesTest, DataFolderIsOneThatThePlayerCanReadLater) {
    const std::string home = folder + "/home", dataSubfolder = "/.local/share/halfboard";
    Files::createFolders(home);
    EXPECT_EQ(chosenDataFolder(home, false), home + dataSubfolder);
    EXPECT_EQ(chosenDataFolder(home, true), home + dataSubfolder);

    if (::geteuid() != 0) GTEST_SKIP() << "only root can act as another user";
    const uid_t accountWithoutHome = 1'000'000 + static_cast<uid_t>(::getpid());
    const std::string shared = "/var/tmp/halfboard-" + std::to_string(accountWithoutHome);
    EXPECT_EQ(chosenDataFolder("/proc/none", false, accountWithoutHome), shared);
    std::filesystem::create_directory(shared);
    std::filesystem::permissions(shared, std::filesystem::perms::all);
    EXPECT_EQ(chosenDataFolder("/proc/none", false, accountWithoutHome),
              "/tmp/halfboard-" + std::to_string(accountWithoutHome))
        << "a folder that somebody else has created must not be used";
    ::rmdir(shared.c_str());

    // Under sudo, the home folder belongs to another user, who couldn't read files that root writes there.
    ASSERT_EQ(::chown(home.c_str(), 1, 1), 0);
    std::filesystem::remove_all(home + "/.local");
    for (const std::string& open : {folder, home}) ASSERT_EQ(::chmod(open.c_str(), 0777), 0);
    EXPECT_EQ(chosenDataFolder(home, true, accountWithoutHome), shared);
    EXPECT_EQ(chosenDataFolder(home, false, accountWithoutHome), home + dataSubfolder)
        << "in a container, a home folder that all can write must be accepted";
}

}  // namespace

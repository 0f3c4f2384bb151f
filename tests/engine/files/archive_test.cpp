#include "engine/files/archive.h"

#include <gmock/gmock.h>

#include "engine/files/assets.h"
#include "tests/engine/engine_test.h"

using engine::Archive;
using engine::Assets;
using engine::Files;

namespace {

class ArchiveTest : public EngineTest {
  protected:
    ArchiveTest() {
        Archive::write(path, {{"b.txt", "second"}, {"a.bin", std::string(5000, 'x'), false}, {"empty", ""}});
    }
    ~ArchiveTest() override { Assets::setArchiveFinder(nullptr); }
    std::shared_ptr<Archive> open() { return Archive::open(path, fault); }

    const std::string path = folder + "/some.zip";
    std::string fault;
};

TEST_F(ArchiveTest, ReadsEntriesEvenIfTheFileIsReplaced) {
    const auto archive = open();
    ASSERT_TRUE(archive) << fault;
    EXPECT_THAT(archive->names(), testing::ElementsAre("b.txt", "a.bin", "empty"));
    Files::write(path, "another file in its place");
    EXPECT_EQ(archive->read("b.txt"), "second");
    EXPECT_EQ(archive->read("a.bin"), std::string(5000, 'x'));
    EXPECT_EQ(archive->read("empty"), "");
    EXPECT_FALSE(archive->read("none"));
}

TEST_F(ArchiveTest, RefusesTruncatedFilesAndReportsDamagedEntries) {
    const std::string whole = Files::read(path).value();
    for (const size_t length : {size_t{0}, size_t{10}, whole.size() / 2, whole.size() - 1}) {
        fault.clear();
        EXPECT_FALSE(Archive::fromBytes(whole.substr(0, length), fault)) << length;
        EXPECT_NE(fault, "") << length;
        Files::write(path, whole.substr(0, length));
        EXPECT_FALSE(open()) << length;
    }
    std::string garbled = whole;
    garbled[garbled.find("xxx") + 100] = 'y';
    const auto archive = Archive::fromBytes(garbled, fault);
    ASSERT_TRUE(archive) << fault;
    EXPECT_EQ(archive->read("b.txt"), "second");
    EXPECT_FALSE(archive->read("a.bin"));
    EXPECT_TRUE(hasLogged("a.bin"));
}

TEST_F(ArchiveTest, AssetsAreReadFromArchivesInPlaceOfFolders) {
    Files::createFolders(Files::contentFolder() + "/ui");
    Files::write(Files::contentFolder() + "/ui/file.txt", "a file");
    Assets::setArchiveFinder([&](const std::string& assetPath) -> std::optional<std::vector<std::shared_ptr<Archive>>> {
        if (assetPath.starts_with("packed/")) return std::vector{open()};
        if (assetPath.starts_with("missing/")) return std::vector<std::shared_ptr<Archive>>();
        return std::nullopt;
    });
    EXPECT_EQ(Assets::read("ui/file.txt"), "a file");
    EXPECT_EQ(Assets::read("packed/b.txt"), "second");
    EXPECT_FALSE(Assets::read("missing/b.txt"));
    EXPECT_TRUE(Assets::exists("packed/a.bin"));
    EXPECT_FALSE(Assets::exists("packed/file.txt"));
    EXPECT_THAT(Assets::list("packed", "*.*"), testing::ElementsAre("a.bin", "b.txt"));
}

TEST(Paths, OnlyPathsInsideAFolderAreSafe) {
    for (const char* path : {"a", "UIRes/common.kelx", "a..b/..c"})
        EXPECT_TRUE(engine::isSafeRelativePath(path)) << path;
    for (const char* path : {"", "/etc/passwd", "..", "../a", "a/../../b", "a/..", "a\\..\\b"})
        EXPECT_FALSE(engine::isSafeRelativePath(path)) << path;
}

}  // namespace

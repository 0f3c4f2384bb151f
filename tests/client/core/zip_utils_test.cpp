/*
 * Writes archives and encrypted records into the test's folder and reads them back, including
 * damaged ones. Archives are passed to Decompress() as bytes, with a target folder and an optional
 * callback that receives the unpacked files.
 */
#include "client/core/zip_utils.h"

#include "client/core/encrypto_utils.h"
#include "client/core/file_utils.h"
#include "engine/files/archive.h"
#include "tests/client/client_test.h"

#include <gmock/gmock.h>

using engine::Files;

namespace {

class StoredFiles : public ClientTest {};

TEST_F(StoredFiles, ArchivesAreUnpackedOnlyIntoTheirFolder) {
    FileUtils::saveFileCheckDir("one", folder + "/from/one.txt");
    FileUtils::saveFileCheckDir("two", folder + "/from/deep/two.txt");
    const std::string archive = folder + "/all.zip";
    std::vector<std::string> names;
    // The callback notes name and content together, so one comparison covers both.
    const auto record = [&](const std::string& bytes, const std::string&, const std::string& name) {
        names.push_back(name + "=" + bytes);
    };
    ZipUtils::Compress(folder + "/from", archive);
    ZipUtils::Decompress(Files::read(archive).value(), "cfg", record, false);
    EXPECT_THAT(names, testing::ElementsAre("one.txt=one")) << "without a pattern, subfolders must be left out";
    ZipUtils::Compress(folder + "/from", archive, "*.txt");
    ZipUtils::Decompress(Files::read(archive).value(), "cfg", nullptr, true);
    EXPECT_EQ(Files::read(folder + "/cfg/deep/two.txt"), "two");

    // One entry climbs out of the folder and one has an absolute path. Both are skipped, but the
    // entry after them is still unpacked.
    engine::Archive::write(archive, {{"../out.txt", "x"}, {"/tmp/out.txt", "x"}, {"in.txt", "in"}});
    names.clear();
    ZipUtils::Decompress(Files::read(archive).value(), "cfg", record, true);
    EXPECT_THAT(names, testing::ElementsAre("in.txt=in"));
    // This is where the first entry would land, one level above cfg.
    EXPECT_FALSE(Files::exists(folder + "/out.txt"));
    EXPECT_TRUE(hasLogged("its path leads out of the folder: ../out.txt"));
    EXPECT_THROW(ZipUtils::Decompress("rubbish", "cfg", record, true), std::runtime_error);
    // 65 << 20 zero bytes are 65 MiB, which shrink to a small archive. It is refused for its
    // unpacked size, so the size of the archive alone tells nothing.
    engine::Archive::write(archive, {{"a small archive that grows", std::string(65 << 20, '\0')}});
    EXPECT_THROW(ZipUtils::Decompress(Files::read(archive).value(), "cfg", record, true), std::runtime_error);
}

struct StoredNote {
    std::string text;
    int number = 0;
    FIELDS(StoredNote, text, number)
};

TEST_F(StoredFiles, RecordsAreEncryptedAndDecrypted) {
    const std::string path = folder + "/notes/one";
    EXPECT_TRUE(EncryptoUtils::serializeDataCrypto(StoredNote{"Dear Wren", 7}, path));
    EXPECT_EQ(Files::read(path)->find("Wren"), std::string::npos);
    EXPECT_EQ(EncryptoUtils::deserializeDataCrypto<StoredNote>(path)->text, "Dear Wren");
    EXPECT_FALSE(EncryptoUtils::deserializeDataCrypto<StoredNote>(folder + "/none"));

    EXPECT_EQ(EncryptoUtils::encryptoStream("").size(), 8u);
    // Eight bytes already fill a block, yet a whole block is added. Padding is thus present even
    // when the length fits.
    EXPECT_EQ(EncryptoUtils::encryptoStream("8 bytes.").size(), 16u);
    // The last text has the length of a block but was never encrypted, so the length isn't the
    // only check.
    for (const char* broken : {"", "7 bytes", "8 bytes."}) EXPECT_FALSE(EncryptoUtils::decryptoStream(broken));
    std::string bytes = "some bytes";
    // XOR with the same key twice gives the original bytes.
    EncryptoUtils::XORBytes(bytes, "key");
    EncryptoUtils::XORBytes(bytes, "key");
    EXPECT_EQ(bytes, "some bytes");
}

}  // namespace

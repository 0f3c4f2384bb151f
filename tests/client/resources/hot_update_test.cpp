/*
 * Runs the client's update code against a real server in the same process and checks what ends up
 * on disk, in the preferences, in the log and in the server's request counts. The fixture collects
 * bundles and patches with serveBundle() and servePatch(), publish() writes the lists and signs
 * them, and runUpdate() plays one start of the game frame by frame until the patch stage has
 * ended. A test that changes a list or the version must publish again, or the signed version file
 * no longer matches the rest. The proxies, GameConfig and the preferences outlive a single run, so
 * several runs in one test behave like successive starts of one installation.
 */
#include "client/resources/hot_update_proxy.h"

#include "client/core/encrypto_utils.h"
#include "client/core/file_utils.h"
#include "client/resources/asset_bundle_manager.h"
#include "client/resources/game_hot_fix_proxy.h"
#include "client/resources/local_bundles.h"
#include "client/resources/script_source.h"
#include "common/bundles.h"
#include "engine/base/hash.h"
#include "engine/base/json.h"
#include "engine/files/archive.h"
#include "engine/files/signature.h"
#include "engine/files/signed_text.h"
#include "engine/http/http_client.h"
#include "server/server.h"
#include "tests/client/client_test.h"
#include "tools/source_dir.h"

#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <random>
#include <set>
#include <thread>

#include <gmock/gmock.h>

using engine::Files;
using engine::Json;
using testing::HasSubstr;

namespace {

// The lowest version that counts as newer than the one built into the app. Tests count up from
// here through `version`.
constexpr int newer = GameConfig::BaseGameVersion + 1;
constexpr const char* pictures = "Textures/headicon.kelx";
constexpr const char* sounds = "Musics/musics.kelx";
constexpr const char* patch = "luaHotfix/ui/MailView";

// For tests of updates. A server offers two bundles and one script patch, and only the client's update code runs.
class Updates : public ClientTest {
  protected:
    // The options must be complete before the server is made from them. The serve calls put files
    // into the served folder, but the lists that name these files stay in memory until publish().
    Updates() {
        options.quiet = true;
        // Port 0 lets the system pick a free port, so tests can run side by side. runUpdate() asks
        // the server for the port it got.
        options.port = 0;
        options.resources = folder + "/served";
        server = std::make_unique<server::Server>(options);
        server->start();
        servePatch(patch, signedPatch(patch));
        serveBundle(pictures, "new pictures");
        serveBundle(sounds, std::string(20000, 's'));
        GameConfig::m_IsAssetBundle = GameConfig::m_IsHotFixLua = true;
        GameConfig::UpdateVersion = GameConfig::BaseGameVersion;
        GameHotFixProxy::inst().OnEnter();
        // Clearing after OnEnter() leaves the fixture's listener as the sole one. `patches`
        // therefore holds the latest announced list, and nothing else reacts to it.
        GameHotFixProxy::inst().PatchesArrived.clear();
        GameHotFixProxy::inst().PatchesArrived.add(engine::Action<const std::vector<PatchItem>&>(
            [this](const std::vector<PatchItem>& all) { patches = all; }));
    }
    // The listener captures `this`, so it has to go before the fixture does. The flags are
    // process-wide and would otherwise switch updates on for tests that expect none.
    ~Updates() override {
        GameHotFixProxy::inst().OnExit();
        GameHotFixProxy::inst().PatchesArrived.clear();
        GameConfig::m_IsAssetBundle = GameConfig::m_IsHotFixLua = false;
        GameConfig::UpdateVersion = 0;
    }

    void serveFile(const std::string& name, std::string_view bytes) {
        FileUtils::saveFileCheckDir(bytes, options.resources + "/" + name);
    }
    // MD5 and size come from the same bytes that serveBundle() stores, so an entry is right until
    // a test overwrites the served file by itself.
    static Json listEntry(std::string_view bytes) {
        Json entry = Json::object();
        entry.set("md5", FileUtils::GetBytesMD5(bytes));
        entry.set("size", static_cast<int>(bytes.size()));
        return entry;
    }
    void serveBundle(const std::string& name, std::string_view bytes) {
        serveFile("bundles/" + name, bytes);
        list.set(name, listEntry(bytes));
    }
    // Returns the bytes of a patch, signed in the same way as by `publish`.
    static std::string signedPatch(const std::string& module) {
        // The module's name is part of the signed text through scriptHead(). That ties the
        // signature to one module: the same bytes under another name are refused, as
        // PatchesCannotBeSwapped shows.
        return engine::SignedText::make(Bundles::scriptHead(module) + "return 'mended'", EncryptoUtils::des_key_key(),
                                        Files::read(sourceDir() + "/keys/signing.pem").value());
    }
    void servePatch(const std::string& module, const std::string& bytes) {
        // The hash covers the signed bytes and is part of the file's name, so a changed patch also
        // gets a new address.
        const std::string md5 = EncryptoUtils::MD5Encrypt(bytes);
        // A name that leads out of the folder gets a list entry but no file. Otherwise the test
        // itself would write outside the served folder.
        if (engine::isSafeRelativePath(module)) serveFile("patches/" + module + "_" + md5 + "_.bytes", bytes);
        Json entry = Json::object();
        entry.set("h", md5);
        entry.set("t", 2);
        patchList.set(module, entry);
    }

    // The order matters. The archive is first written under a plain name, because its final name
    // contains its own MD5. Then the version file is signed, which holds this name and the
    // signature of the list of bundles. Changes to `list`, `patchList` or `version` after this
    // call aren't covered by it.
    void publish() {
        serveFile("list.txt", list.dump());
        engine::Archive::write(options.resources + "/patches/list.zip", {{"vtq_patch.txt", patchList.dump()}});
        const std::string md5 = EncryptoUtils::MD5Encrypt(Files::read(options.resources + "/patches/list.zip").value());
        const std::string patches = "patches_1_" + md5 + "_.zip";
        Files::rename(options.resources + "/patches/list.zip", options.resources + "/patches/" + patches);
        const std::string key = Files::read(sourceDir() + "/keys/publishing.pem").value();
        // The signature is made from the same dump that went into list.txt. A single different
        // byte in the served list makes it invalid.
        serveVersionFile(R"({"TargetVersion":)" + std::to_string(version) +
                             R"(,"ABFolderPath":"{server}bundles/","ABMatchFilePath":"{server}list.txt",)" +
                             R"("ABMatchFileSignature":")" + engine::Signature::make(list.dump(), key) +
                             R"(","FixPath":"{server}patches/","FixPatch":")" + patches + R"(","Policy":1})",
                         key);
    }
    // The signed text is the remote folder, a line break and then the JSON. Base64 keeps the inner
    // quotes out of the outer JSON string. The key is a parameter, so that a test can also sign
    // with a key that the client doesn't accept.
    void serveVersionFile(const std::string& file, const std::string& key) {
        const std::string text = PathUtil::HOT_UPDATE_REMOTE() + "\n" + file;
        serveFile(PathUtil::HOT_UPDATE_REMOTE() + "channel.txt", R"({"Signed":")" + engine::toBase64(text) +
                                                                     R"(","Signature":")" +
                                                                     engine::Signature::make(text, key) + R"("})");
    }
    // Runs the update as at a start of the game. Returns false if it doesn't end.
    bool runUpdate(bool publishes = true) {
        // With `publishes` false, the served files stay as the test left them. Publishing would
        // overwrite a list or version file that the test has replaced on purpose.
        if (publishes) publish();
        // The proxies keep the flags of the previous run. If hotFix stayed true, the loop below
        // would end before its first frame.
        HotUpdateProxy::inst().updateEnd = GameHotFixProxy::inst().hotFix = false;
        HotUpdateProxy::inst().updateData.reset();
        HotUpdateProxy::inst().hasChanged = false;
        HotUpdateProxy::inst().notice.clear();
        // While no bundles are installed, LocalBundles::version() is 0 and the app's own version
        // wins. After an update to `newer`, the installed version does.
        GameConfig::UpdateVersion = std::max(LocalBundles::version(), GameConfig::BaseGameVersion);
        HotUpdateProxy::inst().CheckLocalData("http://127.0.0.1:" + std::to_string(server->port()) + "/res/");
        // The limit turns an update that hangs into a false result instead of a test without end.
        // With a frameTime of 0.1, the 2000 frames add up to 200.
        for (int i = 0; i < 2000 && !GameHotFixProxy::inst().hotFix; ++i) {
            server->setTime(engine::Clock::utcMilliseconds());
            // Requests run in real time while the frames advance game time, so each frame first
            // lets them catch up. The callback names the connections that the server delays on
            // purpose; waiting for those would defeat the tests of slow downloads.
            engine::HttpRequest::waitForAll([&](int port) { return server->isDelaying(port); });
            runFrame(frameTime);
            HotUpdateProxy::inst().OnUpdate();
        }
        // The loop watches just the patch stage, so the end of the bundle stage is checked here.
        // True means that the update came to an end, not that it was installed: a refused update
        // also returns true.
        return HotUpdateProxy::inst().updateEnd && GameHotFixProxy::inst().hotFix;
    }
    // A file that can't be read gives "none", so one comparison tells a missing bundle from one
    // with wrong contents.
    static std::string localFile(const std::string& key) {
        return Files::read(PathUtil::ASSET_BUNDLE_LOCAL() + key).value_or("none");
    }
    // Reads the bare preference. LocalBundles::version() also depends on the stored files and the
    // app's content and can return 0 where this doesn't.
    static int storedVersion() { return engine::Preferences::getInt("UpdateVersion"); }

    server::Options options;
    std::unique_ptr<server::Server> server;
    // Both grow with each serve call, and an entry with the same name is replaced. A test that
    // needs fewer entries assigns a new object.
    Json list = Json::object(), patchList = Json::object();
    int version = newer;
    double frameTime = 0.1;
    std::vector<PatchItem> patches;
};

// The stored pictures equal the listed ones, so just the sounds are fetched. The old bundle isn't
// in the list and must be deleted.
TEST_F(Updates, DownloadOnlyFilesThatDiffer) {
    FileUtils::saveFileCheckDir("new pictures", PathUtil::ASSET_BUNDLE_LOCAL() + pictures);
    FileUtils::saveFileCheckDir("of an earlier version", PathUtil::ASSET_BUNDLE_LOCAL() + "Textures/old.kelx");
    ASSERT_TRUE(runUpdate());
    EXPECT_EQ(localFile("Textures/old.kelx"), "none");
    EXPECT_EQ(server->fileRequestCount(".kelx"), 1) << "only the bundle that isn't stored yet may be downloaded";
    EXPECT_EQ(localFile(sounds), std::string(20000, 's'));
    EXPECT_EQ(storedVersion(), newer);
    ASSERT_EQ(patches.size(), 1u);
    EXPECT_EQ(ScriptSource::load(patches[0].path), "return 'mended'");

    // The second run offers the version that is already installed. So neither the list of bundles
    // nor the patch file is requested again, and the one patch comes from the disk.
    const int before = server->fileRequestCount();
    ASSERT_TRUE(runUpdate());
    EXPECT_EQ(server->fileRequestCount(), before + 2) << "only the version and the list of patches may be downloaded";
    EXPECT_EQ(patches.size(), 1u);
}

struct UpdateFault {
    const char* name;
    const char* file;  // that the server damages
    // A pointer to a member of InjectedFaults. It lets one test body set whichever kind of damage
    // a case names.
    double server::InjectedFaults::*share;
    const char* logText;  // expected in the log
    friend void PrintTo(const UpdateFault& one, std::ostream* out) { *out << one.name; }
};
class BrokenUpdates : public Updates, public testing::WithParamInterface<UpdateFault> {};

// The first start meets the damage and the second one a healthy server. The old pictures on disk
// show whether a refused update has already replaced something.
TEST_P(BrokenUpdates, AreRefusedAndDownloadedAtTheNextStart) {
    FileUtils::saveFileCheckDir("old pictures", PathUtil::ASSET_BUNDLE_LOCAL() + pictures);
    server::InjectedFaults bad;
    bad.file = GetParam().file;
    // A share of 1 hits every matching request, so trying again within the same start can't help.
    bad.*GetParam().share = 1;
    server->injectFaults(bad);
    ASSERT_TRUE(runUpdate());
    EXPECT_THAT(log, HasSubstr(GetParam().logText));
    // Bundles are installed before patches are fetched. Damage to a patch or to the archive of
    // patches therefore leaves the new bundles in place, while damage to the version file, the
    // list or a bundle must leave the old state with version 0.
    const bool isPatch = bad.file.find("luaHotfix") != std::string::npos || bad.file == "patches_";
    EXPECT_EQ(localFile(pictures), isPatch ? "new pictures" : "old pictures");
    EXPECT_EQ(localFile(sounds), isPatch ? std::string(20000, 's') : "none")
        << "either all bundles or none must be installed";
    EXPECT_EQ(storedVersion(), isPatch ? newer : 0);
    EXPECT_TRUE(patches.empty()) << "without its bundles, no patch may be used";

    server->injectFaults({});
    ASSERT_TRUE(runUpdate());
    EXPECT_EQ(localFile(pictures), "new pictures");
    EXPECT_EQ(storedVersion(), newer);
    EXPECT_EQ(patches.size(), 1u);
}

// The file is matched by a part of its path, for example "channel" for the version file. The two
// lost cases ask for just the file's name in the log. The lambda at the end gives each case a
// readable test name in place of an index.
INSTANTIATE_TEST_SUITE_P(
    Files, BrokenUpdates,
    testing::Values(
        UpdateFault{"CutBundle", pictures, &server::InjectedFaults::cutShare, "its MD5 isn't that of the list"},
        UpdateFault{"GarbledBundle", pictures, &server::InjectedFaults::garbleShare, "its MD5 isn't that of the list"},
        UpdateFault{"LostBundle", pictures, &server::InjectedFaults::dropShare, pictures},
        UpdateFault{"MissingBundle", pictures, &server::InjectedFaults::httpErrorShare, "HTTP status 500"},
        UpdateFault{"CutList", "list.txt", &server::InjectedFaults::cutShare,
                    "the list of bundles has no valid signature"},
        UpdateFault{"MissingList", "list.txt", &server::InjectedFaults::httpErrorShare, "HTTP status 500"},
        UpdateFault{"CutVersion", "channel", &server::InjectedFaults::cutShare, "the version file can't be read"},
        UpdateFault{"MissingVersion", "channel", &server::InjectedFaults::httpErrorShare, "HTTP status 500"},
        UpdateFault{"GarbledPatchList", "patches_", &server::InjectedFaults::garbleShare,
                    "the downloaded archive of patches is damaged"},
        UpdateFault{"CutPatch", patch, &server::InjectedFaults::cutShare, "MD5 Match failed"},
        UpdateFault{"LostPatch", patch, &server::InjectedFaults::dropShare, patch}),
    [](const auto& info) { return std::string(info.param.name); });

// A server that restarts refuses all requests for a moment.
TEST_F(Updates, SurviveAShortServerFailure) {
    // The fault is limited to nine times, and the same start must still install the update. So the
    // client has to repeat failed requests within one run.
    server->injectFaults({.httpErrorShare = 1, .file = ".kelx", .times = 9});
    ASSERT_TRUE(runUpdate());
    EXPECT_EQ(LocalBundles::version(), newer);
}

TEST_F(Updates, DoNotDelayTheStartIfTheyAreSlow) {
    // With a larger step per frame, game time gets ahead quickly and the client's patience runs
    // out after few frames.
    frameTime = 1;
    // The server holds each bundle back for 100 seconds, while the start may take less than 40.
    // runUpdate() still returns true, because giving up is a regular end. The next run, without a
    // delay, installs the same version.
    server->injectFaults({.delayShare = 1, .delaySeconds = 100, .file = ".kelx"});
    const double begin = engine::Clock::sinceStart();
    ASSERT_TRUE(runUpdate());
    EXPECT_LT(engine::Clock::sinceStart() - begin, 40);
    EXPECT_TRUE(hasLogged("the update downloads too slowly"));
    EXPECT_EQ(localFile(pictures), "none");
    server->injectFaults({});
    ASSERT_TRUE(runUpdate());
    EXPECT_EQ(LocalBundles::version(), newer);
}

TEST_F(Updates, AreRefusedIfMoreBytesArriveThanListed) {
    // This replaces the file but not its list entry, which still gives the 12 bytes of "new
    // pictures" while 1000 arrive. The sounds are intact but must not be installed either, since a
    // version is taken whole or not at all.
    serveFile("bundles/" + std::string(pictures), std::string(1000, 'x'));
    ASSERT_TRUE(runUpdate());
    EXPECT_THAT(log, HasSubstr("the download is larger than expected"));
    EXPECT_EQ(localFile(sounds), "none");
}

// Some networks answer every request with their own login page.
TEST_F(Updates, AListWithoutBundlesIsIgnored) {
    ASSERT_TRUE(runUpdate());
    // The first run installed `newer`, so there is something to lose. The version file now offers
    // the next version correctly; just the list is replaced, and that has to happen after
    // publish(), which writes list.txt itself.
    ++version;
    publish();
    serveFile("list.txt", R"({"error":"log in first"})");
    ASSERT_TRUE(runUpdate(false));
    EXPECT_EQ(localFile(pictures), "new pictures");
    EXPECT_EQ(LocalBundles::version(), newer);
}

TEST_F(Updates, WriteNothingOutsideTheirFolders) {
    // The preferences lie directly in the persistent folder. The entries below aim at this file
    // both as a bundle and as a patch.
    const std::string outside = Files::persistentFolder() + "/preferences.json";
    const std::string before = Files::read(outside).value_or("");
    list.set("../preferences.json", listEntry("{}"));
    list.set("/tmp/halfboard.kelx", listEntry("{}"));
    // The file does exist on the server. A request count of 0 at the end thus proves that the
    // client refused the path itself and didn't just fail to find the file.
    serveFile("preferences.json", "{}");
    servePatch("../../escaped", "{}");
    servePatch("preferences", "{}");
    ASSERT_TRUE(runUpdate());
    EXPECT_THAT(log, HasSubstr("its path leads out of the folder: ../preferences.json"));
    EXPECT_THAT(log, HasSubstr("its path leads out of the folder: /tmp/halfboard.kelx"));
    EXPECT_THAT(log, HasSubstr("its path isn't in the folder of patches: ../../escaped"));
    EXPECT_THAT(log, HasSubstr("its path isn't in the folder of patches: preferences"));
    EXPECT_NE(Files::read(outside), "{}");
    // A refused entry is skipped by itself: the proper patch from the fixture still arrives.
    EXPECT_EQ(patches.size(), 1u);
    EXPECT_EQ(server->fileRequestCount("preferences"), 0);
}

TEST_F(Updates, LeaveOneWholeVersionEvenIfTheGameIsKilled) {
    using namespace std::chrono;
    // In each round, all four bundles contain the number of their version. A mixture of two
    // versions then shows up as soon as two files differ.
    const std::vector<std::string> names = {pictures, sounds, "UIRes/a.kelx", "UIRes/b.kelx"};
    microseconds fullDuration{};  // duration of a start that isn't killed
    // Runs one start of the game in a child process and, if asked, kills it after a percentage of
    // the last full duration. For example, 25 percent of 400 ms kills it after 100 ms.
    const auto runGame = [&](bool isKilled, int percent) {
        // Close the server during fork(): a process that is forked while other threads run may wait forever for a lock
        // that one of them held.
        server->setReachable(false);
        int serverIsUp[2];
        ASSERT_EQ(pipe(serverIsUp), 0);
        const pid_t game = fork();
        if (game == 0) {
            // read() returns 0 once every write end is closed. The child has to close its own
            // copy, or it would wait for itself forever.
            close(serverIsUp[1]);
            char end;
            // The child starts its update after the parent has closed the pipe. _exit() skips
            // destructors and exit handlers, so the child can't tear down the fixture that the
            // parent still uses.
            _exit(read(serverIsUp[0], &end, 1) == 0 && runUpdate(false) ? 0 : 1);
        }
        // The server must be reachable before the pipe closes, because this is the child's signal
        // to send its first request.
        server->setReachable(true);
        close(serverIsUp[0]);
        close(serverIsUp[1]);
        const auto begin = steady_clock::now();
        if (isKilled) {
            std::this_thread::sleep_for(fullDuration * percent / 100);
            kill(game, SIGKILL);
        }
        waitpid(game, nullptr, 0);
        if (!isKilled) fullDuration = duration_cast<microseconds>(steady_clock::now() - begin);
        // The child stored the version in the preferences on disk, and the parent still has its
        // older copy in memory.
        engine::Preferences::reload();
    };
    // The fixed seed repeats the same percentages in each run of the test.
    std::mt19937 random(7);
    // Round 0 isn't killed, because it measures the first full duration. The later rounds are
    // killed somewhere between 0 and 99 percent of it.
    for (int i = 0; i < 12; ++i) {
        ++version;
        list = patchList = Json::object();
        for (const std::string& name : names) serveBundle(name, std::to_string(version));
        publish();
        runGame(i > 0, static_cast<int>(random() % 100));
        // After a kill, the old or the new version may be in use, and both are fine as long as all
        // files agree. Version 0 means that the stored files aren't used, so their contents don't
        // matter.
        const bool isUsed = LocalBundles::version() > 0;
        for (const std::string& name : names) EXPECT_TRUE(!isUsed || localFile(name) == localFile(pictures)) << i;
        // The next undisturbed start must complete the update whatever the kill left behind. It
        // also measures the duration for the next round.
        runGame(false, 0);
        ASSERT_EQ(LocalBundles::version(), version);
        for (const std::string& name : names) ASSERT_EQ(localFile(name), std::to_string(version));
    }
}

TEST_F(Updates, StoredPatchesDoNotWaitForTheNetwork) {
    ASSERT_TRUE(runUpdate());
    const int before = server->fileRequestCount();
    std::vector<int> requestsSoFar;
    // This listener is called in addition to the fixture's. It notes how many requests the server
    // had seen at each announcement: 1 is the version file alone, 2 includes the list of patches.
    GameHotFixProxy::inst().PatchesArrived.add(engine::Action<const std::vector<PatchItem>&>(
        [&](const std::vector<PatchItem>& all) { requestsSoFar.push_back(server->fileRequestCount() - before); }));
    ASSERT_TRUE(runUpdate());
    EXPECT_THAT(requestsSoFar, testing::ElementsAre(1, 2))
        << "stored patches must come at once, and again with the server's list";
}

// A correctly signed patch is served under the name of another one.
TEST_F(Updates, PatchesCannotBeSwapped) {
    // servePatch() computes the hash from these very bytes, so hash and signature are both right.
    // Just the module name inside the signed text gives the swap away.
    servePatch("luaHotfix/ui/ShopView", signedPatch(patch));
    ASSERT_TRUE(runUpdate());
    ASSERT_EQ(patches.size(), 1u);
    EXPECT_EQ(patches[0].path, patch);
}

TEST_F(Updates, DownloadOnlyChangedPatches) {
    servePatch("luaHotfix/ui/ShopView", signedPatch("luaHotfix/ui/ShopView"));
    ASSERT_TRUE(runUpdate());
    ++version;
    servePatch("luaHotfix/ui/SettingView", signedPatch("luaHotfix/ui/SettingView"));
    ASSERT_TRUE(runUpdate());
    EXPECT_EQ(patches.size(), 3u);
    // The first run fetches MailView and ShopView, the second one just SettingView. That makes 3
    // requests; fetching everything again would make 5.
    EXPECT_EQ(server->fileRequestCount(".bytes"), 3);
}

// An attacker between player and server has all files that we have ever signed, and keys of their own.
TEST_F(Updates, AcceptOnlyOurSignature) {
    const std::string channel = PathUtil::HOT_UPDATE_REMOTE() + "channel.txt";
    const auto servedVersionFile = [&] { return Files::read(options.resources + "/" + channel).value(); };
    // Publishes `newer` without installing it, to keep a version file that is correctly signed but
    // outdated by the time it is offered again.
    publish();
    const std::string old = servedVersionFile();
    ++version;
    ASSERT_TRUE(runUpdate());
    ASSERT_EQ(LocalBundles::version(), newer + 1);

    ASSERT_EQ(std::system(("'" + sourceDir() + "/tools/keys' " + folder + "/stranger").c_str()), 0);
    const std::string attackerKey = Files::read(folder + "/stranger/publishing.pem").value();
    // The number is the largest 32-bit int, so a comparison of versions alone would accept this
    // file. It has to fail at its signature.
    const std::string forgedVersion = R"({"TargetVersion":2147483647,"ABFolderPath":"{server}bundles/",)"
                                      R"("ABMatchFilePath":"{server}list.txt","FixPath":"","FixPatch":""})";
    serveVersionFile(forgedVersion, attackerKey);
    const std::string foreign = servedVersionFile();
    list = Json::object();
    serveBundle(pictures, "a stranger's pictures");
    // The three files are one without any signature, one signed with a foreign key and one that is
    // genuine but older than the installed version.
    const struct {
        std::string file;
        const char* why;
    } tries[] = {{forgedVersion, "the version file has no valid signature"},
                 {foreign, "the version file has no valid signature"},
                 {old, "is older than the newest one"}};
    for (const auto& [file, why] : tries) {
        serveFile(channel, file);
        serveFile("list.txt", list.dump());
        ASSERT_TRUE(runUpdate(false));
        EXPECT_THAT(log, HasSubstr(why));
        EXPECT_EQ(localFile(pictures), "new pictures");
        EXPECT_EQ(patches.size(), 1u) << "the installed patches must stay";
    }
    // The genuine version file comes with the attacker's list of bundles.
    ++version;
    // publish() signs the list as it is at this moment. The list written below differs from it, so
    // the version file is accepted and the list isn't.
    publish();
    list = Json::object();
    serveBundle(pictures, "other pictures");
    serveFile("list.txt", list.dump());
    ASSERT_TRUE(runUpdate(false));
    EXPECT_THAT(log, HasSubstr("the list of bundles has no valid signature"));
    EXPECT_EQ(localFile(pictures), "new pictures");
    // This run publishes the new list together with its signature. The version number is the same
    // as in the refused attempt, so a refusal must not mark the version as done.
    ASSERT_TRUE(runUpdate());
    EXPECT_EQ(localFile(pictures), "other pictures") << "the genuine update must be installed afterwards";
}

TEST_F(Updates, AreRemovedIfTheGameDoesNotStartWithThem) {
    ASSERT_TRUE(runUpdate());
    // A start that is confirmed by hasStarted() doesn't count against the update.
    LocalBundles::beginStart();
    LocalBundles::hasStarted();
    // Two starts in a row without hasStarted() are tolerated. The third beginStart() gives up the
    // installed version, and version() falls to 0.
    for (int i = 0; i < 2; ++i) {
        LocalBundles::beginStart();
        EXPECT_EQ(LocalBundles::version(), newer) << i;
    }
    LocalBundles::beginStart();
    EXPECT_EQ(LocalBundles::version(), 0);
    ASSERT_TRUE(runUpdate());
    EXPECT_LT(LocalBundles::version(), newer) << "a version that stopped the start must not be installed again";
    EXPECT_THAT(log, HasSubstr("the game failed to start with it"));
    ++version;
    ASSERT_TRUE(runUpdate());
    EXPECT_EQ(LocalBundles::version(), newer + 1) << "the next version must be installed";
}

TEST_F(Updates, StayIfTheServerOffersAnOlderVersion) {
    ASSERT_TRUE(runUpdate());
    // The older version has other pictures and no patches at all. Neither may replace what is
    // installed, so one patch must remain.
    list = patchList = Json::object();
    serveBundle(pictures, "older pictures");
    --version;
    ASSERT_TRUE(runUpdate());
    EXPECT_EQ(localFile(pictures), "new pictures");
    EXPECT_EQ(patches.size(), 1u);
}

// The game then uses the bundles that belong to the app.
TEST_F(Updates, AreIgnoredIfBrokenOrOfAnotherApp) {
    ASSERT_TRUE(runUpdate());
    EXPECT_EQ(LocalBundles::version(), newer);
    const std::string content = Files::contentFolder();
    // A different AB_matching.txt in the content folder makes the stored bundles belong to another
    // app. They are just ignored meanwhile: once the folder is set back, the same version is valid
    // again.
    FileUtils::saveFileCheckDir("{}", folder + "/other/AB_matching.txt");
    Files::setContentFolder(folder + "/other");
    EXPECT_EQ(LocalBundles::version(), 0);
    Files::setContentFolder(content);
    EXPECT_EQ(LocalBundles::version(), newer);
    // Emptying a single stored bundle is enough to make the whole version unusable.
    Files::write(PathUtil::ASSET_BUNDLE_LOCAL() + pictures, "");
    EXPECT_EQ(LocalBundles::version(), 0);
}

// A damaged storage cell breaks a picture. The next start downloads its bundle again.
TEST_F(Updates, ReplaceABundleWithABrokenAsset) {
    // The entry has to keep its full length in the archive, so that byte 500 lies within the text.
    // The changed byte leaves the file's size as it was, and the damage shows when the asset is
    // read.
    engine::Archive::write(folder + "/made.kelx", {{"one.txt", std::string(1000, 'x'), false}});
    const std::string bundle = Files::read(folder + "/made.kelx").value();
    list = Json::object();
    serveBundle(pictures, bundle);
    ASSERT_TRUE(runUpdate());
    std::string damaged = bundle;
    damaged[500] = 'y';
    Files::write(PathUtil::ASSET_BUNDLE_LOCAL() + pictures, damaged);
    // Closes the bundle, so that the next access opens the damaged file from the disk. The second
    // call does the same before the update replaces it.
    AssetBundleManager::inst().UnloadAllAssetBundle();
    EXPECT_FALSE(
        AssetBundleManager::inst().GetAssetBundle(ABType::Textures, "Textures/headicon")->LoadTextAsset("one", false));
    AssetBundleManager::inst().UnloadAllAssetBundle();
    // The version on the server hasn't changed, so the replacement can't come from an ordinary
    // newer update.
    ASSERT_TRUE(runUpdate());
    EXPECT_EQ(localFile(pictures), bundle);
}

// Scripts without our signature don't run, even if they arrived undamaged.
TEST_F(Updates, ScriptsNeedOurSignature) {
    const std::string module = "luaHotfix/ui/ShopView", script = signedPatch(module);
    const std::string_view cipher = EncryptoUtils::des_key_key();
    // Stores the bytes in the place of ShopView and returns either the script's text or the
    // error's text. So one comparison serves good and bad files.
    const auto load = [&](const std::string& bytes) -> std::string {
        FileUtils::saveFileCheckDir(bytes, Files::persistentFolder() + "/luaHotfix/ui/ShopView.bytes");
        try {
            return ScriptSource::load("luaHotfix/ui/ShopView").value();
        } catch (const std::runtime_error& fault) {
            return fault.what();
        }
    };
    EXPECT_EQ(load(script), "return 'mended'");
    ASSERT_EQ(std::system(("'" + sourceDir() + "/tools/keys' " + folder + "/stranger").c_str()), 0);
    const std::string attackerKey = Files::read(folder + "/stranger/signing.pem").value();
    // The first two files are shorter than the 128 bytes at the front that hold the signature. The
    // third keeps its length and text but loses these bytes, the fourth is signed with a foreign
    // key, and the last is genuine but names MailView.
    for (const auto& [bytes, why] : std::vector<std::pair<std::string, const char*>>{
             {script.substr(0, 100), "the file is incomplete"},
             {"return 'plain text'", "the file is incomplete"},
             {std::string(128, '\0') + script.substr(128), "signature is invalid"},
             {engine::SignedText::make("return 'mine'", cipher, attackerKey), "signature is invalid"},
             {signedPatch("luaHotfix/ui/MailView"), "the file holds another script"}})
        EXPECT_THAT(load(bytes), testing::AllOf(HasSubstr("luaHotfix/ui/ShopView can't be used"), HasSubstr(why)));
    // A name that leads out of the folder and a module that doesn't exist both give an empty
    // result, whereas a file that is present but unusable throws.
    EXPECT_FALSE(ScriptSource::load("luaHotfix/../../preferences"));
    EXPECT_FALSE(ScriptSource::load("Manager.Missing"));
}

TEST_F(Updates, ALogOutMakesUnloadedUiBundlesAvailableAgain) {
    const std::string key = Bundles::key("UIRes/Probe");
    FileUtils::checkAndCreateFileDirectory(PathUtil::ASSET_BUNDLE_LOCAL() + key);
    engine::Archive::write(PathUtil::ASSET_BUNDLE_LOCAL() + key, {{"a.txt", "text"}});
    GameConfig::UpdateVersion = newer;
    AssetBundleManager& bundles = AssetBundleManager::inst();
    ASSERT_TRUE(bundles.GetAssetBundle(ABType::UIRes, "UIRes/Probe"));
    // After this call the manager refuses the bundle, although its file is still on the disk.
    // RemoveAllUIAssetBundle() lifts the refusal, and the bundle can be opened again.
    bundles.UnloadAssetBundle(key);
    ASSERT_FALSE(bundles.GetAssetBundle(ABType::UIRes, "UIRes/Probe"));
    bundles.RemoveAllUIAssetBundle();
    EXPECT_TRUE(bundles.GetAssetBundle(ABType::UIRes, "UIRes/Probe"));
}

}  // namespace

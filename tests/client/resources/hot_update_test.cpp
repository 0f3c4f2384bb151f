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

constexpr int newer = GameConfig::BaseGameVersion + 1;
constexpr const char* pictures = "Textures/headicon.kelx";
constexpr const char* sounds = "Musics/musics.kelx";
constexpr const char* patch = "luaHotfix/ui/MailView";

// A resource server with two bundles and one patch, and the client's updates alone.
class Updates : public ClientTest {
  protected:
    Updates() {
        options.quiet = true;
        options.port = 0;
        options.resources = folder + "/served";
        server = std::make_unique<server::Server>(options);
        server->start();
        putPatch(patch, sealed(patch));
        putBundle(pictures, "new pictures");
        putBundle(sounds, std::string(20000, 's'));
        GameConfig::m_IsAssetBundle = GameConfig::m_IsHotFixLua = true;
        GameConfig::UpdateVersion = GameConfig::BaseGameVersion;
        GameHotFixProxy::inst().OnEnter();
        GameHotFixProxy::inst().PatchesArrived.clear();
        GameHotFixProxy::inst().PatchesArrived.add(engine::Action<const std::vector<PatchItem>&>(
            [this](const std::vector<PatchItem>& all) { patches = all; }));
    }
    ~Updates() override {
        GameHotFixProxy::inst().OnExit();
        GameHotFixProxy::inst().PatchesArrived.clear();
        GameConfig::m_IsAssetBundle = GameConfig::m_IsHotFixLua = false;
        GameConfig::UpdateVersion = 0;
    }

    void put(const std::string& name, std::string_view bytes) {
        FileUtils::saveFileCheckDir(bytes, options.resources + "/" + name);
    }
    static Json about(std::string_view bytes) {
        Json entry = Json::object();
        entry.set("md5", FileUtils::GetBytesMD5(bytes));
        entry.set("size", static_cast<int>(bytes.size()));
        return entry;
    }
    void putBundle(const std::string& name, std::string_view bytes) {
        put("bundles/" + name, bytes);
        list.set(name, about(bytes));
    }
    // As `publish` signs it.
    static std::string sealed(const std::string& module) {
        return engine::SignedText::make(Bundles::scriptHead(module) + "return 'mended'", EncryptoUtils::des_key_key(),
                                        Files::read(keysDir() + "/signing.pem").value());
    }
    void putPatch(const std::string& module, const std::string& bytes) {
        const std::string md5 = EncryptoUtils::MD5Encrypt(bytes);
        if (engine::staysInside(module)) put("patches/" + module + "_" + md5 + "_.bytes", bytes);
        Json entry = Json::object();
        entry.set("h", md5);
        entry.set("t", 2);
        patchList.set(module, entry);
    }

    void publish() {
        put("list.txt", list.dump());
        engine::Archive::write(options.resources + "/patches/list.zip", {{"vtq_patch.txt", patchList.dump()}});
        const std::string md5 = EncryptoUtils::MD5Encrypt(Files::read(options.resources + "/patches/list.zip").value());
        const std::string patches = "patches_1_" + md5 + "_.zip";
        Files::rename(options.resources + "/patches/list.zip", options.resources + "/patches/" + patches);
        const std::string key = Files::read(keysDir() + "/publishing.pem").value();
        announce(R"({"TargetVersion":)" + std::to_string(version) +
                     R"(,"ABFolderPath":"{server}bundles/","ABMatchFilePath":"{server}list.txt",)" +
                     R"("ABMatchFileSignature":")" + engine::Signature::make(list.dump(), key) +
                     R"(","FixPath":"{server}patches/","FixPatch":")" + patches + R"(","Policy":1})",
                 key);
    }
    void announce(const std::string& file, const std::string& key) {
        const std::string text = PathUtil::HOT_UPDATE_REMOTE() + "\n" + file;
        put(PathUtil::HOT_UPDATE_REMOTE() + "channel.txt", R"({"Signed":")" + engine::toBase64(text) +
                                                               R"(","Signature":")" +
                                                               engine::Signature::make(text, key) + R"("})");
    }
    // One start of the game; false when an update never ends.
    bool start(bool publishes = true) {
        if (publishes) publish();
        HotUpdateProxy::inst().updateEnd = GameHotFixProxy::inst().hotFix = false;
        HotUpdateProxy::inst().updateData.reset();
        HotUpdateProxy::inst().hasChanged = false;
        HotUpdateProxy::inst().notice.clear();
        GameConfig::UpdateVersion = std::max(LocalBundles::version(), GameConfig::BaseGameVersion);
        HotUpdateProxy::inst().CheckLocalData("http://127.0.0.1:" + std::to_string(server->port()) + "/res/");
        for (int i = 0; i < 2000 && !GameHotFixProxy::inst().hotFix; ++i) {
            engine::HttpRequest::waitForAny(50);
            frame(frameTime);
            HotUpdateProxy::inst().OnUpdate();
        }
        return HotUpdateProxy::inst().updateEnd && GameHotFixProxy::inst().hotFix;
    }
    static std::string local(const std::string& key) {
        return Files::read(PathUtil::ASSET_BUNDLE_LOCAL() + key).value_or("none");
    }
    static int storedVersion() { return engine::Preferences::getInt("UpdateVersion"); }

    server::Options options;
    std::unique_ptr<server::Server> server;
    Json list = Json::object(), patchList = Json::object();
    int version = newer;
    double frameTime = 0.1;
    std::vector<PatchItem> patches;
};

TEST_F(Updates, FetchWhatDiffersAndNothingTwice) {
    FileUtils::saveFileCheckDir("new pictures", PathUtil::ASSET_BUNDLE_LOCAL() + pictures);
    FileUtils::saveFileCheckDir("of an earlier version", PathUtil::ASSET_BUNDLE_LOCAL() + "Textures/old.kelx");
    ASSERT_TRUE(start());
    EXPECT_EQ(local("Textures/old.kelx"), "none");
    EXPECT_EQ(server->fileCount(".kelx"), 1) << "one was here already";
    EXPECT_EQ(local(sounds), std::string(20000, 's'));
    EXPECT_EQ(storedVersion(), newer);
    ASSERT_EQ(patches.size(), 1u);
    EXPECT_EQ(ScriptSource::load(patches[0].path), "return 'mended'");

    const int before = server->fileCount();
    ASSERT_TRUE(start());
    EXPECT_EQ(server->fileCount(), before + 2) << "the version and the list of patches";
    EXPECT_EQ(patches.size(), 1u);
}

struct Fault {
    const char* name;
    const char* file;  // that goes wrong
    double server::Misbehaviour::*share;
    const char* told;  // in the log
    friend void PrintTo(const Fault& one, std::ostream* out) { *out << one.name; }
};
class BrokenUpdates : public Updates, public testing::WithParamInterface<Fault> {};

TEST_P(BrokenUpdates, AreRefusedAndFetchedAtTheNextStart) {
    FileUtils::saveFileCheckDir("old pictures", PathUtil::ASSET_BUNDLE_LOCAL() + pictures);
    server::Misbehaviour bad;
    bad.file = GetParam().file;
    bad.*GetParam().share = 1;
    server->misbehave(bad);
    ASSERT_TRUE(start());
    EXPECT_THAT(log, HasSubstr(GetParam().told));
    const bool isPatch = bad.file.find("luaHotfix") != std::string::npos || bad.file == "patches_";
    EXPECT_EQ(local(pictures), isPatch ? "new pictures" : "old pictures");
    EXPECT_EQ(local(sounds), isPatch ? std::string(20000, 's') : "none") << "all or nothing";
    EXPECT_EQ(storedVersion(), isPatch ? newer : 0);
    EXPECT_TRUE(patches.empty()) << "they belong to their bundles";

    server->misbehave({});
    ASSERT_TRUE(start());
    EXPECT_EQ(local(pictures), "new pictures");
    EXPECT_EQ(storedVersion(), newer);
    EXPECT_EQ(patches.size(), 1u);
}

INSTANTIATE_TEST_SUITE_P(
    Files, BrokenUpdates,
    testing::Values(Fault{"CutBundle", pictures, &server::Misbehaviour::cutShare, "isn't what the list promised"},
                    Fault{"GarbledBundle", pictures, &server::Misbehaviour::garbleShare,
                          "isn't what the list promised"},
                    Fault{"LostBundle", pictures, &server::Misbehaviour::dropShare, pictures},
                    Fault{"MissingBundle", pictures, &server::Misbehaviour::httpErrorShare, "HTTP status 500"},
                    Fault{"CutList", "list.txt", &server::Misbehaviour::cutShare, "the list of bundles isn't ours"},
                    Fault{"MissingList", "list.txt", &server::Misbehaviour::httpErrorShare, "HTTP status 500"},
                    Fault{"CutVersion", "channel", &server::Misbehaviour::cutShare, "the version file can't be read"},
                    Fault{"MissingVersion", "channel", &server::Misbehaviour::httpErrorShare, "HTTP status 500"},
                    Fault{"GarbledPatchList", "patches_", &server::Misbehaviour::garbleShare, "patches is garbled"},
                    Fault{"CutPatch", patch, &server::Misbehaviour::cutShare, "MD5 Match failed"},
                    Fault{"LostPatch", patch, &server::Misbehaviour::dropShare, patch}),
    [](const auto& info) { return std::string(info.param.name); });

// A server that starts anew refuses everything for a moment.
TEST_F(Updates, OutlastAShortTrouble) {
    server->misbehave({.httpErrorShare = 1, .file = ".kelx", .times = 9});
    ASSERT_TRUE(start());
    EXPECT_EQ(LocalBundles::version(), newer);
}

TEST_F(Updates, AreNotWaitedForWhenTheyCrawl) {
    frameTime = 1;
    server->misbehave({.delayShare = 1, .delaySeconds = 2, .file = ".kelx"});
    const double begin = engine::Clock::sinceStart();
    ASSERT_TRUE(start());
    EXPECT_LT(engine::Clock::sinceStart() - begin, 40);
    EXPECT_TRUE(logged("too slow to wait for"));
    EXPECT_EQ(local(pictures), "none");
    server->misbehave({});
    ASSERT_TRUE(start());
    EXPECT_EQ(LocalBundles::version(), newer);
}

TEST_F(Updates, TakeNoMoreBytesThanPromised) {
    put("bundles/" + std::string(pictures), std::string(1000, 'x'));
    ASSERT_TRUE(start());
    EXPECT_THAT(log, HasSubstr("more arrives than was promised"));
    EXPECT_EQ(local(sounds), "none");
}

// Some networks answer everything with a text of their own.
TEST_F(Updates, NeedAListThatNamesBundles) {
    ASSERT_TRUE(start());
    ++version;
    publish();
    put("list.txt", R"({"error":"log in first"})");
    ASSERT_TRUE(start(false));
    EXPECT_EQ(local(pictures), "new pictures");
    EXPECT_EQ(LocalBundles::version(), newer);
}

TEST_F(Updates, TouchNothingOutsideTheirFolders) {
    const std::string outside = Files::persistentFolder() + "/preferences.json";
    const std::string before = Files::read(outside).value_or("");
    list.set("../preferences.json", about("{}"));
    list.set("/tmp/halfboard.kelx", about("{}"));
    put("preferences.json", "{}");
    putPatch("../../escaped", "{}");
    putPatch("preferences", "{}");
    ASSERT_TRUE(start());
    EXPECT_THAT(log, HasSubstr("outside its folder: ../preferences.json"));
    EXPECT_THAT(log, HasSubstr("outside its folder: /tmp/halfboard.kelx"));
    EXPECT_THAT(log, HasSubstr("outside their folder: ../../escaped"));
    EXPECT_THAT(log, HasSubstr("outside their folder: preferences"));
    EXPECT_NE(Files::read(outside), "{}");
    EXPECT_EQ(patches.size(), 1u);
    EXPECT_EQ(server->fileCount("preferences"), 0);
}

TEST_F(Updates, LeaveOneVersionWheneverTheProgramIsKilled) {
    using namespace std::chrono;
    const std::vector<std::string> names = {pictures, sounds, "UIRes/a.kelx", "UIRes/b.kelx"};
    microseconds took{};  // by a start that goes through
    const auto play = [&](bool isKilled, int percent) {
        // A process that is split off while other threads run may wait for ever for a lock that one of them held.
        server->setReachable(false);
        int serverIsUp[2];
        ASSERT_EQ(pipe(serverIsUp), 0);
        const pid_t game = fork();
        if (game == 0) {
            close(serverIsUp[1]);
            char end;
            _exit(read(serverIsUp[0], &end, 1) == 0 && start(false) ? 0 : 1);
        }
        server->setReachable(true);
        close(serverIsUp[0]);
        close(serverIsUp[1]);
        const auto begin = steady_clock::now();
        if (isKilled) {
            std::this_thread::sleep_for(took * percent / 100);
            kill(game, SIGKILL);
        }
        waitpid(game, nullptr, 0);
        if (!isKilled) took = duration_cast<microseconds>(steady_clock::now() - begin);
        engine::Preferences::reload();
    };
    std::mt19937 chance(7);
    for (int i = 0; i < 12; ++i) {
        ++version;
        list = patchList = Json::object();
        for (const std::string& name : names) putBundle(name, std::to_string(version));
        publish();
        play(i > 0, static_cast<int>(chance() % 100));
        const bool isUsed = LocalBundles::version() > 0;
        for (const std::string& name : names) EXPECT_TRUE(!isUsed || local(name) == local(pictures)) << i;
        play(false, 0);
        ASSERT_EQ(LocalBundles::version(), version);
        for (const std::string& name : names) ASSERT_EQ(local(name), std::to_string(version));
    }
}

TEST_F(Updates, PatchesThatAreHereDontWaitForTheNetwork) {
    ASSERT_TRUE(start());
    const int before = server->fileCount();
    std::vector<int> asked;
    GameHotFixProxy::inst().PatchesArrived.add(engine::Action<const std::vector<PatchItem>&>(
        [&](const std::vector<PatchItem>& all) { asked.push_back(server->fileCount() - before); }));
    ASSERT_TRUE(start());
    EXPECT_THAT(asked, testing::ElementsAre(1, 2)) << "at once, and when the server's list is there";
}

// A patch that we did sign, in another's place.
TEST_F(Updates, PatchesCantBeSwapped) {
    putPatch("luaHotfix/ui/ShopView", sealed(patch));
    ASSERT_TRUE(start());
    ASSERT_EQ(patches.size(), 1u);
    EXPECT_EQ(patches[0].path, patch);
}

TEST_F(Updates, FetchOnlyThePatchesThatChanged) {
    putPatch("luaHotfix/ui/ShopView", sealed("luaHotfix/ui/ShopView"));
    ASSERT_TRUE(start());
    ++version;
    putPatch("luaHotfix/ui/SettingView", sealed("luaHotfix/ui/SettingView"));
    ASSERT_TRUE(start());
    EXPECT_EQ(patches.size(), 3u);
    EXPECT_EQ(server->fileCount(".bytes"), 3);
}

// Whoever stands between a player and the server has all that we ever signed, and keys of his own.
TEST_F(Updates, BelieveOurSignatureAlone) {
    const std::string channel = PathUtil::HOT_UPDATE_REMOTE() + "channel.txt";
    const auto served = [&] { return Files::read(options.resources + "/" + channel).value(); };
    publish();
    const std::string old = served();
    ++version;
    ASSERT_TRUE(start());
    ASSERT_EQ(LocalBundles::version(), newer + 1);

    ASSERT_EQ(std::system(("'" + sourceDir() + "/tools/keys' " + folder + "/stranger").c_str()), 0);
    const std::string stranger = Files::read(folder + "/stranger/publishing.pem").value();
    const std::string wanted = R"({"TargetVersion":2147483647,"ABFolderPath":"{server}bundles/",)"
                               R"("ABMatchFilePath":"{server}list.txt","FixPath":"","FixPatch":""})";
    announce(wanted, stranger);
    const std::string foreign = served();
    list = Json::object();
    putBundle(pictures, "a stranger's pictures");
    const struct {
        std::string file;
        const char* why;
    } tries[] = {{wanted, "isn't ours"}, {foreign, "isn't ours"}, {old, "is older than the last one"}};
    for (const auto& [file, why] : tries) {
        put(channel, file);
        put("list.txt", list.dump());
        ASSERT_TRUE(start(false));
        EXPECT_THAT(log, HasSubstr(why));
        EXPECT_EQ(local(pictures), "new pictures");
        EXPECT_EQ(patches.size(), 1u) << "those that are here go on";
    }
    // Our version with the stranger's list.
    ++version;
    publish();
    list = Json::object();
    putBundle(pictures, "other pictures");
    put("list.txt", list.dump());
    ASSERT_TRUE(start(false));
    EXPECT_THAT(log, HasSubstr("the list of bundles isn't ours"));
    EXPECT_EQ(local(pictures), "new pictures");
    ASSERT_TRUE(start());
    EXPECT_EQ(local(pictures), "other pictures") << "the true update arrives afterwards";
}

TEST_F(Updates, AreSetAsideWhenTheGameDoesntStartWithThem) {
    ASSERT_TRUE(start());
    LocalBundles::beginStart();
    LocalBundles::hasStarted();
    for (int i = 0; i < 2; ++i) {
        LocalBundles::beginStart();
        EXPECT_EQ(LocalBundles::version(), newer) << i;
    }
    LocalBundles::beginStart();
    EXPECT_EQ(LocalBundles::version(), 0);
    ASSERT_TRUE(start());
    EXPECT_LT(LocalBundles::version(), newer) << "the same one isn't taken again";
    EXPECT_THAT(log, HasSubstr("didn't let the game start"));
    ++version;
    ASSERT_TRUE(start());
    EXPECT_EQ(LocalBundles::version(), newer + 1) << "the mended one is";
}

TEST_F(Updates, StayWhenTheServerGoesBack) {
    ASSERT_TRUE(start());
    list = patchList = Json::object();
    putBundle(pictures, "older pictures");
    --version;
    ASSERT_TRUE(start());
    EXPECT_EQ(local(pictures), "new pictures");
    EXPECT_EQ(patches.size(), 1u);
}

// The app's own bundles serve then.
TEST_F(Updates, DontCountWhenBrokenOrOfAnotherApp) {
    ASSERT_TRUE(start());
    EXPECT_EQ(LocalBundles::version(), newer);
    const std::string content = Files::contentFolder();
    FileUtils::saveFileCheckDir("{}", folder + "/other/AB_matching.txt");
    Files::setContentFolder(folder + "/other");
    EXPECT_EQ(LocalBundles::version(), 0);
    Files::setContentFolder(content);
    EXPECT_EQ(LocalBundles::version(), newer);
    Files::write(PathUtil::ASSET_BUNDLE_LOCAL() + pictures, "");
    EXPECT_EQ(LocalBundles::version(), 0);
}

// A worn-out memory cell costs a picture in one run, and the next fetches it again.
TEST_F(Updates, ComeAgainWhenAnAssetIsFoundBroken) {
    engine::Archive::write(folder + "/made.kelx", {{"one.txt", std::string(1000, 'x'), false}});
    const std::string bundle = Files::read(folder + "/made.kelx").value();
    list = Json::object();
    putBundle(pictures, bundle);
    ASSERT_TRUE(start());
    std::string worn = bundle;
    worn[500] = 'y';
    Files::write(PathUtil::ASSET_BUNDLE_LOCAL() + pictures, worn);
    AssetBundleManager::inst().UnloadAllAssetBundle();
    EXPECT_FALSE(
        AssetBundleManager::inst().GetAssetBundle(ABType::Textures, "Textures/headicon")->LoadTextAsset("one", false));
    AssetBundleManager::inst().UnloadAllAssetBundle();
    ASSERT_TRUE(start());
    EXPECT_EQ(local(pictures), bundle);
}

// What isn't signed by us doesn't run, however well it arrived.
TEST_F(Updates, ScriptsNeedOurSignature) {
    const std::string module = "luaHotfix/ui/ShopView", script = sealed(module);
    const std::string_view cipher = EncryptoUtils::des_key_key();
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
    const std::string stranger = Files::read(folder + "/stranger/signing.pem").value();
    for (const auto& [bytes, why] : std::vector<std::pair<std::string, const char*>>{
             {script.substr(0, 100), "it is cut"},
             {"return 'plain text'", "it is cut"},
             {std::string(128, '\0') + script.substr(128), "signature is wrong"},
             {engine::SignedText::make("return 'mine'", cipher, stranger), "signature is wrong"},
             {sealed("luaHotfix/ui/MailView"), "it is another script"}})
        EXPECT_THAT(load(bytes), testing::AllOf(HasSubstr("luaHotfix/ui/ShopView is refused"), HasSubstr(why)));
    EXPECT_FALSE(ScriptSource::load("luaHotfix/../../preferences"));
    EXPECT_FALSE(ScriptSource::load("Manager.Missing"));
}

}  // namespace

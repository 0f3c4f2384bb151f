#include "client/core/system_registry.h"

#include <gmock/gmock.h>

#include "client/app/game_manager.h"
#include "client/resources/orvel_manager.h"
#include "engine/device/device.h"
#include "tests/client/client_test.h"

using testing::ElementsAre;

namespace {

// The entry object with all features, but nobody to play with.
class WholeClient : public ClientTest {
  protected:
    WholeClient() { GameManager::inst(); }
    ~WholeClient() override {
        for (IModleProx* one : registry.models()) one->OnExit();
        for (IGameSystem* one : registry.controllers()) one->OnExit();
    }
    template <class T>
    static std::vector<std::string> first(size_t count, const std::vector<T*>& all) {
        std::vector<std::string> list;
        for (T* one : all) list.push_back(className(typeid(*one)));
        list.resize(count);
        return list;
    }

    SystemRegistry& registry = SystemRegistry::inst();
};

// Who hears a reply first depends on it. New features come behind these.
TEST_F(WholeClient, FeaturesStandInTheirOrder) {
    EXPECT_THAT(first(23, registry.models()),
                ElementsAre("GateProxy", "CsvConfigProxy", "AccountProx", "ItemProxy", "heroProxy", "gameDataPorx",
                            "TaskDataProx", "ShopProxy", "OpenBoxProxy", "BattleMainProxy", "AchieveDataPorx",
                            "GuildProxy", "PvpDataProxy", "TalentProxy", "HotUpdateProxy", "GameHotFixProxy",
                            "ActivityProxy", "ServerEventProxy", "MailProxy", "ExpeditionProxy", "FriendProxy",
                            "ActivityTaskProxy", "SkillBase"));
    EXPECT_THAT(first(17, registry.controllers()),
                ElementsAre("AccountSys", "ShopSys", "BattleMainSys", "HeroSys", "TaskSys", "GuildSys", "GuideSys",
                            "TalentSys", "LoadingSys", "BaseHomeSys", "GameAdManager", "ErrorLogReportSys",
                            "ActivitySys", "MailSys", "ExpeditionSys", "FriendSys", "AutoPopViewSys"));
}

// On a desktop the A key stands for the phone's back key.
TEST_F(WholeClient, TheAKeyIsALetterWhileAFieldIsEdited) {
    const auto asksToExit = [] {
        engine::Device::sendKey({engine::Key::A});
        frame();
        const std::vector<std::string>& calls = engine::NativeSdk::calls();
        return std::find(calls.begin(), calls.end(), "QuitGame") != calls.end();
    };
    engine::Device::beginTyping({});
    EXPECT_FALSE(asksToExit());
    engine::Device::endTyping();
    EXPECT_TRUE(asksToExit());
}

// Also what a feature only inherits is replaced under its own name, and goes with its patches.
TEST_F(WholeClient, ScriptsFillTheStepsOfFeatures) {
    OrvelManager& scripts = OrvelManager::inst();
    scripts.DoString(R"(
        steps = 0
        patch('ShopProxy', 'OnUpdate', function(self) steps = steps + 1 original() end))",
                     "test");
    const auto steps = [&] { return scripts.GetGlobal("steps").as<int>(); };
    frame();
    frame();
    const int before = steps();
    EXPECT_GT(before, 0);
    SystemRegistry::inst().RegistryTSingleHotFix();
    scripts.DoString("ShopProxy:Release()", "test");
    frame();
    EXPECT_EQ(steps(), before);
    scripts.Dispose();
}

}  // namespace

/*
 * Starts the client with its registered features and checks how they work together: their order,
 * the exit key and patches from scripts. The fixture creates the game manager, and the registry
 * then lists the models and controllers. Key presses and script patches take effect only when a
 * frame runs, so the tests run frames between an action and its check.
 */
#include "client/core/system_registry.h"

#include <gmock/gmock.h>

#include "client/app/game_manager.h"
#include "client/resources/orvel_manager.h"
#include "engine/device/device.h"
#include "tests/client/client_test.h"

using testing::ElementsAre;

namespace {

// The client with all its features, but without a server.
class WholeClient : public ClientTest {
  protected:
    WholeClient() { GameManager::inst(); }
    // The features are left here, before the base fixture is torn down.
    ~WholeClient() override {
        for (IModleProx* one : registry.models()) one->OnExit();
        for (IGameSystem* one : registry.controllers()) one->OnExit();
    }
    // Gives the names of the objects' actual classes, not of the interface. If there are fewer
    // than `count`, resize() adds empty names, so the comparison fails with a readable list.
    template <class T>
    static std::vector<std::string> first(size_t count, const std::vector<T*>& all) {
        std::vector<std::string> list;
        for (T* one : all) list.push_back(className(typeid(*one)));
        list.resize(count);
        return list;
    }

    SystemRegistry& registry = SystemRegistry::inst();
};

// Replies reach the features in this order. New features are added behind these.
TEST_F(WholeClient, FeaturesAreRegisteredInTheirOrder) {
    // Only the first 23 are compared, so a model added at the end doesn't break the test.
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

// On a desktop, the A key replaces the phone's back key.
TEST_F(WholeClient, TheAKeyIsALetterWhileATextFieldHasTheFocus) {
    // This searches the calls recorded so far, not just those of the last frame. The case that
    // expects no exit must therefore come first.
    const auto asksToExit = [] {
        engine::Device::sendKey({engine::Key::A});
        runFrame();
        const std::vector<std::string>& calls = engine::SimulatedSdk::calls();
        return std::find(calls.begin(), calls.end(), "QuitGame") != calls.end();
    };
    engine::Device::beginTyping({});
    EXPECT_FALSE(asksToExit());
    engine::Device::endTyping();
    EXPECT_TRUE(asksToExit());
}

// ShopProxy only inherits OnUpdate(), but the method can be patched for this class alone. ShopProxy:Release() removes
// the patch.
TEST_F(WholeClient, ScriptsCanPatchAnInheritedUpdate) {
    OrvelManager& scripts = OrvelManager::inst();
    // The patch counts its calls and then runs the original, so the feature still gets its update.
    scripts.DoString(R"(
        steps = 0
        patch('ShopProxy', 'OnUpdate', function(self) steps = steps + 1 original() end))",
                     "test");
    const auto steps = [&] { return scripts.GetGlobal("steps").as<int>(); };
    runFrame();
    runFrame();
    // The count is remembered instead of being compared with 2, and after the release it must not
    // grow any more.
    const int before = steps();
    EXPECT_GT(before, 0);
    SystemRegistry::inst().RegistryTSingleHotFix();
    scripts.DoString("ShopProxy:Release()", "test");
    runFrame();
    EXPECT_EQ(steps(), before);
    // The script state goes last, because steps() reads from it.
    scripts.Dispose();
}

}  // namespace

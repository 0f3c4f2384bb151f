// Scripts change the running game, and broken ones don't stop it.
#include "client/core/event_ctrl.h"
#include "client/core/time_utils.h"
#include "client/heroes/talent_proxy.h"
#include "client/lobby/battle_main_proxy.h"
#include "client/lobby/battle_main_sys.h"
#include "client/net/net_manager.h"
#include "client/resources/orvel_manager.h"
#include "client/ui/float_tips_controller.h"
#include "client/ui/ui_window_manager.h"
#include "common/messages/activities.h"
#include "common/messages/guild.h"
#include "engine/base/loop.h"
#include "engine/render/canvas.h"
#include "engine/render/render_texture.h"
#include "engine/scene/camera.h"
#include "engine/scene/node.h"
#include "engine/toolkit/graph.h"
#include "engine/toolkit/root.h"
#include "tests/play/play_test.h"
#include "tests/play/scripted_fight.h"
#include "tests/server/fight/random_line.h"

#include <gmock/gmock.h>

// Hands the text to the one OrvelManager of the running game, so globals, patches and listeners
// set by one script are still there for the next one. It returns nothing. A test that has to know
// whether a script got to its end therefore reads a global that the script sets, or checks the
// effect in the game.
static void runScript(const std::string& text) {
    OrvelManager::inst().DoString(text, "test");
}

TEST_F(PlayTest, TheExampleScriptsWork) {
    TestGame& game = start();
    ASSERT_TRUE(game.enterGame());
    game.runDebugCommands({"chest 10201"});
    BattleMainSys::inst().GetBattleChestInfo(0);
    // The next step taps the chest, so the test first waits up to 10 seconds for the proxy to hold
    // one at position 1. A chestId of 0 stands for an empty place.
    ASSERT_TRUE(game.waitFor([] { return BattleMainProxy::inst().GetBattleChestByPosition(1)->chestId != 0; }, 10));

    runScript("require 'Examples.PriceText'");
    ASSERT_TRUE(game.tap("BattleMainView/n52"));
    game.run(0.5);
    EXPECT_TRUE(game.text("ChestInfoView/unlocakPrice").starts_with("only ")) << game.saveScreenshot("price");
    game.pressBack();

    runScript("require 'Examples.FixedMethod'");
    // Both an empty and an ordinary text go through the tips after the example is loaded. Nothing
    // is expected of the tips themselves; the calls only have to get through.
    FloatTipsController::inst().ShowTips("");
    FloatTipsController::inst().ShowTips("Hello");

    // The example opens its window at the next login.
    runScript("require 'Examples.NewWindow'");
    // Hiding and showing MainView takes the place of a real login here, so the test needs no
    // log-out.
    uiWindowManager::inst().HideWindow("MainView", true);
    ASSERT_TRUE(uiWindowManager::inst().ShowWindow("MainView"));
    game.run(0.5);
    const auto& windows = engine::ui::Root::inst().children();
    // The example's window is recognised by its sorting order of 500. Its name is read from the
    // widget afterwards, to build the path of the button.
    const auto made = std::ranges::find(windows, 500, &engine::ui::Widget::sortingOrder);
    ASSERT_TRUE(made != windows.end()) << game.saveScreenshot("greeting");
    const auto* greeting = dynamic_cast<engine::ui::Window*>(*made);
    // The cast gives null if the widget isn't a window, so `greeting` is checked before its
    // content is used.
    ASSERT_TRUE(greeting && greeting->contentPane()->child("okBtn")) << game.saveScreenshot("greeting");
    game.saveScreenshot("greeting");
    EXPECT_TRUE(game.tap(greeting->name + "/okBtn"));
    game.run(0.5);
    EXPECT_TRUE(game.shows("MainView/botomlist/1"));
}

// Only the script shows this offer, a rebate for players of the beta.
TEST_F(PlayTest, AScriptShowsAnOfferOfTheServer) {
    TestGame& game = start();
    ASSERT_TRUE(game.enterGame());
    const std::string offer = "BattleMainView/rebateBtn";
    // A second passes before the check, so that an offer which shows up late would be noticed as
    // well.
    game.run(1);
    EXPECT_FALSE(game.shows(offer));

    GC_Activity_Data_Rspd activities;
    activities.timestamp = static_cast<int>(TimeUtils::ServerTime());
    using State = EPublicBetaRewardState;
    activities.publicBeta = {.opening = 1, .status = 1, .payMoney = 3000, .totalGem = 6000};
    // The order decides the rows of the list: row 0 is a claimed reward, row 1 can be claimed, and
    // rows 2 to 4 are inactive. The checks below address rows 0 and 1 by number, so further states
    // belong at the end.
    for (const State state : {State::Rewarded, State::Active, State::Inactive, State::Inactive, State::Inactive})
        activities.publicBeta.rewardList.push_back({1, state, {{3, 1200}}});
    // The message goes straight to the client's event hub, as if the server had replied. The
    // server itself knows nothing of this offer.
    EventCtrl::inst().ServerRspd(activities);
    ASSERT_TRUE(game.tap(offer)) << game.saveScreenshot("rebate offer");
    game.run(1);
    // The window's name comes from the script, so the test takes the last child of the root, which
    // is the window just opened.
    const std::string window = engine::ui::Root::inst().children().back()->name;
    EXPECT_EQ(game.text(window + "/n41/1/gemCount"), "1,200") << game.saveScreenshot("rebate");
    EXPECT_FALSE(game.shows(window + "/n41/0/cliamBtn")) << "a claimed reward must have no button";
    ASSERT_TRUE(game.tap(window + "/n41/1/cliamBtn"));
    game.run(0.5);
    EXPECT_TRUE(game.shows("MailView/closeBtn"));

    // A default reply holds none of the values set above, so the button must go away again.
    EventCtrl::inst().ServerRspd(GC_Activity_Data_Rspd());
    EXPECT_FALSE(game.shows(offer));
}

// The script's functions store what they are given in globals, which the test reads after the tap.
// `okBtn` belongs to the text 'Stay', so its function must run. The tick box isn't touched, so the
// other function must report false.
TEST_F(PlayTest, ScriptsCanShowAMessageBox) {
    TestGame& game = start();
    ASSERT_TRUE(game.enterGame());
    runScript(R"(
        MsgBoxController:ShowCheckMsgBox('Leave?', 'The goose would miss you.', 'Never ask again',
            function(isTicked) ticked = isTicked end, 'Stay', function() answer = 'stay' end, 'Go'))");
    ASSERT_TRUE(game.tap("CheckMsgBoxView/okBtn")) << game.saveScreenshot("question");
    game.run(0.5);
    EXPECT_EQ(OrvelManager::inst().GetGlobal("answer").as<std::string>(), "stay");
    EXPECT_FALSE(OrvelManager::inst().GetGlobal("ticked").as<bool>());
    EXPECT_FALSE(game.shows("CheckMsgBoxView/okBtn"));
}

TEST_F(PlayTest, BrokenAndEndlessScriptsDoNotStopTheGame) {
    TestGame& game = start();
    ASSERT_TRUE(game.enterGame());
    // Each function breaks in its own way: a call of a method that doesn't exist, an endless loop
    // in a patch, a text passed to the original ShowPage in place of a tab, an endless loop in a
    // listener, and an error raised in a listener.
    runScript(R"(
        patch('HeroView', 'OnShown', function(self) self:nothing() end)
        patch('BattleMainView', 'OnShown', function(self) while true do end end)
        patch('MainView', 'ShowPage', function(self, tab) return original('no page') end)
        EventCtrl:AddEventListener('TIME_KEEPING_SECOND_EVENT', function() while true do end end)
        EventCtrl:AddEventListener('EVENT_SHOWWINDOW', function() error('broken') end))");
    // 1 << 30 is 1,073,741,824, far too many items to create. `pcall` returns false when the
    // called function raises an error, so the assert demands that setNumItems refuses the number
    // with an error that a script can catch.
    runScript(R"(
        uiWindowManager:GetWindow('BattleMainView'):PlayGetRuneAni(1 << 30, 0, 0, 0)
        local tabs = uiWindowManager:GetWindow('MainView'):contentPane().botomlist
        assert(not pcall(tabs.setNumItems, tabs, 1 << 30)))");
    // Tabs 1 and 2 lead to HeroView and BattleMainView, whose OnShown is broken above. Their
    // content must appear all the same, and the settings must still open at the end.
    ASSERT_TRUE(game.tap("MainView/botomlist/1"));
    game.run(3);
    EXPECT_TRUE(game.shows("HeroView/ui_box/0/topherolist/0/name"));
    ASSERT_TRUE(game.tap("MainView/botomlist/2"));
    game.run(3);
    EXPECT_TRUE(game.shows("BattleMainView/battleBtn"));
    EXPECT_TRUE(game.openSettings());
}

TEST_F(PlayTest, ScriptsCanShowTheScreenInALoader) {
    TestGame& game = start();
    ASSERT_TRUE(game.enterGame());
    game.run(3);
    // With an interval of 1 each frame is drawn, so the pixels read after Loop::frame() belong to
    // that frame.
    engine::Loop::setDrawInterval(1);
    // Returns three bytes of one pixel, halfway across the icon and near its lower edge. The
    // canvas is 540 pixels wide and half as large as the root's coordinates, with 4 bytes for a
    // pixel. For an icon at (100, 20) the point is (142, 100), which is pixel (71, 50), and its
    // bytes start at (50 * 540 + 71) * 4 = 108,284.
    const auto goldIconPixel = [&] {
        engine::Loop::frame();
        const engine::Rect place = game.find("MainView/n102")->localToRoot({0, 0, 84, 84});
        const std::vector<uint8_t> pixels = engine::Canvas::inst().pixels();
        const auto x = static_cast<size_t>(place.x + 42) / 2, y = static_cast<size_t>(place.y + 80) / 2;
        return std::vector<uint8_t>(&pixels[(y * 540 + x) * 4], &pixels[(y * 540 + x) * 4 + 3]);
    };
    const std::vector<uint8_t> before = goldIconPixel();
    // `whole` is set last, so it is true only if both asserts held: an existing camera is
    // accepted, and an unknown one is refused.
    runScript(R"(
        local loader = uiWindowManager:GetWindow('MainView'):contentPane().n102
        assert(CurScreenRender.ShowIn(loader, 'Stage Camera'))
        assert(not CurScreenRender.ShowIn(loader, 'No Camera'))
        whole = true)");
    EXPECT_TRUE(OrvelManager::inst().GetGlobal("whole"));
    EXPECT_NE(goldIconPixel(), before) << game.saveScreenshot("screen in a loader");

    // Without its loader the camera must stop drawing into a texture.
    game.find("MainView/n102")->dispose();
    game.run(0.1);
    EXPECT_EQ(engine::Node::find("Stage Camera")->getBehaviour<engine::Camera>()->targetTexture, nullptr);
}

// The script handles the reply, and the model doesn't get it.
TEST_F(PlayTest, ScriptsCanHandleRepliesInsteadOfTheModel) {
    TestGame& game = start();
    ASSERT_TRUE(game.enterGame());
    // The list and the listener are set before the request goes out, so the reply can't come ahead
    // of them.
    runScript(R"(
        MsgWhiteList = {11401}
        EventCtrl:AddMsgEventListener(11401, function(text) talents = Json.decode(text) end)
        NetManager:SendMsg(11400, Json.encode{_0 = 1, _1 = 11400, _2 = 0}))");
    int changes = 0;
    TalentProxy::inst().changed.add([&] { ++changes; });
    EXPECT_TRUE(game.waitFor([] { return static_cast<bool>(OrvelManager::inst().GetGlobal("talents")); }, 10));
    EXPECT_EQ(changes, 0);
    // The listener refers to the local `changes`, so it must be gone before the test returns. An
    // ASSERT between add() and this line could return early and leave it behind.
    TalentProxy::inst().changed.clear();
}

TEST_F(PlayTest, ScriptsCanCallMethodsOfWindows) {
    TestGame& game = start();
    ASSERT_TRUE(game.enterGame());
    game.run(1);
    // 90000 seconds are a day and an hour, of which only the day is shown; 3725 are 1 hour, 2
    // minutes and 5 seconds, shown without the seconds. A time of 0 leaves the text alone, so the
    // last row expects the text of the row before it, and the order of the rows matters.
    runScript(R"(
        local card = uiWindowManager:ShowWindow('MonthCardInfoView')
        local text = card:contentPane().titleText
        for _, one in ipairs{{90000, '1d'}, {3725, '1h2m'}, {125, '2m5s'}, {0, '2m5s'}} do
            card:SetCountDownText(text, one[1])
            assert(text:text() == one[2], text:text())
        end
        uiWindowManager:HideWindow('MonthCardInfoView')
        uiWindowManager:GetWindow('GuildGoldView'):OnClickLevelUp(0)
        uiWindowManager:GetWindow('GuildGoldLevelUpView'):RuneNotEnoughTips())");
    EXPECT_TRUE(NetManager::inst().isQueued(CG_Base_GoldLvUp_Rqst::wCmd));
    EXPECT_TRUE(FloatTipsController::inst().IsTipShowing());
}

// Each patchable method is replaced by a script that calls the original. The game must work as before.
TEST_F(PlayTest, ScriptsCanReplaceAllPatchableMethods) {
    TestGame& game = start({.width = 270, .height = 480});
    runScript("calls = {}");
    std::vector<const PatchSlotBase*> slots;
    // The registry holds other script operations, too; the cast picks out the patchable methods.
    // For HeroBase::HeroAttack the loop runs patch('HeroBase', 'HeroAttack', ...) with a function
    // that notes the name in `calls` and passes all arguments on. This happens before enterGame(),
    // so the methods used on the way into the lobby are replaced as well.
    for (const engine::ScriptOperation* one : engine::ScriptOperation::all()) {
        const auto* slot = dynamic_cast<const PatchSlotBase*>(one);
        if (!slot) continue;
        slots.push_back(slot);
        const std::string place = std::string(slot->className()) + "', '" + std::string(slot->nameInClass());
        runScript("patch('" + place + "', function(self, ...) calls['" + slot->name +
                  "'] = true return original(...) end)");
    }
    ASSERT_TRUE(game.enterGame());
    const auto rules = std::make_shared<const fight::Rulebook>(readRules());
    fight::FightSetup setup{.seed = 1};
    // Gives both players one hero of each colour. `emplace` reports true only for a colour that
    // the map doesn't hold yet, so with the colours 1, 1, 2 the first and third heroes are taken.
    // The map is made anew for each participant.
    for (fight::FightParticipant& participant : setup.participants)
        for (std::map<int, int> ofColour; const auto& [id, hero] : rules->heroes)
            if (ofColour.emplace(static_cast<int>(hero.colour), id).second)
                participant.heroes.push_back({.heroId = id, .level = 2});
    // Fixed seeds for the dice and the fight make the test play the same lines in each run.
    fight::Dice dice(1);
    ScriptedFight fight(game, rules, setup);
    for (int line = 0; line < 4; ++line)
        ASSERT_TRUE(fight.playLine(randomLine(fight.fight(), dice)) && fight.waitForPlayback());
    runScript(R"(
        for _, name in ipairs{'SkillBase::ERoundHeroAppear', 'piecesprite::Attack', 'HeroBase::HeroAttack'} do
            assert(calls[name], name)
        end)");
    // A slot that is no longer filled has lost its script, which counts as a failure of that
    // script. The checks above and below show that the scripts were called and that the board
    // still agrees with the rules.
    for (const PatchSlotBase* slot : slots) EXPECT_TRUE(slot->filled) << slot->name << " failed";
    EXPECT_THAT(fight.findDifferences(), testing::IsEmpty()) << game.saveScreenshot("scripted fight");
    OrvelManager::inst().Dispose();
}

// The window with the effect lies over MainView. The effect must get its scene object, and the tab
// bar below must still receive a tap.
TEST_F(PlayTest, ScriptsCanShowAnEffectOverTheScreen) {
    TestGame& game = start();
    ASSERT_TRUE(game.enterGame());
    runScript(R"(
        uiWindowManager:ShowWindow('mainVfxComView')
        UIVfxDatas.Place(uiWindowManager:GetWindow('mainVfxComView'):contentPane().vfxHolder, 'ui_star_up', 100))");
    game.run(0.5);
    const auto* holder = dynamic_cast<ui::Graph*>(game.find("mainVfxComView/vfxHolder"));
    EXPECT_TRUE(holder && holder->hasSceneObject());
    EXPECT_TRUE(game.tap("MainView/botomlist/3")) << "the window must let taps through";
}

TEST_F(PlayTest, ScriptsCanUseTheScreenOfAFightAsSoonAsItIsCreated) {
    TestGame& game = start();
    ASSERT_TRUE(game.enterGame());
    // `hasSetRound` is set after the call of SetRound, so it is true only if that call got
    // through. The second patch notes whether GamePlayController.ui is already set when InitStart
    // begins, and then lets the original go on. Both patches must be in place before findRival()
    // leads to the fight.
    runScript(R"(
        patch('playui', 'playui', function(self) self:SetRound(1) hasSetRound = true end)
        patch('playui', 'InitStart', function(self) hasScreen = GamePlayController.ui ~= nil original() end))");
    ASSERT_TRUE(FightBot(game).findRival());
    EXPECT_TRUE(OrvelManager::inst().GetGlobal("hasSetRound"));
    EXPECT_TRUE(OrvelManager::inst().GetGlobal("hasScreen").as<bool>());
}

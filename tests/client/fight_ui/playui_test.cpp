/*
 * Tests the screen that lies over the board during a fight: hit points, turns, extra time, skills,
 * chat and the end. The fixture builds the panel by hand and gives both sides 100 hit points. Most
 * tests call the screen's methods directly and read its widgets after some simulated time; a few
 * send events through SkillBase or GamePlayController, which need the controller's ui field to
 * reach the screen. The screen works on the shared fight data, so a test writes that data before
 * the call that displays it.
 */
#include "client/fight_ui/playui.h"

#include <gmock/gmock.h>

#include "client/battle/board/game_board_service.h"
#include "client/battle/board/game_play_controller.h"
#include "client/battle/board/piecesprite.h"
#include "client/battle/board/play_logic.h"
#include "client/battle/playback/skill_base.h"
#include "client/core/game_event_type.h"
#include "client/fight_ui/exit_battle_view.h"
#include "client/fight_ui/give_up_view.h"
#include "engine/toolkit/panel.h"
#include "tests/client/fight_ui/fight_ui_test.h"

using pvpplay::UI_play;
using testing::ElementsAre;

namespace {

class BattleScreen : public FightUi {
  protected:
    BattleScreen() {
        engine::Node* node = engine::Node::create("UIPanel");
        auto* content = node->addBehaviour<ui::Panel>("pvpplay", "play");
        screen = node->addBehaviour<playui>();
        // The screen's view is assigned by hand and has to be there before the calls below fill
        // it.
        screen->mView = dynamic_cast<UI_play*>(content->ui());
        self.maxHp = self.hp = rival.maxHp = rival.hp = 100;
        // A name with template signs shows whether it is displayed without being taken for a
        // template.
        self.name = "{a=b}";
        fight.currPvpData.currCamp = CampType::Camp_A;
        GamePlayController::isInBattle = true;
        screen->InitStart();
        screen->UpdateInfoUI();
    }
    // The flag is static and would otherwise tell later tests that a fight is going on.
    ~BattleScreen() override { GamePlayController::isInBattle = false; }
    UI_play& view() { return *screen->mView; }

    // Members are initialised before the body of the constructor runs, so these references can be
    // used there although they stand below it.
    RoleInfo &self = fight.currPvpData.mSelfInfo, &rival = fight.currPvpData.mEnemyInfo;
    playui* screen = nullptr;
};

TEST_F(BattleScreen, BeginsWithFullHitPointsAndNobodysTurn) {
    EXPECT_EQ(view().m_self_bar->shownValue(), 100);
    EXPECT_EQ(view().m_enemy_bar->shownValue(), 100);
    EXPECT_EQ(view().m_campTip.page(), UI_play::CampTip::nobody);
}

TEST_F(BattleScreen, TheDamageAnimationDependsOnTheLostShare) {
    using Look = UI_play::MyDamageBgCon;
    // With 100 hit points, losses of 20, 30, 49 and 50 give the four animations in turn. The
    // background follows what is left: whole at 51, torn from 50 down to 31 and ragged from 30
    // down.
    const struct {
        int left;
        const char* transition;
        Look look;
    } cases[] = {{80, "A0_Hit", Look::whole},  // a loss of exactly a fifth still counts as light
                 {70, "A1_Hit", Look::whole}, {51, "A2_Hit", Look::whole},  {50, "A3_Hit", Look::torn},
                 {31, "A3_Hit", Look::torn},  {30, "A3_Hit", Look::ragged}, {0, "A3_Hit", Look::ragged}};
    for (const auto& one : cases) {
        // Brings the display back to the full 100, so that each loss is measured from there and
        // not from the case before.
        screen->UpdateInfoUI();
        screen->updateBaseHp(true, one.left);
        EXPECT_TRUE(view().transition(one.transition)->playing()) << one.left;
        EXPECT_EQ(view().m_myDamageBgCon.page(), one.look) << one.left;
        EXPECT_EQ(view().m_self_subHp->text(), std::to_string(one.left - 100));
        runFor(1.5);
    }
}

TEST_F(BattleScreen, HitPointsAboveTheMaximumHaveTheirOwnBar) {
    screen->updateBaseHp(true, 130);
    EXPECT_EQ(view().m_self_subHp->text(), "+30");
    EXPECT_EQ(view().m_self_bar->m_extraBlood->value(), 30);
    // The part above 100 goes first: from 130 to 110 the extra bar falls from 30 to 10, and at 90
    // it is empty.
    screen->updateBaseHp(true, 110);
    EXPECT_EQ(view().m_self_bar->m_extraBlood->value(), 10);
    screen->updateBaseHp(true, 90);
    EXPECT_EQ(view().m_self_bar->m_extraBlood->value(), 0);
}

TEST_F(BattleScreen, DamageBeyondZeroHitPointsIsShown) {
    screen->updateBaseHp(false, -5);
    runFor(0.3);
    EXPECT_EQ(view().m_enemy_bar->m_title->text(), "0/100");
    // The bar stops at 0, but the real value of -5 is kept, so a drop to -12 is shown as a loss of
    // 7 and not of 12.
    screen->updateBaseHp(false, -12);
    EXPECT_EQ(view().m_enemy_subHp->text(), "-7");
}

TEST_F(BattleScreen, ATrainingPartnerHasInfiniteHitPoints) {
    // The infinity sign belongs to values above 100000: 100001 shows it and 100000 no longer does.
    rival.hp = rival.maxHp = 100001;
    screen->UpdateInfoUI();
    EXPECT_TRUE(view().m_enemy_bar->m_wuqiongda->shown());
    screen->updateBaseHp(false, 100000);
    EXPECT_FALSE(view().m_enemy_bar->m_wuqiongda->shown());
}

TEST_F(BattleScreen, CountsTheTurnDownAndThenRefreshesTheFight) {
    fight.RefreshData.roundData = {.roundId = 4, .roundState = ERoundState::Rounding};
    fight.m_RefreshTime = 22;
    screen->RemainUITime(4, true);
    EXPECT_EQ(view().m_roundNum1->text(), "4");
    EXPECT_TRUE(view().m_camp.shows(UI_play::Camp::quiet)) << "at the start of a turn there must be no warning";
    runFor(1.2);
    EXPECT_EQ(view().m_daojishitext->text(), "20");
    EXPECT_TRUE(view().m_camp.shows(UI_play::Camp::counting));
    fight.m_RefreshTime = 2;  // a reply corrects the remaining time
    screen->RemainUITime(4, true);
    // The corrected time of 2 seconds replaces the old countdown. It runs out within 2.4 seconds
    // and causes a single refresh.
    runFor(2.4);
    EXPECT_THAT(takeRequests(), ElementsAre("refresh"));
    // Now it is the rival's turn, so the warning has to go, and the finished countdown must not
    // ask again.
    fight.currPvpData.currCamp = CampType::Camp_B;
    runFor(1.2);
    EXPECT_TRUE(view().m_camp.shows(UI_play::Camp::quiet));
    EXPECT_THAT(takeRequests(), ElementsAre());
}

TEST_F(BattleScreen, CountsTheRoundsOfExtraTimeDown) {
    fight.RefreshData.roundData.roundId = 20;
    fight.m_ExtraTime = true;
    // Extra time is counted from the round given here. Three rounds later 20 - (23 - 20) = 17 are
    // left.
    screen->SetRound(20);
    fight.RefreshData.roundData.roundId = 23;
    screen->RemainUITime(23, false);
    EXPECT_EQ(view().m_roundNum1->text(), "17");
}

// A returning player sees the same numbers as one who has stayed. Extra time is announced in round 20 with 20 rounds,
// and begins in round 21.
TEST_F(BattleScreen, ShowsTheRemainingExtraTimeToAReturningPlayer) {
    // For a normal fight the number in extra time is 41 minus the round: 21 gives 20 and 40 gives
    // 1. The ExtraTime type begins in round 2, where 21 - 2 = 19. Before that the round itself is
    // shown.
    const struct {
        EMatchType type;
        int round;
        bool isExtra;
        const char* shown;
    } cases[] = {{EMatchType::Fight, 20, false, "20"},
                 {EMatchType::Fight, 21, true, "20"},
                 {EMatchType::Fight, 40, true, "1"},
                 {EMatchType::ExtraTime, 1, false, "1"},
                 {EMatchType::ExtraTime, 2, true, "19"}};
    for (const auto& one : cases) {
        fight.m_matchType = one.type;
        fight.RefreshData.roundData.roundId = one.round;
        screen->ResumeExtraTime(one.round);
        screen->RemainUITime(one.round, false);
        EXPECT_EQ(view().m_roundNum1->text(), one.shown) << one.round;
        EXPECT_EQ(view().m_OvertimeCtrl.isOn(), one.isExtra) << one.round;
    }
}

// Until the next turn begins, each reply says that no time is left.
TEST_F(BattleScreen, ATurnThatIsOverCausesNoFurtherRequests) {
    fight.RefreshData.roundData = {.roundId = 4, .roundState = ERoundState::Rounding};
    fight.m_RefreshTime = 1;
    screen->RemainUITime(4, true);
    // If a reply without remaining time led straight to another refresh, requests and replies
    // would chase each other. Ten such replies may cause two requests at most.
    for (int reply = 0; reply < 10; ++reply) {
        fight.m_RefreshTime = 0;
        screen->RemainUITime(4, true);
        runFrame();
    }
    EXPECT_LE(takeRequests().size(), 2u);
}

TEST_F(BattleScreen, ShowsTheBuffsOfABase) {
    GamePlayController::inst().ui = screen;
    // Runs one event of a round the way the playback does and leaves it half a second to reach the
    // screen.
    const auto play = [&](ERoundEventType event, const char* record) {
        SkillBase::inst().startRoutine(SkillBase::inst().SetEvent({event, record}));
        runFor(0.5);
    };
    play(ERoundEventType::AddBuff, R"({"e":1,"g":40029})");
    EXPECT_EQ(view().m_selfBuffs->numChildren(), 1);
    play(ERoundEventType::DelBuff, R"({"e":1,"g":40029})");
    EXPECT_EQ(view().m_selfBuffs->numChildren(), 0);
}

TEST_F(BattleScreen, AFightEndsEvenIfAnEventCannotBeRead) {
    GamePlayController& battle = GamePlayController::inst();
    battle.ui = screen;
    battle.OnEnter();
    // The first record is not valid JSON. Its failure must not stop the list, or the end of the
    // fight behind it would never be played and the result not shown.
    fight.RefreshData.roundEventList = {{ERoundEventType::MoveList, "?"},
                                        {ERoundEventType::GameOver, R"({"b":"somebody"})"}};
    EventCtrl::inst().TriggerEvent(GameEventType::EVENT_BATTLEEVENT);
    runFor(2);
    EXPECT_TRUE(view().m_showResult.isOn());
    EXPECT_THAT(takeRequests(), testing::Not(testing::Contains("fight data")));
    // The fixture does not reset this flag, so it is cleared here for the tests that follow.
    fight.isOver = false;
}

TEST_F(BattleScreen, ListsEachSkillOfTheLineOnce) {
    // The repeated 30001 and the 0 add nothing, which leaves two entries. Removing one also takes
    // its id out of the list.
    for (const int skill : {30001, 30005, 30001, 0}) screen->ShowMoveSkillPieces(skill);
    EXPECT_EQ(view().m_moveSkillViews->numChildren(), 2);
    screen->RemoveItemMoveSkill(30001);
    EXPECT_THAT(screen->m_moveSkillIds, ElementsAre(30005));
    screen->RemoveAllItemSkill();
    EXPECT_EQ(view().m_moveSkillViews->numChildren(), 0);
}

TEST_F(BattleScreen, AnnouncesTheLaterSkillsOfALineTogether) {
    GamePlayController::inst().ui = screen;
    // The caster must exist in three places: as a sprite in the slot, as a piece in the fight's
    // data and as a hero in the play logic. All of them use column 2, row 0.
    engine::Ref<piecesprite>& caster = GameBoardService::inst().slots[2][0];
    caster = engine::Node::create("caster")->addBehaviour<piecesprite>();
    fight.currPvpData.inCamp = CampType::Camp_A;
    fight.currPvpData.board[2][0] = PvpDataProxy::CreatePieceData(2, 0, PieceType::pieceRed, PieceSkill::pieceEmpty);
    NetPlayLogic::inst().CreateHero({.xy = "2_0", .colour = 2, .hp = 5, .heroId = 20003});
    for (const int skill : {30004, 30010}) screen->ShowMoveSkillPieces(skill);
    const auto isAnnounced = [&](const char* record) {
        SkillBase::inst().startRoutine(SkillBase::inst().SetEvent({ERoundEventType::ReleaseSkill, record}));
        runFor(1);
        return view().m_skillcgCon.isOn();
    };
    EXPECT_TRUE(isAnnounced(R"({"b":30004,"c":"2_0"})"));
    // Gives the first announcement time to end, so that the display seen below could only belong
    // to the second skill.
    runFor(3);
    EXPECT_FALSE(isAnnounced(R"({"b":30010,"c":"2_0"})"));
    // The slot belongs to a singleton and would keep the sprite after the test.
    caster = nullptr;
}

TEST_F(BattleScreen, ShowsOnlyKnownChatAndOnlyIfSwitchedOn) {
    // Neither call may show anything: 99 is no known emote, and 2 arrives while chat is switched
    // off.
    screen->ShowEmo(false, 99);
    fight.m_ShowEmo = false;
    screen->ShowEmo(false, 2);
    EXPECT_FALSE(view().m_showEnemyEmoCon.isOn());
    fight.m_ShowEmo = true;
    screen->ShowPhrase(false, 1000);
    runFor(1.5);
    // The second phrase begins at 1.5 seconds. It is still visible at 3.0, when the first one's
    // time is over, and gone at 3.8.
    screen->ShowPhrase(false, 1000);
    runFor(1.5);
    EXPECT_TRUE(view().m_showEnemyPhraseCtrl.isOn()) << "the first phrase must not end the second one";
    runFor(0.8);
    EXPECT_FALSE(view().m_showEnemyPhraseCtrl.isOn());
}

TEST_F(BattleScreen, TheEndRequestsTheResultAndClosesTheMenu) {
    screen->ToGiveUp(3);
    ASSERT_TRUE(windows.IsAlreadyShowed<GiveUpView>());
    screen->ShowGameResult(true);
    runFor(3);
    EXPECT_THAT(takeRequests(), ElementsAre("result"));
    EXPECT_FALSE(windows.IsAlreadyShowed<GiveUpView>());
}

TEST_F(BattleScreen, TrainingHasAnExitButton) {
    fight.m_matchType = EMatchType::Training;
    // For this match type the refresh of the screen also opens the window with the exit button.
    screen->UpdateInfoUI();
    ExitBattleView* exit = windows.Showing<ExitBattleView>();
    ASSERT_TRUE(exit);
    exit->mContentPane()->m_closeBtn->click();
    EXPECT_THAT(takeRequests(), ElementsAre("close"));
    EXPECT_FALSE(windows.IsAlreadyShowed<ExitBattleView>());
}

// Widgets that only display something must not take touches from the board.
TEST_F(BattleScreen, LeavesTouchesToTheBoard) {
    screen->ToGiveUp(3);
    screen->ShowMoveSkillPieces(30001);
    screen->EnemyGiveUp(true);
    screen->ShowEmo(true, 1);
    screen->ShowRound(true);
    // One frame lets the new widgets take their places before touches are tested.
    runFrame();
    const float scale = ui::Root::inst().scale();
    for (int column = 0; column < 5; ++column)
        for (int row = 0; row < 10; ++row) {
            // One point for each of the 50 cells, from (202, 1650) for the first to (878, 273) for
            // the last. The scale turns these layout coordinates into those of the screen.
            const engine::Vec2 cell{202 + 169 * static_cast<float>(column), 1650 - 153 * static_cast<float>(row)};
            EXPECT_EQ(ui::Root::inst().touchTarget(cell * scale), nullptr) << column << ", " << row;
        }
}

}  // namespace

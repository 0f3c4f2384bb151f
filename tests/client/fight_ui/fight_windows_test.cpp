/*
 * Tests the windows around a fight: the menu, the result, the draft of heroes and two warnings
 * before a search. The fixtures fill the shared proxy data first and open their window afterwards,
 * then the tests click its widgets and let simulated time pass with runFor. Outgoing requests are
 * read from the recorder. Since no server answers, a test plays the reply itself by changing the
 * proxy's data and calling the window's callback.
 */
#include <gmock/gmock.h>

#include "client/account/account_prox.h"
#include "client/core/player_prefs.h"
#include "client/fight_ui/battle_limit_view.h"
#include "client/fight_ui/choose_hero_view.h"
#include "client/fight_ui/game_over_view.h"
#include "client/fight_ui/give_up_view.h"
#include "client/fight_ui/lack_of_power_view.h"
#include "client/net/net_manager.h"
#include "client/ui/msg_box_view.h"
#include "tests/client/fight_ui/fight_ui_test.h"
#include "ui_packages/pvpplay/UI_xuankaHeroItem.h"

using testing::ElementsAre;
using testing::SizeIs;

namespace {

// Starts in the one situation where giving up is possible: the player's own camp, round 2, a
// running round. Tests that need another situation change the data and refresh the buttons.
class FightMenu : public FightUi {
  protected:
    FightMenu() {
        fight.currPvpData.currCamp = CampType::Camp_A;
        fight.RefreshData.roundData = {.roundId = 2, .roundState = ERoundState::Rounding};
        menu = windows.ShowWindow<GiveUpView>();
    }
    GiveUpView* menu = nullptr;
};

TEST_F(FightMenu, AllowsGivingUpOnlyInTheOwnTurnFromRoundTwoOn) {
    const struct {
        CampType camp;
        int round;
        ERoundState state;
        bool possible;
    } cases[] = {{CampType::Camp_A, 2, ERoundState::Rounding, true},
                 {CampType::Camp_A, 1, ERoundState::Rounding, false},
                 {CampType::Camp_A, 2, ERoundState::RoundEnd, false},
                 {CampType::Camp_B, 2, ERoundState::Rounding, false}};
    for (const auto& one : cases) {
        fight.currPvpData.currCamp = one.camp;
        fight.RefreshData.roundData = {.roundId = one.round, .roundState = one.state};
        // The data was changed behind the window's back, so the button has to be recalculated
        // before it is checked.
        menu->SetBtnState();
        EXPECT_EQ(!menu->mContentPane()->m_giveupBtn->greyed(), one.possible)
            << one.round << " " << static_cast<int>(one.state);
        // A greyed button is clicked too, because it must not open the confirmation either.
        menu->mContentPane()->m_giveupBtn->click();
        EXPECT_EQ(windows.IsAlreadyShowed<MsgBoxView>(), one.possible);
        // A box left open would make the next case look possible.
        windows.HideWindow<MsgBoxView>();
    }
}

TEST_F(FightMenu, AsksForConfirmationBeforeGivingUp) {
    menu->mContentPane()->m_giveupBtn->click();
    EXPECT_THAT(takeRequests(), SizeIs(0));
    windows.Showing<MsgBoxView>()->mContentPane()->m_double_okBtn->click();
    EXPECT_THAT(takeRequests(), ElementsAre("give up"));
}

TEST_F(FightMenu, SendsAtMostOneChatMessageInThreeSeconds) {
    ui::List& emotes = *menu->mContentPane()->m_emolist;
    ui::List& phrases = *menu->mContentPane()->m_phraseList;
    emotes.childAt(0)->click();
    // This click comes at once after the first and must be dropped, not delayed: the entry "chat
    // 1001" appears only after the second click on the phrase, 3.2 seconds later. The first emote
    // is sent as 1 and the second phrase as 1001, so the number tells the two lists apart.
    phrases.childAt(1)->click();
    EXPECT_THAT(takeRequests(), ElementsAre("chat 1"));
    runFor(3.2);
    phrases.childAt(1)->click();
    EXPECT_THAT(takeRequests(), ElementsAre("chat 1001"));
}

TEST_F(FightMenu, StoresThatChatIsSwitchedOff) {
    menu->mContentPane()->m_emoBtn->click();
    // The stored value is the opposite of m_ShowEmo, which the fixture sets to true: 1 means that
    // chat is off, 0 that it is on.
    EXPECT_EQ(engine::Preferences::getInt("showemo"), 1);
    menu->mContentPane()->m_emolist->childAt(0)->click();
    EXPECT_THAT(takeRequests(), SizeIs(0));
    menu->mContentPane()->m_emoBtn->click();
    EXPECT_EQ(engine::Preferences::getInt("showemo"), 0);
}

TEST_F(FightMenu, TheBoardIgnoresTouchesOnlyWhileTheMenuIsOpen) {
    menu->mContentPane()->m_settingBtn->click();
    EXPECT_TRUE(fight.m_IsShowGiveUp);
    menu->Hide();
    EXPECT_FALSE(fight.m_IsShowGiveUp);
}

// Gives the player 45 cups and 20 gems and the fight a reward of 12 coins. The tests add the part
// of the result that they are about and then call open, since the window takes its contents from
// the data at that time.
class Result : public FightUi {
  protected:
    Result() {
        gameData& player = gameDataPorx::inst()._data;
        player.cup = 45, player.rank = 1, player.gems = 20, player.adFightRewardCount = 1;
        result().coin = 12;
    }
    GC_Fight_Result_Rspd& result() { return fight.GameOverResult; }
    // Opens the result of a fight as PvpDataProxy does.
    const pvpplay::UI_gameoverUI& open(bool won) {
        // Some tests open several results in turn, and each has to begin with a freshly shown
        // window.
        windows.HideWindow<GameOverView>();
        fight.isWin = won;
        result().isWin = won ? 1 : 0;
        window = windows.ShowWindow<GameOverView>();
        window->SetInfo(won);
        window->RefreshUI();
        return *window->mContentPane();
    }
    GameOverView* window = nullptr;
};

TEST_F(Result, AsksForTheChestKeysOnceIfThePlayerClosesItBeforeTheReply) {
    result().cupRankProtect.gotChestKey = 2;
    const auto& page = open(true);
    int warnings = 0;
    // The key request is not among the recorded ones, so it really enters the queue of NetManager
    // and stays there unanswered. Closing the window during that time must not lead to a second
    // request that makes the player wait.
    NetManager::inst().MustWaitHandler.add({window, [&] { ++warnings; }});
    page.m_getKeyBtn->click();
    runFor(1);
    ASSERT_TRUE(NetManager::inst().isQueued(CG_Fight_ChestKey_Rqst::wCmd)) << "the reply must still be missing";
    windows.HideWindow<GameOverView>();
    EXPECT_EQ(warnings, 0) << "the player must not be asked to wait";
}

TEST_F(Result, AnimatesTheRewardsUpToTheirAmounts) {
    result().cup = 20;
    result().spriteGreen = 8, result().spriteBlue = 4;
    const auto& page = open(true);
    EXPECT_EQ(page.m_content->m_jb_getnum->text(), "+0");
    // The amounts count up from zero, so the final texts can be checked only after the animation.
    // The red count stays at 0 because the result has no such reward, and the 12 coins come from
    // the fixture.
    runFor(4);
    EXPECT_EQ(page.m_content->m_jb_getnum->text(), "+20");
    EXPECT_EQ(page.m_content->m_greenCount->text(), "8");
    EXPECT_EQ(page.m_content->m_redCount->text(), "0");
    EXPECT_EQ(page.m_content->m_blueCount->text(), "4");
    EXPECT_EQ(page.m_content->m_gold_get->text(), "12");
}

TEST_F(Result, ShowsLostCupsWithAMinusSign) {
    result().cup = -12;
    // No time passes before the text is read: a loss is there at once instead of being counted.
    // With a change of 0 the text is empty, not "0".
    EXPECT_EQ(open(false).m_content->m_jb_getnum->text(), "-12");
    result().cup = 0;
    EXPECT_EQ(open(false).m_content->m_jb_getnum->text(), "");
}

// An offer is shown even if the player has too few gems for it.
TEST_F(Result, ShowsAtMostOneOffer) {
    using Offer = pvpplay::UI_gameoverUI::ExtraState;
    // The player owns 20 gems, so the prices 20 and 21 lie on both sides of what can be paid. A
    // multiple of 2 leads to an advert only after a victory without a protection or chest offer:
    // type 5 with the same multiple shows openByAd. Type 9 is unknown and shows nothing.
    const struct {
        bool won;
        int protectType, gem, multiple;
        Offer offer;
    } cases[] = {
        {true, 0, 0, 0, Offer::none},        {true, 0, 0, 2, Offer::multiplyByAd}, {false, 0, 0, 2, Offer::none},
        {false, 1, 0, 0, Offer::cupsByAd},   {false, 2, 20, 0, Offer::cupsByGems}, {false, 2, 21, 0, Offer::cupsByGems},
        {false, 3, 0, 0, Offer::rankByAd},   {false, 4, 5, 0, Offer::rankByGems},  {true, 5, 0, 2, Offer::openByAd},
        {true, 6, 0, 2, Offer::replaceByAd}, {true, 7, 5, 0, Offer::openByGems},   {true, 9, 0, 0, Offer::none},
    };
    for (const auto& one : cases) {
        result().cupRankProtect = {ECupRankProtectType{one.protectType}, one.gem, 0};
        fight.Multiple = one.multiple;
        EXPECT_EQ(open(one.won).m_ExtraState.page(), one.offer) << "type " << one.protectType;
    }
}

TEST_F(Result, UpdatesTheChestPriceWhenThePlayerCanPay) {
    result().cupRankProtect = {ECupRankProtectType::GemOpenChest, 500, 0};
    const auto& page = open(true);
    const std::string tooDear = page.m_priceText->text();
    // The window is already open with a price of 500 against 20 gems, so it learns of the new
    // amount through the event raised below. Only a difference in the text is checked, not its
    // form.
    gameDataPorx::inst()._data.gems = 500;
    gameDataPorx::inst().changed.raise();
    EXPECT_NE(page.m_priceText->text(), tooDear);
}

TEST_F(Result, ProtectedCupsAreRestored) {
    result().cup = -12;
    result().cupRankProtect = {ECupRankProtectType::GemRankProtect, 5, 0};
    const auto& page = open(false);
    page.m_adBtn->click();
    EXPECT_THAT(takeRequests(), ElementsAre("protect 4"));
    // The click was merely recorded and no reply will come, so the confirmation is called by hand.
    // Then the loss of 12 disappears and the total is back at the player's 45 cups.
    window->CupProtect();
    runFor(2);
    EXPECT_EQ(page.m_content->m_jb_getnum->text(), "");
    EXPECT_EQ(page.m_content->m_jb_total->text(), "45");
    EXPECT_TRUE(page.m_ExtraState.shows(pvpplay::UI_gameoverUI::ExtraState::none));
}

// Sets up a draft in which the player decides on colours 1 and 3 and the rival on 2 and 4. An
// entry holds the two heroes of a pair, the user who chooses and the chosen hero, with 0 for an
// open choice. The rival has already decided on colour 2.
class Draft : public FightUi {
  protected:
    Draft() {
        AccountProx::inst().account.userID = "me";
        ChooseHeroData& draft = fight.m_CurChooseHeroData;
        draft = {.isChoosing = 1, .chooseRemainTime = 20, .remainTimeLimit = 30};
        draft.heroColour1 = {20002, 20005, "me", 0};
        draft.heroColour2 = {20003, 20007, "other", 20007};
        draft.heroColour3 = {20010, 20011, "me", 0};
        draft.heroColour4 = {20016, 20020, "other", 0};
        fight.m_IsChooseHeroChallenge = true;
        window = windows.ShowWindow<ChooseHeroView>();
        window->RefreshUI();
    }
    // The account is shared by all tests, so the user "me" must not remain in it.
    ~Draft() override { AccountProx::inst().account = {}; }
    using Slot = pvpplay::UI_xuankaHeroItem;
    // Colours count from 1 but the children of the list from 0.
    Slot* own(int color) { return static_cast<Slot*>(window->mContentPane()->m_downherolist->childAt(color - 1)); }
    Slot* rival(int color) { return static_cast<Slot*>(window->mContentPane()->m_topherolist->childAt(color - 1)); }
    ChooseHeroView* window = nullptr;
};

TEST_F(Draft, OffersThePlayersNextColourAndHidesTheRivalsChoice) {
    EXPECT_TRUE(rival(2)->m_unknownCon.shows(Slot::UnknownCon::hidden));
    EXPECT_TRUE(rival(4)->m_unknownCon.shows(Slot::UnknownCon::open));
    window->mContentPane()->m_rightHero->click();
    EXPECT_THAT(takeRequests(), ElementsAre("pick 1 20005"));

    // Plays the server's reply: the choice is stored first and the callback then starts the
    // movement of the hero. The next state of the draft is requested within 0.7 seconds.
    fight.m_CurChooseHeroData.heroColour1.choseHeroId = 20005;
    window->ChooseResultCallBack(1);
    runFor(0.7);
    EXPECT_THAT(takeRequests(), testing::Contains("draft"));
    window->RefreshUI();
    EXPECT_TRUE(own(1)->m_unknownCon.shows(Slot::UnknownCon::shown));
    EXPECT_TRUE(rival(1)->m_unknownCon.shows(Slot::UnknownCon::shown))
        << "the rival must get the other hero of the pair";
    // Colour 2 belongs to the rival, so the next pair offered is that of colour 3, whose left hero
    // is 20010.
    window->mContentPane()->m_leftHero->click();
    EXPECT_THAT(takeRequests(), testing::Contains("pick 3 20010"));
}

// A reply that arrives while the chosen hero still moves shows the window anew.
TEST_F(Draft, GoesOnAfterAReplyDuringTheAnimation) {
    fight.m_CurChooseHeroData.heroColour1.choseHeroId = 20005;
    window->ChooseResultCallBack(1);
    runFor(0.2);
    window->RefreshUI();
    // Drops what was requested so far, so that the "draft" found below must come after the refresh
    // in the middle of the movement.
    takeRequests();
    runFor(2);
    EXPECT_THAT(takeRequests(), testing::Contains("draft"));
}

TEST_F(Draft, ClosesASecondAfterItsEnd) {
    fight.m_CurChooseHeroData.isChoosing = 0;
    window->StopDataRqstCor();
    // The window is still open after 0.9 seconds and gone after 1.5, which leaves the player a
    // moment to see the last choice.
    runFor(0.9);
    EXPECT_TRUE(windows.IsAlreadyShowed<ChooseHeroView>());
    runFor(0.6);
    EXPECT_FALSE(windows.IsAlreadyShowed<ChooseHeroView>());
}

TEST_F(FightUi, TheLackOfPowerWarningEstimatesTheChanceToWin) {
    setWorld({{50, 50}, {51, 10}, {52, 5}, {53, 1}});
    gameDataPorx::inst()._data.rank = 3;  // where rivals have level 2
    gameDataPorx::inst()._data.level = 1;
    LackOfPowerView* view = windows.ShowWindow<LackOfPowerView>();
    EXPECT_EQ(view->mContentPane()->m_targetWinRateTxt->text(), "50%");
    EXPECT_NE(view->mContentPane()->m_currentWinRateTxt->text(), "50%");
    EXPECT_TRUE(PlayerPrefsUtil::GetDailyFlag(E_DailyFlag::LackOfPower))
        << "the warning must be marked as shown for today";
    EXPECT_TRUE(view->mContentPane()->m_hint->onScreen());
    gameDataPorx::inst()._data.level = 30;
    // The window has to be shown again to take over the new level.
    view->Hide();
    view = windows.ShowWindow<LackOfPowerView>();
    EXPECT_FALSE(view->mContentPane()->m_hint->onScreen()) << "there is no next level to promise";
}

TEST_F(FightUi, TheLimitNoticeCanBeTurnedOffForADay) {
    // The fixture does not record this request, so the test adds it. The 11 in the entry is the
    // number of EMatchType::FreeBattle.
    recordRequest<&PvpDataProxy::MatchRegisterRqst, "PvpDataProxy::MatchRegisterRqst">("search");
    BattleLimitView* view = windows.ShowWindow<BattleLimitView>();
    view->SetMatchType(EMatchType::FreeBattle);
    view->mContentPane()->m_checkBoxBtn->click();
    view->mContentPane()->m_okBtn->click();
    EXPECT_THAT(takeRequests(), ElementsAre("search 11"));
    EXPECT_EQ(fight.m_matchType, EMatchType::FreeBattle);
    EXPECT_TRUE(PlayerPrefsUtil::GetDailyFlag(E_DailyFlag::FightLimit));
    view = windows.ShowWindow<BattleLimitView>();
    // The box opens ticked from the stored flag, so this click removes the tick. The flag is also
    // written when the window is closed without a search.
    view->mContentPane()->m_checkBoxBtn->click();
    view->mContentPane()->m_closeBtn->click();
    EXPECT_FALSE(PlayerPrefsUtil::GetDailyFlag(E_DailyFlag::FightLimit));
}

}  // namespace

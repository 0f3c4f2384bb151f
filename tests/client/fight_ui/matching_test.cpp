/*
 * Follows the search for a rival from the first poll to the request for the fight. The fixture
 * sets a limit of three seconds and opens the window, but the countdown begins only with
 * SetMatchTime. From there a search ends by running out, by a found rival through StopReduceTIme
 * or by the cancel button, and no polls may follow.
 */
#include <gmock/gmock.h>

#include "client/fight_ui/matching_battle_view.h"
#include "client/net/net_manager.h"
#include "client/ui/ui_hepler.h"
#include "engine/files/files.h"
#include "tests/client/fight_ui/fight_ui_test.h"

using testing::ElementsAre;
using testing::SizeIs;
using Page = BattleMainUI::UI_MatchingView::MatchResultCon;

namespace {

class Matching : public FightUi {
  protected:
    Matching() {
        fight.m_MatchTime = 3;
        view = windows.ShowWindow<MatchingBattleView>();
    }
    bool shows() { return windows.IsAlreadyShowed<MatchingBattleView>(); }
    MatchingBattleView* view = nullptr;
};

TEST_F(Matching, PollsOnceASecondUntilTheTimeIsUp) {
    view->SetMatchTime();
    EXPECT_THAT(view->mContentPane()->m_Re_time->text(), testing::HasSubstr("{count"));
    runFor(2.2);
    EXPECT_THAT(takeRequests(), ElementsAre("poll", "poll"));
    // After 3.6 seconds the time is up, but the window stays to show its message. It closes before
    // 5.3 seconds, after a third and last poll.
    runFor(1.4);
    EXPECT_EQ(view->mContentPane()->m_Re_time->text(), UIHepler::GetString(70004));
    ASSERT_TRUE(shows());
    runFor(1.7);
    EXPECT_FALSE(shows());
    EXPECT_THAT(takeRequests(), ElementsAre("poll", "cancel")) << "the search must be cancelled when the window closes";
}

TEST_F(Matching, DoesNotPollWhileWaitingForAReply) {
    // Without the recorder the real request goes into the queue. No reply arrives, so after 2.5
    // seconds there is still one entry instead of two.
    patchSlot<&PvpDataProxy::MatchResultRqst, "PvpDataProxy::MatchResultRqst">.clear();
    fight.matchKey = "key";
    view->SetMatchTime();
    runFor(2.5);
    EXPECT_EQ(NetManager::inst().queueLength(), 1u);
}

TEST_F(Matching, ShowsBothPlayersAndThenRequestsTheFight) {
    // The name looks like a template value and like markup but must appear letter by letter.
    fight.MatchResultData.matchUserNickName = "{count=1}[b]Ann";
    fight.MatchResultData.matchUserCup = 77;
    fight.MatchResultData.matchUserHeroList = {{20002, 3, 0}, {20018, 1, 0}};
    view->SetMatchTime();
    view->StopReduceTIme(true);
    const BattleMainUI::UI_MatchingView& page = *view->mContentPane();
    EXPECT_TRUE(page.m_matchResultCon.shows(Page::versus));
    EXPECT_EQ(page.m_e_name->text(), "{count=1}[b]Ann");
    EXPECT_EQ(page.m_enemyCup->text(), "77");
    EXPECT_EQ(page.m_e_herolist->numItems(), 4) << "a colour without a hero must keep its card";
    EXPECT_FALSE(page.m_cancelBtn->onScreen()) << "it's too late to cancel";
    runFor(1.8);
    EXPECT_THAT(takeRequests(), SizeIs(0));
    // The request goes out between 1.8 and 2.2 seconds, so both players can be seen first.
    runFor(0.4);
    EXPECT_THAT(takeRequests(), ElementsAre("fight data"));
    runFor(10);
    EXPECT_THAT(takeRequests(), SizeIs(0)) << "the countdown must end with the search";
}

TEST_F(Matching, CancellingDeletesTheStoredRoomKey) {
    engine::Preferences::setText("roomKey", "old");
    fight.matchKey = "key";
    view->SetMatchTime();
    view->mContentPane()->m_cancelBtn->click();
    EXPECT_THAT(takeRequests(), ElementsAre("cancel"));
    EXPECT_FALSE(shows() || fight.matchKey || engine::Preferences::has("roomKey"));
    runFor(5);
    EXPECT_THAT(takeRequests(), SizeIs(0));
}

TEST_F(Matching, TrainingCannotBeCancelled) {
    // The button is decided on when the window opens, so the window is shown again with the new
    // type.
    view->Hide();
    fight.m_matchType = EMatchType::Training;
    windows.ShowWindow<MatchingBattleView>();
    EXPECT_FALSE(view->mContentPane()->m_cancelBtn->onScreen());
}

TEST_F(Matching, FormatsTimes) {
    EXPECT_EQ(MatchingBattleView::ChangeTimeTo(7), "07s");
    EXPECT_EQ(MatchingBattleView::ChangeTimeTo(75), "01m15s");
    // Only minutes and seconds are written, so a full hour leaves zeros, while 75 gives one minute
    // and 15 seconds.
    EXPECT_EQ(MatchingBattleView::ChangeTimeTo(3600), "00m00s");
}

}  // namespace

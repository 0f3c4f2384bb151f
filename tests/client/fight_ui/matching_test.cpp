#include <gmock/gmock.h>

#include "client/fight_ui/matching_battle_view.h"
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

TEST_F(Matching, PollsOnceASecondUntilTheTimeIsOver) {
    view->SetMatchTime();
    EXPECT_THAT(view->mContentPane()->m_Re_time->text(), testing::HasSubstr("{count"));
    pass(2.2);
    EXPECT_THAT(asked(), ElementsAre("poll", "poll"));
    pass(1.4);
    EXPECT_EQ(view->mContentPane()->m_Re_time->text(), UIHepler::GetString(70004));
    ASSERT_TRUE(shows());
    pass(1.7);
    EXPECT_FALSE(shows());
    EXPECT_THAT(asked(), ElementsAre("poll", "cancel")) << "nobody may find who has gone";
}

TEST_F(Matching, DoesNotPollWhileAnAnswerIsOnItsWay) {
    fight.m_ReceivedMatchResult = false;
    view->SetMatchTime();
    pass(2.5);
    EXPECT_THAT(asked(), SizeIs(0));
}

TEST_F(Matching, ShowsBothAndThenAsksForTheFight) {
    fight.MatchResultData.matchUserNickName = "{count=1}[b]Ann";
    fight.MatchResultData.matchUserCup = 77;
    fight.MatchResultData.matchUserHeroList = {{20002, 3, 0}, {20018, 1, 0}};
    view->SetMatchTime();
    view->StopReduceTIme(true);
    const BattleMainUI::UI_MatchingView& page = *view->mContentPane();
    EXPECT_TRUE(page.m_matchResultCon.shows(Page::versus));
    EXPECT_EQ(page.m_e_name->text(), "{count=1}[b]Ann");
    EXPECT_EQ(page.m_enemyCup->text(), "77");
    EXPECT_EQ(page.m_e_herolist->numItems(), 4) << "a colour without hero keeps its card";
    EXPECT_FALSE(page.m_cancelBtn->onScreen()) << "it's too late to cancel";
    pass(1.8);
    EXPECT_THAT(asked(), SizeIs(0));
    pass(0.4);
    EXPECT_THAT(asked(), ElementsAre("fight data"));
    pass(10);
    EXPECT_THAT(asked(), SizeIs(0)) << "the countdown ended with the search";
}

TEST_F(Matching, CancellingForgetsTheRoom) {
    engine::Preferences::setText("roomKey", "old");
    fight.matchKey = "key";
    view->SetMatchTime();
    view->mContentPane()->m_cancelBtn->click();
    EXPECT_THAT(asked(), ElementsAre("cancel"));
    EXPECT_FALSE(shows() || fight.matchKey || engine::Preferences::has("roomKey"));
    pass(5);
    EXPECT_THAT(asked(), SizeIs(0));
}

TEST_F(Matching, TrainingCannotBeCancelled) {
    view->Hide();
    fight.m_matchType = EMatchType::Training;
    windows.ShowWindow<MatchingBattleView>();
    EXPECT_FALSE(view->mContentPane()->m_cancelBtn->onScreen());
}

TEST_F(Matching, WritesTimes) {
    EXPECT_EQ(MatchingBattleView::ChangeTimeTo(7), "07s");
    EXPECT_EQ(MatchingBattleView::ChangeTimeTo(75), "01m15s");
    EXPECT_EQ(MatchingBattleView::ChangeTimeTo(3600), "00m00s");
}

}  // namespace

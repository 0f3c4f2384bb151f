#include "client/core/count_down.h"

#include <gmock/gmock.h>

#include "client/core/time_utils.h"
#include "tests/client/client_test.h"

using testing::ElementsAre;

namespace {

class CountDowns : public ClientTest {
  protected:
    CountDowns() { engine::Clock::setUtcMilliseconds(1'700'000'000'000); }
    ui::TextField* field() {
        auto* made = new ui::TextField;
        ui::Root::inst().addChild(made);
        return made;
    }
    void pass(double seconds) {
        for (double left = seconds; left > 0.01; left -= 0.1) frame(0.1);
    }
};

TEST_F(CountDowns, CallBackEverySecondUntilTheFieldLeaves) {
    CountDown& all = CountDown::inst();
    all.StopCountDown();
    all.StartCountDown();
    std::vector<int> left;
    const CountDown::CallBack note = [&](ui::TextField*, int seconds) { left.push_back(seconds); };
    ui::TextField *text = field(), *other = field();
    const int now = static_cast<int>(TimeUtils::ServerTime());
    all.AddCountDown(text, now + 1, note);
    EXPECT_THAT(left, ElementsAre(1));
    all.AddCountDown(text, now + 2, note);
    EXPECT_EQ(left.size(), 1u) << "a known field only gets its new end";
    pass(4.1);
    ASSERT_GE(left.size(), 4u);
    EXPECT_LT(left.back(), 0) << "it goes on past the end";

    // A page may close and open again within the second.
    left.clear();
    all.RemoveCountDown(text);
    all.AddCountDown(text, now + 9, note);
    pass(3.1);
    EXPECT_GE(left.size(), 2u);

    all.RemoveCountDown(text);
    pass(1.1);
    left.clear();
    // A window may close without a word.
    all.AddCountDown(other, now + 50, note);
    other->dispose();
    pass(2.1);
    EXPECT_EQ(left.size(), 1u);
    all.StopCountDown();
}

TEST_F(CountDowns, OneThatFailsStopsNoOtherAndAStartCountsOnce) {
    CountDown& all = CountDown::inst();
    all.StartCountDown();
    all.StartCountDown();
    int ticks = 0;
    ui::TextField *broken = field(), *text = field();
    all.AddCountDown(broken, 0, [](ui::TextField*, int) { throw std::runtime_error("broken"); });
    all.AddCountDown(text, 0, [&](ui::TextField*, int) { ++ticks; });
    ticks = 0;
    pass(3.5);
    EXPECT_EQ(ticks, 3);
    all.StopCountDown();
}

TEST_F(CountDowns, ACoolDownEndsOnceAndAPauseMovesItsEnd) {
    engine::Node* node = engine::Node::create("timer");
    TimeCoolDown* timer = TimeCoolDown::Begin(node, field(), 3);
    int finished = 0;
    timer->OnFinish = [&] { ++finished; };
    pass(1);
    EXPECT_EQ(timer->mlabel->text(), "2s");
    timer->Pause(true);
    pass(10);
    timer->Pause(false);
    pass(1.5);
    EXPECT_EQ(finished, 0);
    pass(3);
    EXPECT_EQ(finished, 1);
}

TEST_F(CountDowns, AnActionPassesOnceInItsSpan) {
    const auto passes = [] { return TimeCoolDown::checkTimeSpanLong(TimeCoolDown::DAILY_MISSION); };
    TimeCoolDown::cancelCheckTimeSpan(TimeCoolDown::DAILY_MISSION);
    EXPECT_TRUE(passes());
    frame(179);
    EXPECT_FALSE(passes());
    frame(1);
    EXPECT_TRUE(passes());
    EXPECT_TRUE(passes()) << "the pass that ends a span starts none";
    EXPECT_FALSE(passes());
}

}  // namespace

/*
 * Tests countdowns that call back every second, a cooldown that can be paused, and a check that
 * limits how often an action may run. Time is simulated: the fixture sets the clock, and runFor or
 * runFrame moves it on. CountDown is a singleton, so the tests that start it also stop it at their
 * end.
 */
#include "client/core/count_down.h"

#include <gmock/gmock.h>

#include "client/core/time_utils.h"
#include "tests/client/client_test.h"

using testing::ElementsAre;

namespace {

class CountDowns : public ClientTest {
  protected:
    CountDowns() { engine::Clock::setUtcMilliseconds(1'700'000'000'000); }
    ui::TextField* makeField() {
        auto* field = new ui::TextField;
        ui::Root::inst().addChild(field);
        return field;
    }
};

TEST_F(CountDowns, RunEverySecondUntilTheFieldIsRemoved) {
    CountDown& all = CountDown::inst();
    all.StopCountDown();
    all.StartCountDown();
    std::vector<int> left;
    const CountDown::CallBack record = [&](ui::TextField*, int seconds) { left.push_back(seconds); };
    ui::TextField *text = makeField(), *other = makeField();
    const int now = static_cast<int>(TimeUtils::ServerTime());
    // Adding a field calls back at once with the seconds left, here 1, without waiting for a tick.
    all.AddCountDown(text, now + 1, record);
    EXPECT_THAT(left, ElementsAre(1));
    all.AddCountDown(text, now + 2, record);
    EXPECT_EQ(left.size(), 1u) << "a field that already counts down must only get its new end";
    // The end is now 2 seconds away, so the ticks count 1, 0, -1 and on. The extra 0.1 keeps the
    // last tick within the run.
    runFor(4.1);
    ASSERT_GE(left.size(), 4u);
    EXPECT_LT(left.back(), 0) << "the countdown must continue below 0";

    // A page may be closed and opened again within one second.
    left.clear();
    all.RemoveCountDown(text);
    all.AddCountDown(text, now + 9, record);
    runFor(3.1);
    // One call comes from adding. A second one proves that the removal just before didn't also end
    // the new countdown.
    EXPECT_GE(left.size(), 2u);

    all.RemoveCountDown(text);
    runFor(1.1);
    left.clear();
    // A window may be closed without removing its countdown.
    all.AddCountDown(other, now + 50, record);
    other->dispose();
    runFor(2.1);
    // This one call was made while adding, before the field was disposed.
    EXPECT_EQ(left.size(), 1u);
    all.StopCountDown();
}

TEST_F(CountDowns, ContinueAfterAFailingCallbackAndASecondStart) {
    CountDown& all = CountDown::inst();
    all.StartCountDown();
    all.StartCountDown();
    int ticks = 0;
    ui::TextField *broken = makeField(), *text = makeField();
    all.AddCountDown(broken, 0, [](ui::TextField*, int) { throw std::runtime_error("broken"); });
    all.AddCountDown(text, 0, [&](ui::TextField*, int) { ++ticks; });
    // Forgets the immediate call. After that, 3.5 seconds hold three ticks; a second timer from
    // the repeated start would make it six.
    ticks = 0;
    runFor(3.5);
    EXPECT_EQ(ticks, 3);
    all.StopCountDown();
}

TEST_F(CountDowns, ACoolDownFinishesOnceAndAPauseDelaysIt) {
    engine::Node* node = engine::Node::create("timer");
    TimeCoolDown* timer = TimeCoolDown::Begin(node, makeField(), 3);
    int finished = 0;
    timer->OnFinish = [&] { ++finished; };
    runFor(1);
    EXPECT_EQ(timer->mlabel->text(), "2s");
    timer->Pause(true);
    runFor(10);
    timer->Pause(false);
    // Only 1 + 1.5 = 2.5 of the 3 seconds have counted, because the 10 paused ones don't. The next
    // run passes the end, and OnFinish must still come just once.
    runFor(1.5);
    EXPECT_EQ(finished, 0);
    runFor(3);
    EXPECT_EQ(finished, 1);
}

// The span is 180: the call after 179 is refused and doesn't prolong it, and the call after one
// more passes.
TEST_F(CountDowns, AnActionIsAllowedOnceInItsTimeSpan) {
    const auto isAllowed = [] { return TimeCoolDown::checkTimeSpanLong(TimeCoolDown::DAILY_MISSION); };
    TimeCoolDown::cancelCheckTimeSpan(TimeCoolDown::DAILY_MISSION);
    EXPECT_TRUE(isAllowed());
    runFrame(179);
    EXPECT_FALSE(isAllowed());
    runFrame(1);
    EXPECT_TRUE(isAllowed());
    EXPECT_TRUE(isAllowed()) << "the first action after a time span must not start the next span";
    EXPECT_FALSE(isAllowed());
}

}  // namespace

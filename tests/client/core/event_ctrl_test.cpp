#include "client/core/event_ctrl.h"
#include "client/core/listening.h"

#include "client/core/time_utils.h"
#include "common/messages/shop.h"
#include "tests/client/client_test.h"

namespace {

// Writes down who heard what, and does what the test wants while it hears.
struct Listener {
    std::string name;
    std::string& heard;
    std::function<void()> then;

    void hear() {
        heard += name;
        if (then) then();
    }
    void hearText(const std::string& text) { heard += name + "=" + text + " "; }
    void bought(const GC_Shop_Buy_Rspd& reply) {
        heard += name + std::to_string(reply.errorCode) + "@" + std::to_string(TimeUtils::ServerTime());
    }
    void ranked(const GC_Shop_Data_Rspd&) { heard += "another reply"; }
};

class EventBus : public ClientTest {
  protected:
    void add(Listener& one) { bus.AddEventListener("key", &one, &Listener::hear); }
    void remove(Listener& one) { bus.RemoveEventListener("key", &one, &Listener::hear); }
    std::string raise() {
        heard.clear();
        bus.TriggerEvent("key");
        return heard;
    }

    EventCtrl bus;
    std::string heard;
    Listener a{"a", heard, {}}, b{"b", heard, {}}, c{"c", heard, {}};
};

TEST_F(EventBus, CallsInTheOrderOfAddingAndFindsListenersAgain) {
    for (Listener* one : {&a, &b, &c, &b}) add(*one);
    EXPECT_EQ(raise(), "abcb");
    remove(b);
    EXPECT_EQ(raise(), "abc");
    for (Listener* one : {&a, &b, &c, &c}) remove(*one);
    EXPECT_FALSE(bus.ContainsEvent("key"));
    EXPECT_EQ(raise(), "");
}

TEST_F(EventBus, RaisesToThoseWhoListenedWhenItBegan) {
    for (Listener* one : {&a, &b}) add(*one);
    a.then = [this] {
        remove(a);
        remove(b);
        add(c);
    };
    EXPECT_EQ(raise(), "ab");
    EXPECT_EQ(raise(), "c");
}

TEST_F(EventBus, AFailingListenerEndsTheRaiseAndTheBusGoesOn) {
    for (Listener* one : {&a, &b, &c}) add(*one);
    b.then = [] { throw std::runtime_error("b failed"); };
    EXPECT_THROW(raise(), std::runtime_error);
    EXPECT_EQ(heard, "ab");
    b.then = nullptr;
    EXPECT_EQ(raise(), "abc");
}

TEST_F(EventBus, CallsTheLastOneAlone) {
    EXPECT_FALSE(bus.TriggerLast("key"));
    for (Listener* one : {&a, &b}) add(*one);
    EXPECT_TRUE(bus.TriggerLast("key"));
    EXPECT_EQ(heard, "b");
}

TEST_F(EventBus, RefusesListenersWithOtherArguments) {
    add(a);
    EXPECT_THROW(bus.AddEventListener("key", &b, &Listener::hearText), std::invalid_argument);
    bus.AddEventListener("text", &b, &Listener::hearText);
    bus.TriggerEvent("text", "literal");
    bus.TriggerEvent("text", std::string("text"));
    EXPECT_EQ(heard, "b=literal b=text ");
}

TEST_F(EventBus, BringsAReplyToItsListenersAfterTheClockWasSet) {
    bus.AddReplyListener(&a, &Listener::bought);
    bus.AddReplyListener(&b, &Listener::ranked);
    GC_Shop_Buy_Rspd reply;
    reply.errorCode = 7;
    reply.timestamp = 1000;
    bus.ServerRspd(reply);
    EXPECT_EQ(heard, "a7@1000");
}

// One that fails costs no other one: dozens listen to the clock.
TEST_F(EventBus, EachListenerFailsAlone) {
    static constexpr GameEvent<int> tick{"a tick"};
    struct Listener {
        void hear(int count) {
            heard += count;
            if (fails) throw std::runtime_error("broken");
        }
        bool fails;
        int heard = 0;
    } first{true}, second{false};
    Listening listening;
    listening.to(tick, &first, &Listener::hear);
    listening.to(tick, &second, &Listener::hear);
    EventCtrl::inst().TriggerEach(tick, 3);
    EXPECT_EQ(first.heard + second.heard, 6);
}

}  // namespace

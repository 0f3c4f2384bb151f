/*
 * Tests the event bus that connects the parts of the client. Listeners append to one shared
 * string, so its content shows who was called and in what order. Most tests use a bus of their
 * own, whose listeners are found again by key, object and method. The last one goes through the
 * shared EventCtrl, where Listening registers its listeners.
 */
#include "client/core/event_ctrl.h"
#include "client/core/listening.h"

#include "client/core/time_utils.h"
#include "common/messages/shop.h"
#include "tests/client/client_test.h"

namespace {

// Records its calls in `calls`, and then runs `act`.
struct Listener {
    std::string name;
    std::string& calls;
    std::function<void()> act;

    void call() {
        calls += name;
        if (act) act();
    }
    void callWithText(const std::string& text) { calls += name + "=" + text + " "; }
    void bought(const GC_Shop_Buy_Rspd& reply) {
        calls += name + std::to_string(reply.errorCode) + "@" + std::to_string(TimeUtils::ServerTime());
    }
    void ranked(const GC_Shop_Data_Rspd&) { calls += "another reply"; }
};

class EventBus : public ClientTest {
  protected:
    void add(Listener& one) { bus.AddEventListener("key", &one, &Listener::call); }
    void remove(Listener& one) { bus.RemoveEventListener("key", &one, &Listener::call); }
    // Starts with an empty record, so the result covers this raise only. If a listener throws,
    // nothing is returned, and the test has to read `calls` itself.
    std::string raise() {
        calls.clear();
        bus.TriggerEvent("key");
        return calls;
    }

    EventCtrl bus;
    std::string calls;
    Listener a{"a", calls, {}}, b{"b", calls, {}}, c{"c", calls, {}};
};

// The same listener may be added twice and is then called twice. Removing b from a, b, c, b takes
// the last one and leaves "abc", not "acb". The second removal of c finds nothing and does no
// harm.
TEST_F(EventBus, CallsListenersInOrderAndRemovesTheLastEqualOne) {
    for (Listener* one : {&a, &b, &c, &b}) add(*one);
    EXPECT_EQ(raise(), "abcb");
    remove(b);
    EXPECT_EQ(raise(), "abc");
    for (Listener* one : {&a, &b, &c, &c}) remove(*one);
    EXPECT_FALSE(bus.ContainsEvent("key"));
    EXPECT_EQ(raise(), "");
}

// A raise works on the list as it was at its start. So b is still called after a has removed it,
// and c has to wait for the next raise. A listener must therefore stay alive until a running raise
// is over, even once removed.
TEST_F(EventBus, CallsTheListenersThatWereThereWhenTheRaiseBegan) {
    for (Listener* one : {&a, &b}) add(*one);
    a.act = [this] {
        remove(a);
        remove(b);
        add(c);
    };
    EXPECT_EQ(raise(), "ab");
    EXPECT_EQ(raise(), "c");
}

// The exception reaches the caller and c is skipped, but the bus keeps its listeners and can raise
// again.
TEST_F(EventBus, AnExceptionEndsTheRaiseButNotLaterOnes) {
    for (Listener* one : {&a, &b, &c}) add(*one);
    b.act = [] { throw std::runtime_error("b failed"); };
    EXPECT_THROW(raise(), std::runtime_error);
    EXPECT_EQ(calls, "ab");
    b.act = nullptr;
    EXPECT_EQ(raise(), "abc");
}

TEST_F(EventBus, TriggerLastCallsOnlyTheLastListener) {
    EXPECT_FALSE(bus.TriggerLast("key"));
    for (Listener* one : {&a, &b}) add(*one);
    EXPECT_TRUE(bus.TriggerLast("key"));
    EXPECT_EQ(calls, "b");
}

TEST_F(EventBus, RefusesListenersWithOtherArguments) {
    add(a);
    // The first listener fixes the argument types of a key, so one that wants a text can't join a
    // key without arguments.
    EXPECT_THROW(bus.AddEventListener("key", &b, &Listener::callWithText), std::invalid_argument);
    bus.AddEventListener("text", &b, &Listener::callWithText);
    // A literal isn't a std::string yet, but must reach a listener that takes one.
    bus.TriggerEvent("text", "literal");
    bus.TriggerEvent("text", std::string("text"));
    EXPECT_EQ(calls, "b=literal b=text ");
}

TEST_F(EventBus, SetsTheServerTimeBeforeListenersGetAReply) {
    bus.AddReplyListener(&a, &Listener::bought);
    // The parameter type of the method selects the reply, so b stays silent here.
    bus.AddReplyListener(&b, &Listener::ranked);
    GC_Shop_Buy_Rspd reply;
    reply.errorCode = 7;
    reply.timestamp = 1000;
    bus.ServerRspd(reply);
    EXPECT_EQ(calls, "a7@1000");
}

// Dozens of features listen to the clock. One that fails must not stop the others.
TEST_F(EventBus, TriggerEachContinuesAfterAFailingListener) {
    static constexpr GameEvent<int> tick{"a tick"};
    struct Listener {
        void call(int count) {
            // Added before the throw, so the failing listener counts too: 3 + 3 = 6. If the raise
            // ended at the failure, the sum would be 3.
            sum += count;
            if (fails) throw std::runtime_error("broken");
        }
        bool fails;
        int sum = 0;
    } first{true}, second{false};
    Listening listening;
    listening.to(tick, &first, &Listener::call);
    listening.to(tick, &second, &Listener::call);
    EventCtrl::inst().TriggerEach(tick, 3);
    EXPECT_EQ(first.sum + second.sum, 6);
}

}  // namespace

/*
 * Pins down the lifetime rules that Object, Ref, Action and Event share. destroy() makes
 * references null and actions dead at once, but the memory stays until Object::freeDestroyed, so a
 * handler may destroy its own object and still finish. Events call living listeners in the order
 * in which they were added; adding or removing one during a raise takes effect in the next raise.
 */
#include "engine/base/action.h"

#include <string>

#include <gtest/gtest.h>

using engine::Action;
using engine::Event;
using engine::Object;
using engine::Ref;

namespace {

struct Door : Object {
    ~Door() override { ++freed; }
    void open() { log += "open "; }
    void openBy(int angle) { log += "open" + std::to_string(angle) + " "; }
    // Writes to a member after destroy(), which is only valid because the memory is freed later.
    void close() {
        destroy();
        log += "closed ";
    }
    std::string log;
    // Static, because it is read when the doors are gone.
    static int freed;
};
int Door::freed = 0;

struct Plain {
    // Makes the class polymorphic. Otherwise the Object behind a Plain pointer couldn't be found
    // at run time.
    virtual ~Plain() = default;
    void called() { ++calls; }
    int calls = 0;
};
struct ObjectWithPlainBase : Object, Plain {};

// Plain, the class that declares the method, isn't derived from Object.
TEST(Actions, AreDeadOnceTheirObjectIsDestroyed) {
    auto* one = new ObjectWithPlainBase;
    // Points to the Plain part of the object, whose address can differ from that of the Object
    // part.
    Plain* plain = one;
    const engine::Action<> direct(one, &ObjectWithPlainBase::called), throughBase(plain, &Plain::called);
    direct();
    throughBase();
    EXPECT_EQ(one->calls, 2);
    one->destroy();
    EXPECT_FALSE(direct.isAlive());
    EXPECT_FALSE(throughBase.isAlive());
    engine::Object::freeDestroyed();
}

TEST(Refs, BecomeNullAtOnceButMemoryIsFreedAfterTheFrame) {
    // Other tests free doors too, so the count must start again.
    Door::freed = 0;
    auto* door = new Door;
    const Ref<Door> before(door);
    Ref<Object> copy = before;
    EXPECT_TRUE(before && copy);

    Event<> click;
    click.add({door, &Door::close});
    click.raise();
    EXPECT_FALSE(before || copy);
    EXPECT_FALSE(Ref<Door>(door)) << "a reference to a destroyed object must be null";
    EXPECT_EQ(door->log, "closed ") << "the handler must finish although it destroys its object";
    click.raise();
    // A second destroy must do nothing; the count below shows that the door is freed once.
    door->destroy();
    EXPECT_EQ(door->log, "closed ");

    // After this, the door must not be touched, only the references to it.
    Object::freeDestroyed();
    EXPECT_EQ(Door::freed, 1);
    EXPECT_FALSE(before);
    EXPECT_TRUE(before == nullptr);
}

TEST(Actions, AreEqualIfObjectAndMethodAreEqual) {
    Door a, b;
    // Two lambdas with the same code still have different types and must not be equal.
    const Action<> lambda([] {}), sameCode([] {});
    // The columns are Action<int>, so methods without parameters are converted before they are
    // compared.
    const struct {
        const char* caseName;
        Action<int> left, right;
        bool equal;
    } cases[] = {
        {"same object and method", {&a, &Door::openBy}, {&a, &Door::openBy}, true},
        {"other object", {&a, &Door::openBy}, {&b, &Door::openBy}, false},
        {"other method", {&a, &Door::open}, {&a, &Door::close}, false},
        {"with and without parameters", Action(&a, &Door::open), {&a, &Door::open}, true},
        {"copies of a lambda", lambda, lambda, true},
        {"two lambdas", lambda, sameCode, false},
        {"none", {}, nullptr, true},
    };
    for (const auto& one : cases) EXPECT_EQ(one.left == one.right, one.equal) << one.caseName;
}

TEST(Actions, WithoutParametersFitEventsWithParameters) {
    Door door;
    int calls = 0;
    const Action<> lambda([&] { ++calls; }), method(&door, &Door::open);
    Event<int> event;
    event.add(lambda);
    event.add(method);
    event.add([&] { ++calls; });
    event.raise(5);
    EXPECT_EQ(calls, 2);
    EXPECT_EQ(door.log, "open ");
}

TEST(Events, CallTheListenersThatWereThereWhenTheRaiseBegan) {
    std::string called;
    Event<> event;
    // Named, because has and remove need the same action again, not a lambda with the same code.
    const Action<> late([&] { called += "late "; }), last([&] { called += "last "; });
    event.add([&] {
        called += "first ";
        if (!event.has(late)) event.add(late);
        // The action is still called in this raise: "first last ", and then "first late ".
        event.remove(last);
    });
    event.add(last);
    event.raise();
    EXPECT_EQ(called, "first last ");
    called.clear();
    event.raise();
    EXPECT_EQ(called, "first late ");
}

TEST(Events, KeepDuplicateListenersAndRemoveTheLastOne) {
    std::string called;
    const Action<> a([&] { called += "a"; }), b([&] { called += "b"; });
    Event<> event;
    event.add(a);
    event.add(b);
    event.add(a);
    // Adds nothing, as b is already there. The list is a, b, a, and remove takes the last a, which
    // leaves "ab"; without the first a it would be "ba".
    event.addOnce(b);
    event.remove(a);
    event.remove(Action<>([] {}));
    event.raise();
    EXPECT_EQ(called, "ab");
    event.set(b);
    event.raise();
    EXPECT_EQ(called, "abb");
    event.clear();
    EXPECT_TRUE(event.empty());
    EXPECT_FALSE(event.raiseLast());

    auto* door = new Door;
    event.add(b);
    event.add({door, &Door::open});
    door->destroy();
    // The last listener is dead, so the call goes to b before it.
    EXPECT_TRUE(event.raiseLast());
    EXPECT_EQ(called, "abbb");
    Object::freeDestroyed();
}

TEST(Events, RaiseHighestCallsOnlyTheListenerWithTheHighestRank) {
    std::string called;
    Door low, high;
    Event<> event;
    // The high door is added first, so calling just the last listener would fail.
    for (Door* one : {&high, &low})
        event.add({one, [&called, one, &high] { called += one == &high ? "high" : "low"; }});
    const auto rank = [&](const Object* owner) { return owner == &high ? 2 : 1; };
    EXPECT_TRUE(event.raiseHighest(rank));
    EXPECT_EQ(called, "high");
}

TEST(Events, SkipListenersWhoseOwnerIsDestroyedDuringTheRaise) {
    auto* door = new Door;
    Event<> event;
    // Has no owner, so it runs and destroys the owner of the two listeners after it: a method and
    // a lambda that is tied to the door.
    event.add([door] { door->destroy(); });
    event.add({door, &Door::open});
    event.add(Action<>(door, [door] { door->log += "owned "; }));
    event.raise();
    EXPECT_EQ(door->log, "");
    Object::freeDestroyed();
}

}  // namespace

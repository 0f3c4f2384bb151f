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
    void close() {
        destroy();
        log += "closed ";
    }
    std::string log;
    static int freed;
};
int Door::freed = 0;

struct Plain {
    virtual ~Plain() = default;
    void called() { ++calls; }
    int calls = 0;
};
struct Living : Object, Plain {};

// The method's class knows nothing of objects that end.
TEST(Actions, EndWithTheirObjectWhateverClassHasTheMethod) {
    auto* one = new Living;
    Plain* plain = one;
    const engine::Action<> direct(one, &Living::called), throughBase(plain, &Plain::called);
    direct();
    throughBase();
    EXPECT_EQ(one->calls, 2);
    one->destroy();
    EXPECT_FALSE(direct.alive());
    EXPECT_FALSE(throughBase.alive());
    engine::Object::releaseDestroyed();
}

TEST(Handles, EndWithTheirTargetWhoseMemoryStaysUntilTheFrameEnds) {
    Door::freed = 0;
    auto* door = new Door;
    const Ref<Door> before(door);
    Ref<Object> copy = before;
    EXPECT_TRUE(before && copy);

    Event<> click;
    click.add({door, &Door::close});
    click.raise();
    EXPECT_FALSE(before || copy);
    EXPECT_FALSE(Ref<Door>(door)) << "one made after the end";
    EXPECT_EQ(door->log, "closed ") << "it could finish its own handler";
    click.raise();
    door->destroy();
    EXPECT_EQ(door->log, "closed ");

    Object::releaseDestroyed();
    EXPECT_EQ(Door::freed, 1);
    EXPECT_FALSE(before);
    EXPECT_TRUE(before == nullptr);
}

TEST(Actions, HaveAnIdentity) {
    Door a, b;
    const Action<> lambda([] {}), sameText([] {});
    const struct {
        const char* what;
        Action<int> left, right;
        bool equal;
    } cases[] = {
        {"same object and method", {&a, &Door::openBy}, {&a, &Door::openBy}, true},
        {"other object", {&a, &Door::openBy}, {&b, &Door::openBy}, false},
        {"other method", {&a, &Door::open}, {&a, &Door::close}, false},
        {"with and without parameters", Action(&a, &Door::open), {&a, &Door::open}, true},
        {"copies of a lambda", lambda, lambda, true},
        {"two lambdas", lambda, sameText, false},
        {"none", {}, nullptr, true},
    };
    for (const auto& one : cases) EXPECT_EQ(one.left == one.right, one.equal) << one.what;
}

TEST(Actions, WithoutParametersFitWhereSomeAreGiven) {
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

TEST(Events, RaiseTheListAsItStoodWhenTheRaiseBegan) {
    std::string seen;
    Event<> event;
    const Action<> late([&] { seen += "late "; }), last([&] { seen += "last "; });
    event.add([&] {
        seen += "first ";
        if (!event.has(late)) event.add(late);
        event.remove(last);
    });
    event.add(last);
    event.raise();
    EXPECT_EQ(seen, "first last ");
    seen.clear();
    event.raise();
    EXPECT_EQ(seen, "first late ");
}

TEST(Events, KeepDuplicatesAndRemoveTheLastOne) {
    std::string seen;
    const Action<> a([&] { seen += "a"; }), b([&] { seen += "b"; });
    Event<> event;
    event.add(a);
    event.add(b);
    event.add(a);
    event.addOnce(b);
    event.remove(a);
    event.remove(Action<>([] {}));
    event.raise();
    EXPECT_EQ(seen, "ab");
    event.set(b);
    event.raise();
    EXPECT_EQ(seen, "abb");
    event.clear();
    EXPECT_TRUE(event.empty());
    EXPECT_FALSE(event.raiseLast());

    auto* door = new Door;
    event.add(b);
    event.add({door, &Door::open});
    door->destroy();
    EXPECT_TRUE(event.raiseLast());
    EXPECT_EQ(seen, "abbb");
    Object::releaseDestroyed();
}

TEST(Events, CallTheHighestAlone) {
    std::string seen;
    Door low, high;
    Event<> event;
    for (Door* one : {&high, &low}) event.add({one, [&seen, one, &high] { seen += one == &high ? "high" : "low"; }});
    const auto rank = [&](const Object* owner) { return owner == &high ? 2 : 1; };
    EXPECT_TRUE(event.raiseHighest(rank));
    EXPECT_EQ(seen, "high");
}

TEST(Events, SkipAListenerThatEndsDuringTheRaise) {
    auto* door = new Door;
    Event<> event;
    event.add([door] { door->destroy(); });
    event.add({door, &Door::open});
    event.add(Action<>(door, [door] { door->log += "owned "; }));
    event.raise();
    EXPECT_EQ(door->log, "");
    Object::releaseDestroyed();
}

}  // namespace

/*
 * Checks which widget receives a touch and whether the touch counts as a tap, a swipe or a scroll.
 * Each test builds a small layout at the corner of the root, adds handlers that count or record,
 * sends pointer events and compares what was called. The fixture's helpers run a frame after each
 * event, so time passes between touches. This matters where two taps in quick succession are
 * treated as a double tap, and tests that need separate taps run 30 frames in between.
 */
#include "tests/engine/toolkit/toolkit_test.h"

namespace {

class TouchTest : public ToolkitTest {
  protected:
    TouchTest() {
        // Three kinds of component of the same size: a button, a plain one with a picture in its
        // corner, and an opaque one. With the picture 40 wide, a tap at 10 hits it and a tap at 90
        // hits the empty part.
        write("Press",
              R"(<component id="p" kind="button" size="100,100"><image name="icon" size="20,20"/></component>)");
        write("Bare", R"(<component id="q" size="100,100"><image name="pic" size="40,40"/></component>)");
        write("Full", R"(<component id="r" size="100,100" opaque="yes"/>)");
    }
};

TEST_F(TouchTest, ATapReachesTheTopmostTouchableWidget) {
    // Each widget covers the button "under". The tap is at 10,10 or 90,90.
    const struct {
        const char* above;
        float at;
        // Whether the tap gets through while the upper widget has no handler. Transparent fill,
        // zero alpha and a grey button still block it. Plain images, graphs without a shape and
        // the empty part of a component that isn't opaque let it through.
        bool reachesButton;
    } cases[] = {
        {R"(<graph name="x" size="100,100" fill="#00000000"/>)", 10, false},
        {R"(<graph name="x" size="100,100" touchable="no"/>)", 10, true},
        {R"(<graph name="x" size="100,100" visible="no"/>)", 10, true},
        {R"(<graph name="x" size="100,100" alpha="0"/>)", 10, false},
        {R"(<image name="x" size="100,100"/>)", 10, true},
        {R"(<graph name="x" size="100,100" shape="none"/>)", 10, true},
        {R"(<component name="x" component="Test/Bare"/>)", 90, true},
        {R"(<component name="x" component="Test/Bare"/>)", 10, true},
        {R"(<component name="x" component="Test/Full"/>)", 90, false},
        {R"(<component name="x" component="Test/Full" touchable="no"/>)", 90, true},
        {R"(<button name="x" component="Test/Press" grey="yes"/>)", 90, false},
    };
    int number = 0;
    for (const auto& one : cases) {
        SCOPED_TRACE(one.above);
        const std::string name = "Case" + std::to_string(number++);
        ui::Component* thing =
            build("<component id=\"" + name + "\" size=\"500,500\"><button name=\"under\" component=\"Test/Press\"/>" +
                      one.above + "</component>",
                  name);
        // Declared within the loop, so the counts start at zero for each case; the handlers are
        // gone with the widgets at its end.
        int under = 0, above = 0;
        thing->child("under")->onClick.set([&] { ++under; });
        tapAt(one.at, one.at);
        EXPECT_EQ(under, one.reachesButton ? 1 : 0);
        // A widget that has a click handler takes the tap itself, if it can be touched at this point.
        thing->child("x")->onClick.set([&] { ++above; });
        // With a handler, even an image or a graph without a shape takes the tap. The exception is
        // the plain component at 90: its picture ends at 40, so there is nothing to hit.
        const bool takes = thing->child("x")->touchable() && thing->child("x")->shown() &&
                           !(std::string(one.above).find("Bare") != std::string::npos && one.at > 40);
        tapAt(one.at, one.at);
        EXPECT_EQ(above, takes ? 1 : 0);
        // Otherwise this component would stay in the root and could take the taps of later cases.
        thing->dispose();
        runFrames(30);  // otherwise the next tap would be the second of a double tap
    }
    EXPECT_EQ(ui::Root::inst().touchTarget({10, 10}), nullptr);
}

TEST_F(TouchTest, ATapIsPassedToAncestors) {
    ui::Component* thing =
        build(R"(<component id="a" size="500,500"><button name="b" component="Test/Press"/></component>)");
    std::string handlers;
    ui::Widget* icon = thing->childByPath("b/icon");
    icon->onClick.set([&] { handlers += "icon "; });
    thing->child("b")->onClick.set(
        [&](ui::TouchEvent& event) { handlers += event.target->name + " at " + event.sender->name + " "; });
    thing->onClick.set([&] { handlers += "thing "; });
    tapAt(10, 10);
    EXPECT_EQ(handlers, "icon icon at b thing ");
    handlers.clear();
    // Replaces the first handler. The fault must be logged, and the ancestors must still get the
    // tap.
    icon->onClick.set([] { throw std::runtime_error("a fault"); });
    tapAt(10, 10);
    EXPECT_EQ(handlers, "icon at b thing ");
    EXPECT_NE(log.find("a fault"), std::string::npos);
}

TEST_F(TouchTest, AButtonIsDownOnlyWhileTheFingerIsOnIt) {
    write("State",
          R"(<component id="s" kind="button" size="100,100"><controller name="button" pages="up,down"/></component>)");
    ui::Component* thing =
        build(R"(<component id="a" size="500,500" opaque="yes"><button name="b" component="Test/State"/></component>)");
    const ui::Controller* state = thing->child<ui::Component>("b")->controller("button");
    int clicks = 0, around = 0;
    thing->child("b")->onClick.set([&] { ++clicks; });
    thing->onClick.set([&] { ++around; });
    // Sends a single event to a point on the diagonal, so a test can check the state between press
    // and release.
    const auto send = [](engine::PointerEvent::Type type, float at) {
        engine::Device::sendPointer({type, engine::Vec2{at, at} * ui::Root::inst().scale()});
        runFrames(1);
    };
    send(engine::PointerEvent::Down, 50);
    EXPECT_EQ(state->selectedIndex(), 1);
    // Leaves the button, which is 100 wide, but not the component around it.
    send(engine::PointerEvent::Move, 200);
    EXPECT_EQ(state->selectedIndex(), 0);
    send(engine::PointerEvent::Up, 200);
    // Press and release were on different widgets, so neither the button nor the component that
    // contains both points gets a click.
    EXPECT_EQ(clicks + around, 0);
    send(engine::PointerEvent::Down, 50);
    // A small movement within the button doesn't spoil the tap.
    send(engine::PointerEvent::Up, 60);
    EXPECT_EQ(clicks, 1);
    EXPECT_EQ(state->selectedIndex(), 0);
    // A touch whose end is never reported taps nothing.
    send(engine::PointerEvent::Down, 50);
    // A second press without a release in between must give up the first one and put the button
    // back up.
    send(engine::PointerEvent::Down, 300);
    EXPECT_EQ(clicks, 1);
    EXPECT_EQ(state->selectedIndex(), 0);
}

TEST_F(TouchTest, ASwipeFiresOnceAndIsNoClick) {
    ui::Component* thing =
        build(R"(<component id="a" size="1080,1920"><graph name="g" at="0,0" size="1080,1920"/></component>)");
    std::vector<engine::Vec2> swipes;
    int clicks = 0;
    thing->onSwipe.set([&](engine::Vec2 way) { swipes.push_back(way); });
    thing->child("g")->onClick.set([&] { ++clicks; });
    // 200 units are too short for a swipe, so the touch still counts as a click.
    touch({500, 500}, {700, 500});
    EXPECT_EQ(swipes.size(), 0u);
    EXPECT_EQ(clicks, 1);
    touch({500, 500}, {250, 510});
    ASSERT_EQ(swipes.size(), 1u);
    // The way is given in units of the UI, not in device pixels.
    EXPECT_NEAR(swipes[0].x, -250, 0.1f);
    // Still 1 from the first touch, as a swipe must not click as well.
    EXPECT_EQ(clicks, 1);
}

TEST_F(TouchTest, ATouchThatScrollsIsNoClick) {
    write("Long", R"(<component id="l" size="300,300" overflow="scroll">
        <button name="b" component="Test/Press"/><graph name="g" at="0,900" size="300,100"/></component>)");
    const ui::Component* thing =
        build(R"(<component id="a" size="500,500"><component name="long" component="Test/Long"/></component>)");
    ui::Widget* button = thing->childByPath("long/b");
    ui::ScrollPane* pane = thing->child<ui::Component>("long")->scrollPane();
    int clicks = 0;
    button->onClick.set([&] { ++clicks; });
    runFrames(1);
    // The lowest child ends at 900 + 100.
    EXPECT_EQ(pane->contentHeight(), 1000);
    // A sideways drag must not scroll content that is just taller than its box.
    touch({50, 80}, {150, 80});
    EXPECT_EQ(pane->posY(), 0);
    // Starts and ends on the button, so nothing but the scrolling keeps it from being a click.
    touch({50, 80}, {50, 40});
    EXPECT_GT(pane->posY(), 0);
    EXPECT_EQ(clicks, 0);
    // Lets the throw run out, since a tap on a moving pane would stop it instead of reaching the
    // button.
    runFrames(200);
    EXPECT_FALSE(pane->isMoving());
    pane->setPos(0, 0);
    tapAt(50, 50);
    EXPECT_EQ(clicks, 1);
    // A button that is scrolled out of view can't be tapped.
    pane->setPos(0, 400);
    // The button ends at 100 and the view starts at 400.
    EXPECT_FALSE(ui::Root::inst().tap(button));
}

// A tap on the cover behind a window closes the window.
TEST_F(TouchTest, ScrollingContentKeepsTouchesFromTheCoverBehind) {
    // 900 units of content in a box of 300 can scroll.
    write("Pages", R"(<component id="l" size="300,300" overflow="scroll"><text name="t" size="300,900"/></component>)");
    // 100 units fit into the same box, so there is nothing to scroll.
    write("Page", R"(<component id="m" size="300,300" overflow="scroll"><text name="t" size="300,100"/></component>)");
    const ui::Component* thing = build(R"(
        <component id="a" size="500,900"><graph name="cover" size="500,900"/>
          <component name="long" component="Test/Pages"/><component name="short" at="0,300" component="Test/Page"/>
          <text name="words" at="0,600" size="300,100" font-size="50" autosize="height" scroll-above="200"/>
        </component>)");
    int closed = 0;
    thing->child("cover")->onClick.set([&] { ++closed; });
    auto* words = thing->child<ui::TextField>("words");
    // Eight lines of font size 50 need more than 200 units, so the field stops growing there and
    // scrolls.
    words->setText("a\nb\nc\nd\ne\nf\ng\nh");
    EXPECT_EQ(words->height(), 200);
    runFrames(1);
    // 200 lies on the long component and 750 on the text, which reaches from 600 to 800. Neither
    // the drag nor the tap after it may get through to the cover.
    for (const float y : {200.f, 750.f}) {
        touch({50, y}, {50, y - 60});
        tapAt(50, y);
    }
    EXPECT_GT(thing->child("long")->scrollPane()->posY(), 0);
    EXPECT_GT(words->scrollPane()->posY(), 0);
    EXPECT_EQ(closed, 0);
    // Content that fits its box doesn't scroll, so the tap reaches the cover.
    tapAt(50, 350);
    EXPECT_EQ(closed, 1);
    words->setText("a");
    EXPECT_LT(words->height(), 100);
    // The shorter text fits, so the old scroll position must be dropped.
    EXPECT_EQ(words->scrollPane()->posY(), 0);
    // On the single line of text, which no longer scrolls and so must let the tap through.
    tapAt(50, 630);
    EXPECT_EQ(closed, 2);
}

TEST_F(TouchTest, AListenerThatIsAddedTwiceIsCalledOnce) {
    struct Counter : engine::Object {
        void count() { ++clicks; }
        int clicks = 0;
    };
    ui::Component* thing = build(R"(<component id="a" size="500,500" opaque="yes"/>)");
    auto* counter = new Counter;
    // The same object and method make the same listener, so three additions must count as one.
    for (int i = 0; i < 3; ++i) thing->onClick.add({counter, &Counter::count});
    tapAt(10, 10);
    EXPECT_EQ(counter->clicks, 1);
    // No widget owns the counter, so the test has to destroy it.
    counter->destroy();
}

TEST_F(TouchTest, AComponentInALoaderTakesTaps) {
    write(
        "Card",
        R"(<component id="c" size="100,100"><button name="b" at="50,0" size="50,100" component="Test/Press"/></component>)");
    const ui::Component* thing = build(
        R"(<component id="a" size="500,500"><loader name="l" at="100,100" size="200,200" url="ui://Test/Card"/></component>)");
    int inner = 0, loader = 0;
    thing->childByPath("l/b")->onClick.set([&] { ++inner; });
    thing->child("l")->onClick.set([&] { ++loader; });
    // The loader shows the card at twice its size. The tap is at 150, 100 within the loader, which
    // is 75, 50 in the card and so on the button, which starts at 50. The tap at 150, 200 becomes
    // 25, 50 and misses it, but the loader must take it all the same.
    tapAt(250, 200);
    EXPECT_EQ(inner, 1);
    EXPECT_EQ(loader, 1);
    tapAt(150, 200);
    EXPECT_EQ(inner, 1);
    EXPECT_EQ(loader, 2);
}

TEST_F(TouchTest, ADoubleTapReachesNothingThatTheFirstTapUncovered) {
    ui::Component* thing = build(R"(
        <component id="a" size="500,500"><button name="below" component="Test/Press"/><button name="above" component="Test/Press"/></component>)");
    int below = 0;
    thing->child("below")->onClick.set([&] { ++below; });
    thing->child("above")->onClick.set([&] { thing->child("above")->setVisible(false); });
    tapAt(10, 10);
    // Comes right after the first tap, when the lower button is already uncovered, and must still
    // not reach it.
    tapAt(12, 10);
    EXPECT_EQ(below, 0);
    runFrames(30);
    tapAt(10, 10);
    // A double tap on a button that was in reach from the start counts twice.
    tapAt(10, 10);
    EXPECT_EQ(below, 2);
}

TEST_F(TouchTest, RootTapReachesOnlyVisibleUncoveredWidgets) {
    ui::Component* thing = build(R"(
        <component id="a" size="500,500"><button name="b" component="Test/Press"/><graph name="cover" size="500,500"/></component>)");
    int clicks = 0;
    thing->child("b")->onClick.set([&] { ++clicks; });
    // tap() reports whether the widget could be tapped, and must fail while the cover lies on top.
    EXPECT_FALSE(ui::Root::inst().tap(thing->child("b")));
    thing->child("cover")->setVisible(false);
    EXPECT_TRUE(ui::Root::inst().tap(thing->child("b")));
    // Hiding the parent must count as hiding the button.
    thing->setVisible(false);
    EXPECT_FALSE(ui::Root::inst().tap(thing->child("b")));
    EXPECT_EQ(clicks, 1);
    // click() skips these checks and calls the handlers although the button can't be seen.
    thing->child("b")->click();
    EXPECT_EQ(clicks, 2);
}

}  // namespace

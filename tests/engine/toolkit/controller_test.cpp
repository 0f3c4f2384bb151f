/*
 * Checks controllers, whose selected page decides how the widgets of a component look and whether
 * they are shown. The tests build components from XML, change the page by index, by name, by a tap
 * on a linked button or through a Switch, and then read the widgets. Going back to an earlier page
 * must bring back the values written in the XML, even if an animation was cut short.
 */
#include "tests/engine/toolkit/toolkit_test.h"

namespace {

using ControllerTest = ToolkitTest;

TEST_F(ControllerTest, RaisesOnChangedOnceForEachRealChange) {
    ui::Component* thing =
        build(R"(<component id="a" size="10,10"><controller name="c" pages="low,high,top"/></component>)");
    ui::Controller* controller = thing->controller("c");
    int changes = 0;
    controller->onChanged.set([&] { ++changes; });
    // The steps build on each other, and changes is the total so far. Page 0 is selected from the
    // start, so selecting it isn't a change. An index of 3 or -1 and an unknown name leave both
    // the page and the count alone.
    const struct {
        std::function<void()> set;
        int index, changes;
    } steps[] = {
        {[&] { controller->setSelectedIndex(0); }, 0, 0},        {[&] { controller->setSelectedIndex(2); }, 2, 1},
        {[&] { controller->setSelectedIndex(2); }, 2, 1},        {[&] { controller->setSelectedIndex(3); }, 2, 1},
        {[&] { controller->setSelectedIndex(-1); }, 2, 1},       {[&] { controller->setSelectedPage("high"); }, 1, 2},
        {[&] { controller->setSelectedPage("nothing"); }, 1, 2},
    };
    for (const auto& step : steps) {
        step.set();
        EXPECT_EQ(controller->selectedIndex(), step.index);
        EXPECT_EQ(changes, step.changes);
    }
    EXPECT_NE(log.find("no page 3"), std::string::npos);
}

TEST_F(ControllerTest, APageSetsPropertiesAndRestoresThemWhenLeft) {
    ui::Component* thing = build(R"(
        <component id="a" size="500,500">
          <controller name="c" pages="0,1,2"/><controller name="d" pages="0,1" page="1"/>
          <graph name="g" at="10,20" size="30,40" fill="#ff0000">
            <page of="c" is="1,2" at="100,200" color="#00ff00"/>
            <page of="c" is="2" size="60,60" alpha="0.5" touchable="no" grey="yes"/>
          </graph>
          <loader name="l" size="1,1" color="#0000ff"><page of="c" is="1" color="#00ff00"/></loader>
          <graph name="both" size="1,1" on="c: 0,1; d: 1"/>
          <graph name="hidden" size="1,1" visible="no"><page of="c" is="1" visible="yes"/></graph>
        </component>)");
    ui::Controller *c = thing->controller("c"), *d = thing->controller("d");
    ui::Widget *g = thing->child("g"), *both = thing->child("both"), *hidden = thing->child("hidden");
    // "both" needs c on page 0 or 1 and also d on page 1, and d starts there.
    EXPECT_TRUE(both->shown());
    EXPECT_FALSE(hidden->shown());

    c->setSelectedIndex(1);
    EXPECT_EQ(g->position(), (engine::Vec2{100, 200}));
    EXPECT_EQ(g->color(), engine::Color::rgb(0x00ff00));
    EXPECT_TRUE(hidden->shown());
    // Page 1 has made the widget visible, but code can still hide it while that page stays
    // selected.
    hidden->setVisible(false);
    EXPECT_FALSE(hidden->shown());
    // The first rule of g covers pages 1 and 2, so its place stays while the second rule adds
    // size, alpha, touch and grey.
    c->setSelectedIndex(2);
    EXPECT_EQ(g->width(), 60);
    EXPECT_FALSE(g->touchable());
    EXPECT_TRUE(g->greyed());
    EXPECT_FALSE(both->shown());
    c->setSelectedIndex(0);
    EXPECT_EQ(g->position(), (engine::Vec2{10, 20}));
    EXPECT_EQ(g->width(), 30);
    EXPECT_EQ(g->alpha(), 1);
    EXPECT_TRUE(g->touchable());
    EXPECT_EQ(g->color(), engine::Color::rgb(0xff0000));
    EXPECT_EQ(thing->child("l")->color(), engine::Color::rgb(0x0000ff));
    // c is on a page that fits again, but one condition that fails is enough to hide the widget.
    d->setSelectedIndex(0);
    EXPECT_FALSE(both->shown());
}

TEST_F(ControllerTest, AnAnimatedPageChangeCanBeReversedHalfway) {
    ui::Component* thing = build(R"(
        <component id="a" size="500,500"><controller name="c" pages="0,1"/>
          <graph name="g" at="0,0" size="1,1"><page of="c" is="1" at="100,0" tween="0.2"/></graph></component>)");
    ui::Controller* c = thing->controller("c");
    ui::Widget* g = thing->child("g");
    c->setSelectedIndex(1);
    // Five frames of 0.02 s are half of the 0.2 s tween, so g must be strictly between its two
    // places.
    runFrames(5);
    EXPECT_GT(g->x(), 0);
    EXPECT_LT(g->x(), 100);
    // Turns round twice before a tween can end. Afterwards the ends must still be exactly 100 and
    // 0. If a place reached halfway were remembered as the one to restore, g would not return to
    // 0.
    c->setSelectedIndex(0);
    runFrames(3);
    c->setSelectedIndex(1);
    runFrames(20);
    EXPECT_EQ(g->x(), 100);
    c->setSelectedIndex(0);
    runFrames(20);
    EXPECT_EQ(g->x(), 0);
}

TEST_F(ControllerTest, ALinkedButtonSelectsItsPageBeforeItsHandlersRun) {
    write("Tab", R"(<component id="t" kind="button" mode="radio" size="100,100">
        <controller name="button" pages="up,down"/></component>)");
    ui::Component* thing = build(R"(
        <component id="a" size="500,500"><controller name="tab" pages="0,1"/>
          <button name="one" component="Test/Tab" linked="tab: 0"/>
          <button name="two" component="Test/Tab" at="100,0" linked="tab: 1"/></component>)");
    ui::Controller* tab = thing->controller("tab");
    auto *one = thing->child<ui::Button>("one"), *two = thing->child<ui::Button>("two");
    // Not a valid page, so the check below also fails if the handler never runs.
    int pageInHandler = -1;
    two->onClick.set([&] { pageInHandler = tab->selectedIndex(); });
    EXPECT_TRUE(one->selected());
    // The second button covers x from 100 to 200, so this tap hits it.
    tapAt(150, 50);
    EXPECT_EQ(pageInHandler, 1);
    EXPECT_FALSE(one->selected());
    EXPECT_TRUE(two->selected());
    EXPECT_EQ(two->controller("button")->selectedIndex(), 1);
    // The link works in this direction too: selecting the page in code selects one button and
    // releases the other.
    tab->setSelectedIndex(0);
    EXPECT_TRUE(one->selected());
    EXPECT_EQ(two->controller("button")->selectedIndex(), 0);
}

TEST_F(ControllerTest, ASwitchIsOnWhileItsSecondPageIsSelected) {
    enum class Look : bool { plain, golden };
    ui::Component* thing =
        build(R"(<component id="a" size="10,10"><controller name="c" pages="plain,golden"/></component>)");
    const ui::Switch<Look> look = thing->controller("c");
    // Made from look and tied to the same controller, so it sees the changes made through look.
    const ui::Switch<> any = look;
    look.show(true);
    EXPECT_TRUE(look.shows(Look::golden) && any.isOn());
    look.show(Look::plain);
    EXPECT_FALSE(any.isOn());
    // Checked by the compiler, so a wrong answer stops the build and not the test run.
    static_assert(!ui::Switch<ui::List::Arrangement>::isOnOff);
}

}  // namespace

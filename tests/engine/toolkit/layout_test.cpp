/*
 * Builds small layouts from XML strings, changes a size, position, page or text, and compares the
 * result with numbers worked out by hand. The larger part covers relations, which tie an edge,
 * centre or size of a widget to its parent or a sibling, and groups, which move and arrange their
 * members. The rest covers coordinate conversion, package addresses, error messages and
 * translations. Several tests undo their change and expect the first bounds again, so that an
 * offset that is applied twice or lost shows up.
 */
#include "tests/engine/toolkit/toolkit_test.h"

namespace {

using LayoutTest = ToolkitTest;
using engine::Rect;
using engine::Vec2;

// Returns a widget's position and size, rounded to hundredths.
Rect bounds(const ui::Widget* widget) {
    // Positions come out of float arithmetic, and rounding lets the tests compare them with plain
    // literals by EXPECT_EQ.
    const auto rounded = [](float value) { return std::round(value * 100) / 100; };
    return {rounded(widget->x()), rounded(widget->y()), rounded(widget->width()), rounded(widget->height())};
}

// The parent grows by 200 and 500. An edge relation moves the child by the full growth (right: 100
// + 200 = 300), a centre relation by half (middle: 200 + 250 = 450). Two relations on one axis
// stretch it: with left and right the width is 300 + 200 = 500. Percentages scale by 1.2 and 1.5,
// so 100,200 becomes 120,300 and a width of 300 becomes 360. With left-right the child's left edge
// follows the parent's right edge.
TEST_F(LayoutTest, RelationsMoveAndResizeAChildWithItsParent) {
    // A child of 300 x 400 at 100,200. Its parent grows from 1000 x 1000 to 1200 x 1500.
    const struct {
        const char* relate;
        Rect expected;
    } cases[] = {
        {"parent: left, top", {100, 200, 300, 400}},      {"parent: right, bottom", {300, 700, 300, 400}},
        {"parent: center, middle", {200, 450, 300, 400}}, {"parent: width, height", {100, 200, 500, 900}},
        {"parent: left, right", {100, 200, 500, 400}},    {"parent: center, width", {100, 200, 500, 400}},
        {"parent: right, width", {100, 200, 500, 400}},   {"parent: left%, top%", {120, 300, 300, 400}},
        {"parent: width%", {100, 200, 360, 400}},         {"parent: left-right", {300, 200, 300, 400}},
    };
    for (const auto& one : cases) {
        SCOPED_TRACE(one.relate);
        ui::Component* thing = build(std::string(R"(<component id="a" size="1000,1000">
            <graph name="g" at="100,200" size="300,400" relate=")") +
                                     one.relate + R"("/></component>)");
        thing->setSize(1200, 1500);
        EXPECT_EQ(bounds(thing->child("g")), one.expected);
        // Going back must give the exact start again, which fails if a relation adds up its
        // changes with an error.
        thing->setSize(1000, 1000);
        EXPECT_EQ(bounds(thing->child("g")), (Rect{100, 200, 300, 400}));
        thing->dispose();
    }
}

TEST_F(LayoutTest, PositionsInPagesAndTransitionsFollowRelations) {
    ui::Component* thing = build(R"(
        <component id="a" size="1000,1000"><controller name="c" pages="0,1"/>
          <graph name="g" at="100,200" size="10,10" relate="parent: right">
            <page of="c" is="1" at="50,60"/></graph>
          <transition name="t"><tween target="g" what="at" from="0,0" to="10,10" duration="0.1"/></transition>
        </component>)");
    ui::Widget* g = thing->child("g");
    // The parent grows by 200, and the relation to its right edge shifts x by 200 wherever x comes
    // from: 100 becomes 300 in the base layout, 50 becomes 250 on page 1, and the tween's end of
    // 10 becomes 210. The values of y stay as written.
    thing->setSize(1200, 1000);
    EXPECT_EQ(g->x(), 300);
    thing->controller("c")->setSelectedIndex(1);
    EXPECT_EQ(g->position(), (Vec2{250, 60}));
    // The base position must have kept its shift while page 1 was selected.
    thing->controller("c")->setSelectedIndex(0);
    EXPECT_EQ(g->position(), (Vec2{300, 200}));
    thing->transition("t")->play();
    runFrames(10);
    EXPECT_EQ(g->position(), (Vec2{210, 10}));
}

TEST_F(LayoutTest, AChildCanFollowASibling) {
    ui::Component* thing = build(R"(
        <component id="a" size="1000,1000">
          <graph name="shade" at="0,0" size="1000,100" relate="hole: bottom-top"/>
          <graph name="hole" at="100,100" size="50,50"/>
          <graph name="below" at="100,150" size="50,850" relate="hole: top-bottom, left, width; parent: bottom"/>
        </component>)");
    // The hole's top goes from 100 to 300, so shade, whose bottom is tied to it, moves from y 0 to
    // 200. The hole's bottom goes from 150 to 360 and takes the top of below with it. The bottom
    // of below is held at 1000 by the parent, which leaves a height of 1000 - 360 = 640.
    thing->child("hole")->setPosition(200, 300);
    thing->child("hole")->setSize(80, 60);
    EXPECT_EQ(bounds(thing->child("shade")), (Rect{0, 200, 1000, 100}));
    EXPECT_EQ(bounds(thing->child("below")), (Rect{200, 360, 80, 640}));
    // A sibling that is disposed leaves its followers in place.
    thing->child("hole")->dispose();
    runFrames(1);
    // With the hole gone, the parent's bottom is the one edge that still pulls. So below moves by
    // 100 and keeps its height, where a widget tied at both ends would stretch.
    thing->setSize(1000, 1100);
    EXPECT_EQ(bounds(thing->child("below")), (Rect{200, 460, 80, 640}));
}

TEST_F(LayoutTest, AWidgetThatGrowsKeepsItsRelatedEdge) {
    // A child of 300 x 400 at 100,200 grows to 400 x 500. Its parent stays 1000 x 1000.
    const struct {
        const char *relate, *attributes;
        Rect expected;
    } cases[] = {
        {"parent: left, top", "", {100, 200, 400, 500}},
        {"parent: right, bottom", "", {0, 100, 400, 500}},
        {"parent: center, middle", "", {50, 150, 400, 500}},
        {"parent: left, right, width", "", {100, 200, 400, 500}},
        {"other: right-left", "", {0, 200, 400, 500}},
        {"parent: right, middle", "pivot=\"0.5,0.5\" anchor=\"yes\"", {50, 200, 400, 500}},
    };
    // The child grows by 100 each way, and the related edge stays. Tied right and bottom, these
    // edges are at 400 and 600, so the position becomes 0,100. Tied by its centre at 250,400, it
    // becomes 50,150. In the last case the position is the pivot in the middle of the widget: the
    // right edge is at 100 + 150 = 250, so x becomes 250 - 200 = 50, and y stays.
    for (const auto& one : cases) {
        SCOPED_TRACE(one.relate);
        ui::Component* thing = build(std::string(R"(<component id="a" size="1000,1000"><graph name="other" size="9,9"/>
            <graph name="g" at="100,200" size="300,400" relate=")") +
                                     one.relate + "\" " + one.attributes + "/></component>");
        thing->child("g")->setSize(400, 500);
        EXPECT_EQ(bounds(thing->child("g")), one.expected);
        thing->child("g")->setSize(300, 400);
        EXPECT_EQ(bounds(thing->child("g")), (Rect{100, 200, 300, 400}));
        thing->dispose();
    }
}

// A dialog box: the panel and its buttons follow the text, and all are in one group. When the group moves, the buttons
// must not move a second time because the text has moved.
TEST_F(LayoutTest, GroupMembersThatFollowEachOtherMoveOnlyOnce) {
    ui::Component* thing = build(R"(
        <component id="a" size="1000,1000">
          <graph name="panel" at="100,300" size="800,400" relate="words: height" group="box"/>
          <graph name="words" at="200,400" size="600,100" group="box"/>
          <graph name="ok" at="300,550" size="100,100" relate="words: bottom" group="box"/>
          <graph name="no" at="600,550" size="100,100" relate="words: bottom; ok: right-left" group="box"/>
          <group name="box" relate="parent: center, middle"/>
        </component>)");
    const auto expectBounds = [&](const Rect& panel, const Rect& words, const Rect& ok, const Rect& no) {
        EXPECT_EQ(bounds(thing->child("panel")), panel);
        EXPECT_EQ(bounds(thing->child("words")), words);
        EXPECT_EQ(bounds(thing->child("ok")), ok);
        EXPECT_EQ(bounds(thing->child("no")), no);
    };
    // The group is 400 high and centred. 500 more in the parent move it down by 250, and each
    // member goes from its old y to y + 250 exactly once.
    thing->setSize(1000, 1500);
    expectBounds({100, 550, 800, 400}, {200, 650, 600, 100}, {300, 800, 100, 100}, {600, 800, 100, 100});
    // The text grows by 200 and the panel with it, so the group is now 600 high. It stays centred
    // at 750 and its top goes up from 550 to 450. The buttons go down by 200 with the text's
    // bottom and up by 100 with the group: 800 + 200 - 100 = 900.
    thing->child("words")->setHeight(300);
    expectBounds({100, 450, 800, 600}, {200, 550, 600, 300}, {300, 900, 100, 100}, {600, 900, 100, 100});
    thing->setSize(1200, 1000);
    expectBounds({200, 200, 800, 600}, {300, 300, 600, 300}, {400, 650, 100, 100}, {700, 650, 100, 100});
    // Two changes before one check. Together they bring back the text height and parent size of
    // the layout, so the bounds must be those of the XML.
    thing->child("words")->setHeight(100);
    thing->setSize(1000, 1000);
    expectBounds({100, 300, 800, 400}, {200, 400, 600, 100}, {300, 550, 100, 100}, {600, 550, 100, 100});
}

TEST_F(LayoutTest, CircularRelationsAndGroupsAreRefused) {
    ui::Component* thing = build(R"(
        <component id="a" size="1000,1000">
          <graph name="a" size="10,10" relate="b: left" group="inner"/>
          <graph name="b" at="100,0" size="10,10" relate="c: left, width"/>
          <graph name="c" at="200,0" size="10,10" relate="a: left, width, top"/>
          <group name="inner" group="outer"/><group name="outer" group="inner"/>
        </component>)");
    EXPECT_NE(log.find("relation \"left\" of c is circular"), std::string::npos) << log;
    EXPECT_NE(log.find("group outer can't contain itself"), std::string::npos) << log;
    // c moves by 50, b follows c and a follows b, so a goes from 0 to 50. c must stay at 250 and
    // not be pushed again by a.
    thing->child("c")->setPosition(250, 0);
    EXPECT_EQ(bounds(thing->child("c")), (Rect{250, 0, 10, 10}));
    EXPECT_EQ(thing->child("a")->x(), 50);
    // Only the relation "left" is refused. The relation "top" to the same widget works.
    thing->child("a")->setPosition(50, 5);
    EXPECT_EQ(thing->child("c")->y(), 5);
    auto* inner = new ui::Component;
    thing->addChild(inner);
    // thing already contains inner, so this call would make a loop of parents. It is refused, and
    // thing stays under the root.
    inner->addChild(thing);
    EXPECT_EQ(thing->parent(), &ui::Root::inst());
}

TEST_F(LayoutTest, AGroupMovesHidesAndArrangesItsMembers) {
    ui::Component* thing = build(R"(
        <component id="a" size="1000,1000">
          <graph name="a" at="100,100" size="50,50" group="inner"/>
          <graph name="b" at="400,130" size="70,50" group="inner"/>
          <graph name="c" at="10,500" size="20,20" group="outer"/>
          <group name="inner" layout="row" gap="10" group="outer"/>
          <group name="outer" relate="parent: right"/>
        </component>)");
    ui::Widget *a = thing->child("a"), *b = thing->child("b"), *c = thing->child("c");
    auto* inner = thing->child<ui::Group>("inner");
    auto* outer = thing->child<ui::Group>("outer");
    // The row puts b right after a: 100 + 50 + 10 = 160. The group is 50 + 10 + 70 = 130 wide. Its
    // height of 80 reaches from a's top at 100 to b's bottom at 180, since a row leaves y alone.
    // The outer group spans x 10 to 230 and y 100 to 520.
    EXPECT_EQ(bounds(inner), (Rect{100, 100, 130, 80}));
    EXPECT_EQ(bounds(outer), (Rect{10, 100, 220, 420}));
    EXPECT_EQ(b->x(), 160);

    // Moving the outer group by 100,50 also moves a, which belongs to it only through the inner
    // group.
    outer->setPosition(110, 150);
    EXPECT_EQ(a->position(), (Vec2{200, 150}));
    EXPECT_EQ(c->position(), (Vec2{110, 550}));
    // A hidden member takes no room in the row, so only b's width of 70 is left, without the gap.
    a->setVisible(false);
    EXPECT_EQ(inner->width(), 70);
    a->setVisible(true);
    a->setWidth(100);
    EXPECT_EQ(b->x(), a->x() + 110);

    outer->setVisible(false);
    EXPECT_FALSE(a->shown());
    EXPECT_FALSE(c->shown());
    // Hiding a group does not change the members' own visibility. A widget that leaves the hidden
    // group is therefore shown again.
    c->setGroup(nullptr);
    EXPECT_TRUE(c->shown());
    outer->setVisible(true);
    EXPECT_TRUE(a->shown());
}

TEST_F(LayoutTest, ADelayedMoveStartsFromTheWidgetsPositionAtThatTime) {
    ui::Widget* g = build(R"(<component id="a" size="99,99"><graph name="g" size="9,9"/></component>)")->child("g");
    g->moveTo(100, 0, 0.2);
    // When this is called x is still 0, but when the delay ends the first move has brought it to
    // 100. A start value taken at the call would make the widget jump back, and the last check
    // would find x below 100.
    g->moveTo(200, 0, 0.2)->delay(0.4);
    runFrames(15);
    EXPECT_EQ(g->x(), 100);
    runFrames(8);
    EXPECT_GT(g->x(), 100);
}

TEST_F(LayoutTest, PointsAreConvertedBetweenWidgets) {
    ui::Component* thing = build(R"(
        <component id="a" size="1000,1000">
          <graph name="g" at="100,100" size="50,50" scale="2" pivot="0.5,0.5" turn="90"/>
          <graph name="h" at="300,300" size="50,50" scale="-1,1"/>
        </component>)");
    thing->setPosition(10, 20);
    const ui::Widget *g = thing->child("g"), *h = thing->child("h");
    const auto near = [](Vec2 a, Vec2 b) { return (a - b).length() < 0.01f; };
    // The centre of g is at 125,125 in its parent, and the parent at 10,20. Scale and turn work
    // around the pivot, so they leave the centre at 135,145. The corner 0,0 is 25 left of and
    // above it; doubled and turned by 90 degrees that becomes 50 right and 50 up, so 185,95.
    EXPECT_TRUE(near(g->localToRoot(Vec2{25, 25}), {135, 145}));
    EXPECT_TRUE(near(g->localToRoot(Vec2{0, 0}), {185, 95}));
    EXPECT_TRUE(near(g->rootToLocal({185, 95}), {0, 0}));
    // h is mirrored around its left edge, so 10 to the right inside it is 10 to the left outside:
    // 10 + 300 - 10 = 300.
    EXPECT_TRUE(near(h->localToRoot(Vec2{10, 0}), {300, 320}));
    // From h's origin at 310,320 the centre of g is -175,-175 away, and the mirroring turns the
    // sign of x.
    EXPECT_TRUE(near(g->localToWidget(h, {25, 25}), {175, -175}));
}

TEST_F(LayoutTest, FindsPackageItemsByAddress) {
    write("Row", R"(<component id="r1" size="10,10"/>)");
    build(R"(<component id="a" size="10,10"/>)");
    struct Special : ui::Component {};
    ui::Package::setClass("ui://testpackr1", [] { return new ui::Component; });
    // The second registration for an address replaces the first. It is made with the address of
    // ids, and below it must also hold for an object created by the address of names.
    ui::Package::setClass("ui://testpackr1", [] { return new Special; });
    const struct {
        const char* address;
        // An address has either the package's id directly followed by the component's id, or the
        // names of both with a slash between them. A null item stands for an address that must
        // find nothing.
        const char* item;
    } cases[] = {{"ui://testpackr1", "Row"},  {"ui://Test/Row", "Row"},
                 {"ui://testpacka", "Thing"}, {"ui://testpackzz", nullptr},
                 {"ui://Test/None", nullptr}, {"ui://otherpakr1", nullptr},
                 {"ui://", nullptr},          {"", nullptr}};
    for (const auto& one : cases) {
        SCOPED_TRACE(one.address);
        const ui::PackageComponent* item = ui::Package::componentByUrl(one.address);
        ASSERT_EQ(item != nullptr, one.item != nullptr);
        if (item) {
            EXPECT_EQ(item->name, one.item);
        }
    }
    EXPECT_TRUE(dynamic_cast<Special*>(keep(ui::Package::createObjectFromUrl("ui://Test/Row"))));
    // Adding a package that is already loaded gives the same package, whatever folder stands
    // before its name.
    EXPECT_EQ(ui::Package::add("somewhere/Test"), ui::Package::byId("testpack"));
    EXPECT_EQ(ui::Package::add("Missing"), nullptr);
    EXPECT_EQ(ui::Package::createObject("Test", "None"), nullptr);
}

TEST_F(LayoutTest, ErrorsAreLoggedWithFileAndLineAndTheRestIsBuilt) {
    const struct {
        const char* line;
        const char* fault;
    } cases[] = {
        {"<strange/>", "unknown element <strange>"},
        {"<graph name=\"x\" group=\"no\"/>", "there is no group"},
        {"<graph name=\"x\" relate=\"no: left\"/>", "there is no child"},
        {"<graph name=\"x\"><page of=\"no\" is=\"1\" alpha=\"0\"/></graph>", "there is no controller"},
        {"<graph name=\"x\" on=\"c: 7\"/>", "has no page"},
        {"<transition name=\"t\"><tween target=\"no\" what=\"at\"/></transition>", "there is no child"},
    };
    int number = 0;
    for (const auto& one : cases) {
        SCOPED_TRACE(one.line);
        log.clear();
        const std::string name = "Bad" + std::to_string(number++);
        ui::Component* component = build(std::string("<component id=\"") + name +
                                             "\" size=\"9,9\">\n<controller name=\"c\" pages=\"0,1\"/>\n" + one.line +
                                             "\n<graph name=\"rest\" size=\"5,5\"/></component>",
                                         name);
        ASSERT_TRUE(component);
        EXPECT_TRUE(component->child("rest"));
        EXPECT_NE(log.find("/" + name + ".xml:3: "), std::string::npos) << log;
        EXPECT_NE(log.find(one.fault), std::string::npos) << log;
    }
    log.clear();
    build("<component id=\"b\"\n<oops", "Broken");
    EXPECT_NE(log.find("/Broken.xml:2: "), std::string::npos) << log;
}

TEST_F(LayoutTest, TranslationsApplyToComponentsBuiltLater) {
    write("Press", R"(<component id="p" kind="button" size="9,9"><text name="title" text="Go"/></component>)");
    const char* xml = R"(<component id="a" size="99,99"><text name="t" text="Shop"/>
        <button name="b" component="Test/Press" text="Buy"/><button name="c" component="Test/Press"/></component>)";
    const ui::Component* before = build(xml);
    // A key is made of the package, the component and the child. The button b has a text of its
    // own in Thing, and its translation wins over that of the title in Press. The button c has
    // none, so it shows the translated title of Press.
    ASSERT_TRUE(ui::Package::setStrings(R"(<strings><text of="Test/Thing/t">商店</text>
        <text of="Test/Thing/b">购买</text><text of="Test/Press/title">去</text></strings>)"));
    const ui::Component* after = build(xml);
    EXPECT_EQ(before->child("t")->text(), "Shop");
    EXPECT_EQ(after->child("t")->text(), "商店");
    EXPECT_EQ(after->child("b")->text(), "购买");
    EXPECT_EQ(after->child("c")->text(), "去");
    // A text that is tied to the right edge grows to the left.
    ASSERT_TRUE(ui::Package::setStrings(R"(<strings><text of="Test/Thing/t">A much longer word</text></strings>)"));
    // The right edge belongs where "Shop" would have ended, at 400 plus the width of that word.
    // The child s has no translation, so plain measures the untranslated word.
    const ui::Component* tied = build(R"(<component id="a" size="900,99">
        <text name="t" at="400,0" autosize="both" text="Shop" relate="parent: right"/></component>)");
    const ui::Component* plain = build(R"(<component id="a" size="900,99"><text name="s" text="Shop"/></component>)");
    EXPECT_NEAR(tied->child("t")->x() + tied->child("t")->width(), 400 + plain->child("s")->width(), 0.5f);
    EXPECT_FALSE(ui::Package::setStrings("<strings><text"));
    EXPECT_TRUE(ui::Package::setStrings(""));
    EXPECT_EQ(build(xml)->child("t")->text(), "Shop");
}

TEST_F(LayoutTest, ChildThrowsForTheWrongTypeAndReturnsNullIfMissing) {
    ui::Component* thing = build(R"(<component id="a" size="9,9"><graph name="g"/></component>)");
    // A missing name is an expected case and gives null, while a child of another type is an error
    // in the calling code and throws.
    EXPECT_EQ(thing->child<ui::Image>("none"), nullptr);
    EXPECT_THROW(thing->child<ui::Image>("g"), std::exception);
}

}  // namespace

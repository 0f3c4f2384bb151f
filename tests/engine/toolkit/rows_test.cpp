/*
 * Checks how a list lays out, renders and recycles its rows, with a widget for each item or in
 * virtual mode, where just the items in view have one. The fixture writes two row layouts,
 * makeList() builds a list around them, and the tests set a renderer and a count and then compare
 * names and positions. Expected coordinates are sums of row heights and gaps, so a new row size in
 * the fixture changes them throughout.
 */
#include "tests/engine/toolkit/toolkit_test.h"

using ui::List;
using ui::Widget;

// For tests of single rows, in a list of 200 x 300 with rows 50 high.
class RowsTest : public ToolkitTest {
  protected:
    RowsTest() {
        // Must be written before makeList() is called, because build() loads the package anew. One
        // plain row and one tall row put the next at 50 + 120 = 170.
        write("Row", R"(<component id="row1" size="200,50"><text name="title" size="200,50"/></component>)");
        write("Tall", R"(<component id="row2" size="200,120"/>)");
    }
    List* makeList(const std::string& attributes = {}, const std::string& rows = {}) {
        // `attributes` ends up inside the list's tag and `rows` between its tags.
        return build(R"(<component id="hold" size="400,900"><list name="list" size="200,300" item="Test/Row" )" +
                     attributes + ">" + rows + "</list></component>")
            ->child<List>("list");
    }
    static std::string names(const List* list) {
        std::string all;
        for (const Widget* row : list->children()) all += row->name + " ";
        return all;
    }
    static void nameRows(List* list) {
        list->itemRenderer = [](int index, Widget* row) { row->name = std::to_string(index); };
    }
};

TEST_F(RowsTest, AVirtualRowStaysWithItsItemWhileScrolling) {
    List* rows = makeList();
    nameRows(rows);
    rows->setVirtual();
    rows->setNumItems(50);
    Widget* third = rows->childAt(2);
    rows->refreshVirtualList();
    // 60 / 50 puts item 1 at the upper edge, and the lower edge at 360 cuts item 7, so seven rows
    // are in view.
    rows->scrollPane()->setPos(0, 60);
    rows->setNumItems(40);
    EXPECT_EQ(names(rows), "1 2 3 4 5 6 7 ");
    // Item 2 is now child 1 instead of child 2 but must still have the same widget.
    EXPECT_EQ(rows->childAt(1), third);
    EXPECT_EQ(third->y(), 100);
}

TEST_F(RowsTest, ARendererMaySetTheRowsHandlersAndChangeTheList) {
    for (const bool isVirtual : {false, true}) {
        List* rows = makeList();
        int rowClicks = 0;
        std::string tapped;
        if (isVirtual) rows->setVirtual();
        rows->show<Widget>(
            isVirtual ? 20 : 3,
            [&](Widget& row, int index) {
                row.name = std::to_string(index);
                // set() replaces the handler, so a widget that is rendered again still counts one
                // click.
                row.onClick.set([&] { ++rowClicks; });
                // Shrinks the list from 20 items to 3 while it is rendering them.
                if (index == 2 && isVirtual) rows->setNumItems(3);
                if (index == 1) throw std::runtime_error("a fault in one row");
            },
            [&](int index) { tapped += std::to_string(index); });
        EXPECT_EQ(names(rows), "0 1 2 ");
        // 125 / 50 = 2.5, so the tap lands on row 2 and must call the row's own handler and the
        // list's.
        tapAt(100, 125);
        EXPECT_EQ(rowClicks, 1);
        EXPECT_EQ(tapped, "2");
    }
}

TEST_F(RowsTest, RowsThatGrowMoveTheRowsBelow) {
    List* rows = makeList("gap=\"10\"");
    rows->itemRenderer = [](int index, Widget* row) { row->setHeight(index % 2 ? 90 : 70); };
    rows->setVirtual();
    rows->setNumItems(100);
    EXPECT_EQ(rows->childAt(3)->y(), 70 + 90 + 70 + 3 * 10);
    rows->scrollToView(99);
    const Widget* last = rows->childAt(rows->numChildren() - 1);
    EXPECT_EQ(rows->childIndexToItemIndex(rows->numChildren() - 1), 99);
    EXPECT_EQ(last->y() + last->height() - rows->scrollPane()->posY(), 300);

    // A row that grows after it was shown moves the others, too.
    rows->scrollToView(0, false, true);
    rows->childAt(0)->setHeight(200);
    runFrames(1);
    EXPECT_EQ(rows->childAt(1)->y(), 210);
}

// Rows of different heights, as in the chat, where the player scrolls up from the last message.
TEST_F(RowsTest, RowsInViewDoNotJumpWhileScrollingUp) {
    List* rows = makeList();
    ui::ScrollPane* pane = rows->scrollPane();
    rows->itemRenderer = [](int index, Widget* row) {
        row->name = std::to_string(index);
        // index * 37 % 5 runs through 0, 2, 4, 1, 3, which gives heights of 40, 100, 160, 70 and
        // 130.
        row->setHeight(40 + static_cast<float>(index * 37 % 5) * 30);
    };
    rows->setVirtual();
    rows->setNumItems(200);
    rows->scrollToView(199, true);
    runFrames(40);
    EXPECT_EQ(rows->childIndexToItemIndex(rows->numChildren() - 1), 199);
    EXPECT_EQ(pane->posY(), pane->contentHeight() - 300);

    // 300 steps of 15 pass 4500 units, about 45 rows at an average height of 100.
    for (int i = 0; i < 300; ++i) {
        const Widget* row = rows->childAt(0);
        const std::string name = row->name;
        const float before = row->y() - pane->posY();
        pane->setPos(0, pane->posY() - 15);
        runFrames(1);
        const Widget* same = rows->child(name);
        ASSERT_TRUE(same);
        // Compares the place within the view, so y() and the scroll position may both shift as
        // long as their difference is right.
        ASSERT_EQ(same->y() - pane->posY(), before + 15) << name;
    }
    const int first = rows->childIndexToItemIndex(0);
    rows->itemProvider = [](int index) { return index % 3 ? "ui://Test/Row" : "ui://Test/Tall"; };
    rows->refreshVirtualList();
    EXPECT_EQ(rows->childIndexToItemIndex(0), first);
    pane->scrollTop();
    EXPECT_EQ(rows->childIndexToItemIndex(0), 0);
    EXPECT_EQ(pane->posY(), 0);
}

TEST_F(RowsTest, RowsOfTheLayoutStayUntilACountIsSet) {
    for (const bool isVirtual : {false, true}) {
        List* rows = makeList({}, R"(<row name="a"/><row name="b" item="Test/Tall"/><row name="c"/>)");
        if (isVirtual) rows->setVirtual();
        runFrames(2);
        EXPECT_EQ(names(rows), "a b c ");
        EXPECT_EQ(rows->childAt(2)->y(), 170);
        nameRows(rows);
        // A count replaces the rows of the layout in both modes.
        rows->setNumItems(2);
        EXPECT_EQ(names(rows), "0 1 ");
    }
}

TEST_F(RowsTest, RowsCanBeTakenFromThePoolAndReturned) {
    List* rows = makeList();
    Widget* first = rows->addItemFromPool();
    Widget* tall = rows->addItemFromPool("ui://Test/Tall");
    Widget* added = rows->addChild(ui::Package::createObject("Test", "Row"));
    rows->ensureBounds();
    EXPECT_EQ(added->y(), 170);
    first->setVisible(false);
    rows->ensureBounds();
    EXPECT_EQ(tall->y(), 50) << "a hidden row must keep its space";

    rows->returnToPool(first);
    rows->returnToPool(first);
    rows->returnToPool(tall);
    EXPECT_EQ(rows->getFromPool("ui://testpackrow2"), tall) << "both addresses of a component must find the same pool";
    EXPECT_EQ(rows->addItemFromPool(), first);
    EXPECT_NE(rows->addItemFromPool(), first) << "a widget that was returned twice must be reused only once";

    rows->removeChildrenToPool();
    EXPECT_EQ(rows->numItems(), 0);
    // Disposes a widget that lies in the pool, so the rows for the next count must be made without
    // it.
    first->dispose();
    engine::Object::freeDestroyed();
    rows->setNumItems(5);
    EXPECT_EQ(rows->numItems(), 5);
    // getFromPool() took this one out without adding it to the list, so the test disposes it
    // itself.
    tall->dispose();
}

TEST_F(RowsTest, ResizeToFitMatchesTheRows) {
    // `fit` is limited by the rows there are: 3 * 50 + 2 * 10 = 170, but 99 gives 5 * 50 + 4 * 10
    // = 290. `minimum` raises 50 to 120. A row layout changes the width, 2 * 200 + 20 = 420, and
    // seven items in three columns make three lines, 3 * 50 + 2 * 4 = 158.
    const struct {
        const char* attributes;
        int rows, fit;
        float minimum, width, height;
    } cases[] = {
        {"gap=\"10\"", 5, 3, 0, 200, 170},
        {"gap=\"10\"", 5, 99, 0, 200, 290},
        {"gap=\"10\"", 5, 1, 120, 200, 120},
        {"valign=\"middle\"", 2, 2, 0, 200, 100},
        {"layout=\"row\" gap=\"0,20\"", 3, 2, 0, 420, 300},
        {"layout=\"grid\" columns=\"3\" gap=\"4,6\"", 7, 7, 0, 200, 158},
        {"", 0, 0, 0, 200, 0},
    };
    for (const bool isVirtual : {false, true}) {
        for (const auto& one : cases) {
            List* rows = makeList(one.attributes);
            if (isVirtual) rows->setVirtual();
            rows->setNumItems(one.rows);
            rows->resizeToFit(one.fit, one.minimum);
            EXPECT_EQ(rows->width(), one.width) << one.attributes << isVirtual;
            EXPECT_EQ(rows->height(), one.height) << one.attributes << isVirtual;
        }
    }
}

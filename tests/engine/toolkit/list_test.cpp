/*
 * Runs lists of 200 x 300 with rows of 50 through filling, arranging, scrolling and tapping.
 * makeList() builds a list whose renderer writes each index into its row, so texts() shows at once
 * which rows exist and in what order. Normal lists create their rows directly, while virtual ones
 * hold only the rows in view and render them again as the list scrolls. Taps and drags use root
 * coordinates, which match the list's own because it lies at 0,0.
 */
#include "tests/engine/toolkit/toolkit_test.h"

using ui::List;
using ui::Widget;

class ListTest : public ToolkitTest {
  protected:
    ListTest() {
        // Row is a button with a title, so that setText() on the row has a place to show the
        // index. Tall has another height, for lists that mix rows.
        write("Row",
              R"(<component id="row1" kind="button" size="200,50"><text name="title" size="200,50"/></component>)");
        write("Tall", R"(<component id="row2" size="200,120"/>)");
    }
    // Makes a list of 200 x 300 in which each row shows its index.
    List* makeList(const std::string& attributes = {}) {
        ui::Component* holder = build(R"(<component id="hold" size="400,600"><list name="list" size="200,300" )"
                                      R"(item="Test/Row" )" +
                                      attributes + "/></component>");
        List* list = holder->child<List>("list");
        list->itemRenderer = [this](int index, Widget* row) {
            ++rendered;
            row->setText(std::to_string(index));
        };
        return list;
    }
    static std::string texts(const List* list) {
        std::string all;
        for (const Widget* row : list->children()) all += row->text() + " ";
        return all;
    }
    // Fills the list with rows that show their index.
    static void show(List* list, int count, std::function<void(int)> tapped) {
        list->show<Widget>(
            count, [](Widget& row, int index) { row.setText(std::to_string(index)); }, std::move(tapped));
    }
    int rendered = 0;
};

TEST_F(ListTest, SetNumItemsCreatesRowsAtOnceAndReusesThem) {
    List* rows = makeList("gap=\"10\"");
    rows->setNumItems(3);
    EXPECT_EQ(texts(rows), "0 1 2 ");
    // Two rows and two gaps lie above: 2 * (50 + 10) = 120.
    EXPECT_EQ(rows->childAt(2)->y(), 120);
    const Widget* last = rows->childAt(2);

    // These changes are made on a row that then goes to the pool. They must not be seen when it is
    // used again.
    rows->childAt(2)->setVisible(false);
    rows->childAt(2)->setAlpha(0.2f);
    rows->setNumItems(1);
    EXPECT_EQ(rows->numItems(), 1);
    rows->setNumItems(3);
    // The order in which the pool hands out its rows doesn't matter here, so the old row is looked
    // for in both places.
    Widget* back = rows->childAt(1) == last ? rows->childAt(1) : rows->childAt(2);
    EXPECT_EQ(back, last);
    EXPECT_TRUE(back->visible()) << "a reused row must look as in the layout";
    EXPECT_EQ(back->alpha(), 1);

    rendered = 0;
    rows->setNumItems(3);
    EXPECT_EQ(rendered, 3) << "setting the same number of items must render them again";
}

TEST_F(ListTest, ArrangesColumnsRowsAndGrids) {
    // The first number of gap lies between lines, the second between columns. In the grid, row 3
    // is in the second column of the second line: x = 200 + 6 and y = 50 + 4. For valign, two rows
    // take 100 of the height of 300, so the middle starts at 100, and the bottom at 200 with the
    // second row at 250.
    const struct {
        const char* attributes;
        int count, row;
        engine::Vec2 position;
    } cases[] = {
        {"layout=\"column\" gap=\"5\"", 4, 3, {0, 165}},
        {"layout=\"row\" gap=\"0,7\"", 3, 2, {414, 0}},
        {"layout=\"grid\" columns=\"2\" gap=\"4,6\"", 5, 3, {206, 54}},
        {"layout=\"column\" valign=\"middle\"", 2, 0, {0, 100}},
        {"layout=\"column\" valign=\"bottom\"", 2, 1, {0, 250}},
    };
    for (const auto& one : cases) {
        List* rows = makeList(one.attributes);
        rows->setNumItems(one.count);
        EXPECT_EQ(rows->childAt(one.row)->position(), one.position) << one.attributes;
    }
}

TEST_F(ListTest, AVirtualListHasOnlyTheRowsInView) {
    List* rows = makeList();
    rows->setVirtual();
    rows->setNumItems(10000);
    EXPECT_EQ(rows->numItems(), 10000);
    // 300 / 50 = 6 rows fit. Row 7 has no widget, which is why its child index is -1.
    EXPECT_EQ(texts(rows), "0 1 2 3 4 5 ");
    EXPECT_EQ(rows->itemIndexToChildIndex(7), -1);

    rows->scrollToView(5000, false, true);
    EXPECT_EQ(texts(rows), "5000 5001 5002 5003 5004 5005 ");
    EXPECT_EQ(rows->childIndexToItemIndex(2), 5002);
    EXPECT_EQ(rows->itemIndexToChildIndex(5003), 3);

    rendered = 0;
    rows->refreshVirtualList();
    EXPECT_EQ(rendered, 6);
    // The list was scrolled to row 5000, which no longer exists, so it also has to go back to the
    // beginning. The rows are read after two more frames.
    rows->setNumItems(2);
    runFrames(2);
    EXPECT_EQ(texts(rows), "0 1 ");
}

TEST_F(ListTest, AVirtualListCanMixTypesOfRows) {
    List* rows = makeList();
    // Even rows are 50 high and odd ones 120, so a pair takes 170 and row 2 starts there. The 100
    // rows make 50 pairs, and the end is reached at 50 * 170 - 300 = 8200.
    rows->itemProvider = [](int index) { return index % 2 ? "ui://Test/Tall" : "ui://Test/Row"; };
    rows->setVirtual();
    rows->setNumItems(100);
    ASSERT_GE(rows->numChildren(), 3);
    EXPECT_EQ(rows->childAt(2)->y(), 170);
    rows->scrollToView(99);
    EXPECT_EQ(rows->scrollPane()->posY(), 50 * 170 - 300);
}

TEST_F(ListTest, ReportsTheTappedRow) {
    List* rows = makeList("select=\"single\"");
    std::string tapped;
    show(rows, 4, [&](int index) { tapped += std::to_string(index); });
    // y 125 lies in row 2 and y 25 in row 0. The text "20" is therefore two taps in order, not one
    // number.
    tapAt(100, 125);
    tapAt(100, 25);
    EXPECT_EQ(tapped, "20");
    EXPECT_EQ(rows->selectedIndex(), 0);
    rows->setNumItems(0);
    EXPECT_EQ(rows->selectedIndex(), -1);
}

TEST_F(ListTest, ADragScrollsAndTapsNothing) {
    List* rows = makeList();
    int taps = 0;
    show(rows, 20, [&](int) { ++taps; });
    touch({100, 250}, {100, 100});
    EXPECT_EQ(taps, 0);
    EXPECT_GT(rows->scrollPane()->posY(), 100);
    // The list runs on after the finger is lifted. It has to come to rest within its range, which
    // ends at 20 * 50 - 300 = 700.
    runFrames(300);
    EXPECT_FALSE(rows->scrollPane()->isMoving());
    EXPECT_LE(rows->scrollPane()->posY(), 20 * 50 - 300);

    // A list that is dragged beyond its beginning moves back.
    touch({100, 50}, {100, 290});
    touch({100, 50}, {100, 290});
    touch({100, 50}, {100, 290});
    touch({100, 50}, {100, 290});
    runFrames(300);
    EXPECT_GE(rows->scrollPane()->posY(), 0);
}

TEST_F(ListTest, ATapHandlerMayChangeTheList) {
    List* rows = makeList();
    show(rows, 3, [&](int index) {
        // The handler removes the very row whose tap is being handled, and then the others. The
        // list must not need the row after the handler returns.
        rows->returnToPool(rows->childAt(index));
        rows->setNumItems(0);
    });
    tapAt(100, 25);
    EXPECT_EQ(rows->numItems(), 0);
}

TEST_F(ListTest, ShowPassesTheTappedItemToItsHandler) {
    write("Parcel", R"(<component id="row3" size="200,50"><text name="title" size="200,50"/>)"
                    R"(<graph name="claim" at="150,0" size="50,50" fill="#ff0000"/></component>)");
    ui::Component* holder = build(R"(
        <component id="hold" size="400,600">
          <list name="list" size="200,300" item="Test/Parcel" empty="none"/><text name="none" visible="no"/>
        </component>)");
    List* rows = holder->child<List>("list");
    std::string opened, claimed;
    std::vector<std::string> mails = {"hello", "bill"};
    const std::function<void()> showAll = [&] {
        rows->show<ui::Component>(
            mails,
            [&](ui::Component& row, const std::string& mail) {
                row.child<ui::TextField>("title")->setText(mail);
                // Rows are used again, so the handler is set and not added. Otherwise an old
                // handler would run along with the new one.
                row.child("claim")->onClick.set([&] { claimed += mail; });
            },
            [&](const std::string& mail, int index) {
                // The text is read before erase(), because mail may refer to the element that is
                // removed.
                opened += mail + std::to_string(index);
                mails.erase(mails.begin() + index);
                showAll();
            });
    };
    showAll();
    EXPECT_FALSE(holder->child("none")->visible());
    // The claim graph covers x 150 to 200 of row 1, so this tap hits it, while x 50 hits the row
    // itself.
    tapAt(175, 75);
    EXPECT_EQ(claimed + opened, "bill") << "a tap on a button must not count as a tap on the row";
    tapAt(50, 75);
    runFrames(20);
    tapAt(50, 25);
    EXPECT_EQ(opened, "bill1hello0");
    EXPECT_TRUE(holder->child("none")->visible());
}

TEST_F(ListTest, ALongListThatIsShownAgainKeepsItsScrollPosition) {
    List* rows = makeList();
    std::vector<int> numbers(1000);
    const auto showAll = [&] {
        rows->show<ui::Button>(
            numbers, [](ui::Button& row, int number, int index) { row.setTitle(std::to_string(index + number)); });
    };
    showAll();
    EXPECT_EQ(rows->numChildren(), 6);
    rows->scrollToView(500, false, true);
    const Widget* first = rows->row<ui::Button>(500);
    // Now each row shows its index plus 1, so "501" is row 500 and the position has not moved. The
    // shorter count still contains that row, and its widget is kept.
    numbers.assign(900, 1);
    showAll();
    EXPECT_EQ(texts(rows), "501 502 503 504 505 506 ");
    EXPECT_EQ(rows->row<ui::Button>(500), first);
    EXPECT_EQ(rows->row<ui::Button>(3), nullptr);
}

/*
 * Checks where a scroll pane ends up after calls, animations, drags and throws, and which of two
 * nested panes a drag moves. The tests build a page, move it by code or with dragUp(), run frames
 * by hand and compare posY(). A frame lasts 0.02 s, so the frame counts decide whether a movement
 * is still under way or has come to rest when it is checked.
 */
#include "tests/engine/toolkit/toolkit_test.h"

using ui::ScrollPane;
using ui::Widget;

class ScrollingTest : public ToolkitTest {
  protected:
    // Makes a component of 400 x 500 that scrolls over 400 x 5000. Its child "mark" is at 2000.
    ScrollPane* makePane(const std::string& attributes = {}) {
        // The largest scroll position is 5000 - 500 = 4500, from which the expected positions
        // below follow.
        m_page = build(R"(<component id="page" size="400,500" overflow="scroll" )" + attributes +
                       R"(><graph name="all" size="400,5000"/><graph name="mark" at="0,2000" size="400,100"/>)"
                       R"(</component>)");
        return m_page->scrollPane();
    }
    // Drags a finger upwards by `distance`, in several steps.
    static void dragUp(float distance) {
        // Pointer events are in device pixels, while the tests count in units of the UI.
        const float scale = ui::Root::inst().scale();
        engine::Device::sendPointer({engine::PointerEvent::Down, engine::Vec2{200, 450} * scale});
        runFrames(1);
        // One frame per step gives the finger a speed: a drag of 200 moves 25 units every 0.02 s.
        for (int i = 1; i <= 8; ++i) {
            engine::Device::sendPointer(
                {engine::PointerEvent::Move, engine::Vec2{200, 450 - distance * static_cast<float>(i) / 8} * scale});
            runFrames(1);
        }
        // No frame runs after the release, so the caller must run at least one before it checks
        // the result.
        engine::Device::sendPointer({engine::PointerEvent::Up, engine::Vec2{200, 450 - distance} * scale});
    }
    ui::Component* m_page = nullptr;
};

TEST_F(ScrollingTest, ScrollsToPositionsAndChildren) {
    ScrollPane* view = makePane();
    // The cases build on each other, as each starts where the last one ended. From 2000 the view
    // reaches to 2500, so a target at 2300 needs no movement unless it is asked to be at the top.
    // One that ends at 3100 is brought to the lower edge, 3100 - 500 = 2600.
    const struct {
        const char* caseName;
        std::function<void()> move;
        float position;
    } cases[] = {
        {"beyond the end", [&] { view->setPos(0, 9999); }, 4500},
        {"half way", [&] { view->setFractionY(0.5f); }, 2250},
        {"a child that lies above", [&] { view->scrollToView(m_page->child("mark")); }, 2000},
        {"one in view already",
         [&] {
             view->scrollToView(engine::Rect{0, 2300, 10, 100});
         },
         2000},
        {"to the top",
         [&] {
             view->scrollToView(engine::Rect{0, 2300, 10, 100}, false, true);
         },
         2300},
        {"one that lies below",
         [&] {
             view->scrollToView(engine::Rect{0, 3000, 10, 100});
         },
         2600},
        {"back", [&] { view->scrollTop(); }, 0},
    };
    int events = 0;
    view->onScroll.add([&] { ++events; });
    for (const auto& one : cases) {
        one.move();
        EXPECT_EQ(view->posY(), one.position) << one.caseName;
    }
    // Seven moves, but the target that was in view already must raise no event.
    EXPECT_EQ(events, 6);

    view->scrollToView(m_page->child("mark"), true, true);
    EXPECT_EQ(view->posY(), 0);
    // After 0.1 s the animation must be under way, and after 20 more frames, at 0.5 s, complete.
    runFrames(5);
    EXPECT_GT(view->posY(), 0);
    EXPECT_LT(view->posY(), 2000);
    runFrames(20);
    EXPECT_EQ(view->posY(), 2000);

    // The content becomes shorter during the animation, which must stop at the new end.
    view->scrollBottom(true);
    // The new end is 2500 - 500 = 2000.
    m_page->child("all")->setHeight(2500);
    runFrames(20);
    EXPECT_EQ(view->posY(), 2000);
}

TEST_F(ScrollingTest, AThrownPageMovesOnUntilItIsTouched) {
    ScrollPane* view = makePane();
    dragUp(200);
    runFrames(1);
    const float left = view->posY();
    EXPECT_NEAR(left, 200, 60);
    runFrames(200);
    const float thrown = view->posY();
    EXPECT_GT(thrown, left + 100);
    EXPECT_FALSE(view->isMoving());

    // Taps that stop the movement don't make the next throw faster.
    view->setPos(0, 0);
    dragUp(200);
    runFrames(2);
    for (int i = 0; i < 3; ++i) tapAt(200, 300);
    // Starts from the top again, so that this throw can be compared with the first one.
    view->setPos(0, 0);
    dragUp(200);
    runFrames(200);
    EXPECT_NEAR(view->posY(), thrown, 2);
}

TEST_F(ScrollingTest, APositionSetWhenTheTouchEndsIsKept) {
    ScrollPane* view = makePane();
    float atEnd = -1;
    m_page->onTouchEnd.set([&] {
        atEnd = view->fractionY();
        view->setFractionY(0.5f, true);
    });
    dragUp(240);
    runFrames(200);
    // 0.04 * 4500 = 180, so most of the drag of 240 must have been applied before the handler
    // runs. The throw must then leave the handler's target alone.
    EXPECT_GT(atEnd, 0.04f);
    EXPECT_EQ(view->posY(), 2250);
}

TEST_F(ScrollingTest, AListThatIgnoresTouchLeavesTheDragToItsPage) {
    write("Row", R"(<component id="row1" size="400,200"/>)");
    ui::Component* page = build(R"(<component id="page" size="400,500" overflow="scroll">)"
                                R"(<list name="list" size="400,900" item="Test/Row"/></component>)");
    auto* rows = page->child<ui::List>("list");
    rows->setNumItems(10);
    // The list could scroll, with 2000 units of rows in a height of 900, but must pass the drag
    // on.
    rows->scrollPane()->scrollsByTouch = false;
    runFrames(1);
    dragUp(200);
    runFrames(1);
    EXPECT_EQ(rows->scrollPane()->posY(), 0);
    EXPECT_GT(page->scrollPane()->posY(), 100);
}

TEST_F(ScrollingTest, AListAtItsEndLeavesTheDragToItsPage) {
    write("Row", R"(<component id="row1" size="400,200"/>)");
    ui::Component* page = build(
        R"(<component id="page" size="400,500" overflow="scroll">)"
        R"(<list name="list" size="400,490" item="Test/Row"/><graph name="g" at="0,900" size="9,900"/></component>)");
    auto* rows = page->child<ui::List>("list");
    rows->setNumItems(10);
    runFrames(1);
    dragUp(200);
    // Lets the throw come to rest, so that the second drag starts with nothing in motion.
    runFrames(200);
    EXPECT_GT(rows->scrollPane()->posY(), 100);
    EXPECT_EQ(page->scrollPane()->posY(), 0);
    rows->scrollPane()->scrollBottom();
    dragUp(200);
    runFrames(1);
    // Ten rows of 200 in a height of 490 end at 2000 - 490 = 1510.
    EXPECT_EQ(rows->scrollPane()->posY(), 1510);
    EXPECT_GT(page->scrollPane()->posY(), 100);
}

#include "tests/engine/toolkit/content.h"

using ui::ScrollPane;
using ui::Widget;

class ScrollingTest : public ToolkitTest {
  protected:
    // A component of 400 x 500 over content of 400 x 5000, with a mark at 2000.
    ScrollPane* pane(const std::string& attributes = {}) {
        m_page = build(R"(<component id="page" size="400,500" overflow="scroll" )" + attributes +
                       R"(><graph name="all" size="400,5000"/><graph name="mark" at="0,2000" size="400,100"/>)"
                       R"(</component>)");
        return m_page->scrollPane();
    }
    // A stroke upward of `way`, in steps as a finger makes them.
    static void stroke(float way) {
        const float scale = ui::Root::inst().scale();
        engine::Device::sendPointer({engine::PointerEvent::Down, engine::Vec2{200, 450} * scale});
        frames(1);
        for (int i = 1; i <= 8; ++i) {
            engine::Device::sendPointer(
                {engine::PointerEvent::Move, engine::Vec2{200, 450 - way * static_cast<float>(i) / 8} * scale});
            frames(1);
        }
        engine::Device::sendPointer({engine::PointerEvent::Up, engine::Vec2{200, 450 - way} * scale});
    }
    ui::Component* m_page = nullptr;
};

TEST_F(ScrollingTest, CodeMovesPlainComponents) {
    ScrollPane* view = pane();
    const struct {
        const char* what;
        std::function<void()> move;
        float position;
    } cases[] = {
        {"beyond the end", [&] { view->setPos(0, 9999); }, 4500},
        {"half way", [&] { view->setPercY(0.5f); }, 2250},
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
        EXPECT_EQ(view->posY(), one.position) << one.what;
    }
    EXPECT_EQ(events, 6);

    view->scrollToView(m_page->child("mark"), true, true);
    EXPECT_EQ(view->posY(), 0);
    frames(5);
    EXPECT_GT(view->posY(), 0);
    EXPECT_LT(view->posY(), 2000);
    frames(20);
    EXPECT_EQ(view->posY(), 2000);

    // Content that gets shorter on the way is not run past.
    view->scrollBottom(true);
    m_page->child("all")->setHeight(2500);
    frames(20);
    EXPECT_EQ(view->posY(), 2000);
}

TEST_F(ScrollingTest, AThrowRollsOnAndIsCaught) {
    ScrollPane* view = pane();
    stroke(200);
    frames(1);
    const float left = view->posY();
    EXPECT_NEAR(left, 200, 60);
    frames(200);
    const float thrown = view->posY();
    EXPECT_GT(thrown, left + 100);
    EXPECT_FALSE(view->moving());

    // Catching and letting go doesn't add up.
    view->setPos(0, 0);
    stroke(200);
    frames(2);
    for (int i = 0; i < 3; ++i) tapAt(200, 300);
    view->setPos(0, 0);
    stroke(200);
    frames(200);
    EXPECT_NEAR(view->posY(), thrown, 2);
}

TEST_F(ScrollingTest, APositionSetAtTheTouchesEndStands) {
    ScrollPane* view = pane();
    float atEnd = -1;
    m_page->onTouchEnd.set([&] {
        atEnd = view->percY();
        view->setPercY(0.5f, true);
    });
    stroke(240);
    frames(200);
    EXPECT_GT(atEnd, 0.04f);
    EXPECT_EQ(view->posY(), 2250);
}

TEST_F(ScrollingTest, AListWithoutTouchLeavesTheStrokeToItsPage) {
    write("Row", R"(<component id="row1" size="400,200"/>)");
    ui::Component* page = build(R"(<component id="page" size="400,500" overflow="scroll">)"
                                R"(<list name="list" size="400,900" item="Test/Row"/></component>)");
    auto* rows = page->child<ui::List>("list");
    rows->setNumItems(10);
    rows->scrollPane()->touchEffect = false;
    frames(1);
    stroke(200);
    frames(1);
    EXPECT_EQ(rows->scrollPane()->posY(), 0);
    EXPECT_GT(page->scrollPane()->posY(), 100);
}

TEST_F(ScrollingTest, AListAtItsEndLeavesTheStrokeToItsPage) {
    write("Row", R"(<component id="row1" size="400,200"/>)");
    ui::Component* page = build(
        R"(<component id="page" size="400,500" overflow="scroll">)"
        R"(<list name="list" size="400,490" item="Test/Row"/><graph name="g" at="0,900" size="9,900"/></component>)");
    auto* rows = page->child<ui::List>("list");
    rows->setNumItems(10);
    frames(1);
    stroke(200);
    frames(200);
    EXPECT_GT(rows->scrollPane()->posY(), 100);
    EXPECT_EQ(page->scrollPane()->posY(), 0);
    rows->scrollPane()->scrollBottom();
    stroke(200);
    frames(1);
    EXPECT_EQ(rows->scrollPane()->posY(), 1510);
    EXPECT_GT(page->scrollPane()->posY(), 100);
}

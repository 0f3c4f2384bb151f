/*
 * Checks which touchable objects react to a press or a drag, on a board of cells seen by a camera.
 * A cell number is turned into a world position, then into a screen point, which is sent as a
 * pointer event and handled in a frame of its own. The cells append to `calls` when they are
 * pressed or entered, and the tests compare that text. The last test lays a window of the toolkit
 * over the board to see which of the two keeps a drag.
 */
#include "engine/scene/touchable.h"

#include "engine/scene/camera.h"
#include "engine/scene/node.h"
#include "tests/engine/toolkit/toolkit_test.h"

using engine::Node;
using engine::PointerEvent;
using engine::Vec2;

namespace {

// A board of 5 by 10 cells on a screen of 1080 x 1920. `calls` records presses as "press7 ", and a finger that enters a
// cell as "7 ".
class TouchableTest : public ToolkitTest {
  protected:
    struct Cell : engine::Touchable {
        // Smaller than the spacing of 2.6 by 2.3 in cellPosition, so there are gaps between the
        // cells through which a diagonal drag can pass.
        Cell(int number, std::string& calls) : number(number), calls(calls) { size = {1.9f, 1.7f}; }
        void pressed() override { calls += "press" + std::to_string(number) + " "; }
        void entered() override { calls += std::to_string(number) + " "; }
        int number;
        std::string& calls;
    };

    void SetUp() override {
        scene = Node::create("scene");
        // Needed by send(), which asks Camera::main() for the screen point.
        Node::create("camera", scene)->addBehaviour<engine::Camera>();
        for (int i = 0; i < 50; ++i) {
            Node* cell = Node::create("cell", scene);
            cell->setLocalPosition(cellPosition(i));
            cells.push_back(cell->addBehaviour<Cell>(i, calls));
        }
    }
    void TearDown() override {
        scene->destroy();
        ToolkitTest::TearDown();
    }
    static engine::Vec3 cellPosition(int cell) {
        // The remainder gives the column and the quotient the row, both centred on 0. Cell 7 is in
        // column 2 and row 1, at x = 0 and y = -8.05.
        return {2.6f * static_cast<float>(cell % 5) - 5.2f, 2.3f * static_cast<float>(cell / 5) - 10.35f, 24};
    }
    static void send(PointerEvent::Type type, int cell, Vec2 beside = {}) {
        const engine::Vec3 at = engine::Camera::main()->worldToScreen(cellPosition(cell));
        // The camera counts y from the bottom of the screen and pointer events from the top, so y
        // is flipped.
        engine::Device::sendPointer({type, Vec2{at.x, 1920 - at.y} + beside});
        runFrames(1);
    }
    std::string takeCalls() { return std::exchange(calls, {}); }

    Node* scene = nullptr;
    std::vector<Cell*> cells;
    std::string calls;
};

TEST_F(TouchableTest, AFastDragEntersEveryCellOnItsPathAndNoOther) {
    send(PointerEvent::Down, 0);
    EXPECT_EQ(takeCalls(), "0 press0 ");
    send(PointerEvent::Move, 20);
    EXPECT_EQ(takeCalls(), "5 10 15 20 ") << "a drag over four rows in one frame must enter each cell";
    // From column 0, row 4 to column 2, row 6. The line crosses the middle of cell 26 and slips
    // through the gaps beside its neighbours.
    send(PointerEvent::Move, 32);
    EXPECT_EQ(takeCalls(), "26 32 ") << "a diagonal drag must enter only the cells on its path";
    send(PointerEvent::Up, 32);
    send(PointerEvent::Down, 32);
    // The finger has not left cell 32 since the drag, so the new press doesn't enter it again.
    EXPECT_EQ(takeCalls(), "press32 ");
}

TEST_F(TouchableTest, TheTopmostEnabledObjectTakesTheTouch) {
    auto* above = Node::create("above", scene)->addBehaviour<Cell>(99, calls);
    // Half a unit nearer to the camera than cell 7, at the same x and y.
    above->node()->setLocalPosition(cellPosition(7) + engine::Vec3{0, 0, -0.5f});
    send(PointerEvent::Down, 7);
    send(PointerEvent::Up, 7);
    above->node()->setActive(false);
    // A press on a disabled cell reaches nothing, but the drag that begins there still enters cell
    // 7.
    cells[8]->setEnabled(false);
    send(PointerEvent::Down, 8);
    send(PointerEvent::Move, 7);
    EXPECT_EQ(takeCalls(), "99 press99 7 ");
}

TEST_F(TouchableTest, ADragStaysWithTheBoardOrWindowWhereItBegan) {
    // The window's image takes no touches itself. The window still keeps them from the board.
    write("Box", R"(<component id="a" size="1080,1000"><image name="back" size="1080,1000"/></component>)");
    ui::Package::add("Test");
    auto* window = keep(new ui::Window);
    window->setContentPane(ui::Package::createObject("Test", "Box"));

    // The drag begins before the window is shown, so it belongs to the board.
    send(PointerEvent::Down, 0);
    window->Show();
    send(PointerEvent::Move, 45);
    EXPECT_EQ(takeCalls(), "0 press0 5 10 15 20 25 30 35 40 45 ")
        << "the drag must continue below a window that has opened meanwhile";
    send(PointerEvent::Up, 45);

    send(PointerEvent::Move, 40);
    send(PointerEvent::Down, 40);
    // Row 0 is not covered by the window, as the move to cell 1 below shows. Only the start of the
    // drag keeps cell 0 silent.
    send(PointerEvent::Move, 0);
    EXPECT_EQ(takeCalls(), "") << "a drag that began on the window must not enter cells";
    send(PointerEvent::Up, 0);
    send(PointerEvent::Move, 1);
    EXPECT_EQ(takeCalls(), "1 ") << "a mouse without a pressed button must enter cells";
}

}  // namespace

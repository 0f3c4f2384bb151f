#include "engine/scene/touchable.h"

#include "engine/scene/camera.h"
#include "engine/scene/node.h"
#include "tests/engine/toolkit/content.h"

using engine::Node;
using engine::PointerEvent;
using engine::Vec2;

namespace {

// A board of 5 by 10 cells before a screen of 1080 x 1920.
class TouchableTest : public ToolkitTest {
  protected:
    struct Cell : engine::Touchable {
        Cell(int number, std::string& heard) : number(number), heard(heard) { size = {1.9f, 1.7f}; }
        void pressed() override { heard += "press" + std::to_string(number) + " "; }
        void entered() override { heard += std::to_string(number) + " "; }
        int number;
        std::string& heard;
    };

    void SetUp() override {
        scene = Node::create("scene");
        Node::create("camera", scene)->add<engine::Camera>();
        for (int i = 0; i < 50; ++i) {
            Node* cell = Node::create("cell", scene);
            cell->setLocalPosition(place(i));
            cells.push_back(cell->add<Cell>(i, heard));
        }
    }
    void TearDown() override {
        scene->destroy();
        ToolkitTest::TearDown();
    }
    static engine::Vec3 place(int cell) {
        return {2.6f * static_cast<float>(cell % 5) - 5.2f, 2.3f * static_cast<float>(cell / 5) - 10.35f, 24};
    }
    static void send(PointerEvent::Type type, int cell, Vec2 beside = {}) {
        const engine::Vec3 at = engine::Camera::main()->worldToScreen(place(cell));
        engine::Device::sendPointer({type, Vec2{at.x, 1920 - at.y} + beside});
        frames(1);
    }
    std::string take() { return std::exchange(heard, {}); }

    Node* scene = nullptr;
    std::vector<Cell*> cells;
    std::string heard;
};

TEST_F(TouchableTest, AStrokeOfAnySpeedMissesNoCellAndCatchesNoNeighbour) {
    send(PointerEvent::Down, 0);
    EXPECT_EQ(take(), "0 press0 ");
    send(PointerEvent::Move, 20);
    EXPECT_EQ(take(), "5 10 15 20 ") << "over four rows in one frame";
    send(PointerEvent::Move, 32);
    EXPECT_EQ(take(), "26 32 ") << "a diagonal";
    send(PointerEvent::Up, 32);
    send(PointerEvent::Down, 32);
    EXPECT_EQ(take(), "press32 ");
}

TEST_F(TouchableTest, WhatLiesAboveTakesTheTouch) {
    auto* above = Node::create("above", scene)->add<Cell>(99, heard);
    above->node()->setLocalPosition(place(7) + engine::Vec3{0, 0, -0.5f});
    send(PointerEvent::Down, 7);
    send(PointerEvent::Up, 7);
    above->node()->setActive(false);
    cells[8]->setEnabled(false);
    send(PointerEvent::Down, 8);
    send(PointerEvent::Move, 7);
    EXPECT_EQ(take(), "99 press99 7 ");
}

TEST_F(TouchableTest, StrokesStayWhereTheyBegan) {
    // Its picture takes no taps, and yet the window keeps them from the board.
    write("Box", R"(<component id="a" size="1080,1000"><image name="back" size="1080,1000"/></component>)");
    ui::Package::add("Test");
    auto* window = keep(new ui::Window);
    window->setContentPane(ui::Package::createObject("Test", "Box"));

    send(PointerEvent::Down, 0);
    window->Show();
    send(PointerEvent::Move, 45);
    EXPECT_EQ(take(), "0 press0 5 10 15 20 25 30 35 40 45 ") << "below a window that opened on the way";
    send(PointerEvent::Up, 45);

    send(PointerEvent::Move, 40);
    send(PointerEvent::Down, 40);
    send(PointerEvent::Move, 0);
    EXPECT_EQ(take(), "") << "one that began on the window";
    send(PointerEvent::Up, 0);
    send(PointerEvent::Move, 1);
    EXPECT_EQ(take(), "1 ") << "a mouse that only moves";
}

}  // namespace

#pragma once

#include <vector>

#include "client/core/singleton.h"

namespace engine {
class Sprite;
}
class LineRibbon;

// The hand that draws a line over the board, again and again, to show how it's done. It makes way for the finger.
class GuideMouseControl : public SingletonMono<GuideMouseControl> {
  public:
    // Along these cells, column and row each. In the viewer's own turn only.
    void SetMove(const std::vector<engine::Vec3>& cells);
    void SetMouseEnable(bool on);
    void UpdateMouse();

  private:
    void Light(size_t pieces);

    std::vector<engine::Vec3> tempVec3;  // the way over the board
    std::vector<engine::Vec3> m_cells;
    size_t m_lit = 0;  // pieces that it has passed
    float m_Time = 0;
    bool m_StartMouse = false;
    engine::Ref<engine::Sprite> m_hand;
    engine::Ref<LineRibbon> m_ribbon;
};

#pragma once

#include <vector>

#include "client/core/singleton.h"

namespace engine {
class Sprite;
}

// The hand that draws a line over the board, again and again, to show how it's done.
class GuideMouseControl : public SingletonMono<GuideMouseControl> {
  public:
    // Along these cells, column and row each. In the viewer's own turn only.
    void SetMove(const std::vector<engine::Vec3>& cells);
    void SetMouseEnable(bool on);
    void UpdateMouse();

  private:
    std::vector<engine::Vec3> tempVec3;  // the way over the board
    float m_Time = 0;
    bool m_StartMouse = false;
    engine::Ref<engine::Sprite> m_hand;
};

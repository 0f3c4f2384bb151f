#pragma once

#include <vector>

#include "client/core/singleton.h"

namespace engine {
class Sprite;
}
class LineRibbon;

// The hand that draws a line over the board, again and again, as an example for the player. It is hidden while the
// player touches the screen.
class GuideMouseControl : public SingletonMono<GuideMouseControl> {
  public:
    // Starts drawing along these cells (column and row). Does nothing during the rival's turn.
    void SetMove(const std::vector<engine::Vec3>& cells);
    void SetMouseEnable(bool on);
    void UpdateMouse();

  private:
    void Light(size_t pieces);

    std::vector<engine::Vec3> tempVec3;  // the line's points on the board
    std::vector<engine::Vec3> m_cells;
    size_t m_lit = 0;  // number of pieces that the hand has selected
    float m_Time = 0;
    bool m_StartMouse = false;
    engine::Ref<engine::Sprite> m_hand;
    engine::Ref<LineRibbon> m_ribbon;
};

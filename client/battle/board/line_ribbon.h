#pragma once

#include <vector>

#include "client/battle/board/piece_data.h"
#include "engine/scene/renderer.h"

// Draws the path of a line: a ribbon in the line's colour, below the pieces, and a ring where the hero will appear.
class LineRibbon : public engine::Renderer {
  public:
    static LineRibbon* create();

    // Sets the points, in the board's local units. Fewer than two show nothing.
    void setPath(std::vector<engine::Vec3> path, PieceType colour);
    void markEnd(bool on);
    void hide();

    void draw(engine::Canvas& canvas, const engine::Affine& toPixels) override;

  private:
    std::vector<engine::Vec3> m_path;
    PieceType m_colour = PieceType::pieceCommon;
    engine::Ref<engine::Node> m_end;
};

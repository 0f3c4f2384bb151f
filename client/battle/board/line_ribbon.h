#pragma once

#include <vector>

#include "client/battle/board/piece_data.h"
#include "engine/scene/renderer.h"

// A line as it is drawn: a ribbon in its colour below the pieces, from middle to middle, and a ring where the hero will
// stand.
class LineRibbon : public engine::Renderer {
  public:
    // On the board, with nothing to show yet.
    static LineRibbon* create();

    // Points in the board's own units. Fewer than two show nothing.
    void lead(std::vector<engine::Vec3> way, PieceType colour);
    void markEnd(bool on);
    void hide();

    void draw(engine::Canvas& canvas, const engine::Affine& toPixels) override;

  private:
    std::vector<engine::Vec3> m_way;
    PieceType m_colour = PieceType::pieceCommon;
    engine::Ref<engine::Node> m_end;
};

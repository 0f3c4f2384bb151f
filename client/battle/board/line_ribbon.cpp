/*
 * Draws a path of board points as a thick ribbon and marks its last point with an effect. setPath,
 * markEnd and hide change the stored path and the effect, and draw turns that path into one
 * rounded bar per segment and layer.
 */
#include "client/battle/board/line_ribbon.h"

#include <cmath>

#include "client/battle/board/battle_assets.h"
#include "client/battle/board/game_board_service.h"
#include "engine/render/canvas.h"
#include "engine/scene/node.h"
#include "engine/scene/templates.h"

using engine::Affine;
using engine::Color;
using engine::Vec3;

static constexpr int belowPieces = -2;
// Canvas units per board unit, so a width of 92 covers 0.92 of a board unit.
static constexpr float unit = 100;

// The ribbon's border and fill, by PieceType.
struct RibbonColours {
    uint32_t edge, face;
};
// Indexed by the number of the PieceType, so the rows must keep the enum's order.
static constexpr RibbonColours ribbonColours[] = {
    {0x6744ab, 0xbfa0f5}, {0x3d9130, 0x97e077}, {0xb93c2b, 0xff9580}, {0x2a5fae, 0x79b5f5}, {0xcf7d0d, 0xffd75e}};

LineRibbon* LineRibbon::create() {
    auto* ribbon = engine::Node::create("line", GameBoardService::inst().node())->addBehaviour<LineRibbon>();
    ribbon->sortingOrder = belowPieces;
    return ribbon;
}

void LineRibbon::setPath(std::vector<Vec3> path, PieceType colour) {
    m_path = std::move(path);
    m_colour = colour;
    if (m_end && !m_path.empty()) m_end->setLocalPosition(m_path.back() + Vec3{0, 0, -0.1f});
}

void LineRibbon::markEnd(bool on) {
    // The effect is made on first use and then kept, so hide only switches it off.
    if (on && !m_end) m_end = engine::Templates::make(HerosInfo::inst().lineEndFx, node());
    if (!m_end) return;
    m_end->setActive(on);
    if (!m_path.empty()) m_end->setLocalPosition(m_path.back() + Vec3{0, 0, -0.1f});
}

void LineRibbon::hide() {
    m_path.clear();
    markEnd(false);
}

// The segments have rounded ends, so that they join at any angle.
static void drawSegment(engine::Canvas& canvas, const Affine& toPixels, Vec3 from, Vec3 to, float width, Color color) {
    const Vec3 line = to - from;
    const float length = line.length() * unit, angle = std::atan2(line.y, line.x) * 57.29578f;
    canvas.setTransform(toPixels * Affine::translation(from.x, from.y) * Affine::rotation(angle) *
                        Affine::scaling(1 / unit, -1 / unit));
    // The bar reaches half a width beyond both points. With width 92 and a segment of length 1, it
    // runs from -46 to 146.
    canvas.rectangle({-width / 2, -width / 2, length + width, width}, color, width / 2);
}

void LineRibbon::draw(engine::Canvas& canvas, const Affine& toPixels) {
    if (m_path.size() < 2) return;
    const RibbonColours& colours = ribbonColours[static_cast<size_t>(m_colour)];
    const struct {
        float width;
        Color color;
    } layers[] = {{92, Color::rgb(colours.edge)}, {76, Color::rgb(colours.face)}, {30, Color::rgb(0xfffdf6)}};
    // One layer is finished along the whole path before the next begins. Otherwise the edge of a
    // later segment would cover the face of the one before it at their joint.
    for (const auto& layer : layers)
        for (size_t i = 0; i + 1 < m_path.size(); ++i)
            drawSegment(canvas, toPixels, m_path[i], m_path[i + 1], layer.width, layer.color);
}

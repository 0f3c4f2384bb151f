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
static constexpr float unit = 100;

// By PieceType: its dark edge and its face.
struct RibbonColours {
    uint32_t edge, face;
};
static constexpr RibbonColours ribbonColours[] = {
    {0x6744ab, 0xbfa0f5}, {0x3d9130, 0x97e077}, {0xb93c2b, 0xff9580}, {0x2a5fae, 0x79b5f5}, {0xcf7d0d, 0xffd75e}};

LineRibbon* LineRibbon::create() {
    auto* ribbon = engine::Node::create("line", GameBoardService::inst().node())->add<LineRibbon>();
    ribbon->sortingOrder = belowPieces;
    return ribbon;
}

void LineRibbon::lead(std::vector<Vec3> way, PieceType colour) {
    m_way = std::move(way);
    m_colour = colour;
    if (m_end && !m_way.empty()) m_end->setLocalPosition(m_way.back() + Vec3{0, 0, -0.1f});
}

void LineRibbon::markEnd(bool on) {
    if (on && !m_end) m_end = engine::Templates::make(HerosInfo::inst().lineEndFx, node());
    if (!m_end) return;
    m_end->setActive(on);
    if (!m_way.empty()) m_end->setLocalPosition(m_way.back() + Vec3{0, 0, -0.1f});
}

void LineRibbon::hide() {
    m_way.clear();
    markEnd(false);
}

// A bar with round ends, so that the next one joins it at any angle.
static void bar(engine::Canvas& canvas, const Affine& toPixels, Vec3 from, Vec3 to, float width, Color color) {
    const Vec3 way = to - from;
    const float length = way.length() * unit, angle = std::atan2(way.y, way.x) * 57.29578f;
    canvas.setTransform(toPixels * Affine::translation(from.x, from.y) * Affine::rotation(angle) *
                        Affine::scaling(1 / unit, -1 / unit));
    canvas.rectangle({-width / 2, -width / 2, length + width, width}, color, width / 2);
}

void LineRibbon::draw(engine::Canvas& canvas, const Affine& toPixels) {
    if (m_way.size() < 2) return;
    const RibbonColours& colours = ribbonColours[static_cast<size_t>(m_colour)];
    const struct {
        float width;
        Color color;
    } layers[] = {{92, Color::rgb(colours.edge)}, {76, Color::rgb(colours.face)}, {30, Color::rgb(0xfffdf6)}};
    for (const auto& layer : layers)
        for (size_t i = 0; i + 1 < m_way.size(); ++i)
            bar(canvas, toPixels, m_way[i], m_way[i + 1], layer.width, layer.color);
}

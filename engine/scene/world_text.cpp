/*
 * Draws a centred line of text whose layout is cached. The setters only record the change and mark
 * the block as outdated; the next draw() with a non-empty text lays it out again.
 */
#include "engine/scene/world_text.h"

#include <algorithm>

#include "engine/render/canvas.h"

namespace engine {

static constexpr float widestOutline = 0.11f;  // a wider one would fill the holes of small digits

WorldText::WorldText(float size, int order) {
    sortingOrder = order;
    m_style.size = size;
    setColor({});
    // Needs m_style.size, because the outline is stored as an absolute width: 44 * 0.11 = 4.84 by
    // default.
    setOutline(widestOutline);
}

void WorldText::setText(std::string text) {
    if (text == m_text) return;
    m_text = std::move(text);
    m_isOutdated = true;
}

void WorldText::setColor(Color color) {
    if (color == m_style.color) return;
    m_style.color = color;
    // The smallest channel decides, so pure yellow (1, 1, 0) doesn't count as light.
    const bool white = std::min({color.r, color.g, color.b}) > 0.6f;
    m_style.outlineColor = white ? Color::rgb(0x2b1a12) : Color{};
    m_isOutdated = true;
}

void WorldText::setOutline(float width) {
    m_style.outline = std::clamp(width, 0.f, widestOutline) * m_style.size;
    m_isOutdated = true;
}

void WorldText::draw(Canvas& canvas, const Affine& toPixels) {
    if (m_text.empty()) return;
    if (m_isOutdated) m_block.set({{m_text, m_style}}, 0, TextAlign::Center);
    m_isOutdated = false;
    canvas.setTransform(toPixels * Affine::scaling(0.01f, -0.01f));
    canvas.text(m_block, {-m_block.width() / 2, -m_block.height() / 2});
}

}  // namespace engine

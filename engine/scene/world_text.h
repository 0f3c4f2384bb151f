#pragma once

#include <string>

#include "engine/render/text.h"
#include "engine/scene/renderer.h"

namespace engine {

// A line of text in the scene, centred on its node. A font size of 100 is 1 scene unit.
class WorldText : public Renderer {
  public:
    explicit WorldText(float size = 44, int order = 0);

    const std::string& text() const { return m_text; }
    void setText(std::string text);
    Color color() const { return m_style.color; }
    // Also sets the outline's colour: dark for light text, white for other text.
    void setColor(Color color);
    // Sets the outline's width as a fraction of the font size, at most 0.11.
    void setOutline(float width);

    void draw(Canvas& canvas, const Affine& toPixels) override;

  private:
    std::string m_text;
    TextStyle m_style;
    TextBlock m_block;
    bool m_isOutdated = false;  // text or style has changed since m_block was laid out
};

}  // namespace engine

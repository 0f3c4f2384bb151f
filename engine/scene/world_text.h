#pragma once

#include <string>

#include "engine/render/text.h"
#include "engine/scene/renderer.h"

namespace engine {

// One line in the scene, its middle at the node's place. 100 text units are 1 of the scene.
class WorldText : public Renderer {
  public:
    explicit WorldText(float size = 44, int order = 0);

    // Exactly what was set last: who shows a number may read it back.
    const std::string& text() const { return m_text; }
    void setText(std::string text);
    Color color() const { return m_style.color; }
    // White letters have a dark outline, coloured ones a white one.
    void setColor(Color color);
    // Its width as a part of the letters' size, at most 0.11.
    void setOutline(float width);

    void draw(Canvas& canvas, const Affine& toPixels) override;

  protected:
    Behaviour* copy() const override;

  private:
    std::string m_text;
    TextStyle m_style;
    TextBlock m_block;
    bool m_old = false;  // the block isn't set as text and style say
};

}  // namespace engine

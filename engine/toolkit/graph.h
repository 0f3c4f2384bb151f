#pragma once

#include "engine/toolkit/widget.h"

namespace engine {
class Node;
}

namespace engine::ui {

// A plain shape takes taps, also when fully transparent; a mere place (shape "none") lets them through unless somebody
// listens to it. It may hold one scene object, an effect
// or a model, which is drawn at the graph's place in the UI's order and clipped by scrolling parents. The object stands
// in UI units, y up, around the top left corner; its z sorts only inside the holder. It lives as long as the graph.
// In the world it stands where widgets do, too (Widget::worldPosition).
class Graph : public Widget {
  public:
    void drawRect(Color fill, float radius = 0, float line = 0, Color lineColor = {});
    Color color() const override { return m_fill; }
    void setColor(Color color) override { m_fill = color; }

    // Takes the object over; the one held before is destroyed. Null lets go and destroys.
    void setHeld(Node* object);
    Node* held() const;
    bool holds() const { return held() != nullptr; }

    void setup(const LayoutElement& element) override;

  protected:
    void drawContent(Canvas& canvas, const Affine& toPixels, const Look& look) override;
    void onDestroy() override;

  private:
    std::string m_shape = "rect";
    Color m_fill{1, 1, 1, 0}, m_lineColor;
    float m_line = 0, m_radius = 0;
    std::vector<Vec2> m_points;
    void placeHolder();
    Ref<Node> m_holder, m_held;
};

}  // namespace engine::ui

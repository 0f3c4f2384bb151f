#pragma once

#include "engine/toolkit/widget.h"

namespace engine {
class Node;
}

namespace engine::ui {

// Draws a shape, or nothing (shape "none"). A shape takes taps even if it is transparent. Without a shape, taps go
// through unless there are listeners.
//
// A graph can also show an object of the scene within the UI, such as an effect. Parents that scroll clip the object,
// too. Its coordinates are in UI units, with y pointing up and the origin in the graph's top left corner; z only
// affects the order within the object. Its position in the scene matches Widget::worldPosition().
class Graph : public Widget {
  public:
    void drawRect(Color fill, float radius = 0, float line = 0, Color lineColor = {});
    Color color() const override { return m_fill; }
    void setColor(Color color) override { m_fill = color; }

    // Shows the object and takes ownership of it. The previous one is destroyed. Null shows nothing.
    void setSceneObject(Node* object);
    Node* sceneObject() const;
    bool hasSceneObject() const { return sceneObject() != nullptr; }

    void setup(const LayoutElement& element) override;

  protected:
    void drawContent(Canvas& canvas, const Affine& toPixels, const DrawStyle& style) override;
    void onDestroy() override;

  private:
    std::string m_shape = "rect";
    Color m_fill{1, 1, 1, 0}, m_lineColor;
    float m_line = 0, m_radius = 0;
    void positionHolder();
    Ref<Node> m_holder, m_sceneObject;
};

}  // namespace engine::ui

/*
 * Draws a rectangle or an ellipse and, on top of it, an optional object of the scene. The object
 * is attached to a holder node, which is created on first use and moved to the graph's place in
 * the scene at each drawing. The graph destroys the old object when another replaces it, and the
 * holder when it is destroyed itself.
 */
#include "engine/toolkit/graph.h"

#include <algorithm>

#include "engine/render/canvas.h"
#include "engine/scene/node.h"
#include "engine/scene/renderer.h"
#include "engine/toolkit/layout.h"
#include "engine/toolkit/root.h"

namespace engine::ui {

void Graph::setup(const LayoutElement& element) {
    m_shape = element.text("shape", "rect");
    m_decoration = m_shape == "none";
    m_fill = element.color("fill", {1, 1, 1, 0});
    m_radius = element.number("radius");
    element.readLine("line", m_line, m_lineColor);
    Widget::setup(element);
}

void Graph::drawRect(Color fill, float radius, float line, Color lineColor) {
    m_shape = "rect";
    m_decoration = false;
    m_fill = fill;
    m_radius = radius;
    m_line = line;
    m_lineColor = lineColor;
}

void Graph::setSceneObject(Node* object) {
    if (m_sceneObject.get() == object) return;
    if (m_sceneObject) m_sceneObject->destroy();
    m_sceneObject = object;
    if (!object) return;
    // The graph has taken ownership but can no longer show the object, so it destroys it at once.
    if (isDestroyed()) {
        object->destroy();
        return;
    }
    if (!m_holder) m_holder = Node::create("holder");
    positionHolder();
    object->setParent(m_holder, false);
}

void Graph::positionHolder() {
    // The height of the root corresponds to 10 units of the scene: with a height of 1000, one UI
    // unit is 0.01. The lower limit of 1 prevents a division by zero.
    const float unit = 10 / std::max(1.f, Root::inst().height());
    m_holder->setLocalPosition(worldPosition());
    m_holder->setLocalScale({unit, unit, unit});
}

Node* Graph::sceneObject() const {
    return m_sceneObject.get();
}

void Graph::onDestroy() {
    Widget::onDestroy();
    if (m_holder) m_holder->destroy();
}

void Graph::drawContent(Canvas& canvas, const Affine& toPixels, const DrawStyle& style) {
    const bool visible = m_fill.a > 0 || (m_line > 0 && m_lineColor.a > 0);
    if (visible && m_shape == "rect")
        canvas.rectangle(localArea(), m_fill, m_radius, m_line, m_lineColor);
    else if (visible && m_shape == "ellipse")
        canvas.ellipse(localArea(), m_fill, m_line, m_lineColor);
    if (!m_sceneObject) return;
    positionHolder();
    drawNode(m_sceneObject, canvas, toPixels * Affine::scaling(1, -1));
}

}  // namespace engine::ui

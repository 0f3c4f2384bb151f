#pragma once

#include <functional>

#include "engine/base/math.h"
#include "engine/scene/behaviour.h"

namespace engine {

class Canvas;

// Groups of renderers. A camera can show only some of them, see Camera::rendererFilter.
enum class SceneLayer { Default, Heroes };

// Base class of behaviours that draw something at their node: an effect, a sprite, a line.
class Renderer : public Behaviour {
  public:
    // Renderers with a higher order are drawn above others. With equal orders, the one nearer to the camera is above.
    // At equal distance, the one that is lower on the screen is above.
    int sortingOrder = 0;
    SceneLayer layer = SceneLayer::Default;
    // Renderers with this order or a higher one are drawn above the panels of the UI (ui::Panel).
    static constexpr int abovePanels = 50;

    // `toPixels` converts the node's local coordinates, with y up, to pixels.
    virtual void draw(Canvas& canvas, const Affine& toPixels) = 0;
};

// Marks a node whose renderers, with those of its descendants, stay parallel to the screen. Their right side points
// along the node's +z axis. Projectiles need this, because they would be seen from the edge after lookAt().
class HeadingBillboard : public Behaviour {};

// Returns the transform from a node's local coordinates to x and y of the world. Takes a HeadingBillboard into account.
Affine flatWorldTransform(Node* node);

// Sets the sorting order of all renderers of a node and its descendants, including inactive ones.
void setSortingOrder(Node* below, int order);

// Draws the active renderers of a node and its descendants, without perspective. `unitsToPixels` converts the
// coordinates of the node's parent, with y up, to pixels. Draws with the canvas's current material. Afterwards, the
// canvas has another transform and may have another material.
void drawNode(Node* node, Canvas& canvas, const Affine& unitsToPixels);
// Like drawNode(), but with a camera's perspective. `toCamera` converts the coordinates of the node's parent to the
// camera's. `unitsToPixels` is the scale at a distance of 1. Draws only the renderers for which `filter` returns true.
void drawWithPerspective(Node* node, Canvas& canvas, const Affine& unitsToPixels, const Matrix& toCamera,
                         const std::function<bool(const Renderer&)>& filter);

}  // namespace engine

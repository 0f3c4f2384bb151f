#pragma once

#include <functional>

#include "engine/base/math.h"
#include "engine/scene/behaviour.h"

namespace engine {

class Canvas;

// Lets a camera select what it shows, see Camera::sees.
enum class SceneLayer { Default, Heroes };

// Base class of behaviours that draw something at their node: an effect, a sprite, a line.
class Renderer : public Behaviour {
  public:
    // Renderers with a higher order are drawn above others. Among equal ones, the nearer to the camera is above, then
    // the lower on the screen, then the later in the tree. Whatever must lie on something else needs a higher order.
    int sortingOrder = 0;
    SceneLayer layer = SceneLayer::Default;
    // Renderers from this order on are drawn above the panels (ui::Panel), such as hits on what a panel shows.
    static constexpr int abovePanels = 50;

    // `toPixels` converts the node's own coordinates, y up, to pixels.
    virtual void draw(Canvas& canvas, const Affine& toPixels) = 0;
};

// Turns the renderers of its node and below in the plane of the screen, so that their right side points where the
// node's +z points. For projectiles: after lookAt(), they would otherwise be seen edge-on.
class Heading : public Behaviour {
  protected:
    Behaviour* copy() const override { return new Heading; }
};

// The transform from a node's own coordinates to x and y of the world, as its renderers are drawn (see Heading).
Affine shownPlace(Node* node);

// Sets the order of all renderers of a node and its descendants, inactive ones included.
void setSortingOrder(Node* below, int order);

// Draws the active renderers of a node and its descendants, without perspective. `unitsToPixels` converts the
// coordinates of the node's parent, y up, to pixels. The canvas's material applies; its transform is changed.
void drawNode(Node* node, Canvas& canvas, const Affine& unitsToPixels);
// The same with a camera's perspective: `toCamera` converts the coordinates of the node's parent to the camera's, and
// `unitsToPixels` holds at a distance of 1. Draws only the renderers that `sees` accepts.
void drawSeen(Node* node, Canvas& canvas, const Affine& unitsToPixels, const Matrix& toCamera,
              const std::function<bool(const Renderer&)>& sees);

}  // namespace engine

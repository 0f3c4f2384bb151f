#pragma once

#include <functional>

#include "engine/base/math.h"
#include "engine/scene/behaviour.h"

namespace engine {

class Canvas;

// A camera can look at one kind of things alone.
enum class SceneLayer { Default, Heroes };

// A behaviour that shows something at its node's place: an effect, a sprite, a line.
class Renderer : public Behaviour {
  public:
    // Higher ones lie above. Among equal ones the nearer lie above, then those that stand lower on the screen, then
    // those that come later in the tree. Give what lies on something else an order of its own.
    int sortingOrder = 0;
    SceneLayer layer = SceneLayer::Default;
    // From this order on a camera shows things above the screen's panels (ui::Panel): a blow on what stands there.
    static constexpr int abovePanels = 50;

    // `toPixels` leads from the node's own units, y up, to pixels.
    virtual void draw(Canvas& canvas, const Affine& toPixels) = 0;
};

// Beside a renderer or above it: what is shown here and below points where the node's +z points on the screen, its up a
// quarter turn to the left of that, however else it is turned. For what flies: after lookAt() it would be seen from its
// edge.
class Heading : public Behaviour {
  protected:
    Behaviour* copy() const override { return new Heading; }
};

// From a node's own units to the world's, x right and y up, as its renderers are shown.
Affine shownPlace(Node* node);

// Gives all renderers of a node and below it one order, inactive ones too.
void setSortingOrder(Node* below, int order);

// Draws all renderers of a node and below it that are enabled and active. `unitsToPixels` leads from the units in which
// the node stands, y up, to pixels. The canvas's material applies; its transform is changed.
void drawNode(Node* node, Canvas& canvas, const Affine& unitsToPixels);
// The same as a camera sees it: `toCamera` leads from the units in which the node stands to the camera's, and
// `unitsToPixels` counts for what stands one unit before it. Only what it `sees`.
void drawSeen(Node* node, Canvas& canvas, const Affine& unitsToPixels, const Matrix& toCamera,
              const std::function<bool(const Renderer&)>& sees);

}  // namespace engine

#pragma once

#include "engine/scene/behaviour.h"
#include "engine/scene/math.h"

namespace engine {

class Canvas;

// A behaviour that shows something at its node's place: an effect, a sprite, a line.
class Renderer : public Behaviour {
  public:
    // Higher ones lie above. Among equal ones the nearer lie above.
    int sortingOrder = 0;

    // `toPixels` leads from the node's own units, y up, to pixels.
    virtual void draw(Canvas& canvas, const Affine& toPixels) = 0;
};

// Draws all renderers of a node and below it that are enabled and active. `unitsToPixels` leads from the units in which
// the node stands, y up, to pixels. The canvas's material applies; its transform is changed.
void drawNode(Node* node, Canvas& canvas, const Affine& unitsToPixels);

}  // namespace engine

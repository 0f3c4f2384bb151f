#pragma once

#include "engine/scene/behaviour.h"
#include "engine/scene/math.h"

namespace engine {

// Shows the scene from its node's place, looking along +z.
class Camera : public Behaviour {
  public:
    // The part of the screen that it fills, 0 to 1 each way; moving it shakes the picture.
    Rect viewport{0, 0, 1, 1};
};

}  // namespace engine

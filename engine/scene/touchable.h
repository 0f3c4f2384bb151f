#pragma once

#include "engine/base/math.h"
#include "engine/scene/behaviour.h"

namespace engine {

// A place in the scene that a finger may touch where no UI lies over it. The finger's way is walked in small steps, so
// that a quick stroke skips nothing; the one drawn last wins where several lie. A stroke that began in the scene goes
// on below windows that open above it; one that began on the UI enters nothing.
class Touchable : public Behaviour {
  public:
    Touchable();
    ~Touchable() override;

    Vec2 size{1, 1};  // around the node's place, in its own units

    virtual void pressed() {}  // after entered()
    virtual void entered() {}  // the finger came here from elsewhere, or went down here
    virtual void left() {}
};

}  // namespace engine

#pragma once

#include "engine/base/math.h"
#include "engine/scene/behaviour.h"

namespace engine {

// An area of the scene that reacts to the finger where no UI covers it. Where areas overlap, the one drawn on top is
// touched. A quick drag skips no area on its way. A drag that began in the scene continues below windows that open
// meanwhile; one that began on the UI touches no area.
class Touchable : public Behaviour {
  public:
    Touchable();
    ~Touchable() override;

    Vec2 size{1, 1};  // centred on the node, in its own units

    virtual void pressed() {}  // the finger went down in the area; called after entered()
    virtual void entered() {}  // the finger moved into the area or went down in it
    virtual void left() {}
};

}  // namespace engine

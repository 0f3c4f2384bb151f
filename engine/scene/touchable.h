#pragma once

#include "engine/base/math.h"
#include "engine/scene/behaviour.h"

namespace engine {

// An area of the scene that reacts to touches, except where the UI covers it. If several areas overlap, only the one
// that is drawn on top reacts. A fast drag enters every area on its way. A drag that begins in the scene still reaches
// areas when a window opens above them. A drag that begins on the UI reaches none.
class Touchable : public Behaviour {
  public:
    Touchable();
    ~Touchable() override;

    Vec2 size{1, 1};  // in the node's local units; the area is centred on the node

    virtual void pressed() {}  // the finger went down in the area; called after entered()
    virtual void entered() {}  // the finger moved into the area or went down in it
    virtual void left() {}
};

}  // namespace engine

#pragma once

#include "engine/base/action.h"
#include "engine/base/math.h"

namespace engine {

class Node;

enum class Ease { QuadOut, Linear, OutBack, QuadIn, QuadInOut, SineInOut, BackIn, BounceOut, ElasticOut };

float ease(Ease curve, float progress);

// Animates a value. Create a tween with run() or a function such as moveTo(), and chain its options:
//     Tween::moveTo(node, {0, 2, 0}, 0.3)->ease(Ease::OutBack)->onComplete({this, &piecesprite::Landed});
// A tween ends when it is complete or, without calling onComplete, when its target is destroyed. It keeps running while
// its target is inactive. If two tweens change the same property, the newer one wins.
class Tween : public Object {
  public:
    // Calls `step` with the eased progress, from 0 to 1. Curves like OutBack exceed 1 on the way. `target` may be null.
    static Tween* run(Object* target, double duration, Action<float> step);
    static Tween* value(Object* target, float from, float to, double duration, Action<float> step);

    static Tween* moveTo(Node* node, Vec3 worldPosition, double duration);
    static Tween* moveLocalTo(Node* node, Vec3 localPosition, double duration);
    static Tween* moveLocalYTo(Node* node, float y, double duration);
    static Tween* scaleTo(Node* node, Vec3 scale, double duration);
    static Tween* turnLocalTo(Node* node, Vec3 euler, double duration);

    Tween* ease(Ease curve);
    Tween* delay(double seconds);
    // Sets the speed of the tween; 1 is normal. May be called while the tween runs.
    Tween* timeScale(double scale);
    Tween* onComplete(Action<> done);

    // Stops the tween at its current value, without calling onComplete.
    void kill() { destroy(); }
    static void killAll(Object* target);
    static int runningCount();

  private:
    friend class TweenList;
    Tween() = default;
    bool advance(double seconds);

    Ref<Object> m_target;
    Action<float> m_step;
    Action<> m_done;
    Ease m_ease = Ease::QuadOut;
    double m_duration = 0, m_delay = 0, m_elapsed = 0, m_timeScale = 1;
};

}  // namespace engine

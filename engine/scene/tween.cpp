/*
 * Advances all running tweens once per frame, in the loop's Tweens phase. Tween::run() puts a
 * tween into the TweenList, and advanceAll() then calls its advance() until that returns false.
 * The functions that move, scale or turn a node all pass through animateTo() to run(). A destroyed
 * tween stays in the list as an empty Ref until the end of the next pass.
 */
#include "engine/scene/tween.h"

#include <tweeny/tweeny.h>

#include <optional>
#include <vector>

#include "engine/base/clock.h"
#include "engine/base/log.h"
#include "engine/base/loop.h"
#include "engine/scene/node.h"

namespace engine {

float ease(Ease curve, float progress) {
    using namespace tweeny;
    switch (curve) {
        case Ease::Linear:
            return progress;
        case Ease::OutBack:
            return easing::backOut.run(progress, 0.f, 1.f);
        case Ease::QuadIn:
            return easing::quadraticIn.run(progress, 0.f, 1.f);
        case Ease::QuadInOut:
            return easing::quadraticInOut.run(progress, 0.f, 1.f);
        case Ease::SineInOut:
            return easing::sinusoidalInOut.run(progress, 0.f, 1.f);
        case Ease::BackIn:
            return easing::backIn.run(progress, 0.f, 1.f);
        case Ease::BounceOut:
            return easing::bounceOut.run(progress, 0.f, 1.f);
        case Ease::ElasticOut:
            return easing::elasticOut.run(progress, 0.f, 1.f);
        // The default curve leaves the switch, so a value outside the enum also gets a result.
        case Ease::QuadOut:
            break;
    }
    return easing::quadraticOut.run(progress, 0.f, 1.f);
}

class TweenList {
  public:
    static TweenList& inst() {
        static TweenList* one = new TweenList;
        return *one;
    }

    TweenList() { Loop::at(Phase::Tweens).add({this, &TweenList::advanceAll}); }

    void advanceAll() {
        const double seconds = Clock::deltaTime();
        // Tweens that start during this loop advance from the next frame on.
        const size_t count = m_tweens.size();
        // Uses an index, because a step may start a tween, and the growing vector would invalidate
        // iterators.
        for (size_t i = 0; i < count; ++i) {
            Tween* tween = m_tweens[i].get();
            if (!tween) continue;
            // Stays false if advance() throws, so a failing tween is destroyed instead of failing
            // again each frame.
            bool goesOn = false;
            tryOrLog("tween", [&] { goesOn = tween->advance(seconds); });
            if (!goesOn) tween->destroy();
        }
        std::erase_if(m_tweens, [](const Ref<Tween>& tween) { return !tween; });
    }

    std::vector<Ref<Tween>> m_tweens;
};

// The first step comes from a later advance(), so options chained to the returned pointer apply
// from the start.
Tween* Tween::run(Object* target, double duration, Action<float> step) {
    auto* tween = new Tween;
    tween->m_target = target;
    tween->m_duration = duration;
    tween->m_step = std::move(step);
    TweenList::inst().m_tweens.emplace_back(tween);
    return tween;
}

Tween* Tween::value(Object* target, float from, float to, double duration, Action<float> step) {
    // From 10 to 20, a progress of 0.25 gives 12.5. A curve that exceeds 1 overshoots `to`.
    return run(target, duration, [=](float progress) { step(from + (to - from) * progress); });
}

// Returns whether the tween goes on.
bool Tween::advance(double seconds) {
    if (m_target.hasLostTarget()) return false;
    // The time scale applies to the delay as well: at 2, a delay of 1 second takes half a second.
    m_elapsed += seconds * m_timeScale;
    if (m_elapsed < m_delay) return true;
    const double passed = m_elapsed - m_delay;
    // A duration of 0 is complete at once, which also keeps the division below from dividing by
    // zero.
    const bool complete = passed >= m_duration;
    m_step(complete ? engine::ease(m_ease, 1) : engine::ease(m_ease, static_cast<float>(passed / m_duration)));
    // The step may have killed this tween or destroyed the target, and then onComplete must not
    // run.
    if (isDestroyed() || m_target.hasLostTarget()) return false;
    if (!complete) return true;
    // Copied because it belongs to the tween, which is destroyed first. The callback therefore no
    // longer finds this tween among the running ones.
    Action<> done = m_done;
    destroy();
    done();
    return false;
}

Tween* Tween::ease(Ease curve) {
    m_ease = curve;
    return this;
}
Tween* Tween::delay(double seconds) {
    m_delay = seconds;
    return this;
}
Tween* Tween::timeScale(double scale) {
    m_timeScale = scale;
    return this;
}
Tween* Tween::onComplete(Action<> done) {
    m_done = std::move(done);
    return this;
}

void Tween::killAll(Object* target) {
    // Loops over a copy, so changes to the list can't disturb it. A null target stops nothing.
    std::vector<Ref<Tween>> now = TweenList::inst().m_tweens;
    for (const Ref<Tween>& tween : now)
        if (target && tween && tween->m_target == target) tween->kill();
}

int Tween::runningCount() {
    int count = 0;
    for (const Ref<Tween>& tween : TweenList::inst().m_tweens) count += tween ? 1 : 0;
    return count;
}

// Animates a property of the node to `goal`. The start value is read after the tween's delay.
static Tween* animateTo(Node* node, Vec3 goal, double duration, Vec3 (*read)(const Node*), void (*write)(Node*, Vec3)) {
    return Tween::run(node, duration, [=, start = std::optional<Vec3>()](float progress) mutable {
        // The lambda keeps `start` between frames, hence `mutable`.
        if (!start) start = read(node);
        write(node, *start + (goal - *start) * progress);
    });
}

Tween* Tween::moveTo(Node* node, Vec3 goal, double duration) {
    return animateTo(
        node, goal, duration, [](const Node* n) { return n->position(); }, [](Node* n, Vec3 p) { n->setPosition(p); });
}

Tween* Tween::moveLocalTo(Node* node, Vec3 goal, double duration) {
    return animateTo(
        node, goal, duration, [](const Node* n) { return n->localPosition(); },
        [](Node* n, Vec3 p) { n->setLocalPosition(p); });
}

Tween* Tween::moveLocalYTo(Node* node, float y, double duration) {
    return animateTo(
        node, {0, y, 0}, duration,
        [](const Node* n) {
            return Vec3{0, n->localPosition().y, 0};
        },
        [](Node* n, Vec3 p) {
            // Reads x and z anew at each step, so something else may change them meanwhile.
            n->setLocalPosition({n->localPosition().x, p.y, n->localPosition().z});
        });
}

Tween* Tween::scaleTo(Node* node, Vec3 goal, double duration) {
    return animateTo(
        node, goal, duration, [](const Node* n) { return n->localScale(); },
        [](Node* n, Vec3 s) { n->setLocalScale(s); });
}

// Changes the angles of `goal` by full turns, so that each is less than half a turn away from `from`.
static Vec3 equivalentAnglesNear(Vec3 from, Vec3 goal) {
    // From 350 to 10, the remainder of -340 is 20, so the goal becomes 370: a turn of 20 degrees
    // forward instead of 340 back.
    auto near = [](float a, float b) { return a + std::remainder(b - a, 360.f); };
    return {near(from.x, goal.x), near(from.y, goal.y), near(from.z, goal.z)};
}

Tween* Tween::turnLocalTo(Node* node, Vec3 euler, double duration) {
    return animateTo(
        node, equivalentAnglesNear(node->localEuler(), euler), duration, [](const Node* n) { return n->localEuler(); },
        [](Node* n, Vec3 e) { n->setLocalEuler(e); });
}

}  // namespace engine

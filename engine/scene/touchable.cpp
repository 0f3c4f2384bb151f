#include "engine/scene/touchable.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "engine/base/log.h"
#include "engine/device/device.h"
#include "engine/scene/camera.h"
#include "engine/scene/node.h"
#include "engine/scene/renderer.h"
#include "engine/toolkit/root.h"

namespace engine {

// Turns pointer events into calls of the scene's touchables.
class SceneTouch {
  public:
    static SceneTouch& inst() {
        static SceneTouch* one = new SceneTouch;
        return *one;
    }
    SceneTouch() { Device::pointer().add({this, &SceneTouch::hear}); }

    std::vector<Touchable*> all;

  private:
    struct Area {
        Ref<Touchable> touchable;
        Affine toPixels;
        int order;
        long depth;  // in hundredths of a unit, so that tiny differences don't change the order
        bool contains(Vec2 pixel) const {
            const Vec2 own = toPixels.inverse() * pixel;
            return std::fabs(own.x) * 2 <= touchable->size.x && std::fabs(own.y) * 2 <= touchable->size.y;
        }
    };

    // Returns the current areas of all active touchables, in drawing order.
    std::vector<Area> areas() const {
        std::vector<Area> result;
        const Camera* camera = Camera::main();
        if (!camera) return result;
        const float height = ui::Root::inst().height() * ui::Root::inst().scale();
        for (Touchable* one : all) {
            const Node* node = one->node();
            if (!one->enabled() || one->isDestroyed() || !node || !node->activeInScene()) continue;
            const Matrix m = node->worldMatrix();
            const Vec3 at = camera->worldToScreen(m * Vec3{}), right = camera->worldToScreen(m * Vec3{1, 0, 0}),
                       up = camera->worldToScreen(m * Vec3{0, 1, 0});
            const auto* renderer = node->get<Renderer>();
            result.push_back({one,
                              {right.x - at.x, at.y - right.y, up.x - at.x, at.y - up.y, at.x, height - at.y},
                              renderer ? renderer->sortingOrder : 0,
                              std::lround(at.z * 100)});
        }
        std::ranges::stable_sort(result, [](const Area& a, const Area& b) {
            if (a.order != b.order) return a.order < b.order;
            return a.depth != b.depth ? a.depth > b.depth : a.toPixels.ty < b.toPixels.ty;
        });
        return result;
    }

    void enter(const std::vector<Area>& areas, Vec2 pixel) {
        Touchable* next = nullptr;
        for (const Area& one : areas)
            if (one.touchable && one.contains(pixel)) next = one.touchable;
        if (next == m_at.get()) return;
        const Ref<Touchable> before = m_at, now = next;
        m_at = now;
        if (before) guarded("left", [&] { before->left(); });
        if (now) guarded("entered", [&] { now->entered(); });
    }

    void hear(const PointerEvent& event) {
        ui::Root& root = ui::Root::inst();
        if (event.type == PointerEvent::Up) {
            m_down = m_onUi = false;
            return;
        }
        if (event.type == PointerEvent::Down) m_onUi = root.touching() || root.touchTarget(event.position);
        // A drag that began on the UI touches nothing in the scene. Neither does a mouse that moves over the UI.
        if (m_onUi || (event.type == PointerEvent::Move && !m_down && root.touchTarget(event.position)))
            return enter({}, event.position);

        const std::vector<Area> now = areas();
        if (event.type == PointerEvent::Move && m_down) {
            // Check the way of the drag in steps of half a scene unit, so that it skips no area.
            const Vec2 way = event.position - m_last;
            const int steps = static_cast<int>(way.length() / (34 * root.scale()));
            for (int i = 1; i <= steps; ++i)
                enter(now, m_last + way * (static_cast<float>(i) / static_cast<float>(steps + 1)));
        }
        enter(now, event.position);
        m_last = event.position;
        if (event.type != PointerEvent::Down) return;
        m_down = true;
        if (const Ref<Touchable> at = m_at) guarded("pressed", [&] { at->pressed(); });
    }

    Ref<Touchable> m_at;  // the touchable under the finger
    Vec2 m_last;
    bool m_down = false;  // the current drag began in the scene
    bool m_onUi = false;  // the current drag began on the UI
};

Touchable::Touchable() {
    SceneTouch::inst().all.push_back(this);
}

Touchable::~Touchable() {
    std::erase(SceneTouch::inst().all, this);
}

}  // namespace engine

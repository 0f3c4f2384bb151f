#include "engine/scene/touchable.h"

#include <algorithm>
#include <cmath>
#include <tuple>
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
    SceneTouch() { Device::pointerEvents().add({this, &SceneTouch::handlePointer}); }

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
    std::vector<Area> activeAreas() const {
        std::vector<Area> result;
        const Camera* camera = Camera::main();
        if (!camera) return result;
        const float height = ui::Root::inst().height() * ui::Root::inst().scale();
        for (Touchable* one : all) {
            const Node* node = one->node();
            if (!one->enabled() || one->isDestroyed() || !node || !node->isActiveInScene()) continue;
            const Matrix m = node->worldMatrix();
            const Vec3 at = camera->worldToScreen(m * Vec3{}), right = camera->worldToScreen(m * Vec3{1, 0, 0}),
                       up = camera->worldToScreen(m * Vec3{0, 1, 0});
            const auto* renderer = node->getBehaviour<Renderer>();
            result.push_back({one,
                              {right.x - at.x, at.y - right.y, up.x - at.x, at.y - up.y, at.x, height - at.y},
                              renderer ? renderer->sortingOrder : 0,
                              std::lround(at.z * 100)});
        }
        std::ranges::stable_sort(result, {},
                                 [](const Area& one) { return std::tuple(one.order, -one.depth, one.toPixels.ty); });
        return result;
    }

    void setTouched(const std::vector<Area>& areas, Vec2 pixel) {
        Touchable* next = nullptr;
        for (const Area& one : areas)
            if (one.touchable && one.contains(pixel)) next = one.touchable;
        if (next == m_touched.get()) return;
        const Ref<Touchable> before = m_touched, now = next;
        m_touched = now;
        if (before) tryOrLog("left", [&] { before->left(); });
        if (now) tryOrLog("entered", [&] { now->entered(); });
    }

    void handlePointer(const PointerEvent& event) {
        ui::Root& root = ui::Root::inst();
        if (event.type == PointerEvent::Up) {
            m_isDragInScene = m_isDragOnUi = false;
            return;
        }
        if (event.type == PointerEvent::Down) m_isDragOnUi = root.hasActiveTouch() || root.touchTarget(event.position);
        // A drag that began on the UI touches nothing in the scene. Neither does a mouse that moves over the UI.
        if (m_isDragOnUi || (event.type == PointerEvent::Move && !m_isDragInScene && root.touchTarget(event.position)))
            return setTouched({}, event.position);

        const std::vector<Area> now = activeAreas();
        if (event.type == PointerEvent::Move && m_isDragInScene) {
            // Check points along the drag, half a scene unit apart, so that it skips no area.
            const Vec2 path = event.position - m_lastPosition;
            const int steps = static_cast<int>(path.length() / (34 * root.scale()));
            for (int i = 1; i <= steps; ++i)
                setTouched(now, m_lastPosition + path * (static_cast<float>(i) / static_cast<float>(steps + 1)));
        }
        setTouched(now, event.position);
        m_lastPosition = event.position;
        if (event.type != PointerEvent::Down) return;
        m_isDragInScene = true;
        if (const Ref<Touchable> at = m_touched) tryOrLog("pressed", [&] { at->pressed(); });
    }

    Ref<Touchable> m_touched;  // the touchable under the finger
    Vec2 m_lastPosition;
    bool m_isDragInScene = false;  // the current drag began in the scene
    bool m_isDragOnUi = false;     // the current drag began on the UI
};

Touchable::Touchable() {
    SceneTouch::inst().all.push_back(this);
}

Touchable::~Touchable() {
    std::erase(SceneTouch::inst().all, this);
}

}  // namespace engine

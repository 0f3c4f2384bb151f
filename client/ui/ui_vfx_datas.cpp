/*
 * Hangs particle effects, found by name, into the graphs of windows. New effects go through
 * Place(), which swaps the graph's scene object; the other functions decide when to call it and
 * when to empty the graph again. The state is the graph itself: whether it holds a scene object
 * tells if an effect is there.
 */
#include "client/ui/ui_vfx_datas.h"

#include <string>

#include "client/ui/ui_window_base.h"
#include "client/ui/ui_window_manager.h"
#include "common/enums.h"
#include "engine/scene/node.h"
#include "engine/scene/particles.h"
#include "engine/scene/routine.h"
#include "engine/toolkit/graph.h"
#include "ui_packages/MainUI/UI_mainVfxCom.h"

engine::Node* UIVfxDatas::Place(ui::Graph* holder, std::string_view vfx, engine::Vec3 position, float scale) {
    engine::Node* effect = engine::Effects::create(std::string(vfx));
    // An unknown name leaves the graph as it was, with its earlier effect.
    if (!effect) return nullptr;
    effect->setLocalPosition(position);
    effect->setLocalScale({scale, scale, scale});
    holder->setSceneObject(effect);
    return effect;
}

void UIVfxDatas::PlaceOnce(ui::Graph* holder, std::string_view vfx, float scale) {
    // The y of a scene object grows upwards, so the middle of a graph of 200 by 100 is {100, -50,
    // 0}.
    if (!holder->hasSceneObject()) Place(holder, vfx, {holder->width() / 2, -holder->height() / 2, 0}, scale);
}

void UIVfxDatas::PlaceFor(double seconds, ui::Graph* holder, std::string_view vfx, engine::Vec3 position, float scale) {
    Place(holder, vfx, position, scale);
    engine::runAfter(holder, seconds, [holder] { holder->setSceneObject(nullptr); });
}

void UIVfxDatas::ShowShine(ui::Graph* holder, int quality) {
    // Refreshing a legendary card keeps the running shine, because PlaceOnce() doesn't restart it.
    if (quality == static_cast<int>(E_HeroQulity::Legend))
        PlaceOnce(holder, "ui_epicshine", 60);
    else
        holder->setSceneObject(nullptr);
}

void UIVfxDatas::PlaceTrail(ui::Graph* holder) {
    Place(holder, "ui_star_trail", {}, 200);
}

// Shows an effect over the whole screen, in its graph "vfxHolder". Only scripts open this window.
class mainVfxComView : public UIWindowBase<MainUI::UI_mainVfxCom> {
  protected:
    // The window covers the screen, so taps must pass through it. IsOnTop() also skips it for this
    // reason.
    void OnInit() override { setTouchable(false); }
};
REGISTER_WINDOW(mainVfxComView, Layer::Top);

OFFER_AS("UIVfxDatas::Place", [](ui::Graph* holder, std::string_view vfx, float scale) {
    return UIVfxDatas::Place(holder, vfx, {holder->width() / 2, -holder->height() / 2, 0}, scale);
});

#include "client/ui/ui_vfx_datas.h"

#include <string>

#include "engine/scene/node.h"
#include "engine/scene/particles.h"
#include "engine/toolkit/graph.h"

engine::Node* UIVfxDatas::Place(ui::Graph* holder, std::string_view vfx, engine::Vec3 position, float scale) {
    engine::Node* effect = engine::Effects::create(std::string(vfx));
    if (!effect) return nullptr;
    effect->setLocalPosition(position);
    effect->setLocalScale({scale, scale, scale});
    holder->setSceneObject(effect);
    return effect;
}

void UIVfxDatas::PlaceOnce(ui::Graph* holder, std::string_view vfx, float scale) {
    if (!holder->hasSceneObject()) Place(holder, vfx, {holder->width() / 2, -holder->height() / 2, 0}, scale);
}

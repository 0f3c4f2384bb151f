#pragma once

#include <string>
#include <vector>

#include "client/core/constructed.h"
#include "engine/scene/sprite.h"
#include "engine/scene/touchable.h"
#include "engine/scene/world_text.h"

// Runs a script module when its node becomes active. If the module replaces start() by a patch, its function receives
// this object. The lists hold the objects that the module works with.
class QSLuaBehaviour : public engine::Behaviour {
  public:
    QSLuaBehaviour() { constructed(this); }

    std::string m_luaName;  // name of the module in error messages
    std::string m_luaPath;  // the module
    std::vector<engine::Ref<engine::WorldText>> m_texts;
    std::vector<engine::Ref<engine::Touchable>> m_btns;
    std::vector<engine::Ref<engine::Sprite>> m_imgs;
    std::vector<engine::Ref<engine::Node>> m_gos;

  protected:
    void awake() override;
    void start() override;
};

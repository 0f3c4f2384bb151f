#pragma once

#include <string>
#include <vector>

#include "client/core/constructed.h"
#include "engine/scene/sprite.h"
#include "engine/scene/touchable.h"
#include "engine/scene/world_text.h"

// Gives a place in the scene to the scripts: it runs a module of theirs when it wakes. A module that replaces `start`
// gets the behaviour, and through the lists what its maker wants it to use.
class QSLuaBehaviour : public engine::Behaviour {
  public:
    QSLuaBehaviour() { constructed(this); }

    std::string m_luaName;  // the chunk, as messages name it
    std::string m_luaPath;  // the module
    std::vector<engine::Ref<engine::WorldText>> m_texts;
    std::vector<engine::Ref<engine::Touchable>> m_btns;
    std::vector<engine::Ref<engine::Sprite>> m_imgs;
    std::vector<engine::Ref<engine::Node>> m_gos;

  protected:
    void awake() override;
    void start() override;
};

#include "client/resources/qs_lua_behaviour.h"

#include "client/core/patch.h"
#include "client/resources/orvel_manager.h"
#include "engine/scene/node.h"

void QSLuaBehaviour::awake() {
    PATCHABLE(QSLuaBehaviour::awake);
    if (!m_luaPath.empty()) OrvelManager::inst().DoString("require('" + m_luaPath + "')", m_luaName);
}

void QSLuaBehaviour::start() {
    PATCHABLE(QSLuaBehaviour::start);
}

// The component runs its module when its node becomes active, so scripts set the fields while the node is inactive.
OFFER_AS("QSLuaBehaviour::add", [](engine::Node& node) { return node.addBehaviour<QSLuaBehaviour>(); });
OFFER_FIELD(QSLuaBehaviour::m_luaName);
OFFER_FIELD(QSLuaBehaviour::m_luaPath);
OFFER_FIELD(QSLuaBehaviour::m_texts);
OFFER_FIELD(QSLuaBehaviour::m_btns);
OFFER_FIELD(QSLuaBehaviour::m_imgs);
OFFER_FIELD(QSLuaBehaviour::m_gos);

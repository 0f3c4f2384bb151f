#include "client/lobby/battle_main_proxy.h"

#include <algorithm>

#include "client/core/event_ctrl.h"

void BattleMainProxy::OnEnter() {
    PATCHABLE(BattleMainProxy::OnEnter);
    m_listening.to(this, &BattleMainProxy::UserDataChangeRspd);
}

void BattleMainProxy::UserDataChangeRspd(const GC_User_DataChange_Rspd& reply) {
    PATCHABLE(BattleMainProxy::UserDataChangeRspd, reply);
    const auto type = static_cast<EUserDataChangeType>(reply.dataType);
    switch (type) {
        case EUserDataChangeType::Exp:
        case EUserDataChangeType::Coin:
        case EUserDataChangeType::Gem:
        case EUserDataChangeType::Cup:
        case EUserDataChangeType::SpriteGreen:
        case EUserDataChangeType::SpriteRed:
        case EUserDataChangeType::SpriteBlue:
        case EUserDataChangeType::SpriteYellow:
            break;
        default:
            return;
    }
    if (reply.errorCode != 0) return;
    // Nobody celebrates a gain that is spent already.
    if (reply.oldValue >= reply.newValue) {
        changeDataDict.erase(type);
        return;
    }
    const auto [entry, isNew] =
        changeDataDict.try_emplace(type, ChangeData{reply.newValue, reply.oldValue, reply.changeValue});
    if (isNew) return;
    entry->second.oldValue = std::min(entry->second.oldValue, reply.oldValue);
    entry->second.newValue = reply.newValue;
    entry->second.changeValue += reply.changeValue;
}

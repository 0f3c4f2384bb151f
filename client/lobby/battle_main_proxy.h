#pragma once

#include <map>

#include "client/core/system_registry.h"
#include "common/enums.h"
#include "common/messages/player.h"

// Increases of one value that no animation has shown yet.
struct ChangeData {
    int newValue = 0;
    int oldValue = 0;
    int changeValue = 0;
};

// The lobby's data hub. So far it collects what the player gains until the main frame shows it; chests, rune box and
// season pass are still to come.
class BattleMainProxy : public TSingletonHotfix<BattleMainProxy>, public IModleProx {
  public:
    std::map<EUserDataChangeType, ChangeData> changeDataDict;

    void OnEnter() override;
    void Forget() override { changeDataDict.clear(); }

  private:
    void UserDataChangeRspd(const GC_User_DataChange_Rspd& reply);
};

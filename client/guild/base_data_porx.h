#pragma once

#include "client/core/system_registry.h"
#include "common/messages/guild.h"

struct BaseData {
    BaseShop baseShop;
    BaseGold baseGold;
    FIELDS(BaseData, baseShop, baseGold)
};

// The gold mine for scripts that give it a shop. They call the requests here, and pass the replies to the handlers. The
// game itself uses GuildProxy, so this model is empty without such scripts.
class BaseDataPorx : public Singleton<BaseDataPorx>, public IModleProx {
  public:
    BaseData baseData;

    void OnEnter() override {}
    void Forget() override { *this = BaseDataPorx(); }
    void BaseEvent();
    void GetGoldEvent();
    void LevelUpGoldEvent(int isuse);
    void RefreshEvent(int isuse);
    void ShopBuyEvent(int id);
    void ShopRewardEvent(int id);

    void BaseDataRspd(const GC_Base_Data_Rspd& reply);
    void GoldGetRspd(const GC_Base_GoldReward_Rspd& reply);
    void GoldLevelUpRspd(const GC_Base_GoldLvUp_Rspd& reply);
    void ShopRefreRspd(const GC_Base_ShopRefresh_Rspd& reply);
    void ShopBuyRspd(const GC_Base_ShopBuy_Rspd& reply);
    void ShopGetRewardRspd(const GC_Base_ShopReward_Rspd& reply);
};

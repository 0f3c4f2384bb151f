#pragma once

#include "client/core/system_registry.h"
#include "common/messages/expedition.h"

// The controller of expeditions. Players find them in a tab of the tasks page.
class ExpeditionSys : public Singleton<ExpeditionSys>, public IGameSystem {
  public:
    void OnEnter() override;

    // Opens a separate window. Only scripts call it.
    void ShowExpeditionView();
    void ShowExpeditionDispatchView(int index);
    void ShowExpeditionHeroView();
    void ShowExpeditionAssistView();
    void ShowExpeditionQuickDispatchView();
    void ShowExpeditionLevelUpView();
    void ShowExpeditionHelpView();
    void RefreshDispatchView();

    // Actions of the buttons around the list. Each one tells the player if it isn't possible.
    void ExchangeErrands();
    bool MaySendEverybody() const;
    void SendEverybody();
    void CollectAll();

  private:
    void RefreshExpeditionView();
    void PlayExpeditionViewItemListAnim();
    void CountNews();
    void ExpeditionDataRspd(const GC_Expedition_Data_Rspd& reply);
    void ExpeditionRefreshRspd(const GC_Expedition_Refresh_Rspd& reply);
    void ExpeditionDispatchRspd(const GC_Expedition_Dispatch_Rspd& reply);
    void ExpeditionRewardRspd(const GC_Expedition_Reward_Rspd& reply);
    void ExpeditionLevelUpRspd(const GC_Expedition_LevelUp_Rspd& reply);
    void ExpeditionGuildHelperListRspd(const GC_Guild_HelperList_Rspd& reply);
};

#pragma once

#include "client/core/system_registry.h"
#include "common/messages/expedition.h"

// Drives the expeditions' windows. Players meet them on the page of tasks.
class ExpeditionSys : public Singleton<ExpeditionSys>, public IGameSystem {
  public:
    void OnEnter() override;

    // For scripts: a page of its own.
    void ShowExpeditionView();
    void ShowExpeditionDispatchView(int index);
    void ShowExpeditionHeroView();
    void ShowExpeditionAssistView();
    void ShowExpeditionQuickDispatchView();
    void ShowExpeditionLevelUpView();
    void ShowExpeditionHelpView();
    void RefreshDispatchView();

    // What the buttons around the list do. Each says why it can't.
    void ExchangeErrands();
    bool MaySendEverybody() const;
    void SendEverybody();
    void CollectAll();

  private:
    void RefreshExpeditionView();
    void PlayExpeditionViewItemListAnim();
    void CountNews();
    void Refused(const std::string& message);
    void ExpeditionDataRspd(const GC_Expedition_Data_Rspd& reply);
    void ExpeditionRefreshRspd(const GC_Expedition_Refresh_Rspd& reply);
    void ExpeditionDispatchRspd(const GC_Expedition_Dispatch_Rspd& reply);
    void ExpeditionRewardRspd(const GC_Expedition_Reward_Rspd& reply);
    void ExpeditionLevelUpRspd(const GC_Expedition_LevelUp_Rspd& reply);
    void ExpeditionGuildHelperListRspd(const GC_Guild_HelperList_Rspd& reply);
};

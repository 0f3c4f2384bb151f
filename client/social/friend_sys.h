#pragma once

#include "client/core/system_registry.h"
#include "client/social/friend_proxy.h"

// Opens and updates the windows of friends and friendly battles.
class FriendSys : public Singleton<FriendSys>, public IGameSystem {
  public:
    void OnEnter() override;

    void ShowFriendView();
    void RefreshFriendView();
    // Opens the menu at the height of the tapped row.
    void PopFriendMenu(const FriendData& data, float posY);
    void ShowFriendlyBattleView(const FriendData& data);
    void HideFriendlyBattleView();
    void ShowFriendNoticeBarView();
    void ShowFriendlyBattleOverView();

  private:
    void FriendDataRspd(const GC_Friend_Data_Rspd& reply);
    void FriendFightRequestRspd(const GC_Friend_FightRequest_Rspd& reply);
    void FriendFightAcceptRspd(const GC_Friend_FightAccept_Rspd& reply);
    void FriendFightRejectRspd(const GC_Friend_FightReject_Rspd& reply);
    void FriendFightCancelRspd(const GC_Friend_FightCancel_Rspd& reply);
    void FriendFightEventRspd(const GC_Friend_FightEvent_Rspd& reply);
    void InvitationChanged();
};

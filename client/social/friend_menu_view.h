#pragma once

#include "client/social/friend_proxy.h"
#include "client/ui/ui_window_base.h"
#include "ui_packages/FriendUI/UI_FriendMenuView.h"
#include "ui_packages/FriendUI/UI_FriendNoticeBarView.h"

// The menu in a friend's row. It opens the friend's profile or guild, or invites them to a battle.
class FriendMenuView : public UIWindowBase<FriendUI::UI_FriendMenuView> {
  public:
    void RefreshView(const FriendData& data);
    void StandAt(float posY);

  protected:
    void OnInit() override;
    void AddListeners() override { CloseOnEscape(); }

  private:
    void OnPlayerInfoBtnClick();
    void OnGuildInfoBtnClick();
    void OnFriendlyBattleBtnClick();

    FriendData _friendData;
};

// A short notice that a friend has invited the player to a battle.
class FriendNoticeBarView : public UIWindowBase<FriendUI::UI_FriendNoticeBarView> {
  public:
    FriendNoticeBarView() { isAutoPop = true; }

  protected:
    void OnShown() override;

  private:
    void HideAnim();
};

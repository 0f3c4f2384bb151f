#pragma once

#include "client/social/friend_proxy.h"
#include "client/ui/ui_window_base.h"
#include "ui_packages/FriendUI/UI_FriendMenuView.h"
#include "ui_packages/FriendUI/UI_FriendNoticeBarView.h"

// What one can do with a friend: it opens in his row.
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

// Says for a moment who is at the door.
class FriendNoticeBarView : public UIWindowBase<FriendUI::UI_FriendNoticeBarView> {
  protected:
    void OnShown() override;

  private:
    void HideAnim();
};

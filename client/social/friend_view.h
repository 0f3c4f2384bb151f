#pragma once

#include <string>
#include <vector>

#include "client/social/friend_proxy.h"
#include "client/ui/ui_window_base.h"
#include "ui_packages/FriendUI/UI_FriendItemCom.h"
#include "ui_packages/FriendUI/UI_FriendView.h"

// Lists the friends who are online, and below them all friends. An open invitation to a battle is shown above the list.
// A player who has sent one waits here for the answer, or cancels the invitation.
class FriendView : public UIWindowBase<FriendUI::UI_FriendView> {
  public:
    void RefreshView();

  protected:
    void OnInit() override;
    void AddListeners() override { CloseOnEscape(); }
    void OnShown() override;
    bool MayCloseOnEscape() const override;

  private:
    std::string GetListItemResource(int index);
    void ItemRenderder(int index, ui::Widget* item);
    void ShowFriend(FriendUI::UI_FriendItemCom& row, const FriendData& info);
    void ShowInvitation();
    void OnBGClick();
    void OnInviteFriendsBtnClick();
    void OnFriendItemClick(const FriendData& data, float posY);
    void OnRefuseBtnClick();
    void OnAcceptBtnClick();
    void OnCancelInviteBtnClick();

    std::vector<FriendData> friends, onlineFriends;
};

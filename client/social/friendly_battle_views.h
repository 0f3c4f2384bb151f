#pragma once

#include "client/social/friend_proxy.h"
#include "client/ui/ui_window_base.h"
#include "ui_packages/FriendUI/UI_FriendlyBattleOverView.h"
#include "ui_packages/FriendUI/UI_FriendlyBattleView.h"

// Invites a friend to a normal fight, or to one of the special modes that are open now.
class FriendlyBattleView : public UIWindowBase<FriendUI::UI_FriendlyBattleView> {
  public:
    void SetFriendData(const FriendData& data);
    void RefreshView();

  protected:
    void OnInit() override;
    void OnShown() override;

  private:
    int GetActivityChallengeRemainTime(EMatchType type) const;
    void OnBattle1V1Click();
    void Invite(EMatchType type);

    FriendData _friendData;
};

class FriendlyBattleOverView : public UIWindowBase<FriendUI::UI_FriendlyBattleOverView> {
  protected:
    void OnInit() override;
    void OnShown() override;
    void OnHide() override;
};

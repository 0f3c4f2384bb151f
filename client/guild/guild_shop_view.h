#pragma once

#include "client/ui/ui_window_base.h"
#include "common/messages/guild.h"
#include "ui_packages/Guild/UI_guildShopItem.h"
#include "ui_packages/Guild/UI_GuildShopView.h"

// The two shops of the guild, each on a tab, and the currencies that the player has for them.
class GuildShopView : public UIWindowBase<Guild::UI_GuildShopView> {
  public:
    void SetType(E_GuildShopType type);
    void RefreshView();

  protected:
    void OnInit() override;
    void AddListeners() override;
    void OnHide() override;

  private:
    E_GuildShopType Type() const;
    void SetUserInfo();
    void SetRuneData();
    void SetShopInfo();
    void UpdateBgHight();
    void UpdateRemainTime();
    void ShopItemRenderer(int index, Guild::UI_guildShopItem& row);
    void OnItemClick(int index);
    void OnCloseBtnClick();
    void OnShopTypeChange();
};

/*
 * Form whose edits stay in its fields, m_rules and GuildSys::SelectBadge until Save() sends them.
 */
#pragma once

#include "client/guild/guild_window_helpers.h"
#include "client/ui/ui_window_base.h"
#include "ui_packages/Guild/UI_Guild_SettingUI.h"

class GuildSettingView : public UIWindowBase<Guild::UI_Guild_SettingUI> {
  public:
    /* Call it after changing GuildSys::SelectBadge, because the icon doesn't follow by itself. */
    void SetNewBadge();

  protected:
    void OnInit() override;
    void OnShown() override;
    void OnHide() override;

  private:
    void DescInputOnChanged();
    void Save();
    GuildRules m_rules;
};

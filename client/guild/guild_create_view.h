#pragma once

#include <string>

#include "client/guild/guild_window_helpers.h"
#include "client/ui/ui_window_base.h"
#include "ui_packages/Guild/UI_Guild_BadgeUI.h"
#include "ui_packages/Guild/UI_Guild_CreateUI.h"
#include "ui_packages/Guild/UI_guildIconItem.h"

class GuildCreateView : public UIWindowBase<Guild::UI_Guild_CreateUI> {
  public:
    void SetNewBadge();

  protected:
    void OnInit() override;
    void OnShown() override;
    void OnHide() override;

  private:
    int CalculatePlaces(const std::string& mString);
    void NameInputOnChanged();
    void DescInputOnChanged();
    void Create();

    GuildRules m_rules;
    std::string m_LastInput;  // the last name that wasn't too long
};

// Shows all guild badges. The chosen badge goes back to the form from which this window was opened.
class GuildBadgeView : public UIWindowBase<Guild::UI_Guild_BadgeUI> {
  protected:
    void OnInit() override;
    void OnShown() override;

  private:
    void downRender(int index, Guild::UI_guildIconItem& cell);
    void Choose(int index);
    void SureBadge();
    std::string m_CurPattern = "1001";
};

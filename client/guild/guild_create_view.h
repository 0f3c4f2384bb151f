#pragma once

#include <string>

#include "client/guild/guild_parts.h"
#include "client/ui/ui_window_base.h"
#include "ui_packages/Guild/UI_Guild_BadgeUI.h"
#include "ui_packages/Guild/UI_Guild_CreateUI.h"
#include "ui_packages/Guild/UI_guildIconItem.h"

// Builds a house: the form in which a guild is founded.
class GuildCreateView : public UIWindowBase<Guild::UI_Guild_CreateUI> {
  public:
    void SetNewBadge();

  protected:
    void OnInit() override;
    void AddListeners() override { CloseOnEscape(); }
    void OnShown() override;
    void OnHide() override;

  private:
    int CalculatePlaces(const std::string& mString);
    void NameInputOnChanged();
    void DescInputOnChanged();
    void Create();

    GuildRules m_rules;
    std::string m_LastInput;  // the last name that wasn't too wide
};

// All badges. The chosen one goes back to the form below.
class GuildBadgeView : public UIWindowBase<Guild::UI_Guild_BadgeUI> {
  protected:
    void OnInit() override;
    void AddListeners() override { CloseOnEscape(); }
    void OnShown() override;

  private:
    void downRender(int index, Guild::UI_guildIconItem& cell);
    void Choose(int index);
    void SureBadge();
    std::string m_CurPattern = "1001";
};

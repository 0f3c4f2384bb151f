/*
 * Declares the window that invites players to the guilds, with its saved opt-out, which is
 * readable without an instance.
 */
#pragma once

#include "client/ui/ui_window_base.h"
#include "engine/files/preference.h"
#include "ui_packages/Guild/UI_JoinGuildView.h"

class InviteJoinGuildView : public UIWindowBase<Guild::UI_JoinGuildView> {
  public:
    static constexpr engine::Preference<bool> isUnwanted{"InviteGuild"};

  protected:
    void OnInit() override;
    void OnHide() override;

  private:
    void GoToGuilds();
};

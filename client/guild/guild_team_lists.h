/*
 * Declares the ranking and reward windows of the guild team battle. In both, m_Type holds the open
 * tab and decides which of two stored lists the rows are drawn from, so it changes only through
 * SwitchViewType.
 */
#pragma once

#include "client/ui/ui_window_base.h"
#include "common/messages/guild.h"
#include "ui_packages/Guild/UI_Guild_TeamRankingView.h"
#include "ui_packages/Guild/UI_Guild_TeamRewardView.h"
#include "ui_packages/Guild/UI_guildrankItem.h"
#include "ui_packages/Guild/UI_guildTeamRewardItem.h"

enum class EGuildTeamRankTyep { Person, Guild };
enum class EGuildTeamRewardTyep { Person, Guild };

// Rankings of the team battle: all guilds, and the members of the player's guild.
class GuildTeamRankView : public UIWindowBase<Guild::UI_Guild_TeamRankingView> {
  public:
    // Does nothing, because OnShown already fills the window.
    void RefreshUI() {}

  protected:
    void OnInit() override;
    void AddListeners() override;
    void OnShown() override;

  private:
    void SwitchViewType(EGuildTeamRankTyep type);
    void PersonRankRspd(const GC_Guild_TeamBattlePersonRank_Rspd& reply);
    void SetGuildPlayerInfo(const GC_Guild_TeamBattleGuildRank_Rspd& data);
    void SetSelfPlayerInfo(const GC_Guild_TeamBattlePersonRank_Rspd& data);
    void RankItemRender(int index, Guild::UI_guildrankItem& row);
    // Starts on the tab that OnShown opens, so the first opening doesn't count as a change of tab.
    EGuildTeamRankTyep m_Type = EGuildTeamRankTyep::Guild;
};

// Rewards of the team battle. Players claim their own here; those of the guild arrive by mail.
class GuildTeamRewardView : public UIWindowBase<Guild::UI_Guild_TeamRewardView> {
  public:
    void RefreshUI();

  protected:
    void OnInit() override;
    void OnShown() override;

  private:
    void SwitchViewType(EGuildTeamRewardTyep type);
    void RewardRender(int index, Guild::UI_guildTeamRewardItem& row);
    void ShowGuildReward(const GuildTeamBattleReward& reward, Guild::UI_guildTeamRewardItem& row);
    void ShowPersonReward(const GuildTeamBattleReward& reward, Guild::UI_guildTeamRewardItem& row);
    void SetGuildAllPercent();
    // RefreshUI keeps this tab; until the player picks another, it is the one with their own
    // rewards.
    EGuildTeamRewardTyep m_Type = EGuildTeamRewardTyep::Person;
};

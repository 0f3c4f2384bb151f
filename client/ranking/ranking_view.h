#pragma once

#include <string>
#include <vector>

#include "client/ranking/ranking_data.h"
#include "client/ui/ui_window_base.h"
#include "ui_packages/BattleMainUI/UI_rankingView.h"
#include "ui_packages/BattleMainUI/UI_rankItem.h"

struct GC_Guild_Enter_Rspd;

// Shows three rankings: of all players, of the player's league in this season, and of all guilds. The player's own row
// is always at the bottom.
class RankingView : public UIWindowBase<BattleMainUI::UI_rankingView> {
  public:
    void RefreshView();

  protected:
    void OnInit() override;
    void AddListeners() override;
    void OnShown() override;

  private:
    void OnTypeCtrlChange();
    void GuildEntered(const GC_Guild_Enter_Rspd& reply);
    void ShowRewardRanking();
    void GetSeasonReward();
    void ShowLockedTips();
    void ShowGuildLockedTips();
    void LockTabs();
    void AskForList();

    void SetCupRankingData();
    void SetSeasonRankingData();
    void SetGuildRankingData();
    void SetGourpData();
    void SetSeasonState();
    void SetSeasonReward(const std::string& suffix);
    void SetCountDown();
    std::string GetTimeString(int seconds) const;

    void SetOwnPlace(int place);
    void SetPlayerRankingData(const RankInfoData& rankInfo);
    void SetGuildPlayerInfo(const GuildRankData& ranking);
    void TellPlace(const std::string& text);
    void SetAhead(const std::string& name, int by);
    void ShowAhead();

    // Return the current tab's rows, or null until they arrive. On the guild tab, Players() is null, and vice versa.
    const std::vector<RankInfoData>* Players() const;
    const std::vector<RankListItem>* Guilds() const;
    void SetList(size_t count, bool isKnown);
    void SetStage();
    void RendererRankItem(int index, BattleMainUI::UI_rankItem& row);
    void RenderPlayer(const RankInfoData& player, BattleMainUI::UI_rankItem& row);
    void RenderGuild(const RankListItem& guild, BattleMainUI::UI_rankItem& row);
    void TapRow(int index);
    void ShowPlayer(const std::string& userId, const ui::Widget& place);

    std::string m_ahead;  // id of the player or guild one place above
};

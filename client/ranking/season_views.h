#pragma once

#include "client/ui/ui_window_base.h"
#include "ui_packages/BattleMainUI/UI_rankRewardItem.h"
#include "ui_packages/BattleMainUI/UI_seasonRankingRewardView.h"
#include "ui_packages/BattleMainUI/UI_SeasonRankingsTips.h"

struct GC_WeekRank_Data_Rspd;
struct SeasonRankingData;

// Tells the player once that a season has begun, or that it has ended and what they have won.
class SeasonRankingsTipsView : public UIWindowBase<BattleMainUI::UI_SeasonRankingsTips> {
  public:
    // Returns whether this device has already shown that the season has begun or ended.
    static bool WasSeen(bool isOver, int seasonId);

  protected:
    void AddListeners() override;
    void OnInit() override;
    void OnShown() override;
    void OnHide() override;

  private:
    void SetStartInfo();
    void SetEndInfo();
    void SetCoolDown();
    void SeasonChanged(const GC_WeekRank_Data_Rspd& reply);
    void ShowWeekRankView();
    void GetReward();
    bool ShowGroup(ui::Loader& icon, const SeasonRankingData& season);
};

// The prizes for each place in the player's league at the end of a season.
class seasonRankingRewardView : public UIWindowBase<BattleMainUI::UI_seasonRankingRewardView> {
  public:
    void SetData();

  protected:
    void OnInit() override;
    void OnShown() override;

  private:
    void RendererRankRewardItem(int index, BattleMainUI::UI_rankRewardItem& row);
};

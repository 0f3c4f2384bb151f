#pragma once

#include <vector>

#include "client/ui/ui_window_base.h"
#include "ui_packages/BattleMainUI/UI_RankinfoItem.h"
#include "ui_packages/BattleMainUI/UI_RankInfoView.h"

struct GC_Activity_Data_Rspd;
struct GloryRoadData;

enum class E_RankItemType { RankInfo, CupReward };

// A stretch of the road: a rank's gate, or the gifts on the way to the next one.
struct RankItemData {
    int rank = 0;
    int Cup = 0;  // where it begins
    E_RankItemType type = E_RankItemType::RankInfo;
};

// The road of cups, from the first rank at the bottom to the last one at the top. The list of its stretches scrolls
// over the road itself, a bar as high as the whole way, which is gold as far as the player has come.
class RankInfoView : public UIWindowBase<BattleMainUI::UI_RankInfoView> {
  public:
    // The stretches in view, as the player's gifts and rank are now.
    void RefreshView();
    // To the first one that the player can collect; without one he stays where he is.
    void GoToWaitingGift();
    bool TellsNewRank() const { return rankChange; }
    // How long chests still open faster.
    void SetBuffCD();

  protected:
    void OnInit() override;
    void AddListeners() override;
    void OnShown() override;
    void OnHide() override;

  private:
    void GiftsChanged(const GC_Activity_Data_Rspd& reply);

    void InitItemDatas();
    int GetItemIndex(int cup) const;
    void SetCup();
    void SkipToView(int rank, bool ani);
    void LookAt(float height, bool ani);
    void onScroll();
    void RefreshCupGroupPos();

    void RnakItemRenderer(int index, BattleMainUI::UI_RankinfoItem& row);
    void SetRankInfoItem(int index, BattleMainUI::UI_RankinfoItem& row);
    void SetHeroes(const std::vector<int>& heroes, bool isMet, BattleMainUI::UI_RankinfoItem& row);
    void SetGloryRoadItem(const RankItemData& data, BattleMainUI::UI_RankinfoItem& row);
    void SetGift(const GloryRoadData& gift, BattleMainUI::UI_rankCupRwardItem& stage);
    void LoadSpeedUpVFX(ui::Graph* holder);
    void ShowBoxView(int rank);

    // Heights above the foot of the road.
    struct Mark {
        int cup = 0;
        float height = 0;
    };
    std::vector<Mark> MarksOf(int row) const;
    float RowPitch() const;
    float RoadHeight() const;

    bool rankChange = false;  // it opened with a new rank
    int itemIndex = 0;        // of the player's rank, in the list
    std::vector<RankItemData> itemDataList;
    float m_place = 0;  // where the player stands
};

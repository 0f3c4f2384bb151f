#pragma once

#include <vector>

#include "client/ui/ui_window_base.h"
#include "ui_packages/BattleMainUI/UI_RankinfoItem.h"
#include "ui_packages/BattleMainUI/UI_RankInfoView.h"

struct GC_Activity_Data_Rspd;
struct GloryRoadData;

enum class E_RankItemType { RankInfo, CupReward };

// An entry in the list of ranks: a rank, or the gifts on the way to the next rank.
struct RankItemData {
    int rank = 0;
    int Cup = 0;  // number of cups at which the row begins
    E_RankItemType type = E_RankItemType::RankInfo;
};

// Lists all ranks and their gifts, with the first rank at the bottom. Behind the list is a progress bar. It is as high
// as all rows together, and filled up to the player's cups.
class RankInfoView : public UIWindowBase<BattleMainUI::UI_RankInfoView> {
  public:
    // Redraws the visible rows with the player's current rank and gifts.
    void RefreshView();
    // Scrolls to the first gift that can be collected, if there is one.
    void GoToWaitingGift();
    bool TellsNewRank() const { return rankChange; }
    // Shows the time left in which chests open faster.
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
    void SetHeroes(const std::vector<int>& heroes, bool isReached, BattleMainUI::UI_RankinfoItem& row);
    void SetGloryRoadItem(const RankItemData& data, BattleMainUI::UI_RankinfoItem& row);
    void SetGift(const GloryRoadData& gift, BattleMainUI::UI_rankCupRwardItem& cell);
    void LoadSpeedUpVFX(ui::Graph* holder);
    void ShowBoxView(int rank);

    // A marker on the progress bar: its number of cups, and its height above the bottom of the list.
    struct Mark {
        int cup = 0;
        float height = 0;
    };
    std::vector<Mark> MarksOf(int row) const;
    float RowPitch() const;
    float RoadHeight() const;

    bool rankChange = false;  // the window has opened because of a new rank
    int itemIndex = 0;        // position of the player's rank in the list
    std::vector<RankItemData> itemDataList;
    float m_place = 0;  // height of the player's cups above the bottom of the list
};

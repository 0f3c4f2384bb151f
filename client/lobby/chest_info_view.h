#pragma once

#include "client/ui/ui_window_base.h"
#include "ui_packages/BattleMainUI/UI_ChestInfo.h"

struct BattleChest;
struct BattleChestInfo;

// Shows what is in one of the lobby's chests, and every way to open it: waiting, gems, keys, an advert or the queue.
class ChestInfoView : public UIWindowBase<BattleMainUI::UI_ChestInfo> {
  public:
    void SetInfo();

  protected:
    void OnInit() override;
    void AddListeners() override;
    void OnShown() override;
    void OnHide() override;

  private:
    const BattleChest* Selected() const;
    void SetContents(int chestId);
    void SetState(const BattleChest& chest, const BattleChestInfo& info);
    void SetQueueState(const BattleChest& chest, const BattleChestInfo& info);
    void SetKeyUnlockState(const BattleChest& chest, const BattleChestInfo& info);
    void ShowPrice(int seconds);
    void UpdateTime();

    void StartUnlocking();
    void OpenChest();
    void OpenWithKeys();
    void Queue();
    void WatchAd();

    int price = 0;
    int m_shownChest = 0;
};

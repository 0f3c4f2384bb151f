#pragma once

#include "client/ui/ui_window_base.h"
#include "common/messages/rewards.h"
#include "ui_packages/ShopUI/UI_openBoxItem.h"
#include "ui_packages/ShopUI/UI_OpenBoxUI.h"

namespace engine {
class Animator;
}

// Shows what the player has just received. A chest opens once for each card, longer for rarer ones; the card turns over
// and flies into the list. One tap goes on, the skip button shows the rest at once. At the end each card flies to where
// it is kept.
class OpenBoxView : public UIWindowBase<ShopUI::UI_OpenBoxUI> {
  protected:
    void OnInit() override;
    void AddListeners() override;
    void OnShown() override;
    void OnHide() override;

  private:
    void ShowOpenChest();
    void ShowAllItems();
    void LoadBoxModel(int chestId);

    // Card by card.
    void ShowItem();
    void SetItemType(const OneItem& item);
    void OpenChestModelAni(const OneItem& item);
    void CardShow();
    void rotateHalfCallBack();
    void startMoveCallBack();
    void MoveToList();
    void Landed();
    void ClearGlow();
    void Tapped();
    void Back();
    void SetCurrAnimSpeed(double speed);
    void PlayRewardSound();

    // The list.
    void ShowAllItesm();
    engine::Routine ShowItems();
    void ShowDisplayReward();
    ShopUI::UI_openBoxItem* AddItem(const OneItem& item);

    void TakeHome();
    ui::Widget* HomeOf(int itemId);

    std::vector<OneItem> itemList;
    OneItem currentItem;
    size_t m_next = 0;         // item that the chest gives next
    size_t currItemIndex = 0;  // cards in the list
    bool m_waits = false;      // for a tap, the card shows its face
    bool m_goesOn = false;     // somebody tapped before it did
    bool m_leaves = false;
    double currAnimSpeed = 1;
    engine::Ref<engine::Animator> m_chest;
    engine::Ref<engine::Tween> moveTween, shrinkTween;
    engine::RoutineHandle idis;
};

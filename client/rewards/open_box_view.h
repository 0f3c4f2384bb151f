#pragma once

#include "client/ui/ui_window_base.h"
#include "common/messages/rewards.h"
#include "ui_packages/ShopUI/UI_openBoxItem.h"
#include "ui_packages/ShopUI/UI_OpenBoxUI.h"

namespace engine {
class Animator;
}

// Shows what the player has just received. The chest opens for each card, longer for rarer ones. The card turns over
// and flies into the list. A tap continues, and the skip button lists all remaining cards. At the end, each card flies
// to where it is kept.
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

    void ShowAllItesm();
    engine::Routine ShowItems();
    void ShowDisplayReward();
    ShopUI::UI_openBoxItem* AddItem(const OneItem& item);

    void TakeHome();
    ui::Widget* HomeOf(int itemId);

    std::vector<OneItem> itemList;
    OneItem currentItem;
    size_t m_next = 0;         // index of the next item from the chest
    size_t currItemIndex = 0;  // number of cards in the list
    bool m_waits = false;      // the card has turned and waits for a tap
    bool m_goesOn = false;     // the player tapped before the card had turned
    bool m_leaves = false;
    double currAnimSpeed = 1;
    engine::Ref<engine::Animator> m_chest;
    engine::Ref<engine::Tween> moveTween, shrinkTween;
    engine::RoutineHandle idis;
};

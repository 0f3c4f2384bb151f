#pragma once

#include "client/ui/ui_window_base.h"
#include "common/messages/activities.h"
#include "ui_packages/ChallengeUI/UI_LuckyBuyItemView.h"
#include "ui_packages/ChallengeUI/UI_LyckyRecordView.h"
#include "ui_packages/ChallengeUI/UI_LyckyTipView.h"
#include "ui_packages/ChallengeUI/UI_recordItem.h"

// The small windows of the lucky wheel: buying tickets with gems, the latest winners, and the rules.
class LuckyBuyItemView : public UIWindowBase<ChallengeUI::UI_LuckyBuyItemView> {
  public:
    void RefreshUI(ELotteryType type);

  protected:
    void OnInit() override;
    void AddListeners() override;

  private:
    void Choose(int count);
    void ShowCost();
    void Buy();

    ELotteryType m_type = ELotteryType::CommonLevel;
    int typeCost = 0;  // price of a ticket in gems
    int m_count = 1;
};

class LuckyRecordView : public UIWindowBase<ChallengeUI::UI_LyckyRecordView> {
  public:
    void RefreshUI();

  protected:
    void OnInit() override;
    void OnShown() override;

  private:
    void ShowRecord(int index, ChallengeUI::UI_recordItem& line);
};

class LuckyTipView : public UIWindowBase<ChallengeUI::UI_LyckyTipView> {
  public:
    void RefreshUI(ELotteryType type);

  protected:
    void OnInit() override;
};

#pragma once

#include <map>
#include <vector>

#include "client/ui/ui_window_base.h"
#include "common/messages/activities.h"
#include "ui_packages/ChallengeUI/UI_LuckyWheelView.h"

// The window of the two lucky wheels. The server chooses the prizes. A ring then turns against the wheel and stops
// around the prize. Both final angles are calculated before the start, so the frame rate doesn't matter.
class LuckyWheelView : public UIWindowBase<ChallengeUI::UI_LuckyWheelView> {
  public:
    // Shows the wheel of this type with the data of the model.
    void RefreshUI(ELotteryType type);
    void SetData();
    // Shows the result of a draw. `results` are the slots on the wheel, `lists` the items that were won.
    void GetLotteryResult(const std::vector<int>& results, const std::vector<OneDrawItem>& lists);
    // Requests the current prizes. If they arrive while the wheel turns, they are shown after the turn.
    void CatchUp();
    void GetTenLucky();
    static void Reveal(const std::vector<OneDrawItem>& prizes);

  protected:
    void OnInit() override;
    void AddListeners() override;
    void OnHide() override;

  private:
    void ShowTickets();
    void ShowRefresh();
    void ShowTime();
    void ShowPlayer();
    void ShowSlot(ChallengeUI::UI_lotteryItem& slotWidget, const LotterySlot& slot);

    bool MayTurn() const;
    void GetOneLucky();
    void OfferTickets(int need);
    void ShowBuyItemView();
    void SkipShopGems();

    void Stop();
    void DefalulfAni();
    void Spin(const ChallengeUI::UI_lotteryItem& prize);
    void SetRedueceAni();
    void Finish();
    float AngleOf(const ui::Widget& part) const;

    void GemRefresh();
    void RefreshEvent();
    void UpdateTime();
    void CurrencyChanged();

    ELotteryType m_type = ELotteryType::CommonLevel;
    std::map<int, ChallengeUI::UI_lotteryItem*> m_ItemsObj;  // by slot id
    bool m_IsPlayAni = false;                                // the wheel or new prizes are being animated
    std::vector<OneDrawItem> items;                          // prizes that aren't shown yet
};

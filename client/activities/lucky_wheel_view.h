#pragma once

#include <map>
#include <vector>

#include "client/ui/ui_window_base.h"
#include "common/messages/activities.h"
#include "ui_packages/ChallengeUI/UI_LuckyWheelView.h"

// One of the two lucky wheels. The server says what is won; then a ring runs round against the wheel and catches that
// prize. Where both have to stop is known before they start, so it ends there at any frame rate.
class LuckyWheelView : public UIWindowBase<ChallengeUI::UI_LuckyWheelView> {
  public:
    // Shows what the model knows, of this wheel or of the one that shows.
    void RefreshUI(ELotteryType type);
    void SetData();
    // The answer to a turn: places on the wheel, and what was won.
    void GetLotteryResult(const std::vector<int>& results, const std::vector<OneDrawItem>& lists);
    void DrawFailed();
    void GetTenLucky();
    static void Reveal(const std::vector<OneDrawItem>& prizes);

  protected:
    void OnInit() override;
    void AddListeners() override;
    void OnShown() override;
    void OnHide() override;

  private:
    void ShowTickets();
    void ShowRefresh();
    void ShowTime();
    void ShowPlayer();
    void ShowSlot(ChallengeUI::UI_lotteryItem& place, const LotterySlot& slot);

    void GetOneLucky();
    void OfferTickets(int need);
    void ShowBuyItemView();
    void SkipShopGems();

    // The way of ring and wheel.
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
    void NetworkError();
    void CatchUp();

    ELotteryType m_type = ELotteryType::CommonLevel;
    std::map<int, ChallengeUI::UI_lotteryItem*> m_ItemsObj;  // by the slots' ids
    bool m_IsPlayAni = false;                                // from a tap until its prizes show
    std::vector<OneDrawItem> items;                          // won, and not shown yet
    bool m_isOld = false;                                    // the town has news of it, which wait for the prizes
    engine::RoutineHandle m_refresh;
};

#pragma once

#include <array>

#include "client/payment/offer_window.h"
#include "common/enums.h"
#include "ui_packages/BattleMainUI/UI_HeroFlashUpgrade.h"
#include "ui_packages/HeroUI/UI_heroitem.h"

struct HeroFlashUpgradeData;
struct OneHero;

// A lesson that brings a hero to a certain level at once. The player chooses who will learn.
class HeroFlashUpgradeView : public OfferWindow<BattleMainUI::UI_HeroFlashUpgrade> {
  public:
    E_HeroQulity qulity{};  // of the heroes that it is for

    // Closes the window when there is no such lesson.
    void SetInfo(E_HeroQulity quality);
    void SetInfo();

  protected:
    void OnInit() override;
    void AddListeners() override;
    void OnShown() override;

  private:
    const HeroFlashUpgradeData* Offer() const;
    void SetHero(const HeroFlashUpgradeData& offer);
    void SetSelectHeros(const HeroFlashUpgradeData& offer);
    void SetHeroInfo(HeroUI::UI_heroitem& card, const OneHero& hero);
    void OnClickSelectHero(int index);
    void SetRemainTime();

    std::array<HeroUI::UI_heroitem*, 4> selectHeroArr{};
};

#pragma once

#include <array>

#include "client/payment/offer_window.h"
#include "common/enums.h"
#include "ui_packages/BattleMainUI/UI_HeroFlashUpgrade.h"
#include "ui_packages/HeroUI/UI_heroitem.h"

struct HeroFlashUpgradeData;
struct OneHero;

// Sells an upgrade that raises a hero directly to a certain level. The player chooses the hero.
class HeroFlashUpgradeView : public OfferWindow<BattleMainUI::UI_HeroFlashUpgrade> {
  public:
    E_HeroQulity qulity{};  // quality of the heroes to choose from

    // Shows the offer for heroes of this quality, or closes the window if there is none.
    void SetInfo(E_HeroQulity quality);
    void SetInfo();

  protected:
    void OnInit() override;
    void AddListeners() override;

  private:
    const HeroFlashUpgradeData* Offer() const;
    void SetHero(const HeroFlashUpgradeData& offer);
    void SetSelectHeros(const HeroFlashUpgradeData& offer);
    void SetHeroInfo(HeroUI::UI_heroitem& card, const OneHero& hero);
    void OnClickSelectHero(int index);
    void SetRemainTime();

    std::array<HeroUI::UI_heroitem*, 4> selectHeroArr{};
};

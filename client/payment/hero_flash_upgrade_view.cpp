/*
 * Shows an upgrade offer for heroes of one quality and lets the player choose which hero it
 * applies to. SetInfo() stores the quality, gets the offer through Offer() and passes it to the
 * methods that draw the chosen hero and the selection cards. A click on a card only reports the
 * hero to ActivityProxy, and the next SetInfo() draws the choice from the offer's currHeroIndex.
 * The countdown is refreshed every second on its own.
 */
#include "client/payment/hero_flash_upgrade_view.h"

#include <algorithm>

#include "client/activities/activity_proxy.h"
#include "client/config/hero_config.h"
#include "client/config/skill_config.h"
#include "client/config/text_id.h"
#include "client/core/game_event_type.h"
#include "client/core/helper.h"
#include "client/heroes/hero_card.h"
#include "client/payment/paying.h"
#include "client/ui/ui_hepler.h"
#include "client/ui/ui_window_manager.h"

using HeroUI::UI_heroitem;

REGISTER_WINDOW(HeroFlashUpgradeView, Layer::Notice);

void HeroFlashUpgradeView::OnInit() {
    OfferWindow::OnInit();
    BattleMainUI::UI_HeroFlashUpgrade& view = *mContentPane();
    // The capture refers to the content pane itself and not to a local object, so the handlers
    // still work after OnInit() has returned, as long as the pane exists.
    const auto openSelection = [&view] { view.m_showSelectedHeroView.show(true); };
    const auto closeSelection = [&view] { view.m_showSelectedHeroView.show(false); };
    view.m_selectBtn->onClick.set(openSelection);
    view.m_hero->onClick.set(openSelection);
    view.m_selectCloseBtn->onClick.set(closeSelection);
    view.m_selectClosetipbg->onClick.set(closeSelection);
    view.m_okBtn->onClick.set(closeSelection);
    const std::array cards{view.m_hero1, view.m_hero2, view.m_hero3, view.m_hero4};
    for (size_t i = 0; i < cards.size(); ++i) {
        // A card's position here is also its hero's position in the offer's heroList.
        // SetSelectHeros() and OnClickSelectHero() both depend on that.
        selectHeroArr[i] = cards[i];
        cards[i]->onClick.set([this, i] { OnClickSelectHero(static_cast<int>(i)); });
    }
}

void HeroFlashUpgradeView::AddListeners() {
    m_listening.to(GameEventType::TIME_KEEPING_SECOND_EVENT, this, &HeroFlashUpgradeView::SetRemainTime);
}

// Returns null if no offer is open or it has no heroes to choose from.
const HeroFlashUpgradeData* HeroFlashUpgradeView::Offer() const {
    PATCHABLE(HeroFlashUpgradeView::Offer);
    const auto& offer = ActivityProxy::inst().GetHeroFlashUpgradeData(qulity);
    // The pointer leads into the proxy's data, so callers get it anew each time instead of storing
    // it.
    return offer && offer->isOpen && !offer->heroList.empty() ? &*offer : nullptr;
}

void HeroFlashUpgradeView::SetInfo(E_HeroQulity quality) {
    PATCHABLE_AS(void(HeroFlashUpgradeView::*)(E_HeroQulity), HeroFlashUpgradeView::SetInfo, quality);
    // Must be set before SetInfo() is called, because Offer() uses it to find the offer. The ticks
    // of the countdown use it too.
    qulity = quality;
    SetInfo();
}

void HeroFlashUpgradeView::SetInfo() {
    PATCHABLE_AS(void(HeroFlashUpgradeView::*)(), HeroFlashUpgradeView::SetInfo);
    const HeroFlashUpgradeData* offer = Offer();
    // The methods below need at least one hero, which Offer() guarantees when it doesn't return
    // null.
    if (!offer) return Hide();
    static const TextId rare = 10005, legend = 10006;
    BattleMainUI::UI_HeroFlashUpgrade& view = *mContentPane();
    view.m_levelText->setText(std::to_string(offer->power));
    view.m_levelIcon->setUrl(UIHepler::GetPowerIcon(offer->power));
    view.m_levelAndQualityTxt->setVar("level", std::to_string(offer->level))
        ->setVar("quality", std::string(qulity == E_HeroQulity::Legend ? legend : rare))
        ->applyVars();
    view.m_baseExpCountTxt->setText(Helper::GetMoneyStr(offer->baseExp));
    // A rebate of 1 or less counts as no discount and hides both elements.
    const bool isDiscounted = offer->rebate > 1;
    view.m_n6->setVisible(isDiscounted);
    view.m_rateTxt->setVisible(isDiscounted);
    view.m_rateTxt->setVar("rate", std::to_string(offer->rebate))->applyVars();
    PayButton(view.m_buyBtn, view.m_priceTxt, offer->shopId, offer->price);
    SetHero(*offer);
    SetSelectHeros(*offer);
    SetRemainTime();
}

// Forces the offer's index into the list: with 3 heroes, 5 becomes 2 and -1 becomes 0. The list
// must not be empty, or the upper bound would be -1, below the lower one, which std::clamp doesn't
// allow.
static size_t selectedHeroIndex(const HeroFlashUpgradeData& offer) {
    return static_cast<size_t>(std::clamp(offer.currHeroIndex, 0, static_cast<int>(offer.heroList.size()) - 1));
}

void HeroFlashUpgradeView::SetHero(const HeroFlashUpgradeData& offer) {
    PATCHABLE(HeroFlashUpgradeView::SetHero, offer);
    BattleMainUI::UI_HeroFlashUpgrade& view = *mContentPane();
    const OneHero& hero = offer.heroList[selectedHeroIndex(offer)];
    const Heroconfig* row = HeroconfigManager::Instance().GetConfig(hero.heroId);
    // A missing hero row also means no skill. The texts and the icon are then emptied, so that
    // nothing of the previously shown hero remains.
    const SkillConfig* skill = row ? SkillInfoConfigManager::Instance().GetConfig(row->skill) : nullptr;
    view.m_heroNameTxt->setText(row ? UIHepler::GetString(row->name) : "");
    view.m_heroInfoTxt->setText(row ? UIHepler::GetString(row->describe) : "");
    view.m_skillNameTxt->setText(skill ? UIHepler::GetString(skill->name) : "");
    view.m_skillInfoTxt->setText(skill ? UIHepler::GetString(skill->describle) : "");
    view.m_skillIcon->setUrl(skill ? "SkillPieces/" + skill->icon : "");
    SetHeroInfo(*view.m_hero, hero);
    view.m_hero->m_showProgressBar.show(UI_heroitem::ShowProgressBar::none);
}

void HeroFlashUpgradeView::SetSelectHeros(const HeroFlashUpgradeData& offer) {
    PATCHABLE(HeroFlashUpgradeView::SetSelectHeros, offer);
    // There are four cards, so further heroes of the offer aren't shown. The count is at least 1,
    // because Offer() rejects empty lists.
    const size_t count = std::min(offer.heroList.size(), selectHeroArr.size());
    // Page indices start at 0, so 3 heroes select page 2.
    mContentPane()->m_heroCount->setSelectedIndex(static_cast<int>(count) - 1);
    // Limited to the visible cards: if the fifth of 5 heroes is chosen, index 4 becomes 3 and the
    // last card is marked.
    mContentPane()->m_selectedHeroCtrl->setSelectedIndex(
        static_cast<int>(std::min(selectedHeroIndex(offer), count - 1)));
    for (size_t i = 0; i < count; ++i) SetHeroInfo(*selectHeroArr[i], offer.heroList[i]);
}

void HeroFlashUpgradeView::SetHeroInfo(UI_heroitem& card, const OneHero& hero) {
    PATCHABLE(HeroFlashUpgradeView::SetHeroInfo, card, hero);
    const Heroconfig* row = HeroconfigManager::Instance().GetConfig(hero.heroId);
    // A hero without a configuration row leaves the card as it was.
    if (!row) return;
    const int power = HeroconfigManager::Instance().GetHeroCombat(hero.heroId, hero.level);
    card.m_herostate.show(UI_heroitem::Herostate::owned);
    // Colour and quality are lowered by 1 to get page indices, so quality 3 selects page 2.
    card.m_herotype->setSelectedIndex(static_cast<int>(row->colour) - 1);
    card.m_heroquality->setSelectedIndex(row->quality - 1);
    card.m_name->setText("");
    card.m_nameBg->setVisible(false);
    card.m_level->setUrl(UIHepler::GetPowerIcon(power));
    card.m_levelText->setText(std::to_string(power));
    card.setIcon(UIHepler::GetItemSmallIcon(row->ID));
    HeroCard::ShowCards(card, hero.heroId);
    card.m_showarrow.show(false);
}

void HeroFlashUpgradeView::OnClickSelectHero(int index) {
    PATCHABLE(HeroFlashUpgradeView::OnClickSelectHero, index);
    // Read again at the click, because the offer may have ended or changed since the cards were
    // drawn. The check of the index covers cards that have no hero in a shorter list.
    const HeroFlashUpgradeData* offer = Offer();
    if (offer && index < static_cast<int>(offer->heroList.size()))
        ActivityProxy::inst().ActivitySelectHero(offer->id, offer->heroList[static_cast<size_t>(index)].heroId);
}

void HeroFlashUpgradeView::SetRemainTime() {
    PATCHABLE(HeroFlashUpgradeView::SetRemainTime);
    // Without an offer the old time stays in place. This method doesn't close the window, unlike
    // SetInfo().
    if (const HeroFlashUpgradeData* offer = Offer())
        mContentPane()->m_cdTxt->setText(UIHepler::GetTimeStr(offer->remainTime, 2));
}

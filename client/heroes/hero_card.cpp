/*
 * Draws a hero's card from the hero's record, the player's inventory and the level costs. Show()
 * fills the whole card and leaves the bar to ShowCards(), which also works alone when just the
 * counts need drawing. Nothing is kept here between calls, so a card has to be drawn again after
 * its data changes.
 */
#include "client/heroes/hero_card.h"

#include "client/config/hero_config.h"
#include "client/core/helper.h"
#include "client/player/game_data_porx.h"
#include "client/rewards/item_proxy.h"
#include "client/ui/ui_hepler.h"
#include "client/ui/ui_vfx_datas.h"
#include "engine/base/format.h"

using HeroUI::UI_heroitem;

void HeroCard::Show(UI_heroitem& card, const HeroInfoData& hero) {
    const bool owned = ItemProxy::inst().CheckHavingItem(hero.ID);
    // Ownership goes first: an owned hero is not locked, whatever the rank. Otherwise a hero with
    // limit_rank 5 is locked at rankMax 4 and free at 5.
    const bool locked = !owned && hero.limit_rank > gameDataPorx::inst()._data.rankMax;
    card.m_herostate.show(owned    ? UI_heroitem::Herostate::owned
                          : locked ? UI_heroitem::Herostate::locked
                                   : UI_heroitem::Herostate::free);
    card.m_herotype->setSelectedIndex(static_cast<int>(hero.colour) - 1);
    card.m_heroquality->setSelectedIndex(hero.quality - 1);
    card.m_name->setText(hero.name);
    card.setIcon(UIHepler::GetItemSmallIcon(hero.ID));
    card.m_unget->setVar("rank", std::to_string(hero.limit_rank))->applyVars();
    card.m_level->setUrl(owned ? UIHepler::GetPowerIcon(hero.combat) : "");
    card.m_levelText->setText(owned ? std::to_string(hero.combat) : "");
    ShowCards(card, hero.ID);
    UIVfxDatas::ShowShine(card.m_rareVfx, owned ? hero.quality : 0);
}

bool HeroCard::ShowCards(UI_heroitem& card, int heroId) {
    const OneItem* item = ItemProxy::inst().GetItemData(heroId);
    const int cards = item ? item->count : 0;
    // A hero without an inventory entry shows "0/1", and `enough` stays false. A cost of 0 cards
    // means there is nothing to collect for, so the bar gets 1 as its maximum and the text is the
    // bare count.
    const int needed = item ? LevelUpconfigManager::Instance().GetCost(heroId, item->level).cards : 1;
    const bool enough = item && needed > 0 && cards >= needed;
    card.m_number->setMax(needed > 0 ? needed : 1);
    card.m_number->setValue(cards);
    card.m_number->m_number->setText(needed > 0 ? engine::format("{0:N0}/{1:N0}", cards, needed)
                                                : Helper::GetMoneyStr(cards));
    card.m_number->m_canlevelCon.show(enough);
    card.m_showarrow.show(enough);
    return enough;
}

void HeroCard::Glow(UI_heroitem& card, E_HeroColor colour) {
    static constexpr const char* frames[] = {"ui_borad_green", "ui_borad_red", "ui_borad_blue", "ui_borad_gold"};
    // Has to come before the lookup, which needs colour - 1 to be within 0 to 3.
    if (colour == E_HeroColor::NONE) return;
    constexpr double glowSeconds = 1.6;
    UIVfxDatas::PlaceFor(glowSeconds, card.m_vfx, frames[static_cast<int>(colour) - 1], {}, 118);
}

/*
 * Shows the team as four cards and offers to level them up before a fight. RefreshUI() draws the
 * cards and, along the way, collects the ids of the heroes that are ready; for new players, the
 * button then sends exactly these. When the reply has updated heroProxy, its `changed` event
 * redraws the cards, and its `levelled` event then makes them glow. The window stays open
 * meanwhile.
 */
#include "client/heroes/hero_up_tips_view.h"

#include <algorithm>

#include "client/config/text_id.h"
#include "client/core/music_manager.h"
#include "client/guide/guide_step.h"
#include "client/heroes/hero_card.h"
#include "client/heroes/hero_proxy.h"
#include "client/heroes/hero_sys.h"
#include "client/lobby/battle_main_sys.h"
#include "client/rewards/item_proxy.h"
#include "client/ui/ui_window_manager.h"

using HeroUI::UI_heroitem;

REGISTER_WINDOW(HeroUpTipsView, Layer::Notice);

static constexpr int heroColours = 4;
static const TextId visitHeroesHint = 50008, levelUpAllHint = 50009;

static HeroRef teamHeroAt(int place) {
    const auto& team = heroProxy::inst().HeroData.battleTeam.heroes;
    // Places count from 0 and colours from 1, so place 0 shows colour 1. at() adds nothing: each
    // of the four colours needs an entry, even if its hero is null.
    return team.at(static_cast<E_HeroColor>(place + 1));
}

void HeroUpTipsView::OnInit() {
    BattleMainUI::UI_HeroUpTips& view = *mContentPane();
    CloseBy({view.m_closetipbg});
    view.m_ToBattleBtn->onClick.set({this, &HeroUpTipsView::ToBattle});
    // The window's opening animation starts the cards' own animations through its hooks "card1" to
    // "card4". The place is captured by value, because the loop is long over when a hook runs.
    for (int place = 0; place < heroColours; ++place)
        view.m_born->setHook("card" + std::to_string(place + 1),
                             [&view, place] { view.m_topherolist->row<UI_heroitem>(place)->m_born->play(); });
}

void HeroUpTipsView::AddListeners() {
    m_listening.to(heroProxy::inst().changed, this, &HeroUpTipsView::RefreshUI);
    m_listening.to(heroProxy::inst().levelled, this, &HeroUpTipsView::ShwoHeroCardVfx);
}

void HeroUpTipsView::OnShown() {
    BattleMainUI::UI_HeroUpTips& view = *mContentPane();
    const bool guided = !GuideSys::inst().isPast(GuideStep::firstLevel);
    view.m_n24->setText(guided ? levelUpAllHint : visitHeroesHint);
    if (guided)
        view.m_ToHeroBtn->onClick.set({this, &HeroUpTipsView::LevelUpAllHeros});
    else
        view.m_ToHeroBtn->onClick.set({this, &HeroUpTipsView::NormalToLeveupBtn});
    // The hooks from OnInit() reach into the rows of the list, so the cards must exist before the
    // animation plays.
    RefreshUI();
    view.m_born->play([] { GuideSys::inst().OfferStep(); });
    MusicManager::inst().PlaySound("DontRush");
}

void HeroUpTipsView::RefreshUI() {
    PATCHABLE(HeroUpTipsView::RefreshUI);
    // TopRender() fills this list again while show() draws the rows, and the button's grey state
    // is read from it afterwards. Without the clearing, ids would pile up with each redraw.
    m_CurViewHeros.clear();
    mContentPane()->m_topherolist->show(heroColours, this, &HeroUpTipsView::TopRender);
    mContentPane()->m_ToHeroBtn->setGreyed(m_CurViewHeros.empty());
}

void HeroUpTipsView::TopRender(int index, UI_heroitem& card) {
    PATCHABLE(HeroUpTipsView::TopRender, index, card);
    const HeroRef hero = teamHeroAt(index);
    card.setVisible(hero != nullptr);
    if (!hero) return;
    HeroCard::Show(card, *hero);
    // Show the hero as ready only if there are enough gold and runes, too, not just cards.
    const bool ready = hero->CheckLevelUp();
    card.m_showarrow.show(ready);
    card.m_number->m_canlevelCon.show(ready);
    card.setGreyed(!ready);
    if (ready) m_CurViewHeros.push_back(hero->ID);
    card.onClick.set([hero] { HeroSys::inst().ShowHeroInfo(hero); });
}

void HeroUpTipsView::ShwoHeroCardVfx(int heroid) {
    PATCHABLE(HeroUpTipsView::ShwoHeroCardVfx, heroid);
    for (int place = 0; place < heroColours; ++place)
        if (const HeroRef hero = teamHeroAt(place); hero && hero->ID == heroid)
            HeroCard::Glow(*mContentPane()->m_topherolist->row<UI_heroitem>(place), hero->colour);
}

void HeroUpTipsView::ToBattle() {
    PATCHABLE(HeroUpTipsView::ToBattle);
    BattleMainSys::inst().ShowBattleMatchingView();
    Hide();
}

void HeroUpTipsView::NormalToLeveupBtn() {
    PATCHABLE(HeroUpTipsView::NormalToLeveupBtn);
    HeroSys::inst().ShowHeroView();
    Hide();
}

void HeroUpTipsView::LevelUpAllHeros() {
    PATCHABLE(HeroUpTipsView::LevelUpAllHeros);
    if (!m_CurViewHeros.empty()) heroProxy::inst().LevelUpHeroListEvent(m_CurViewHeros, 0);
}

bool HeroUpTipsView::CheckHeroUpgrade() const {
    PATCHABLE(HeroUpTipsView::CheckHeroUpgrade);
    const ItemProxy& items = ItemProxy::inst();
    // Looks at cards only, while CheckLevelUp() also asks for gold and runes. If 20 are needed, 20
    // cards give true and 19 give false. A need of 0, as for an empty place, gives false.
    return std::ranges::any_of(heroProxy::inst().HeroData.battleTeam.heroes, [&](const auto& place) {
        const int needed = place.second ? items.GetLevelUpCount(place.second->ID) : 0;
        return needed > 0 && items.GetItemCount(place.second->ID) >= needed;
    });
}

ui::Widget* HeroUpTipsView::GetGObject(const std::string& name) {
    PATCHABLE(HeroUpTipsView::GetGObject, name);
    if (ui::Widget* part = mContentPane()->child(name)) return part;
    // A position is a single digit from "0" to "3": "2" gives the third card, while "4" and "10"
    // give null. A child with that very name would come first.
    const bool isPlace = name.size() == 1 && name[0] >= '0' && name[0] < '0' + heroColours;
    return isPlace ? mContentPane()->m_topherolist->childAt(name[0] - '0') : nullptr;
}

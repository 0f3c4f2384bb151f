/*
 * Runs the window of one hero, held in m_CurHero, which is never null. SetData() picks the hero
 * and draws the fixed parts, then Refresh() draws what can change, and ShowPages() the skill and
 * description. Refresh() runs again whenever heroProxy or the player's data reports a change.
 * Levelling up and joining the team go out through heroProxy, and their outcome comes back through
 * listeners to Done(), which closes the window.
 */
#include "client/heroes/hero_info_view.h"

#include "client/config/hero_config.h"
#include "client/config/text_id.h"
#include "client/config/world_par_config.h"
#include "client/core/game_event_type.h"
#include "client/core/helper.h"
#include "client/core/time_utils.h"
#include "client/guide/guide_sys.h"
#include "client/heroes/hero_card.h"
#include "client/heroes/hero_proxy.h"
#include "client/heroes/hero_sys.h"
#include "client/heroes/rune_bars.h"
#include "client/net/net_manager.h"
#include "client/player/game_data_porx.h"
#include "client/rewards/item_proxy.h"
#include "client/shop/shop_sys.h"
#include "client/ui/float_tips_controller.h"
#include "client/ui/msg_box_controller.h"
#include "client/ui/ui_hepler.h"
#include "client/ui/ui_window_manager.h"
#include "common/messages/shop.h"
#include "engine/base/format.h"
#include "engine/toolkit/scroll_pane.h"

using HeroUI::UI_heroBtn1;
using HeroUI::UI_HeroInfoUI;

REGISTER_WINDOW(HeroInfoView, Layer::Detail);

static const TextId joinTeamTitle = 7, inTeamTitle = 8, isOnExpedition = 100916;

void HeroInfoView::OnInit() {
    UI_HeroInfoUI& view = *mContentPane();
    CloseBy({view.m_closetipbtn, view.m_tipbg});
    view.m_trialBtn->onClick.set({this, &HeroInfoView::OnTrialBtnClick});
    view.m_addBtn->onClick.set({this, &HeroInfoView::AddToTeam});
    view.m_infoselectList->scrollPane()->onScroll.set({this, &HeroInfoView::SetInfoTypeChange});
    view.onTouchEnd.set({this, &HeroInfoView::SetInfoTypeChangeEnd});
}

void HeroInfoView::AddListeners() {
    m_listening.to(heroProxy::inst().changed, this, &HeroInfoView::Refresh);
    m_listening.to(gameDataPorx::inst().changed, this, &HeroInfoView::Refresh);
    m_listening.to(heroProxy::inst().levelled, this, &HeroInfoView::Done);
    // No source is named here: the type of AddTeamRspd()'s parameter says which message it listens
    // for.
    m_listening.to(this, &HeroInfoView::AddTeamRspd);
    // This just redraws the remaining time each second; the countdown itself is not kept in this
    // window.
    m_listening.to(GameEventType::TIME_KEEPING_SECOND_EVENT, this, &HeroInfoView::ShowTimeAway);
}

void HeroInfoView::OnShown() {
    mContentPane()->m_t0->play([] { GuideSys::inst().OfferStep(); });
    constexpr Parameter rankOfTrials{12004};
    const bool trials = gameDataPorx::inst()._data.rankMax >= valueOf(rankOfTrials);
    mContentPane()->m_openTrialCtrl.show(trials);
}

void HeroInfoView::SetData(const HeroRef& hero) {
    PATCHABLE(HeroInfoView::SetData, hero);
    // A null hero leaves the window on the one it had, which keeps m_CurHero usable everywhere
    // else.
    if (!hero) return;
    m_CurHero = hero;
    UI_HeroInfoUI& view = *mContentPane();
    view.m_tiptitle->setText(hero->name);
    view.m_tip_heroicon->setUrl(UIHepler::GetHeroBannerIcon(hero->ID));
    view.m_colour->setSelectedIndex(static_cast<int>(hero->colour) - 1);
    view.m_vfxShow->setSelectedIndex(hero->quality - 1);
    // Refresh() may replace m_CurHero with heroProxy's record, so it runs before ShowPages(),
    // which draws from it.
    Refresh();
    ShowPages();
}

void HeroInfoView::Refresh() {
    PATCHABLE(HeroInfoView::Refresh);
    // A change can be reported before SetData() has run, while m_CurHero is still the blank
    // record.
    if (m_CurHero->ID == 0) return;
    // Prefers the record that heroProxy holds, so later changes to it show here. A hero unknown
    // there keeps the record given to SetData().
    if (const HeroRef known = heroProxy::inst().GetHeroById(m_CurHero->ID)) m_CurHero = known;
    const OneItem* item = ItemProxy::inst().GetItemData(m_CurHero->ID);
    ShowLevel(item);
    ShowTeam(item != nullptr);
    SetRuneData();
    // The next trial is the number passed plus one: after 3 trials, the fourth is looked up. After
    // the last one there is no row, so the mark goes away.
    const TrialConfig* next =
        TrialConfigManager::Instance().GetHeroTrialConfig(m_CurHero->ID, m_CurHero->heroTrialLevel + 1);
    mContentPane()->m_trialRedPointCtrl.show(next && m_CurHero->combat >= next->power_demand);
}

// Goes through the cases in order and leaves at the first that fits: hero not owned, top level
// reached, too few cards, ready. Each exit sets m_tipuitype.
void HeroInfoView::ShowLevel(const OneItem* item) {
    PATCHABLE(HeroInfoView::ShowLevel, item);
    using Kind = UI_HeroInfoUI::Tipuitype;
    UI_HeroInfoUI& view = *mContentPane();
    const int id = m_CurHero->ID;
    const bool enoughCards = HeroCard::ShowCards(*view.m_heroItem, id);
    view.m_tip_powerTxt->setText(item ? std::to_string(item->level) : "-");
    // The record's combat is 0 for a hero that the player doesn't own, so the base power is shown
    // instead.
    view.m_curPower->setText(Helper::GetMoneyStr(item ? m_CurHero->combat : m_CurHero->power_base));
    // Cleared before any early return, so a button drawn for an earlier state can't keep its old
    // action and price. Just the last two cases set a new one.
    view.m_levelupBtn->onClick.clear();
    if (!item) return view.m_tipuitype.show(Kind::foreign);

    UI_heroBtn1& button = *view.m_levelupBtn;
    const HeroLevelCost cost = m_CurHero->NextLevelCost();
    const int power = HeroconfigManager::Instance().GetHeroCombat(id, item->level + 1);
    // Either sign is enough for the top level: no card cost for the next step, or no power listed
    // for the level above.
    if (cost.cards < 1 || power < 1) {
        button.m_isMax.show(UI_heroBtn1::IsMax::yes);
        return view.m_tipuitype.show(Kind::top);
    }
    view.m_nextPower->setText(Helper::GetMoneyStr(power));
    const int experience = HeroInfoData::ExperienceOfRise(id, item->level);
    view.m_tip_expnum->setText(engine::format("+{0:N0}", experience));
    // Missing cards lead to the shop and end here. Missing gold or runes don't: the button stays
    // active, and OnLevelUpBtnClick() offers to buy them.
    if (!enoughCards) {
        button.m_isMax.show(UI_heroBtn1::IsMax::noCards);
        button.onClick.set({this, &HeroInfoView::GetCards});
        return view.m_tipuitype.show(Kind::notYet);
    }
    const gameDataPorx& player = gameDataPorx::inst();
    const bool enoughRunes = player.GetRuneCountByColor(m_CurHero->colour) >= cost.runes;
    button.m_isMax.show(UI_heroBtn1::IsMax::no);
    button.m_runeColor->setSelectedIndex(static_cast<int>(m_CurHero->colour) - 1);
    button.m_goldEnoughCon.show(player._data.coin >= cost.gold ? UI_heroBtn1::GoldEnoughCon::enough
                                                               : UI_heroBtn1::GoldEnoughCon::little);
    // The free case is tested first, because a need of 0 runes would otherwise show as enough.
    button.m_runeEnoughCon.show(cost.runes == 0 ? UI_heroBtn1::RuneEnoughCon::free
                                : enoughRunes   ? UI_heroBtn1::RuneEnoughCon::enough
                                                : UI_heroBtn1::RuneEnoughCon::little);
    button.m_goldTxt->setText(engine::format("{0:N0}", cost.gold));
    button.m_runeTxt->setText(engine::format("{0:N0}", cost.runes));
    // Copies the ID and the cost, so a click uses the price on the button. Each later Refresh()
    // replaces both together.
    button.onClick.set([this, id, cost] { OnLevelUpBtnClick(id, cost.gold, cost.runes); });
    view.m_tipuitype.show(Kind::ready);
}

void HeroInfoView::ShowTeam(bool owned) {
    PATCHABLE(HeroInfoView::ShowTeam, owned);
    using Place = UI_HeroInfoUI::Inteam;
    // Puts the title back, since AddToTeam() changes it before the server has answered.
    mContentPane()->m_addBtn->setTitle(std::string(joinTeamTitle));
    mContentPane()->m_inteam.show(!owned                                         ? Place::foreign
                                  : heroProxy::inst().CheckInTeam(m_CurHero->ID) ? Place::yes
                                                                                 : Place::no);
    ShowTimeAway();
}

void HeroInfoView::ShowTimeAway() {
    PATCHABLE(HeroInfoView::ShowTimeAway);
    HeroUI::UI_heroBtn2& button = *mContentPane()->m_addBtn;
    button.m_expeditionCon.show(m_CurHero->state == E_HeroState::ExpeditionDispatch);
    button.m_expeditime->setText(TimeUtils::SecondsToTimeString(m_CurHero->expeditionRemainTime));
}

void HeroInfoView::SetRuneData() {
    PATCHABLE(HeroInfoView::SetRuneData);
    UI_HeroInfoUI& view = *mContentPane();
    ShowRuneBars(*view.m_greenRuneData, *view.m_redRuneData, *view.m_blueRuneData, *view.m_yellowRuneData);
}

// Offers to buy missing gold first. After that, this function runs again and offers to buy missing runes.
void HeroInfoView::OnLevelUpBtnClick(int heroId, int lvUpGold, int lvUpRune) {
    PATCHABLE(HeroInfoView::OnLevelUpBtnClick, heroId, lvUpGold, lvUpRune);
    const Heroconfig* hero = HeroconfigManager::Instance().GetConfig(heroId);
    if (!hero) return;
    // The purchase may finish after this window is gone. The reference is then null, and the retry
    // does nothing.
    const engine::Ref<HeroInfoView> self(this);
    const auto retry = [=] {
        if (self) self->OnLevelUpBtnClick(heroId, lvUpGold, lvUpRune);
    };
    const gameDataPorx& player = gameDataPorx::inst();
    // The dialog gets the full price, not the shortfall. With 300 gold and 5 red runes against a
    // price of 500 and 20, the first pass asks about 500 gold. The retry finds the gold and asks
    // about 20 runes, and the one after that sends the request.
    if (player._data.coin < lvUpGold)
        return MsgBoxController::inst().ShowGemBuyCoinTips(EGemBuyCoin::HeroLevelUp, lvUpGold, retry);
    if (player.GetRuneCountByColor(hero->colour) >= lvUpRune) return heroProxy::inst().LevelUPEvent(heroId, 0);
    // Just the hero's own colour gets an amount, the others 0. Mind the argument order below: red,
    // yellow, blue, green, unlike the order of the bars and the team.
    const auto runesOf = [&](E_HeroColor colour) { return hero->colour == colour ? lvUpRune : 0; };
    MsgBoxController::inst().ShowGemBuyRuneTips(runesOf(E_HeroColor::RED), runesOf(E_HeroColor::YELLOW),
                                                runesOf(E_HeroColor::BLUE), runesOf(E_HeroColor::GREEN), retry, {});
}

void HeroInfoView::GetCards() {
    PATCHABLE(HeroInfoView::GetCards);
    Hide();
    ShopSys::inst().ShopSkipToView(E_ShopOrderType::BOX, E_ShopSkipFrom::NONE);
}

void HeroInfoView::AddToTeam() {
    PATCHABLE(HeroInfoView::AddToTeam);
    // A hero who is away gets a tip instead, and no request is sent.
    if (m_CurHero->state == E_HeroState::ExpeditionDispatch)
        return FloatTipsController::inst().ShowTips(isOnExpedition);
    // Shown at once, ahead of the reply. AddTeamRspd() restores the old title if the server
    // refuses.
    mContentPane()->m_addBtn->setTitle(std::string(inTeamTitle));
    heroProxy::inst().AddTeamEvent(m_CurHero->ID);
}

void HeroInfoView::OnTrialBtnClick() {
    PATCHABLE(HeroInfoView::OnTrialBtnClick);
    HeroSys::inst().ShowHeroTrialView(m_CurHero->ID);
}

void HeroInfoView::Done(int heroId) {
    PATCHABLE(HeroInfoView::Done, heroId);
    if (heroId == m_CurHero->ID) HeroSys::inst().HideHeroInfo();
}

void HeroInfoView::AddTeamRspd(const GC_Hero_AddTeam_Rspd& reply) {
    PATCHABLE(HeroInfoView::AddTeamRspd, reply);
    if (reply.errorCode != 0) return mContentPane()->m_addBtn->setTitle(std::string(joinTeamTitle));
    // The hero is taken from the request that this reply answers, because the window may show
    // another by now: if hero 12 was asked for and 15 is open, Done() leaves the window alone.
    // Without a request to look at, the current hero is assumed.
    const auto asked = NetManager::inst().AnsweredRequest<CG_Hero_AddTeam_Rqst>();
    Done(asked ? asked->heroId : m_CurHero->ID);
}

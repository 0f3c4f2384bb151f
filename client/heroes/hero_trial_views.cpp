/*
 * Shows a hero's trials, starts the next one, and shows the reward after a win. The hero's
 * heroTrialLevel drives the list: it is the number of the last trial passed, so the next one is
 * that plus 1. After a won fight, the second window stores the new trial level in heroProxy, shows
 * the reward and, as it closes, opens the list again. Both windows look up their data by id and
 * hide themselves if it is missing.
 */
#include "client/heroes/hero_trial_views.h"

#include "client/battle/board/game_play_controller.h"
#include "client/config/hero_config.h"
#include "client/config/text_id.h"
#include "client/core/helper.h"
#include "client/fight/pvp_data_proxy.h"
#include "client/heroes/hero_proxy.h"
#include "client/heroes/hero_sys.h"
#include "client/lobby/battle_main_sys.h"
#include "client/ui/float_tips_controller.h"
#include "client/ui/ui_hepler.h"
#include "client/ui/ui_vfx_datas.h"
#include "client/ui/ui_window_manager.h"
#include "engine/base/format.h"

using HeroUI::UI_HeroTrialView;
using HeroUI::UI_trialItem;

static const TextId heroIsAway = 100916;

REGISTER_WINDOW(HeroTrialView, Layer::Level);
REGISTER_WINDOW(HeroTrialWinView, Layer::Consent);

void HeroTrialView::OnInit() {
    UI_HeroTrialView& view = *mContentPane();
    CloseBy({view.m_closeBtn, view.m_cover});
    view.m_startBtn->onClick.set({this, &HeroTrialView::OnStartTrialClick});
}

void HeroTrialView::SetHeroId(int heroId) {
    PATCHABLE(HeroTrialView::SetHeroId, heroId);
    _heroId = heroId;
    Refresh();
    // Refresh() hides the window if the player doesn't have the hero, and then there is nothing to
    // animate.
    if (isShowing()) PlayItemListAnim();
}

// Returns the level that a hero of this quality needs for a trial.
static int requiredLevel(const TrialConfig& trial, int quality) {
    return quality == 3 ? trial.card3_lv : quality == 2 ? trial.card2_lv : trial.card1_lv;
}

void HeroTrialView::Refresh() {
    PATCHABLE(HeroTrialView::Refresh);
    using State = UI_HeroTrialView::StatrBtnCtrl;
    const HeroRef hero = heroProxy::inst().GetHeroById(_heroId);
    if (!hero) return Hide();
    UI_HeroTrialView& view = *mContentPane();
    const TrialConfigManager& trials = TrialConfigManager::Instance();
    const TrialConfig* next = trials.GetHeroTrialConfig(_heroId, hero->heroTrialLevel + 1);
    // After the last trial there is no next one, which gives `done`. Otherwise power decides, and
    // equal power is enough: for a demand of 1000, 999 is weak and 1000 is ready.
    view.m_statrBtnCtrl.show(!next ? State::done : hero->combat < next->power_demand ? State::weak : State::ready);
    if (next)
        view.m_lvUpTips->setVar("level", std::to_string(requiredLevel(*next, hero->quality) - hero->rank))->applyVars();
    view.m_titleTxt->setVar("heroname", hero->name)->applyVars();
    view.m_itemList->show(trials.GetHeroTrialList(_heroId).size(), this, &HeroTrialView::ItemRenderer);
}

void HeroTrialView::ItemRenderer(int index, UI_trialItem& item) {
    PATCHABLE(HeroTrialView::ItemRenderer, index, item);
    const HeroRef hero = heroProxy::inst().GetHeroById(_heroId);
    const TrialConfig* trial = TrialConfigManager::Instance().GetHeroTrialConfig(_heroId, index + 1);
    item.setVisible(hero && trial);
    if (!hero || !trial) return;
    using State = UI_trialItem::State;
    // Rows count from 0 and trials from 1. At trial level 2, rows 0 and 1 (trials 1 and 2) are
    // passed, and row 2 (trial 3) is next.
    item.m_state.show(index < hero->heroTrialLevel ? State::passed : State::open);
    item.m_next.show(index == hero->heroTrialLevel);
    item.m_meetPowerCtrl.show(hero->combat >= trial->power_demand);
    item.m_trialName->setText(UIHepler::GetString(trial->name));
    item.m_heroMeetPower->setText(hero->name);
    item.m_heroPowerTxt->setText(std::to_string(trial->power_demand));
    item.m_rewardIcon->setUrl(UIHepler::GetItemSmallIcon(trial->reward_id));
    item.m_rewardCount->setText(Helper::GetMoneyStr(trial->sum));
}

void HeroTrialView::PlayItemListAnim() {
    PATCHABLE(HeroTrialView::PlayItemListAnim);
    ui::List& list = *mContentPane()->m_itemList;
    if (list.numItems() == 0) return;
    constexpr double rowDelay = 0.08;
    // The loop ends when row() returns null. In each row m_t1 starts at once, while the delay of
    // m_t0 grows from row to row: 0 for row 0, 0.24 for row 3.
    for (int i = 0; auto* item = list.row<UI_trialItem>(i); ++i) {
        item->m_t1->play();
        item->m_t0->play({}, 1, i * rowDelay);
    }
}

void HeroTrialView::OnStartTrialClick() {
    PATCHABLE(HeroTrialView::OnStartTrialClick);
    // Refresh() has already compared the powers and put the result into this controller. It
    // doesn't cover heroes who are away, so they are checked separately below.
    if (!mContentPane()->m_statrBtnCtrl.shows(UI_HeroTrialView::StatrBtnCtrl::ready)) return;
    const HeroRef hero = heroProxy::inst().GetHeroById(_heroId);
    if (hero && hero->state == E_HeroState::ExpeditionDispatch) return FloatTipsController::inst().ShowTips(heroIsAway);
    PvpDataProxy::inst().m_matchType = EMatchType::HeroTrial;
    BattleMainSys::inst().ShowMatchingView(false);
    PvpDataProxy::inst().MatchRegisterRqst(EMatchType::HeroTrial, _heroId);
}

void HeroTrialWinView::OnInit() {
    CloseBy({mContentPane()->m_okBtn});
    UIVfxDatas::Place(mContentPane()->m_winVfx, "ui_ray_v", {0, 0, 1}, 100);
}

void HeroTrialWinView::OnShown() {
    GamePlayController::isInBattle = false;
    SetData();
    mContentPane()->m_born->play();
}

// Refers to the stored result of the fight instead of copying it. SetData() and OnHide() both read
// it, so it has to last as long as the window.
static const FightUserInfo& finishedTrial() {
    return PvpDataProxy::inst().GameOverResult.fightUserInfo;
}

void HeroTrialWinView::SetData() {
    PATCHABLE(HeroTrialWinView::SetData);
    const int hero = finishedTrial().heroTrialId, level = finishedTrial().heroTrialLv;
    // Set here so that the list that opens next is up to date without waiting for the server's
    // hero data.
    heroProxy::inst().SetHeroTrialLevel(hero, level);
    const TrialConfig* passed = TrialConfigManager::Instance().GetHeroTrialConfig(hero, level);
    if (!passed) return Hide();
    mContentPane()->m_content->m_rewardIcon->setUrl(UIHepler::GetItemSmallIcon(passed->reward_id));
    mContentPane()->m_content->m_cardAddNum->setText(engine::format("+{0:N0}", passed->sum));
}

void HeroTrialWinView::OnHide() {
    // While all windows are being hidden, opening new ones here would work against that.
    if (uiWindowManager::inst().isHideAllWindow) return;
    BattleMainSys::inst().CloseGameOver(true, true);
    HeroSys::inst().ShowHeroView();
    HeroSys::inst().ShowHeroTrialView(finishedTrial().heroTrialId);
}

/*
 * Opens the hero windows for other code and keeps the badge of the hero tab up to date. A change
 * that could affect a level-up leads to a full recount over the collection, and the result goes
 * out as an event. No hero data is held here: it is read from heroProxy at the moment of the call.
 */
#include "client/heroes/hero_sys.h"

#include <algorithm>

#include "client/core/event_ctrl.h"
#include "client/core/game_event_type.h"
#include "client/heroes/hero_info_view.h"
#include "client/heroes/hero_level_up_view.h"
#include "client/heroes/hero_proxy.h"
#include "client/heroes/hero_trial_views.h"
#include "client/heroes/talent_proxy.h"
#include "client/lobby/main_view.h"
#include "client/player/game_data_porx.h"
#include "client/ui/ui_window_manager.h"
#include "common/messages/heroes.h"

void HeroSys::OnEnter() {
    PATCHABLE(HeroSys::OnEnter);
    m_listening.to(GameEventType::EVENT_CHECKHEROLEVELUP, this, &HeroSys::HeroLevelUpNum);
    // Cards, gold, runes and talents all decide whether a hero can level up.
    m_listening.to(heroProxy::inst().changed, this, &HeroSys::HeroLevelUpNum);
    m_listening.to(gameDataPorx::inst().changed, this, &HeroSys::HeroLevelUpNum);
    m_listening.to(TalentProxy::inst().changed, this, &HeroSys::HeroLevelUpNum);
    m_listening.to(this, &HeroSys::HeroLevelUpRspd);
}

void HeroSys::ShowHeroView() {
    PATCHABLE(HeroSys::ShowHeroView);
    // Does nothing unless the main view is showing, since the hero page is one of its views.
    if (MainView* frame = uiWindowManager::inst().Showing<MainView>())
        frame->ChangeUIView(E_MainViewRelevanceView::HERO);
}

void HeroSys::ShowHeroInfo(const HeroRef& hero) {
    PATCHABLE(HeroSys::ShowHeroInfo, hero);
    if (HeroInfoView* view = uiWindowManager::inst().ShowWindow<HeroInfoView>()) view->SetData(hero);
}

void HeroSys::HideHeroInfo() {
    PATCHABLE(HeroSys::HideHeroInfo);
    uiWindowManager::inst().HideWindow<HeroInfoView>();
}

void HeroSys::ShowHeroTrialView(int heroId) {
    PATCHABLE(HeroSys::ShowHeroTrialView, heroId);
    if (HeroTrialView* view = uiWindowManager::inst().ShowWindow<HeroTrialView>()) view->SetHeroId(heroId);
}

void HeroSys::ShowHeroTrialGameOver() {
    PATCHABLE(HeroSys::ShowHeroTrialGameOver);
    uiWindowManager::inst().ShowWindow<HeroTrialWinView>();
}

int HeroSys::GetCurCombat() const {
    PATCHABLE(HeroSys::GetCurCombat);
    return heroProxy::inst().HeroData.battleTeam.GetTeamPower();
}

int HeroSys::GetCurMaxCombat() const {
    PATCHABLE(HeroSys::GetCurMaxCombat);
    // Places without a hero are skipped and the search starts at 0: powers 900, none and 1200 give
    // 1200.
    int highest = 0;
    for (const auto& [colour, hero] : heroProxy::inst().HeroData.battleTeam.heroes)
        if (hero) highest = std::max(highest, hero->combat);
    return highest;
}

// heroProxy has handled this reply before, and stored the hero that the window shows.
void HeroSys::HeroLevelUpRspd(const GC_Hero_LevelUp_Rspd& reply) {
    PATCHABLE(HeroSys::HeroLevelUpRspd, reply);
    // The reply comes some time after the tap. Leaving here skips only the window, as heroProxy
    // has already applied the new level.
    if (reply.errorCode != 0 || uiWindowManager::inst().HasPlayerMovedOn()) return;
    uiWindowManager::inst().ShowWindow<HeroLevelUpView>();
}

void HeroSys::HeroLevelUpNum() {
    PATCHABLE(HeroSys::HeroLevelUpNum);
    const auto& heroes = heroProxy::inst().HeroData.heroes;
    // Counts the whole collection, not just the team. The event is sent even for 0, so that the
    // badge can go out: 3 ready heroes send true and 3, none send false and 0.
    const auto ready = std::ranges::count_if(heroes, [](const auto& one) { return one.second->CheckLevelUp(); });
    EventCtrl::inst().TriggerEvent(GameEventType::EVENT_SHOWRED, MainUIType::HeroUI, ready > 0,
                                   static_cast<int>(ready));
}

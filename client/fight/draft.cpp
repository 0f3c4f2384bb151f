// The draft before some fights. For each colour, the server offers two heroes, and one of the players chooses.
#include <utility>

#include "client/account/account_prox.h"
#include "client/battle/board/game_play_controller.h"
#include "client/fight/pvp_data_proxy.h"
#include "client/fight_ui/choose_hero_view.h"
#include "client/ui/ui_window_manager.h"

void PvpDataProxy::ShowChooseHeroView() {
    PATCHABLE(PvpDataProxy::ShowChooseHeroView);
    if (ChooseHeroView* view = uiWindowManager::inst().ShowWindow<ChooseHeroView>()) view->RefreshUI();
}

void PvpDataProxy::ChooseHeroToFightData() {
    PATCHABLE(PvpDataProxy::ChooseHeroToFightData);
    CG_Fight_ChooseHeroData_Rqst{.roomKey = MatchResultData.roomKey}.Send(0);
}

void PvpDataProxy::ChooseHeroToFight(int color, int heroid) {
    PATCHABLE(PvpDataProxy::ChooseHeroToFight, color, heroid);
    CG_Fight_ChooseHero_Rqst{.roomKey = MatchResultData.roomKey, .colour = color, .heroId = heroid}.Send(0);
}

// Loads the fight with the chosen teams, as soon as the draft's window has closed.
static engine::Routine fetchTeams() {
    PvpDataProxy& fight = PvpDataProxy::inst();
    const std::string room = fight.MatchResultData.roomKey;
    fight.m_IsResetBoard = true;
    co_await engine::Until([] { return !uiWindowManager::inst().IsAlreadyShowed<ChooseHeroView>(); });
    if (GamePlayController::isInBattle && fight.MatchResultData.roomKey == room) fight.Reload();
}

// Stores and shows the draft's new state. `picked` is the colour (1 to 4) of the player's new hero, or 0.
static void updateDraft(const ChooseHeroData& draft, int picked) {
    PvpDataProxy& fight = PvpDataProxy::inst();
    fight.m_CurChooseHeroData = draft;
    const bool ends = draft.isChoosing < 1;
    if (ends && std::exchange(fight.m_IsChooseHeroChallenge, false)) engine::startRoutine(fetchTeams());
    ChooseHeroView* view = uiWindowManager::inst().Showing<ChooseHeroView>();
    if (!view) return;
    picked > 0 && !ends ? view->ChooseResultCallBack(picked) : view->RefreshUI();
    if (ends) view->StopDataRqstCor();
}

void PvpDataProxy::ChooseHeroDataRpsd(const GC_Fight_ChooseHeroData_Rspd& reply) {
    PATCHABLE(PvpDataProxy::ChooseHeroDataRpsd, reply);
    if (reply.errorCode == 0) updateDraft(reply.chooseHeroData, 0);
}

// Returns the colour, 1 to 4, of the hero that the player has just chosen, or 0.
static int newPickColour(const ChooseHeroData& before, const ChooseHeroData& after) {
    static constexpr ChooseHero ChooseHeroData::*slots[] = {&ChooseHeroData::heroColour1, &ChooseHeroData::heroColour2,
                                                            &ChooseHeroData::heroColour3, &ChooseHeroData::heroColour4};
    int picked = 0;
    for (int i = 0; i < 4; ++i) {
        const ChooseHero &was = before.*slots[i], &is = after.*slots[i];
        if (was.choseHeroId != is.choseHeroId && is.userId == AccountProx::inst().getUId()) picked = i + 1;
    }
    return picked;
}

void PvpDataProxy::ChooseHeroRpsd(const GC_Fight_ChooseHero_Rspd& reply) {
    PATCHABLE(PvpDataProxy::ChooseHeroRpsd, reply);
    if (reply.errorCode == 0)
        updateDraft(reply.chooseHeroData, newPickColour(m_CurChooseHeroData, reply.chooseHeroData));
}

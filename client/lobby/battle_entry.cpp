// Searches for battles, starts them, and returns from them to the lobby.
#include "client/activities/activity_proxy.h"
#include "client/battle/board/battle_scene.h"
#include "client/battle/board/game_board_service.h"
#include "client/battle/board/game_play_controller.h"
#include "client/battle/board/pieces_spawn.h"
#include "client/battle/board/piecesprite.h"
#include "client/battle/board/play_logic.h"
#include "client/core/game_config.h"
#include "client/core/player_prefs.h"
#include "client/fight/pvp_data_proxy.h"
#include "client/fight_ui/battle_limit_view.h"
#include "client/fight_ui/exit_battle_view.h"
#include "client/fight_ui/matching_battle_view.h"
#include "client/fight_ui/playui.h"
#include "client/fight_ui/skill_info_tip_view.h"
#include "client/fight_ui/unlock_new_mode_view.h"
#include "client/guild/guild_sys.h"
#include "client/lobby/battle_main_sys.h"
#include "client/lobby/main_view.h"
#include "client/player/game_data_porx.h"
#include "client/ui/ui_window_manager.h"
#include "engine/scene/node.h"

// Returns whether the player has got all of today's fight rewards, and opens a window that says so. Players can turn
// this window off for the rest of the day.
bool BattleMainSys::IsLimited(EMatchType type) {
    PATCHABLE(BattleMainSys::IsLimited, type);
    const gameData& player = gameDataPorx::inst()._data;
    // A limit of 0 or less means that there is no limit. With a limit of 10, the player passes
    // with 9 rewards and is stopped with 10. Battles against the AI are not stopped, and neither
    // are players who turned the window off for today: for them the result is false although the
    // rewards are used up.
    const bool limited = player.fightRewardCountLimit > 0 && player.fightRewardCount >= player.fightRewardCountLimit &&
                         !GameConfig::m_IsAIBattle && !PlayerPrefsUtil::GetDailyFlag(E_DailyFlag::FightLimit);
    if (!limited) return false;
    // The window takes the place of the search: the callers that get true don't start one.
    ShowBattleLimitView(type);
    return true;
}

void BattleMainSys::ShowBattleLimitView(EMatchType type) {
    PATCHABLE(BattleMainSys::ShowBattleLimitView, type);
    if (BattleLimitView* view = uiWindowManager::inst().ShowWindow<BattleLimitView>()) view->SetMatchType(type);
}

bool BattleMainSys::ShowUnlockNewModeView() {
    PATCHABLE(BattleMainSys::ShowUnlockNewModeView);
    return uiWindowManager::inst().ShowWindow<UnlockNewModeView>() != nullptr;
}

// Either the limit window opens or the search begins, not both. When the limit applies, no request
// goes to the server.
void BattleMainSys::ShowBattleMatchingView() {
    PATCHABLE(BattleMainSys::ShowBattleMatchingView);
    if (!IsLimited(EMatchType::Fight)) ShowChallengeMatchingView(EMatchType::Fight);
}

void BattleMainSys::ShwoFreeBattleMarchingView() {
    PATCHABLE(BattleMainSys::ShwoFreeBattleMarchingView);
    if (!IsLimited(EMatchType::FreeBattle)) ShowChallengeMatchingView(EMatchType::FreeBattle);
}

// Both kinds of search end up here. The limit is not checked at this point, so a caller that wants
// the check must ask IsLimited first.
void BattleMainSys::ShowChallengeMatchingView(EMatchType type) {
    PATCHABLE(BattleMainSys::ShowChallengeMatchingView, type);
    // The type must be stored before the battle, because CloseGameOver reads m_matchType to choose
    // the screen that follows it.
    PvpDataProxy::inst().m_matchType = type;
    ActivityProxy::inst().challengeActivityData.curMathchType = type;
    ShowMatchingView(false);
    PvpDataProxy::inst().MatchRegisterRqst(type);
}

// The flag is set before the window opens, so code that runs while it opens already sees the right
// value.
void BattleMainSys::ShowMatchingView(bool isFriendlyBattleMatch) {
    PATCHABLE(BattleMainSys::ShowMatchingView, isFriendlyBattleMatch);
    _isFriendlyBattleMatch = isFriendlyBattleMatch;
    uiWindowManager::inst().ShowWindow<MatchingBattleView>();
}

static void setNodeActive(const engine::Ref<engine::Node>& node, bool on) {
    if (node) node->setActive(on);
}

void BattleMainSys::SetBattleStart() {
    PATCHABLE(BattleMainSys::SetBattleStart);
    // The scene is made for the first battle and then kept. CloseGameOver leaves it in place, and
    // later battles use it again.
    if (!m_CurBattlePrefab) m_CurBattlePrefab = makeBattleScene();
    LocalplayLogic::inst().startai = false;
    m_CurBattlePrefab->setPosition({0, 0, -24});
    m_IsInbattle = true;
    // This must come before ShowChooseHeroView at the end, or that window would be hidden together
    // with those of the lobby.
    uiWindowManager::inst().HideAllWindow(false);
    piecesSpawn& spawner = piecesSpawn::inst();
    spawner.ActiveTrans();
    m_CurBattlePrefab->setActive(true);
    GamePlayController& battle = GamePlayController::inst();
    // OnExit runs first so that the controller starts without remains of an earlier battle, even
    // if that one didn't end through CloseGameOver. After a normal end it therefore runs twice in
    // a row and must allow for that.
    battle.OnExit();
    battle.OnEnter();
    battle.SetBattleBg();
    // The battle camera replaces the UI camera. CloseGameOver switches them back, so the two
    // places must be changed together.
    setNodeActive(spawner.m_sainCamera, true);
    setNodeActive(spawner.m_UICamera, false);
    spawner.InitBoard();
    if (PvpDataProxy::inst().m_IsChooseHeroChallenge) PvpDataProxy::inst().ShowChooseHeroView();
}

// Ends the battle and then picks the next screen. With isShowMainView false it only cleans up, and
// the caller decides what the player sees next.
void BattleMainSys::CloseGameOver(bool isShowMainView, bool isShowHeroView) {
    PATCHABLE(BattleMainSys::CloseGameOver, isShowMainView, isShowHeroView);
    GamePlayController::isInBattle = m_IsInbattle = false;
    // These windows belong to the battle and would otherwise stay open over the lobby. They are
    // given by name, so the compiler won't notice if a class is renamed and this list isn't.
    for (const char* windowName : {"GiveUpView", "ExitBattleView", "ChooseHeroView", "SkillInfoTipView"})
        uiWindowManager::inst().ForceClose(windowName);
    // Without a scene no battle was set up, so there are no pieces to remove and no cameras to
    // switch. The flags and windows above are handled in either case.
    if (m_CurBattlePrefab) {
        GamePlayController::inst().OnExit();
        for (const auto& column : GameBoardService::inst().slots)
            for (const auto& view : column)
                if (view) view->OnRemove();
        piecesSpawn::inst().HideActiveTrans();
        setNodeActive(piecesSpawn::inst().m_UICamera, true);
        setNodeActive(piecesSpawn::inst().m_sainCamera, false);
    }
    if (!isShowMainView) return;
    const EMatchType type = PvpDataProxy::inst().m_matchType;
    const bool toHeroes = isShowHeroView || type == EMatchType::Training || type == EMatchType::HeroTrial;
    // This test comes before the one for the guild, so isShowHeroView wins: a GuildTeamBattle
    // closed with it leads to the heroes and skips the guild's result.
    if (toHeroes) return MainView::Open(E_MainViewRelevanceView::HERO);
    if (type != EMatchType::GuildTeamBattle) return ShowBattleMianView();
    MainView::Open(E_MainViewRelevanceView::UNION);
    GuildSys::inst().GuildTeamFightResultView();
}

void BattleMainSys::ShowRoundTip() {
    PATCHABLE(BattleMainSys::ShowRoundTip);
    const CampType camp = PvpDataProxy::inst().currPvpData.currCamp;
    playui* screen = GamePlayController::inst().ui;
    // Nothing is shown while there is no battle screen or the player has no camp yet. ShowRound
    // gets true for Camp_A and false for the other camp.
    if (screen && camp != CampType::NONE) screen->ShowRound(camp == CampType::Camp_A);
}

void BattleMainSys::OpenSkillInfoView(int id, piecesprite* piece) {
    PATCHABLE(BattleMainSys::OpenSkillInfoView, id, piece);
    if (SkillInfoTipView* view = uiWindowManager::inst().ShowWindow<SkillInfoTipView>()) view->SetSkillInfo(id, piece);
}

void BattleMainSys::HideSkillInfoView() {
    PATCHABLE(BattleMainSys::HideSkillInfoView);
    uiWindowManager::inst().HideWindow<SkillInfoTipView>();
}

// Uses the same window as OpenSkillInfoView, so HideSkillInfoView hides this text too, and so does
// CloseGameOver.
void BattleMainSys::OpenPieceInfoView(const std::string& text, piecesprite* piece) {
    PATCHABLE(BattleMainSys::OpenPieceInfoView, text, piece);
    SkillInfoTipView* view = uiWindowManager::inst().ShowWindow<SkillInfoTipView>();
    if (!view) return;
    view->Tell(text, piece);
    view->StayForAWhile();
}

void BattleMainSys::OpenExitBattleView() {
    PATCHABLE(BattleMainSys::OpenExitBattleView);
    uiWindowManager::inst().ShowWindow<ExitBattleView>();
}

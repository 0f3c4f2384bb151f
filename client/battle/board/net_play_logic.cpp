/*
 * Runs the turns of a fight whose round state comes from PvpDataProxy's refresh data. After the
 * board is set up, initEnd waits some frames, starts the first round and asks for fresh data.
 * RoundBegan announces a turn without choosing the camp itself, and CreateHero writes a hero from
 * a slot into the board data.
 */
#include "client/battle/board/game_board_service.h"
#include "client/battle/board/game_play_controller.h"
#include "client/battle/board/pieces_spawn.h"
#include "client/battle/board/play_logic.h"
#include "client/core/game_config.h"
#include "client/core/music_manager.h"
#include "client/fight/pvp_data_proxy.h"
#include "client/lobby/battle_main_sys.h"
#include "common/round/round_events.h"

void NetPlayLogic::startPractice() {
    PATCHABLE(NetPlayLogic::startPractice);
    PvpDataProxy::inst().InitNetBoardData();
}

void NetPlayLogic::initEnd() {
    PATCHABLE(NetPlayLogic::initEnd);
    constexpr int framesToSettle = 30;
    // Drops a start still pending from an earlier call, so that the round doesn't begin twice.
    m_begin.stop();
    m_begin = engine::runAfterFrames(framesToSettle, [this] {
        // The player may have left the battle during the wait.
        if (!GamePlayController::isInBattle) return;
        piecesSpawn::inst().SetMaskPosScale();
        // A fight that ended while the player was away has no turn to announce: only its end is still to be shown.
        if (PvpDataProxy::inst().RefreshData.roundData.roundState != ERoundState::RoundEnd) RoundBegan();
        PvpDataProxy::inst().FightRefreshRqst();  // without this, the player couldn't draw before the next poll
    });
}

void NetPlayLogic::RoundBegan() {
    PATCHABLE(NetPlayLogic::RoundBegan);
    PvpDataProxy& fight = PvpDataProxy::inst();
    PvpData& data = fight.currPvpData;
    ++data.currBouts;
    if (data.mEnemyInfo.hp > 0 && data.mSelfInfo.hp > 0) BattleMainSys::inst().ShowRoundTip();
    // currBouts is only a local count. The controller gets the round id from the refresh data
    // instead.
    GamePlayController::inst().changeCamp(data.currCamp, fight.RefreshData.roundData.roundId);
    if (GameConfig::m_IsAIBattle) AIBattleTest::inst().StartBattleSelect();
}

void NetPlayLogic::CreateHero(const FightSlot& slot) {
    PATCHABLE(NetPlayLogic::CreateHero, slot);
    const std::optional<BoardCell> named = BoardCell::Parse(slot.xy);
    if (!named) return;
    PvpDataProxy& fight = PvpDataProxy::inst();
    // On the rival's turn the cell is mirrored, unless the board is being reset. The steps below
    // must use this cell and not the named one.
    const BoardCell at = fight.m_IsResetBoard || fight.isSelfCamp() ? *named : named->mirrored();
    const std::shared_ptr<pieceData>& cell = fight.currPvpData.board[at.x][at.y];
    // A hero needs a piece to stand on, so a slot that points to an empty cell is ignored.
    if (!cell) return;
    auto hero = std::make_shared<pieceHeroData>();
    hero->UID = slot.heroId;
    hero->hp = slot.hp;
    hero->hpSource = slot.hpSource;
    hero->colorType = static_cast<PieceType>(slot.colour);
    // Ids 0 and 1 both mean no skill here, and 2 is the first that is kept.
    hero->_color = slot.skillId > 1 ? static_cast<PieceSkill>(slot.skillId) : PieceSkill::pieceEmpty;
    // The camp follows from the row after mirroring: the lower half of the row numbers belongs to
    // Camp_A.
    hero->campType = at.y < GameBoardService::vertical_count / 2 ? CampType::Camp_A : CampType::Camp_B;
    // The hero's cell becomes a plain piece in the hero's colour.
    cell->colorType = hero->colorType;
    cell->m_SkillType = PieceSkill::pieceEmpty;
    // Moved last, because the cell's colour is read from the hero above.
    cell->heros = std::move(hero);
}

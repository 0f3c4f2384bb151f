/*
 * Shows a fight on the client's screen while the rules run here in place of the server. The
 * constructor stops the client's own traffic, delivers the board and opens the first turn. After
 * that playLine() and waitForPlayback() take turns, because the latter also opens the next turn.
 */
#include "tests/play/scripted_fight.h"

#include "client/account/account_prox.h"
#include "client/battle/board/game_play_controller.h"
#include "client/fight/pvp_data_proxy.h"
#include "client/net/net_manager.h"
#include "common/wire/codec.h"

// The reply is encoded and parsed like one from the network, so the client's own decoding takes
// part.
static void deliver(const HttpMsgRspdBase& reply) {
    NetManager::inst().ParseMsg(
        MsgHelper::EncodeBase64String(MsgHelper::EncodeMsg(reply.GetCMD(), Codec::EncodeReply(reply))));
}

ScriptedFight::ScriptedFight(TestGame& game, std::shared_ptr<const fight::Rulebook> rules, fight::FightSetup setup,
                             const std::vector<std::string>& moves)
    : m_game(game) {
    // The id must be the account's own, by which the client can tell its player from the rival.
    setup.participants[0].userId = AccountProx::inst().getUId();
    setup.participants[1].userId = "rival";
    m_fight = std::make_unique<fight::Fight>(std::move(rules), setup, moves);
    // Old messages and HTTP go first, so that no answer of the real server mixes with the fight.
    NetManager::inst().ClearMsgQueue();
    NetManager::inst().StopHttp();
    PvpDataProxy::inst().FightDataRqst();  // an answer that nobody waits for isn't heard
    GC_Fight_Data_Rspd board;
    board.roundData = m_fight->roundData();
    for (const int seat : {0, 1})
        board.userList.push_back({.userId = setup.participants[seat].userId,
                                  .nickName = seat == 0 ? "Juniper" : "Barley",
                                  .hp = m_fight->baseHp(seat),
                                  .maxHp = m_fight->baseMaxHp(seat),
                                  .heroList = m_fight->heroes(seat)});
    board.slotList = m_fight->slots(0);
    deliver(board);
    m_game.run(3);
    openTurn();
}

void ScriptedFight::openTurn() {
    GC_Fight_Refresh_Rspd refresh;
    refresh.roundData = m_fight->roundData();
    refresh.roundData.roundState = ERoundState::Rounding;
    refresh.roundData.roundRemainTime = 45;
    refresh.roundId = refresh.roundData.roundId;
    deliver(refresh);
}

bool ScriptedFight::playLine(const std::string& line, const std::function<void()>& afterEach) {
    // Asked before play(), which can pass the turn on.
    const bool own = isOwnTurn();
    if (own) m_game.drawLine(line, afterEach);
    // If the rules refuse the line, the client hears nothing.
    if (m_fight->play(m_fight->mover(), line) != fight::Refusal::None) return false;
    if (own) {
        GC_Fight_RoundMove_Rspd reply;
        reply.roundData = m_fight->roundData();
        reply.roundEventList = m_fight->events();
        deliver(reply);
    } else {
        sendEvents();
    }
    return true;
}

void ScriptedFight::sendEvents() {
    GC_Fight_Refresh_Rspd refresh;
    refresh.roundData = m_fight->roundData();
    refresh.roundId = refresh.roundData.roundId;
    refresh.roundEventList = m_fight->events();
    deliver(refresh);
}

bool ScriptedFight::waitForPlayback() {
    // A reference to the client's live list, which empties as the events are shown.
    const std::vector<RoundEvent>& waiting = PvpDataProxy::inst().RefreshData.roundEventList;
    if (!m_game.waitFor([&] { return waiting.empty(); }, 120)) return false;
    if (!m_fight->isOver()) openTurn();
    return true;
}

std::vector<std::string> ScriptedFight::findDifferences() {
    return findBoardDifferences(m_game, {m_fight->slots(0), m_fight->baseHp(0), m_fight->baseHp(1), 0});
}

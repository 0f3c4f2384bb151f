/*
 * Steers a client through a fight and compares what it holds with the server's board whenever it
 * comes to rest. playToEnd repeats playRound, which waits for a quiet board, lets compare note the
 * differences and then draws what longestLine finds if input is open. The state is read from the
 * PvpDataProxy and GamePlayController singletons, so the battle has to be open first, through
 * findRival or otherwise: without one the fight counts as over.
 */
#include "tests/play/fight_player.h"

#include <algorithm>

#include "client/account/account_prox.h"
#include "client/battle/board/game_play_controller.h"
#include "client/fight/pvp_data_proxy.h"
#include "client/lobby/battle_main_sys.h"
#include "common/round/round_events.h"

static constexpr int columns = 5, half = 5;

static bool isOver() {
    return PvpDataProxy::inst().isOver || !GamePlayController::isInBattle;
}
static bool isQuiet() {
    const PvpDataProxy& fight = PvpDataProxy::inst();
    return fight.RefreshData.roundEventList.empty() && !fight.m_IsResetBoard;
}

bool FightPlayer::findRival() {
    BattleMainSys::inst().ShowBattleMatchingView();
    return m_game.waitFor([] { return GamePlayController::isInBattle; }, 60);
}

namespace {
struct Search {
    const Board& board;
    PieceType colour = PieceType::pieceCommon;
    std::vector<BoardCell> line = {}, best = {};
    int steps = 0;

    // Depth-first search with undo. A wild piece fits any line and leaves the colour open, so
    // after a wild one and a 2 the next may be wild or 2, but not 3. The step limit counts refused
    // calls too and is shared by the whole search from one start; past it, the best line so far
    // stands.
    void follow(int x, int y) {
        if (++steps > 3000 || x < 0 || x >= columns || y < 0 || y >= half) return;
        const auto& cell = board[static_cast<size_t>(x)][static_cast<size_t>(y)];
        if (!cell || std::ranges::count(line, BoardCell{x, y}) > 0) return;
        const bool wild = cell->colorType == PieceType::pieceCommon;
        if (!wild && colour != PieceType::pieceCommon && cell->colorType != colour) return;
        const PieceType before = colour;
        if (!wild) colour = cell->colorType;
        line.push_back({x, y});
        // The first of several equally long lines stays. Wild pieces alone settle no colour and
        // don't count as a line.
        if (line.size() > best.size() && colour != PieceType::pieceCommon) best = line;
        for (int dx = -1; dx <= 1; ++dx)
            for (int dy = -1; dy <= 1; ++dy)
                if (dx || dy) follow(x + dx, y + dy);
        line.pop_back();
        // After a wild start the next branch may take another colour, so this one has to be
        // undone.
        colour = before;
    }
};
}  // namespace

std::string FightPlayer::longestLine() const {
    std::vector<BoardCell> best;
    for (int x = 0; x < columns; ++x) {
        for (int y = 0; y < half; ++y) {
            Search search{PvpDataProxy::inst().currPvpData.board};
            search.follow(x, y);
            if (search.best.size() > best.size()) best = search.best;
        }
    }
    std::string text;
    for (const BoardCell& cell : best)
        text += (text.empty() ? "" : ",") + std::to_string(cell.x) + "_" + std::to_string(cell.y);
    return text;
}

// Both sides are compared as this text. Skills 0 and 1 are left out and so count as the same, and
// hp appears with a hero alone: (2, 0, 9, 1) gives "2".
static std::string nameOf(int colour, int hero, int hp, int skill) {
    return std::to_string(colour) + (hero ? " hero " + std::to_string(hero) + " hp " + std::to_string(hp) : "") +
           (skill > 1 ? " skill " + std::to_string(skill) : "");
}

void FightPlayer::compare() {
    const PvpDataProxy& fight = PvpDataProxy::inst();
    const server::Server::Board there = m_game.server().boardOf(AccountProx::inst().getUId());
    // A server that is at another batch, or a board still in motion, would give false differences.
    // Such rounds don't count as compared.
    if (there.slots.empty() || there.batch != fight.RefreshData.roundData.roundEventId || !isQuiet()) return;
    ++compared;
    const auto differ = [this](const std::string& what) {
        differences.push_back("round " + std::to_string(rounds) + ": " + what);
    };
    for (const FightSlot& slot : there.slots) {
        const BoardCell at = BoardCell::Parse(slot.xy).value_or(BoardCell());
        const auto& cell = fight.currPvpData.board[static_cast<size_t>(at.x)][static_cast<size_t>(at.y)];
        const bool hero = slot.spriteType == static_cast<int>(ESpriteType::Hero);
        const bool skilled = slot.spriteType == static_cast<int>(ESpriteType::Skill);
        const int colour = slot.spriteType == static_cast<int>(ESpriteType::CommonPiece) ? 0 : slot.colour;
        const std::string is = nameOf(colour, hero ? slot.heroId : 0, slot.hp, skilled ? slot.skillId : 0);
        const std::string shown = !cell
                                      ? "nothing"
                                      : nameOf(static_cast<int>(cell->colorType), cell->heros ? cell->heros->UID : 0,
                                               cell->heros ? cell->heros->hp : 0, static_cast<int>(cell->m_SkillType));
        if (is != shown) differ(slot.xy + " is " + is + ", shown " + shown);
    }
    const auto base = [&](const char* whose, int is, int shown) {
        if (is != shown)
            differ(std::string(whose) + " base is " + std::to_string(is) + ", shown " + std::to_string(shown));
    };
    base("own", there.ownHp, fight.currPvpData.mSelfInfo.hp);
    base("rival's", there.rivalHp, fight.currPvpData.mEnemyInfo.hp);
}

bool FightPlayer::playRound() {
    const GamePlayController& battle = GamePlayController::inst();
    const PvpDataProxy& fight = PvpDataProxy::inst();
    // A copy, so that a higher roundId later shows that the game went on without a line from the
    // player.
    const int round = fight.RefreshData.roundData.roundId;
    const auto goesOn = [&] {
        return isOver() || (isQuiet() && (battle.canInput || fight.RefreshData.roundData.roundId > round));
    };
    if (!m_game.waitFor(goesOn, 90)) return false;
    if (isOver()) return true;
    ++rounds;
    m_game.run(0.1);
    if (m_game.hasServer()) compare();
    if (battle.canInput) m_game.draw(longestLine());
    return true;
}

bool FightPlayer::playToEnd() {
    constexpr int longestFight = 150;
    // Counts from the rounds already played: with 4 behind it, the limit is 154.
    for (const int end = rounds + longestFight; rounds < end && !isOver();)
        if (!playRound()) return false;
    return isOver();
}

/*
 * Plays whole fights through the client and checks its board against the server's on the way. A
 * fight starts with the search for a rival, after which rounds are played until the client reports
 * the end. In each round the bot waits until the events of the last one have been shown, compares
 * the boards if the server is at hand, and draws a line when input is allowed. The lines come from
 * a search over the player's half. Counters and found differences add up over all fights of a bot.
 */
#include "tests/play/fight_bot.h"

#include <algorithm>

#include "client/account/account_prox.h"
#include "client/battle/board/game_board_service.h"
#include "client/battle/board/game_play_controller.h"
#include "client/battle/board/hero_base.h"
#include "client/battle/board/piecesprite.h"
#include "client/fight/pvp_data_proxy.h"
#include "client/lobby/battle_main_sys.h"
#include "client/ui/ui_window_manager.h"
#include "common/round/round_events.h"
#include "engine/scene/node.h"
#include "engine/scene/world_text.h"

// The player's half covers x and y from 0 to 4, and lines are searched only there.
static constexpr int columns = 5, rowsOfHalf = 5;

static bool isOver() {
    return PvpDataProxy::inst().isOver || !GamePlayController::isInBattle;
}
// Quiet means that no round events wait to be shown and the board is not being reset. Before that,
// the model and the screen may rightly differ from the server.
static bool isQuiet() {
    const PvpDataProxy& fight = PvpDataProxy::inst();
    return fight.RefreshData.roundEventList.empty() && !fight.m_IsResetBoard;
}

server::InjectedFaults FightBot::badNetwork(unsigned seed) {
    return {.delayShare = 0.05,
            .delaySeconds = 0.2,
            .dropShare = 0.03,
            .httpErrorShare = 0.03,
            .emptyShare = 0.02,
            .repeatShare = 0.03,
            .cutShare = 0.02,
            .garbleShare = 0.02,
            .strayPushShare = 0.02,
            .seed = seed};
}

// Every type except the normal fight needs the "enter" command before its matching window is
// opened. A found fight adds 1 to `fights`, which countBoardReloads relies on.
bool FightBot::findRival(EMatchType type) {
    if (type != EMatchType::Fight) m_game.runDebugCommands({"enter " + std::to_string(static_cast<int>(type))});
    if (type == EMatchType::Fight)
        BattleMainSys::inst().ShowBattleMatchingView();
    else
        BattleMainSys::inst().ShowChallengeMatchingView(type);
    // After the day's last reward the game asks whether to fight without one.
    if (m_game.shows("BattleLimitView")) m_game.tap("BattleLimitView/okBtn");
    const bool found = m_game.waitFor([] { return GamePlayController::isInBattle; }, 90);
    fights += found;
    return found;
}

// Each fight loads its board once, and whatever goes beyond that is a reload: 5 requests in 3
// fights are 2 reloads. Fights that were not started by findRival would be counted as reloads.
int FightBot::countBoardReloads() const {
    return m_game.server().requestCount(CG_Fight_Data_Rqst::wCmd) - fights;
}

bool canDraw() {
    return GamePlayController::isInBattle && GamePlayController::inst().canInput && PvpDataProxy::inst().isSelfCamp();
}

void forceOutcome(const char* outcome) {
    CG_Fight_GmCmd_Rqst{.cmd = outcome}.Send(0);
}

void returnToLobby(TestGame& game) {
    game.run(6);
    BattleMainSys::inst().CloseGameOver(true, false);
    uiWindowManager::inst().HideWindow("GameOverView");
    game.run(0.2);
}

// After a failure the game stays where it is, so that the caller can still look at the screen.
bool FightBot::playFight(EMatchType type) {
    if (!findRival(type) || !playToEnd()) return false;
    returnToLobby(m_game);
    return true;
}

namespace {
// Searches depth first for the longest line from one cell. `line` and `colour` describe the
// present path and are put back on the way out, while `best` keeps the longest path so far.
struct Search {
    const Board& board;
    PieceType colour = PieceType::pieceCommon;
    std::vector<BoardCell> line = {}, best = {};
    int steps = 0;

    void follow(int x, int y) {
        // Calls for unusable cells count as steps too. After 3000 the search ends with the best
        // line found until then, which keeps a board full of matching pieces from taking too long.
        // The range is checked before the board is read.
        if (++steps > 3000 || x < 0 || x >= columns || y < 0 || y >= rowsOfHalf) return;
        const auto& cell = board[static_cast<size_t>(x)][static_cast<size_t>(y)];
        if (!cell || std::ranges::count(line, BoardCell{x, y}) > 0) return;
        const bool wild = cell->colorType == PieceType::pieceCommon;
        // Common pieces fit every colour, and the first coloured piece decides for the line.
        // Common, red, common, red is allowed, but a blue piece after that is not.
        if (!wild && colour != PieceType::pieceCommon && cell->colorType != colour) return;
        const PieceType before = colour;
        if (!wild) colour = cell->colorType;
        line.push_back({x, y});
        // A line of nothing but common pieces has no colour yet and is not kept.
        if (line.size() > best.size() && colour != PieceType::pieceCommon) best = line;
        for (int dx = -1; dx <= 1; ++dx)
            for (int dy = -1; dy <= 1; ++dy)
                if (dx || dy) follow(x + dx, y + dy);
        line.pop_back();
        colour = before;
    }
};
}  // namespace

// Returns the longest line from each cell of the player's half.
static std::vector<std::vector<BoardCell>> longestLines() {
    std::vector<std::vector<BoardCell>> lines;
    for (int x = 0; x < columns; ++x) {
        for (int y = 0; y < rowsOfHalf; ++y) {
            // A new search for every cell gives each its own 3000 steps and an undecided colour.
            Search search{PvpDataProxy::inst().currPvpData.board};
            search.follow(x, y);
            lines.push_back(search.best);
        }
    }
    return lines;
}

static std::string joinCells(const std::vector<BoardCell>& line) {
    std::string text;
    for (const BoardCell& cell : line)
        text += (text.empty() ? "" : ",") + std::to_string(cell.x) + "_" + std::to_string(cell.y);
    return text;
}

std::string FightBot::longestLine() const {
    // There is one entry for each of the 25 cells, so the list is never empty, as max requires. Of
    // several lines of equal length the first one wins.
    return joinCells(std::ranges::max(longestLines(), {}, &std::vector<BoardCell>::size));
}

std::string FightBot::randomLine() {
    constexpr size_t shortest = 3;
    std::vector<std::vector<BoardCell>> lines = longestLines();
    std::erase_if(lines, [](const auto& line) { return line.size() < shortest; });
    if (lines.empty()) return "";
    std::vector<BoardCell>& line = lines[m_random() % lines.size()];
    // Keeps the beginning of the line, whose cells remain neighbours. For 7 cells the new length
    // is 3 plus 0 to 4. As shorter lines are gone, the divisor is at least 1.
    line.resize(shortest + m_random() % (line.size() - shortest + 1));
    return joinCells(line);
}

// Both boards are put into words by this function, so that equal texts mean equal pieces, such as
// "2 hero 20005 hp 300". A skill of 0 or 1 is left out, so both count as no skill.
static std::string describePiece(int colour, int hero, int hp, int skill) {
    return std::to_string(colour) + (hero ? " hero " + std::to_string(hero) + " hp " + std::to_string(hp) : "") +
           (skill > 1 ? " skill " + std::to_string(skill) : "");
}

// Returns what is wrong with the view of a cell, compared with the client's model, or an empty text.
static std::string findWrongView(const BoardCell& at) {
    const auto& cell = PvpDataProxy::inst().currPvpData.board[static_cast<size_t>(at.x)][static_cast<size_t>(at.y)];
    const piecesprite* view = GameBoardService::inst().GetPiecespriteByPos(at.x, at.y);
    if (!cell || !view) return cell ? "has no view" : "";
    if (cell->heros && !view->GetContainsHeroObj()) return "has no figure";
    if (cell->heros && view->iconTransform->active() && view->iconTransform->localScale().x > 0)
        return "shows a piece behind the hero";
    if (!cell->heros && view->GetContainsHeroObj()) return "has a figure left over";
    const std::string hp = cell->heros ? std::to_string(cell->heros->hp) : "";
    if (cell->heros && view->hptext->text() != hp) return "shows " + view->hptext->text() + " for " + hp;
    if (!cell->heros && (view->type() != cell->colorType || isSkill(view->color()) != isSkill(cell->m_SkillType)))
        return "shows another piece";
    if (!cell->heros && view->iconTransform->localScale().x < 1) return "hides its piece";
    if (cell->heros && view->HeroObj->node()->localScale().x != 1) return "shows the hero in another size";
    if (!view->AddHpAni->text().empty()) return "still shows " + view->AddHpAni->text();
    return "";
}

std::vector<std::string> findBoardDifferences(TestGame& game, const server::Server::Board& expected) {
    std::vector<std::string> all;
    const PvpData& fight = PvpDataProxy::inst().currPvpData;
    for (const FightSlot& slot : expected.slots) {
        const BoardCell at = BoardCell::Parse(slot.xy).value_or(BoardCell());
        const auto& cell = fight.board[static_cast<size_t>(at.x)][static_cast<size_t>(at.y)];
        const bool hero = slot.spriteType == ESpriteType::Hero;
        const bool skilled = slot.spriteType == ESpriteType::Skill;
        // The client's number for a common piece is 0, so the server's colour is not used for
        // these.
        const int colour = slot.spriteType == ESpriteType::CommonPiece ? 0 : slot.colour;
        const std::string is = describePiece(colour, hero ? slot.heroId : 0, slot.hp, skilled ? slot.skillId : 0);
        const std::string shown =
            !cell ? "nothing"
                  : describePiece(static_cast<int>(cell->colorType), cell->heros ? cell->heros->UID : 0,
                                  cell->heros ? cell->heros->hp : 0, static_cast<int>(cell->m_SkillType));
        if (is != shown) all.push_back(slot.xy + " is " + is + ", shown " + shown);
        // Hit points on the screen count up or down for a moment.
        constexpr double settled = 2;
        // The model is compared at once, but the view gets up to two seconds for each cell. If it
        // is still wrong, the next line asks again to name the present fault.
        if (!game.waitFor([&] { return findWrongView(at).empty(); }, settled))
            all.push_back(slot.xy + " " + findWrongView(at));
    }
    const auto base = [&](const char* side, int is, int shown) {
        if (is != shown)
            all.push_back(std::string(side) + " base is " + std::to_string(is) + ", shown " + std::to_string(shown));
    };
    base("own", expected.ownHp, fight.mSelfInfo.hp);
    base("rival's", expected.rivalHp, fight.mEnemyInfo.hp);
    return all;
}

void FightBot::compareBoards() {
    const PvpDataProxy& fight = PvpDataProxy::inst();
    const server::Server::Board expected = m_game.server().boardSeenBy(AccountProx::inst().getUId());
    // Boards can be compared only if both sides are at the same batch of events and the client has
    // finished showing it. Otherwise the round is skipped without a difference, and comparedBoards
    // tells how many were really compared.
    if (expected.slots.empty() || expected.batch != fight.RefreshData.roundData.roundEventId || !isQuiet()) return;
    ++comparedBoards;
    for (const std::string& one : findBoardDifferences(m_game, expected))
        differences.push_back("round " + std::to_string(rounds) + ": " + one);
}

bool FightBot::playRound() {
    const GamePlayController& battle = GamePlayController::inst();
    const PvpDataProxy& fight = PvpDataProxy::inst();
    const int round = fight.RefreshData.roundData.roundId;
    const auto canContinue = [&] {
        // In the rival's turn there is no input, so a higher round number than at the start also
        // ends the wait.
        return isOver() || (isQuiet() && (battle.canInput || fight.RefreshData.roundData.roundId > round));
    };
    if (!m_game.waitFor(canContinue, 90)) return false;
    if (isOver()) return true;
    ++rounds;
    m_game.run(0.1);
    if (m_game.hasServer()) compareBoards();
    // Asked again here, since the comparison lets the game run on and the turn may be over.
    if (battle.canInput) m_game.drawLine(m_drawsRandomLines ? randomLine() : longestLine());
    return true;
}

bool FightBot::playToEnd() {
    constexpr int longestFight = 150;
    // The limit counts from the present number, because `rounds` goes on over several fights:
    // starting at 40, it ends at 190. If the fight is still on then, the result is false.
    for (const int end = rounds + longestFight; rounds < end && !isOver();)
        if (!playRound()) return false;
    return isOver();
}

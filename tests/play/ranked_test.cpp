// Fights against the server, from the search to the result. After each turn both boards must be the same.
#include <algorithm>
#include <cstdlib>
#include <map>

#include "client/account/account_prox.h"
#include "client/battle/board/game_play_controller.h"
#include "client/fight/pvp_data_proxy.h"
#include "client/lobby/battle_main_proxy.h"
#include "client/lobby/battle_main_sys.h"
#include "client/player/game_data_porx.h"
#include "common/messages/player.h"
#include "engine/toolkit/widget.h"
#include "tests/play/play_test.h"
#include "tests/server/caller.h"

namespace {

// A few pieces that fit, longer lines first.
class LineFinder {
  public:
    std::string find() {
        for (int cell = 0; cell < 25; ++cell) go(cell % 5, cell / 5, PieceType::pieceCommon);
        std::string text;
        for (const auto& [x, y] : m_best)
            text += (text.empty() ? "" : ",") + std::to_string(x) + "_" + std::to_string(y);
        return text;
    }

  private:
    void go(int x, int y, PieceType colour) {
        if (x < 0 || y < 0 || x > 4 || y > 4 || m_best.size() >= 5) return;
        const auto& cell = PvpDataProxy::inst().currPvpData.board[static_cast<size_t>(x)][static_cast<size_t>(y)];
        const bool isWild = cell && cell->colorType == PieceType::pieceCommon;
        const bool fits = isWild || colour == PieceType::pieceCommon || (cell && cell->colorType == colour);
        if (!cell || !fits || std::ranges::count(m_line, std::pair{x, y})) return;
        m_line.emplace_back(x, y);
        const PieceType next = isWild ? colour : cell->colorType;
        if (next != PieceType::pieceCommon && m_line.size() >= 3 && m_line.size() > m_best.size()) m_best = m_line;
        for (int dx = -1; dx <= 1; ++dx)
            for (int dy = -1; dy <= 1; ++dy) go(x + dx, y + dy, next);
        m_line.pop_back();
    }
    std::vector<std::pair<int, int>> m_line, m_best;
};

// "colour/hero:hp" of each cell.
std::map<std::string, std::string> shownBoard() {
    std::map<std::string, std::string> cells;
    const Board& board = PvpDataProxy::inst().currPvpData.board;
    for (int x = 0; x < 5; ++x)
        for (int y = 0; y < 10; ++y) {
            const auto& cell = board[static_cast<size_t>(x)][static_cast<size_t>(y)];
            std::string& text = cells[std::to_string(x) + "_" + std::to_string(y)];
            if (!cell) continue;
            text = std::to_string(static_cast<int>(cell->colorType));
            if (isSkill(cell->m_SkillType)) text += "/" + std::to_string(static_cast<int>(cell->m_SkillType));
            if (cell->heros) text += "/" + std::to_string(cell->heros->UID) + ":" + std::to_string(cell->heros->hp);
        }
    return cells;
}

// Another connection of the same login.
Caller sameLogin(Practice& game) {
    Caller same(game.server());
    same.token = AccountProx::inst().account.token;
    return same;
}

void strengthenHeroes(Practice& game) {
    for (const int hero : {20002, 20003, 20010, 20016})
        for (int level = 1; level < 12; ++level) sameLogin(game).debug("hero " + std::to_string(hero));
}

std::map<std::string, std::string> serversBoard(Practice& game) {
    CG_Fight_Data_Rqst request;
    request.roomKey = PvpDataProxy::inst().MatchResultData.roomKey;
    std::map<std::string, std::string> cells;
    std::vector<FightSlot> slots;
    while (slots.empty()) slots = sameLogin(game).ask<GC_Fight_Data_Rspd>(request).slotList;
    for (const FightSlot& slot : slots) {
        std::string& text = cells[slot.xy];
        text = std::to_string(slot.spriteType == 1 ? 0 : slot.colour);
        if (slot.spriteType == 3) text += "/" + std::to_string(slot.skillId);
        if (slot.spriteType == 2) text += "/" + std::to_string(slot.heroId) + ":" + std::to_string(slot.hp);
    }
    return cells;
}

bool mayDraw() {
    return GamePlayController::isInBattle && GamePlayController::inst().canInput && PvpDataProxy::inst().isSelfCamp();
}
bool isOver() {
    return PvpDataProxy::inst().isOver;
}

// Draws lines until somebody has won.
void playToTheEnd(Practice& game) {
    BattleMainSys::inst().ShowBattleMatchingView();
    ASSERT_TRUE(game.waitFor([] { return GamePlayController::isInBattle; }, 60)) << "nobody to fight with";
    int turns = 0;
    while (game.waitFor([] { return mayDraw() || isOver(); }, 200) && !isOver()) {
        ++turns;
        ASSERT_EQ(shownBoard(), serversBoard(game)) << "turn " << turns;
        const std::string line = LineFinder().find();
        ASSERT_FALSE(line.empty());
        game.draw(line);
        ASSERT_TRUE(game.waitFor([] { return !mayDraw(); }, 5)) << "the line " << line << " wasn't taken";
    }
    ASSERT_TRUE(isOver()) << "turn " << turns;
    ASSERT_TRUE(game.waitFor([&] { return game.shows("GameOverView"); }, 60));
}

}  // namespace

// What the player has reached: the first rank with its few heroes, and one where every skill is met.
class RankedFight : public PlayTest, public testing::WithParamInterface<int> {};

// RANKED_SEED=7 plays that one.
TEST_P(RankedFight, KeepsBothBoardsEqualToItsEnd) {
    const char* chosen = std::getenv("RANKED_SEED");
    const auto seed = static_cast<unsigned>(chosen ? std::atoi(chosen) : 1);
    Practice& game = start({.server = [&](server::Options& options) {
        options.seed = seed;
        options.debug = true;
    }});
    ASSERT_TRUE(game.enterGame());
    if (GetParam() > 0) {
        sameLogin(game).debug("cup " + std::to_string(GetParam()));
        sameLogin(game).debug("exp " + std::to_string(GetParam() * 2));
        strengthenHeroes(game);
        CG_User_Data_Rqst().Send(0);
        ASSERT_TRUE(game.waitFor([] { return gameDataPorx::inst()._data.cup == GetParam(); }));
    }
    const int cups = gameDataPorx::inst()._data.cup;
    playToTheEnd(game);
    EXPECT_EQ(gameDataPorx::inst()._data.cup, cups + PvpDataProxy::inst().GameOverResult.cup);
}

INSTANTIATE_TEST_SUITE_P(Cups, RankedFight, testing::Values(0, 2500));

TEST_F(PlayTest, AFightGoesOnOverABadNetwork) {
    const char* chosen = std::getenv("RANKED_SEED");
    const auto seed = static_cast<unsigned>(chosen ? std::atoi(chosen) : 1);
    Practice& game = start({.server = [&](server::Options& options) { options.seed = seed; }});
    ASSERT_TRUE(game.enterGame());
    game.server().misbehave(
        {.dropShare = 0.15, .httpErrorShare = 0.05, .emptyShare = 0.05, .repeatShare = 0.1, .seed = seed});
    playToTheEnd(game);
}

TEST_F(PlayTest, WhoGivesUpMaySaveHisCupsAndFightAgain) {
    Practice& game = start({.server = [](server::Options& options) { options.debug = true; }});
    ASSERT_TRUE(game.enterGame());
    sameLogin(game).debug("cup 500");
    // Whose base doesn't fall in the first rounds, and who leaves the rival's standing.
    sameLogin(game).debug("exp 20000");
    CG_User_Data_Rqst().Send(0);
    const int& cups = gameDataPorx::inst()._data.cup;
    ASSERT_TRUE(game.waitFor([&] { return cups == 500; }));
    BattleMainSys::inst().ShowBattleMatchingView();
    const auto mayGiveUp = [&game] {
        const ui::Widget* button = game.find("GiveUpView/giveupBtn");
        return button && !button->greyed();
    };
    // Not in the first round.
    // He watches until then: his turn ends by itself.
    ASSERT_TRUE(game.waitFor(mayGiveUp, 200));
    ASSERT_TRUE(game.tap("GiveUpView/settingBtn") && game.tap("GiveUpView/giveupBtn") &&
                game.tap("MsgBoxView/double_okBtn"));
    ASSERT_TRUE(game.waitFor([&] { return game.shows("GameOverView/lost_title"); }, 60));
    game.run(2);
    EXPECT_LT(cups, 500);
    ASSERT_TRUE(game.tap("GameOverView/adBtn"));
    ASSERT_TRUE(game.waitFor([&] { return cups == 500; }));
    game.run(3);
    EXPECT_EQ(game.text("GameOverView/content/jb_total"), "500");
    ASSERT_TRUE(game.tap("GameOverView/sureBtn"));
    EXPECT_TRUE(game.shows("MainView"));
    BattleMainSys::inst().ShowBattleMatchingView();
    EXPECT_TRUE(game.waitFor([] { return GamePlayController::isInBattle; }, 60));
}

TEST_F(PlayTest, AnAdvertMultipliesTheGoldOfAWonFight) {
    Practice& game = start({.server = [&](server::Options& options) {
        options.seed = 1;
        options.debug = true;
    }});
    ASSERT_TRUE(game.enterGame());
    // Strong enough to win.
    strengthenHeroes(game);
    playToTheEnd(game);
    ASSERT_TRUE(PvpDataProxy::inst().isWin);
    const PvpDataProxy& fight = PvpDataProxy::inst();
    const int gold = gameDataPorx::inst()._data.coin;
    game.run(3);
    ASSERT_TRUE(game.shows("GameOverView/adBtn"));
    ASSERT_TRUE(game.tap("GameOverView/adBtn"));
    ASSERT_TRUE(game.waitFor([&] { return !game.shows("GameOverView/adBtn"); }));
    EXPECT_EQ(gameDataPorx::inst()._data.coin, gold + fight.GameOverResult.coin * (fight.Multiple - 1));

    // Its chest stands in the lobby, beside the first one.
    ASSERT_TRUE(game.tap("GameOverView/sureBtn"));
    const BattleMainProxy& lobby = BattleMainProxy::inst();
    EXPECT_TRUE(game.waitFor([&] { return lobby.GetBattleChestByPosition(1)->chestId != 0; }, 10));
}

TEST_F(PlayTest, HeroesAreDraftedBeforeSomeFights) {
    Practice& game = start();
    ASSERT_TRUE(game.enterGame());
    BattleMainSys::inst().ShowChallengeMatchingView(EMatchType::ChooseHero);
    ASSERT_TRUE(game.waitFor([&] { return game.shows("ChooseHeroView"); }));
    int picks = 0;
    while (game.waitFor([&] { return game.shows("ChooseHeroView/leftHero") || !game.shows("ChooseHeroView"); }) &&
           game.shows("ChooseHeroView")) {
        ASSERT_TRUE(game.tap("ChooseHeroView/leftHero"));
        ++picks;
        game.run(3);
    }
    EXPECT_EQ(picks, 2);
    EXPECT_TRUE(game.waitFor(mayDraw, 60));
}

// Windows of a fight, from the search for a rival to the result. Many screenshots continue the same fight.
#include "client/account/account_prox.h"
#include "client/battle/board/game_play_controller.h"
#include "client/config/text_id.h"
#include "client/fight/pvp_data_proxy.h"
#include "client/fight_ui/choose_hero_view.h"
#include "client/fight_ui/game_over_view.h"
#include "client/fight_ui/give_up_view.h"
#include "client/lobby/battle_main_proxy.h"
#include "client/lobby/battle_main_sys.h"
#include "client/player/game_data_porx.h"
#include "client/ui/float_tips_controller.h"
#include "client/ui/ui_window_manager.h"
#include "tests/play/fight_bot.h"
#include "tools/windows/windows.h"

// Returns without waiting for a rival, so the screenshot can catch the search itself.
static void searchRival(TestGame&) {
    BattleMainSys::inst().ShowBattleMatchingView();
}

static void findRivalOnScreen(TestGame& game) {
    searchRival(game);
    // The list of heroes in the matching window is the sign that a rival has been found.
    game.waitFor("MatchingBattleView/s_herolist", 60);
}

// Plays until it is the player's turn and heroes are on the board. The rival has the same heroes, so the fight takes
// long enough. If it ends all the same, starts another.
static void playToOwnTurn(TestGame& game) {
    FightBot player(game);
    const auto isOver = [] { return PvpDataProxy::inst().isOver; };
    for (int fight = 0; fight < 5; ++fight) {
        // A fight that is still running is continued as it is. Only a newly found one gets four
        // rounds first, which bring heroes onto the board.
        if (!GamePlayController::isInBattle && player.findRival(EMatchType::Mirror))
            for (int round = 0; round < 4; ++round) player.playRound();
        // Also ends when the fight is over, because the player's turn would then not come and the
        // wait would last its full 60 seconds.
        game.waitFor([&] { return canDraw() || isOver(); }, 60);
        if (!isOver()) return;
        // Leaves the finished fight, so that the next pass can look for a rival. After five fights
        // the loop gives up.
        returnToLobby(game);
    }
}

static void openFightMenu(TestGame& game) {
    playToOwnTurn(game);
    uiWindowManager::inst().ShowWindow<GiveUpView>();
    // Gives the window a moment to appear before its button is tapped.
    game.run(0.2);
    game.tap("GiveUpView/settingBtn");
}

static void showGiveUpQuestion(TestGame& game) {
    openFightMenu(game);
    game.run(0.5);
    // Only taps the button in the window. The fight itself is given up by giveUp, which goes
    // through the proxy.
    game.tap("GiveUpView/giveupBtn");
}

static void giveUp(TestGame& game) {
    PvpDataProxy::inst().GiveUpToFight();
    // Giving up takes effect later, so callers can rely on the battle flag only after this wait.
    game.waitFor([] { return !GamePlayController::isInBattle; }, 60);
}

// Does nothing outside a battle, so it can be called before any scene that needs the lobby. It is
// not static, as other files may call it too.
void leaveFight(TestGame& game) {
    if (!GamePlayController::isInBattle) return;
    giveUp(game);
    returnToLobby(game);
    // Windows may still come up after the return to the lobby. They get three seconds, so that
    // closeAll finds them.
    game.run(3);
    FeatureWindows::closeAll(game);
}

// Starts a fight. If another is still running, gives it up first.
static void startNewFight(TestGame& game, EMatchType type) {
    leaveFight(game);
    FightBot(game).findRival(type);
    // Returns with the player able to draw, so callers can act on the board at once.
    game.waitFor(canDraw, 60);
}

// Gives up a ranked fight, because fights of a timed mode end with the progress of its run.
static void giveUpRankedFight(TestGame& game) {
    startNewFight(game, EMatchType::Fight);
    giveUp(game);
}

static void chooseHeroes(TestGame&) {
    // The real uid marks which choices belong to the player; the others carry the text "rival".
    const std::string own = AccountProx::inst().getUId();
    // Each colour lists two heroes to choose from, who chooses, and the hero taken, with 0 for a
    // choice still open. So colours 1 and 2 are decided (20005 and 20018), while 3 and 4 are not,
    // and 24 of 30 remain on the timer.
    PvpDataProxy::inst().m_CurChooseHeroData = {.isChoosing = 1,
                                                .chooseRemainTime = 24,
                                                .remainTimeLimit = 30,
                                                .heroColour1 = {20002, 20005, own, 20005},
                                                .heroColour2 = {20003, 20018, "rival", 20018},
                                                .heroColour3 = {20010, 20015, own, 0},
                                                .heroColour4 = {20016, 20024, "rival", 0}};
    // The data is set before the window is shown, and RefreshUI then draws it from that data.
    uiWindowManager::inst().ShowWindow<ChooseHeroView>()->RefreshUI();
}

// Shows the description of a hero on the board.
static void showHeroDescription(TestGame& game) {
    // A turn of the player's own is needed, as the description is brought up by drawing on the
    // board.
    playToOwnTurn(game);
    // Takes the first cell that has a hero and skips null cells. The line drawn consists of that
    // one cell: x 2 and y 3 give "2_3". If there is no hero, nothing is drawn.
    for (const auto& column : PvpDataProxy::inst().currPvpData.board)
        for (const auto& cell : column)
            if (cell && cell->heros) return game.drawLine(std::to_string(cell->x) + "_" + std::to_string(cell->y));
}

// Shows a hint that the board gives only once.
static void showBoardHint(TestGame& game) {
    static const TextId skillPieces = 70021;
    playToOwnTurn(game);
    FloatTipsController::inst().ShowTips(skillPieces);
}

// Misses turns in a new fight. In an older one, the rival could win before the last chance.
static void waitForLastChance(TestGame& game) {
    startNewFight(game, EMatchType::Mirror);
    // Nothing is drawn meanwhile, so the turns run out by themselves. Both conditions must hold at
    // once: the flag alone could already be set while it is the rival's turn.
    game.waitFor([] { return canDraw() && PvpDataProxy::inst().RefreshData.roundData.isLastChance > 0; }, 300);
}

static std::function<void(TestGame&)> fightResult(const GC_Fight_Result_Rspd& reply, bool isNewRank = false,
                                                  EForfeit forfeit = EForfeit::None) {
    // Captures a copy of the reply, so the table can pass temporaries that are gone when the scene
    // runs.
    return [=](TestGame&) {
        PvpDataProxy& fight = PvpDataProxy::inst();
        // This and the fields below are written for every result, defaults included, so nothing of
        // an earlier result or fight remains in them. The match type, for example, may still be
        // Mirror from playToOwnTurn.
        fight.m_matchType = EMatchType::Fight;
        fight.GameOverResult = reply;
        fight.isWin = reply.isWin > 0;
        fight.forfeit = forfeit;
        fight.Multiple = reply.multiple;
        BattleMainProxy::inst().rankChange = isNewRank;
        GameOverView* view = uiWindowManager::inst().ShowWindow<GameOverView>();
        // Comes after the proxy has been filled, and RefreshUI follows last to draw the window
        // with all of it.
        view->SetInfo(fight.isWin);
        view->RefreshUI();
    };
}

static GC_Fight_Result_Rspd wonFight() {
    GC_Fight_Result_Rspd reply;
    reply.isWin = 1;
    reply.cup = 31;
    reply.coin = 1240;
    // The amounts have one, two and three digits, so the window shows numbers of different widths.
    reply.spriteGreen = 12, reply.spriteRed = 7, reply.spriteBlue = 130, reply.spriteYellow = 4;
    reply.winCount = 12;
    reply.chestId = goldenChest;
    return reply;
}

// Leaves isWin at its default, which fightResult takes as a defeat. The cups are negative because
// they are lost.
static GC_Fight_Result_Rspd lostFight(ECupRankProtectType offer) {
    GC_Fight_Result_Rspd reply;
    reply.cup = -28;
    reply.spriteGreen = 3;
    reply.cupRankProtect = {offer, 30, 0};
    return reply;
}

static void loseAfterHeroSwitchedSides(TestGame& game) {
    PvpDataProxy& fight = PvpDataProxy::inst();
    // Both strings get the same text, which ties the hero taken in to the room of this match.
    fight.heroesTakenIn = fight.MatchResultData.roomKey = "room";
    // fightResult only builds the scene, so the second pair of brackets runs it at once.
    fightResult(lostFight(ECupRankProtectType::None))(game);
    // Cleared after the window is filled, so that later results are not shown as fights with a
    // switched hero.
    fight.heroesTakenIn.clear();
}

static void loseToLargerBase(TestGame& game) {
    PvpData& bases = PvpDataProxy::inst().currPvpData;
    // The two bases must differ for this scene: 30 for the player against 67 for the rival.
    bases.mSelfInfo.maxHp = 30;
    bases.mEnemyInfo.maxHp = 67;
    fightResult(lostFight(ECupRankProtectType::None))(game);
    // Makes both bases equal at 30 again, so the difference does not carry over into the next
    // result.
    bases.mEnemyInfo.maxHp = bases.mSelfInfo.maxHp;
}

static GC_Fight_Result_Rspd wonWithFullSlots(ECupRankProtectType offer) {
    GC_Fight_Result_Rspd reply = wonFight();
    // Marks the limits for chests and sprites as reached, on top of an ordinary victory. The offer
    // decides which way out the window shows.
    reply.chestCountLimit = 1;
    reply.spriteCountLimit = 1;
    reply.cupRankProtect = {offer, 30, 0};
    return reply;
}

static GC_Fight_Result_Rspd wonFightWithKey() {
    GC_Fight_Result_Rspd reply = wonFight();
    // Replaces the 12 wins from wonFight. The multiple below reaches the window through
    // fightResult, which copies it into the proxy.
    reply.winCount = 1;
    reply.multiple = 3;
    reply.cupRankProtect.gotChestKey = 2;
    return reply;
}

// The number at the end of an entry is the time until the screenshot, longer for results than for
// most other windows. Result scenes need no real fight, as they fill the proxy themselves. Scenes
// that go through playToOwnTurn continue a running fight, while "fight-last-chance" and
// "fight-given-up" leave it and start another.
static const FeatureWindows fights(
    {}, {
            {"fight-search", searchRival, 3},
            {"fight-versus", findRivalOnScreen, 1.7},
            {"fight-draft", chooseHeroes},
            {"fight-won", fightResult(wonFight()), 6},
            {"fight-won-rank", fightResult(wonFight(), true), 6},
            {"fight-won-key", fightResult(wonFightWithKey()), 6},
            {"fight-won-full", fightResult(wonWithFullSlots(ECupRankProtectType::AdReplaceChest)), 6},
            {"fight-won-open", fightResult(wonWithFullSlots(ECupRankProtectType::GemOpenChest)), 6},
            {"fight-lost", fightResult(lostFight(ECupRankProtectType::None)), 5},
            {"fight-lost-hero-switched", loseAfterHeroSwitchedSides, 5},
            {"fight-lost-base", loseToLargerBase, 5},
            {"fight-lost-cups", fightResult(lostFight(ECupRankProtectType::GemCupProtect)), 5},
            {"fight-lost-rank", fightResult(lostFight(ECupRankProtectType::AdRankProtect)), 5},
            {"fight-won-forfeit", fightResult(wonFight(), false, EForfeit::MissedTurns), 6},
            {"fight-lost-forfeit", fightResult({}, false, EForfeit::MissedTurns), 5},
            {"fight-turn", playToOwnTurn},
            {"fight-tap-hero", showHeroDescription, 0.3},
            {"fight-rule", showBoardHint},
            {"fight-menu", openFightMenu},
            {"fight-give-up", showGiveUpQuestion},
            {"fight-last-chance", waitForLastChance, 3},
            {"fight-given-up", giveUpRankedFight, 4},
        });

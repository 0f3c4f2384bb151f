// From the search to the result. One fight goes on from picture to picture.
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
#include "tests/play/fight_player.h"
#include "tools/windows/windows.h"

static void seekRival(Practice&) {
    BattleMainSys::inst().ShowBattleMatchingView();
}

static void meetRival(Practice& game) {
    seekRival(game);
    game.waitFor([&] { return game.shows("MatchingBattleView/s_herolist"); }, 60);
}

// In the player's turn, with heroes on the board. The rival has the same ones, so it lasts, or else they fight again.
static void playOn(Practice& game) {
    FightPlayer player(game);
    const auto isOver = [] { return PvpDataProxy::inst().isOver; };
    for (int fight = 0; fight < 5; ++fight) {
        if (!GamePlayController::isInBattle && player.findRival(EMatchType::Mirror))
            for (int round = 0; round < 4; ++round) player.playRound();
        game.waitFor([&] { return mayDraw() || isOver(); }, 60);
        if (!isOver()) return;
        leaveFight(game);
    }
}

static void openFightMenu(Practice& game) {
    playOn(game);
    uiWindowManager::inst().ShowWindow<GiveUpView>();
    game.run(0.2);
    game.tap("GiveUpView/settingBtn");
}

static void askToGiveUp(Practice& game) {
    openFightMenu(game);
    game.run(0.5);
    game.tap("GiveUpView/giveupBtn");
}

static void giveUp(Practice& game) {
    playOn(game);
    PvpDataProxy::inst().GiveUpToFight();
    game.waitFor([] { return !GamePlayController::isInBattle; }, 60);
}

static void chooseHeroes(Practice&) {
    const std::string own = AccountProx::inst().getUId();
    PvpDataProxy::inst().m_CurChooseHeroData = {.isChoosing = 1,
                                                .chooseRemainTime = 24,
                                                .remainTimeLimit = 30,
                                                .heroColour1 = {20002, 20005, own, 20005},
                                                .heroColour2 = {20003, 20018, "rival", 20018},
                                                .heroColour3 = {20010, 20015, own, 0},
                                                .heroColour4 = {20016, 20024, "rival", 0}};
    uiWindowManager::inst().ShowWindow<ChooseHeroView>()->RefreshUI();
}

// Who he is and what he can do.
static void tapHero(Practice& game) {
    playOn(game);
    for (const auto& column : PvpDataProxy::inst().currPvpData.board)
        for (const auto& cell : column)
            if (cell && cell->heros) return game.draw(std::to_string(cell->x) + "_" + std::to_string(cell->y));
}

// What the board tells once.
static void readRule(Practice& game) {
    static const TextId skillPieces = 70021;
    playOn(game);
    FloatTipsController::inst().ShowTips(skillPieces);
}

static void missTurns(Practice& game) {
    playOn(game);
    game.waitFor([] { return mayDraw() && PvpDataProxy::inst().RefreshData.roundData.isLastChance > 0; }, 300);
}

static std::function<void(Practice&)> fightResult(const GC_Fight_Result_Rspd& reply, bool isNewRank = false,
                                                  EForfeit forfeit = EForfeit::None) {
    return [=](Practice&) {
        PvpDataProxy& fight = PvpDataProxy::inst();
        fight.m_matchType = EMatchType::Fight;
        fight.GameOverResult = reply;
        fight.isWin = reply.isWin > 0;
        fight.forfeit = forfeit;
        fight.Multiple = reply.multiple;
        BattleMainProxy::inst().rankChange = isNewRank;
        GameOverView* view = uiWindowManager::inst().ShowWindow<GameOverView>();
        view->SetInfo(fight.isWin);
        view->RefreshUI();
    };
}

static GC_Fight_Result_Rspd wonFight() {
    GC_Fight_Result_Rspd reply;
    reply.isWin = 1;
    reply.cup = 31;
    reply.coin = 1240;
    reply.spriteGreen = 12, reply.spriteRed = 7, reply.spriteBlue = 130, reply.spriteYellow = 4;
    reply.winCount = 12;
    reply.chestId = goldenChest;
    return reply;
}

static GC_Fight_Result_Rspd lostFight(ECupRankProtectType offer) {
    GC_Fight_Result_Rspd reply;
    reply.cup = -28;
    reply.spriteGreen = 3;
    reply.cupRankProtect = {offer, 30, 0};
    return reply;
}

static void lostByTheFence(Practice& game) {
    PvpDataProxy& fight = PvpDataProxy::inst();
    fight.heroesTakenIn = fight.MatchResultData.roomKey = "room";
    fightResult(lostFight(ECupRankProtectType::None))(game);
    fight.heroesTakenIn.clear();
}

static void lostToALargerBase(Practice& game) {
    PvpData& bases = PvpDataProxy::inst().currPvpData;
    bases.mSelfInfo.maxHp = 30;
    bases.mEnemyInfo.maxHp = 67;
    fightResult(lostFight(ECupRankProtectType::None))(game);
    bases.mEnemyInfo.maxHp = bases.mSelfInfo.maxHp;
}

static GC_Fight_Result_Rspd fullPlaces(ECupRankProtectType offer) {
    GC_Fight_Result_Rspd reply = wonFight();
    reply.chestCountLimit = 1;
    reply.spriteCountLimit = 1;
    reply.cupRankProtect = {offer, 30, 0};
    return reply;
}

static GC_Fight_Result_Rspd wonKey() {
    GC_Fight_Result_Rspd reply = wonFight();
    reply.winCount = 1;
    reply.multiple = 3;
    reply.cupRankProtect.gotChestKey = 2;
    return reply;
}

static const Windows fights({}, {
                                    {"fight-search", seekRival, 3},
                                    {"fight-versus", meetRival, 1.7},
                                    {"fight-draft", chooseHeroes},
                                    {"fight-won", fightResult(wonFight()), 6},
                                    {"fight-won-rank", fightResult(wonFight(), true), 6},
                                    {"fight-won-key", fightResult(wonKey()), 6},
                                    {"fight-won-full", fightResult(fullPlaces(ECupRankProtectType::AdReplaceChest)), 6},
                                    {"fight-won-open", fightResult(fullPlaces(ECupRankProtectType::GemOpenChest)), 6},
                                    {"fight-lost", fightResult(lostFight(ECupRankProtectType::None)), 5},
                                    {"fight-lost-heroes", lostByTheFence, 5},
                                    {"fight-lost-base", lostToALargerBase, 5},
                                    {"fight-lost-cups", fightResult(lostFight(ECupRankProtectType::GemCupProtect)), 5},
                                    {"fight-lost-rank", fightResult(lostFight(ECupRankProtectType::AdRankProtect)), 5},
                                    {"fight-won-forfeit", fightResult(wonFight(), false, EForfeit::MissedTurns), 6},
                                    {"fight-lost-forfeit", fightResult({}, false, EForfeit::MissedTurns), 5},
                                    {"fight-turn", playOn},
                                    {"fight-tap-hero", tapHero, 0.3},
                                    {"fight-last-chance", missTurns, 3},
                                    {"fight-rule", readRule},
                                    {"fight-menu", openFightMenu},
                                    {"fight-give-up", askToGiveUp},
                                    {"fight-given-up", giveUp, 4},
                                });

#pragma once

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "common/messages/activities.h"
#include "common/messages/expedition.h"
#include "common/messages/fight.h"
#include "common/messages/guild.h"
#include "common/messages/heroes.h"
#include "server/fight/state.h"
#include "server/hook.h"
#include "server/match/room.h"
#include "tests/server/fighter.h"
#include "tests/server/test_guild.h"

// A fight in which the player draws one line, which is certain to have the planned effect. Then the fight ends.
struct FightPlan {
    bool wins = false;
    EMatchType type = EMatchType::Fight;
    int testedHero = 0;                 // in a hero trial
    int colour = 1, length = 3;         // of the line
    int skill = 0;                      // on a piece of the line, and on one that the line doesn't reach
    std::vector<int> rivalHeroes = {};  // their hit points
    bool rivalReplies = false;          // with a line through many pieces, which ends the fight
};

// Arranges the board before the line of a FightPlan.
inline void arrangeBoard(fight::FightState& state, const FightPlan& plan) {
    constexpr size_t inTheLine = 1, elsewhere = 12, lastRow = 45;
    state.round += 2;  // heroes don't attack in round 1
    for (fight::Side& side : state.sides) side.buffs = {};
    for (fight::Cell& cell : state.cells) cell = {.colour = plan.colour};
    if (plan.skill != 0) state.cells[inTheLine].skill = state.cells[elsewhere].skill = plan.skill;
    for (size_t i = 0; i < plan.rivalHeroes.size(); ++i)
        state.cells[lastRow + i] = {.colour = 2, .hero = 20003, .hp = plan.rivalHeroes[i]};
}

// A player who does what tasks and other goals ask for. Except for findRival(), each method fails the test if the
// server refuses the action.
class GoalPlayer : public Fighter {
  public:
    GoalPlayer(TestServer& server, const std::string& login) : Fighter(server, login), server(server) {}

    // Sends a request that the server must accept.
    template <class Reply>
    void act(const HttpMsgRqstBase& request) {
        EXPECT_EQ(ask<Reply>(request).errorCode, 0);
    }
    // Sends a request that the server must accept, but not a second time.
    template <class Reply, class Request>
    void actOnce(Request request) {
        act<Reply>(request);
        request.msgSeq = Request().msgSeq;  // with the same number, the server would only repeat its reply
        EXPECT_NE(ask<Reply>(request).errorCode, 0);
    }

    void fight(const FightPlan& plan) {
        ASSERT_TRUE(findRival(plan.type, plan.testedHero));
        finishFight(plan);
    }
    void fightFriend(const FightPlan& plan) {
        Fighter partner(server, "partner");
        runOnServer([&](server::Context& context) {
            matchKey = partner.matchKey = server::createFriendlyFight(context, id, partner.id);
        });
        EXPECT_TRUE(fetchRival() && partner.fetchRival());
        partner.loadBoard();
        partner.pollEvents();
        finishFight(plan);
    }

    // Starts a run in challenge 1 or 2, or in the timed mode with this match type.
    void startRun(int challenge) {
        const std::string number = std::to_string(challenge);
        if (challenge >= static_cast<int>(EMatchType::Mirror)) runDebugCommand("mode " + number);
        runDebugCommand("run " + number);
    }

    // Gives the player levels of a hero, without cards or gold.
    void raiseHero(int hero, int levels) {
        for (int level = 0; level < levels; ++level) runDebugCommand("hero " + std::to_string(hero));
    }
    void levelUp(int hero) {
        const int gold = data().coin;
        act<GC_Hero_LevelUp_Rspd>(CG_Hero_LevelUp_Rqst{.heroId = hero});
        spentGold += gold - data().coin;
    }
    void spin(ELotteryType wheel, int times) {
        const CG_Activity_LotteryBuyItem_Rqst tickets{.lotteryType = wheel, .buyCount = times};
        act<GC_Activity_LotteryBuyItem_Rspd>(tickets);
        const CG_Activity_LotteryDraw_Rqst spin{.lotteryType = wheel, .times = times};
        act<GC_Activity_LotteryDraw_Rspd>(spin);
    }
    void sendTwoExpeditions() {
        const std::vector<int> teams[] = {{20005, 20007, 20011, 20020}, {20006, 20008, 20014, 20021}};
        for (const std::vector<int>& team : teams)
            for (const int hero : team) raiseHero(hero, 5);
        const CG_Expedition_Dispatch_Rqst request{.dispatchList = {{0, teams[0]}, {1, teams[1]}}};
        act<GC_Expedition_Dispatch_Rspd>(request);
    }
    // All players who call this join the same guild.
    void joinGuild() { runDebugCommand("band 0"); }
    void requestCards(int hero) {
        act<GC_Guild_DonateRequest_Rspd>(CG_Guild_DonateRequest_Rqst{.requestItemId = hero});
    }
    void donateCard() {
        const auto requests = ask<GC_Guild_DonateList_Rspd>(CG_Guild_DonateList_Rqst()).donateList;
        ASSERT_FALSE(requests.empty());
        const CG_Guild_Donate_Rqst card{.requestId = requests[0].requestId};
        act<GC_Guild_Donate_Rspd>(card);
    }

    TestServer& server;
    int baseDamage = 0;  // to the bases of all rivals
    int spentGold = 0;

  private:
    void finishFight(const FightPlan& plan) {
        const auto waitASecond = [&] {
            server.advanceTime(1);
            pollEvents();
            confirmPlayback();
        };
        loadBoard();
        pollEvents();
        for (int second = 0; second < 100 && !canDraw(); ++second) waitASecond();
        runOnServer([&](server::Context& context) {
            server::Room* room = server::allRooms(context).findRunningRoom(id);
            ASSERT_TRUE(room);
            arrangeBoard(const_cast<fight::FightState&>(room->fight->state()), plan);
        });
        const int hpBefore = rivalHp();
        std::string line = "0_0,1_0,2_0,3_0,4_0,4_1";
        line.resize(static_cast<size_t>(plan.length) * 4 - 1);
        EXPECT_EQ(playLine(line).errorCode, 0);
        baseDamage += hpBefore - rivalHp();
        for (int second = 0; second < 100 && plan.rivalReplies && !canDraw() && !end; ++second) waitASecond();
        for (int second = 0; second < 100 && !end; ++second) {
            forceOutcome(plan.wins ? "win" : "lose");
            waitASecond();
        }
        EXPECT_EQ(result().isWin, plan.wins);
    }
    int rivalHp() {
        for (const FightUser& user : loadBoard().userList)
            if (user.userId != id) return user.hp;
        return 0;
    }
};

// The guild's team battle, as its members see and fight it.
#include <cstdio>

#include "client/account/sdk_manager.h"
#include "client/battle/board/game_play_controller.h"
#include "client/guild/guild_proxy.h"
#include "client/guild/guild_sys.h"
#include "client/net/net_manager.h"
#include "client/player/game_data_porx.h"
#include "client/social/mail_proxy.h"
#include "client/ui/float_tips_controller.h"
#include "client/ui/ui_window_manager.h"
#include "engine/base/clock.h"
#include "engine/sdk/native_sdk.h"
#include "engine/toolkit/progress_bar.h"
#include "server/guild/team_battle.h"
#include "server/job.h"
#include "tests/play/fight_player.h"
#include "tests/play/play_test.h"
#include "tests/server/band.h"
#include "tests/server/caller.h"

namespace {

const GC_Guild_TeamBattleData_Rspd& map() {
    return GuildProxy::inst().m_GuildTeamBattleData;
}
int camp(int index) {
    const GuildTeamBattleLevel* const all[] = {&map().level1, &map().level2, &map().level3, &map().level4};
    return all[index]->percent;
}

constexpr int battleLength = 3 * server::day;

// "fall 2": somebody takes the second camp.
void takeWholeCamp(server::Context& context, const std::string& name, int spot, bool& known) {
    if (name != "fall") return;
    known = true;
    const std::string& id = context.player->id;
    server::countAtSpot(context, id, server::campBookOf(context, id).battle, spot, 100, {});
}
const server::DebugCommand falling{&takeWholeCamp};

// "expel 1": all other people have to leave his guild.
void removeOthers(server::Context& context, const std::string& name, int, bool& known) {
    if (name != "expel") return;
    known = true;
    const server::GuildBook guild = server::lookAtGuild(context, server::guildIdOf(context, context.player->id));
    for (const server::Membership& one : guild.members)
        if (one.player != context.player->id && !server::isResident(one.player))
            server::leaveGuild(context, one.player);
}
const server::DebugCommand removing{&removeOthers};

class TeamBattles : public PlayTest {
  protected:
    // In a guild with neighbours, early in a battle, before the map. He has so many heroes of each colour.
    void begin(int heroes = 1, int64_t day = engine::Clock::utcMilliseconds() / 1000) {
        m_play = &start({.server = [](server::Options& options) { options.seed = 1, options.residents = 40; }});
        const int64_t battle = server::periodStart(battleLength, static_cast<int>(day)) + battleLength;
        engine::Clock::setUtcMilliseconds(1000 * (battle + 60));
        ASSERT_TRUE(game().enterGame());
        static constexpr int all[][4] = {
            {20002, 20003, 20010, 20016}, {20005, 20007, 20011, 20020}, {20006, 20008, 20014, 20021}};
        for (int row = 0; row < heroes; ++row)
            for (const int hero : all[row])
                for (int level = 0; level < 14; ++level) game().debug({"hero " + std::to_string(hero)});
        game().run(3);
        while (game().closeNews()) game().run(0.5);
        game().debug({"band 13"});
        game().run(1);
        openMap();
    }
    void openMap() {
        GuildProxy::inst().GetGuild_TeamBattleDataRqst();  // as the hall's button does
        ASSERT_TRUE(soon([&] { return game().shows("GuildTeamWorkView/spotsList/4"); }));
        game().run(1);
    }
    Practice& game() { return *m_play; }
    int shownCamp(int index) {
        const std::string bar = "GuildTeamWorkView/spotsList/" + std::to_string(index) + "/yazhibar";
        const auto* shown = dynamic_cast<engine::ui::ProgressBar*>(game().find(bar));
        return shown ? static_cast<int>(shown->value()) : -1;
    }
    bool soon(const std::function<bool()>& condition) { return game().waitFor(condition, 90); }

    // From the map to the line-up of the strongest who aren't tired.
    void lineUp(int spot) {
        ASSERT_TRUE(game().tap("GuildTeamWorkView/spotsList/" + std::to_string(spot)));
        ASSERT_TRUE(soon([&] { return game().shows("GuildTeamBattleView"); }));
        game().run(1);
        ASSERT_TRUE(game().tap("GuildTeamBattleView/hero1"));
        ASSERT_TRUE(soon([&] { return game().shows("GuildTeamChooseHeroView"); }));
        game().run(1);
        for (int colour = 0; colour < 4; ++colour)
            for (int row = 0; row < 3; ++row) {
                const std::string cell = "GuildTeamChooseHeroView/herolist/" + std::to_string(4 * row + colour);
                if (game().text(cell + "/usecount").starts_with("[")) continue;
                ASSERT_TRUE(game().tap(cell));
                break;
            }
        ASSERT_TRUE(game().tap("GuildTeamChooseHeroView/sureBtn"));
        game().run(0.5);
    }
    void playToMap() {
        ASSERT_NO_FATAL_FAILURE(playOn());
        ASSERT_TRUE(soon([&] { return game().shows("GuildTeamWorkView"); }));
        game().run(2);
    }
    void playOn() {
        FightPlayer player(game());
        ASSERT_TRUE(soon([] { return GamePlayController::isInBattle; }));
        while (GamePlayController::isInBattle) {
            ASSERT_TRUE(soon([] { return mayDraw() || !GamePlayController::isInBattle; }));
            if (mayDraw()) game().draw(player.longestLine());
            game().run(0.2);
        }
    }
    void fight(int spot) {
        ASSERT_NO_FATAL_FAILURE(lineUp(spot));
        ASSERT_TRUE(game().tap("GuildTeamBattleView/battleBtn"));
        ASSERT_NO_FATAL_FAILURE(playToMap());
    }

  private:
    Practice* m_play = nullptr;
};

// Two members raise the same camp, while answers are lost and the server starts anew.
TEST_F(TeamBattles, ShowTwoMembersTheSameCamp) {
    ASSERT_NO_FATAL_FAILURE(begin());
    Caller other(game().server(), "a friend");
    other.debug("band 0");
    const auto theirs = [&] {
        return other.ask<GC_Guild_TeamBattleData_Rspd>(CG_Guild_TeamBattleData_Rqst()).level2.percent;
    };
    const int before = camp(1);
    game().server().misbehave({.dropShare = 0.2, .garbleShare = 0.1});
    ASSERT_NO_FATAL_FAILURE(lineUp(1));
    game().restartServer();
    game().server().misbehave({.dropShare = 0.2, .garbleShare = 0.1});
    ASSERT_TRUE(game().tap("GuildTeamBattleView/battleBtn"));
    ASSERT_NO_FATAL_FAILURE(playToMap());
    ASSERT_TRUE(soon([&] { return camp(1) == before + map().personPercent; }));
    EXPECT_GT(camp(1), before);
    EXPECT_EQ(shownCamp(1), camp(1));
    game().server().misbehave({});
    EXPECT_EQ(theirs(), camp(1));

    other.debug("camps 60");
    EXPECT_TRUE(soon([&] { return shownCamp(1) == 60; })) << "he only looks on";
    game().restartServer();
    game().back();
    ASSERT_FALSE(game().shows("GuildTeamWorkView"));
    ASSERT_NO_FATAL_FAILURE(openMap());
    EXPECT_EQ(camp(1), 60);
    EXPECT_EQ(theirs(), 60);

    // The camp falls while he chooses his heroes for it.
    ASSERT_TRUE(game().tap("GuildTeamWorkView/spotsList/1"));
    game().run(1);
    ASSERT_TRUE(game().tap("GuildTeamBattleView/hero1"));
    ASSERT_TRUE(soon([&] { return game().shows("GuildTeamChooseHeroView"); }));
    other.debug("fall 2");
    EXPECT_TRUE(soon([&] { return !game().shows("GuildTeamChooseHeroView") && !game().shows("GuildTeamBattleView"); }));
    EXPECT_TRUE(game().shows("GuildTeamWorkView"));
}

// He logs out in the middle of his fight, somebody else plays here, and then he comes back.
TEST_F(TeamBattles, WaitForWhoLogsOut) {
    using Login = engine::NativeSdk::Login;
    ASSERT_NO_FATAL_FAILURE(begin());
    const int before = camp(0);
    ASSERT_NO_FATAL_FAILURE(lineUp(0));
    ASSERT_TRUE(game().tap("GuildTeamBattleView/battleBtn"));
    ASSERT_TRUE(soon(mayDraw));
    const auto changePlayer = [&](Login login) {
        engine::NativeSdk::choices().login = login;
        SDKManager::inst().SDKLogOut();
        return soon([&] { return !game().shows("MainView") && !GamePlayController::isInBattle; }) && game().enterGame();
    };
    ASSERT_TRUE(changePlayer(Login::Account));
    game().run(5);
    EXPECT_FALSE(GamePlayController::isInBattle) << "it isn't his fight";
    EXPECT_TRUE(GuildProxy::inst().mData.guildId.empty());
    EXPECT_EQ(map().guildBattleId, 0);
    ASSERT_TRUE(changePlayer(Login::Guest));
    ASSERT_NO_FATAL_FAILURE(playToMap());
    EXPECT_TRUE(soon([&] { return map().personPercent > 0 && camp(0) == before + map().personPercent; }));
}

TEST_F(TeamBattles, EndInTheStreetForWhoHadToLeave) {
    ASSERT_NO_FATAL_FAILURE(begin());
    Caller other(game().server(), "a friend");
    other.debug("band 0");
    ASSERT_NO_FATAL_FAILURE(lineUp(0));
    ASSERT_TRUE(game().tap("GuildTeamBattleView/battleBtn"));
    ASSERT_TRUE(soon(mayDraw));
    other.debug("expel 1");
    ASSERT_NO_FATAL_FAILURE(playOn());
    ASSERT_TRUE(soon([&] { return game().shows("GuildLockView"); })) << "his rank is too low for another one";
    game().run(5);
    EXPECT_TRUE(uiWindowManager::inst().IsOnTop("MainView"));
}

// Three days of a player among neighbours, who fights in the evenings: the castle opens, and the prizes come.
TEST_F(TeamBattles, LeadASinglePlayerToTheCastle) {
    constexpr int evenings = 4, fightsEach = 2, mostFights = 9, hoursBetween = 13;
    constexpr int64_t alwaysTheSame = 2'000'000'000;  // what neighbours do goes by the hour
    ASSERT_NO_FATAL_FAILURE(begin(3, alwaysTheSame));
    const auto isLocked = [] { return map().levelFinal.state == EGuildTeamBattleLevelState::Locked; };
    int fights = 0;
    for (int evening = 1; evening <= evenings; ++evening) {
        for (int hour = 0; hour < hoursBetween; ++hour) game().debug({"time 3600"});
        ASSERT_NO_FATAL_FAILURE(openMap());
        const int tonight = evening < evenings ? fights + fightsEach : mostFights;
        for (; fights < tonight && isLocked(); ++fights) {
            int nearest = 0;
            for (int one = 1; one < 4; ++one)
                if (camp(nearest) == 100 || (camp(one) < 100 && camp(one) > camp(nearest))) nearest = one;
            ASSERT_NO_FATAL_FAILURE(fight(nearest));
        }
        std::printf("after %d hours and %d fights: %d%% %d%% %d%% %d%%, %d%% of it his\n", hoursBetween * evening,
                    fights, camp(0), camp(1), camp(2), camp(3), map().personPercent);
    }
    ASSERT_FALSE(isLocked());
    const int letters = MailProxy::inst().UnreadCount();
    for (int hour = 0; hour < 9; ++hour) game().debug({"time 3600"});
    EXPECT_TRUE(soon([&] { return MailProxy::inst().UnreadCount() > letters; })) << "the guild's prizes";
}

TEST_F(TeamBattles, BringPrizesOnceAndCloseTheMapInTime) {
    ASSERT_NO_FATAL_FAILURE(begin());
    game().debug({"camps 100"});
    game().back();
    ASSERT_NO_FATAL_FAILURE(openMap());
    ASSERT_TRUE(game().tap("GuildTeamWorkView/spotsList/4"));
    ASSERT_TRUE(soon([&] { return game().shows("GuildTeamFinalView"); }));
    game().run(1);
    ASSERT_TRUE(game().tap("GuildTeamFinalView/battleBtn"));
    ASSERT_NO_FATAL_FAILURE(playOn());
    EXPECT_TRUE(soon([] { return FloatTipsController::inst().IsTipShowing(); })) << "what the fight has brought";
    ASSERT_TRUE(soon([] { return map().levelFinal.damage > 0; }));
    game().run(2);
    EXPECT_TRUE(game().shows("GuildTeamWorkView/n43")) << "prizes wait";
    EXPECT_EQ(map().finalChallengeTicket, 0);

    const int before = gameDataPorx::inst()._data.guildCoin;
    game().server().misbehave({.dropShare = 1, .command = CG_Guild_TeamBattleRewardClaimed_Rqst::wCmd, .times = 1});
    ASSERT_TRUE(game().tap("GuildTeamWorkView/rewardBtn"));
    ASSERT_TRUE(soon([&] { return game().shows("GuildTeamRewardView/rankList/0/GetRewardBtn"); }));
    game().run(1);
    game().tap("GuildTeamRewardView/rankList/0/GetRewardBtn");
    game().tap("GuildTeamRewardView/rankList/0/GetRewardBtn");
    ASSERT_TRUE(soon([&] { return !game().shows("GuildTeamRewardView/rankList/0/GetRewardBtn"); }));
    game().run(3);
    EXPECT_EQ(gameDataPorx::inst()._data.guildCoin, before + 20);
    // What he has closed stays closed, though its new list is still on its way.
    game().server().misbehave(
        {.delayShare = 1, .delaySeconds = 1.5, .command = CG_Guild_TeamBattleRewardList_Rqst::wCmd, .times = 1});
    ASSERT_TRUE(game().tap("GuildTeamRewardView/rankList/1/GetRewardBtn"));
    ASSERT_TRUE(soon([] { return NetManager::inst().isQueued(CG_Guild_TeamBattleRewardList_Rqst::wCmd); }));
    game().back();
    game().run(5);
    EXPECT_FALSE(game().shows("GuildTeamRewardView"));
    ASSERT_TRUE(game().tap("GuildTeamWorkView/rankBtn"));
    ASSERT_TRUE(soon([&] { return game().shows("GuildTeamRankView/rankList/0"); }));
    game().run(1);
    ASSERT_TRUE(game().tap("GuildTeamRankView/selfRakingBtn"));
    ASSERT_TRUE(soon([&] { return game().shows("GuildTeamRankView/rankList/3"); }));
    EXPECT_EQ(game().text("GuildTeamRankView/personcupNum"), std::to_string(map().personPercent) + "%");
    game().back();
    game().run(0.5);

    // The fighting ends under the open map.
    game().debug({"time " + std::to_string(map().rewardTime - 20)});
    ASSERT_NO_FATAL_FAILURE(openMap());
    ASSERT_FALSE(game().shows("GuildTeamWorkView/rewardindTxt"));
    ASSERT_TRUE(game().tap("GuildTeamWorkView/spotsList/1"));
    ASSERT_TRUE(game().shows("GuildTeamBattleView"));
    EXPECT_TRUE(soon([&] { return game().shows("GuildTeamWorkView/rewardindTxt"); }));
    EXPECT_FALSE(game().shows("GuildTeamBattleView")) << "nobody can set out any more";
    for (const int prize : {3, 4}) GuildProxy::inst().GetGuild_TeamBattleRewardClaimedRqst(prize), game().run(2);
    EXPECT_TRUE(game().shows("GuildTeamWorkView/waitingTxt")) << "nothing is left to collect";
    EXPECT_FALSE(game().shows("GuildTeamWorkView/n43"));
}

}  // namespace

// The guilds' team battle over the wire: who may set out, what counts, and that each prize comes once.
#include "server/guild/team_battle.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <memory>
#include <numeric>

#include "common/messages/social.h"
#include "server/answer.h"
#include "server/handlers/items.h"
#include "server/job.h"
#include "tests/server/band.h"
#include "tests/server/fighter.h"

namespace {

using server::day;
using server::hour;
constexpr int battle = 3 * day, fighting = 60 * hour;
const std::string firstTeam = "20002_20003_20010_20016";

GC_Guild_TeamBattleData_Rspd mapOf(Caller& player) {
    return player.ask<GC_Guild_TeamBattleData_Rspd>(CG_Guild_TeamBattleData_Rqst());
}
GC_Match_Register_Rspd setOut(Caller& player, int spot, const std::string& heroes = firstTeam) {
    CG_Match_Register_Rqst request;
    request.matchType = EMatchType::GuildTeamBattle;
    request.params1 = spot;
    request.params2 = heroes;
    return player.ask<GC_Match_Register_Rspd>(request);
}
int claim(Caller& player, int tier) {
    CG_Guild_TeamBattleRewardClaimed_Rqst request;
    request.personOrGuild = 1;
    request.rewardIndex = tier;
    return player.ask<GC_Guild_TeamBattleRewardClaimed_Rspd>(request).errorCode;
}
int guildCoins(Caller& player) {
    return player.ask<GC_User_Data_Rspd>(CG_User_Data_Rqst()).guildCoin;
}
// One in several parts counts once.
int lettersOf(Caller& player, const std::string& title) {
    const auto isOne = [&](const OneMail& letter) {
        return std::ranges::any_of(letter.detailList, [&](const OneMailDetail& text) {
            return text.mailTitle == title || text.mailTitle.starts_with(title + " (1/");
        });
    };
    return static_cast<int>(std::ranges::count_if(player.ask<GC_Mail_List_Rspd>(CG_Mail_List_Rqst()).mailList, isOne));
}
const std::string fromGuild = "From the four camps", left = "Left by the campfire";

// "away 20002" sends a hero off for an hour.
void sendAway(server::Context& context, const std::string& name, int hero, bool& known) {
    if (name != "away") return;
    context.book<server::ItemBook>().find(hero)->expeditionRemainTime = context.seconds() + hour;
    known = true;
}
const server::DebugCommand awayForAnHour{&sendAway};

// A band of five, a few hours into a battle.
struct TeamBattle : testing::Test {
    KeptServer server;
    std::vector<std::unique_ptr<Fighter>> members;

    void SetUp() override {
        for (const char* name : {"ann", "ben", "cara", "dan", "eve"}) {
            members.push_back(std::make_unique<Fighter>(*server, name));
            members.back()->debug("band 0");
        }
    }
    void pass(double seconds) { server->pass(seconds); }
    void restart() {
        const double passed = server->passed();
        server.restart();
        pass(passed);
    }
    Fighter& ann() { return *members[0]; }
    Fighter& ben() { return *members[1]; }

    void fight(Fighter& player, int spot, bool draws = true) {
        player.end.reset();
        player.round = {};
        player.batches = 0;
        const GC_Match_Register_Rspd reply = setOut(player, spot);
        ASSERT_EQ(reply.errorCode, 0) << reply.message;
        player.matchKey = reply.matchKey;
        ASSERT_TRUE(player.findsRival()) << "the camp's own people are there at once";
        player.playToEnd(draws);
        ASSERT_TRUE(player.end);
    }
};

TEST_F(TeamBattle, TellsWhyNobodySetsOut) {
    const auto why = [&](Fighter& player, int spot, const std::string& heroes = firstTeam) {
        return setOut(player, spot, heroes).message;
    };
    EXPECT_EQ(why(ann(), 1, "20002_20003_20010"), "Your team needs a hero of each colour");
    EXPECT_EQ(why(ann(), 1, "20002_20003_20010_20024"), "Your team needs a hero of each colour") << "not hers";
    EXPECT_EQ(why(ann(), 0), "There is no such match");
    EXPECT_EQ(why(ann(), 6), "There is no such match");
    EXPECT_EQ(why(ann(), server::castle), "Take all four camps first");
    Fighter stranger(*server, "stranger");
    EXPECT_EQ(why(stranger, 1), "You are in no guild");
    EXPECT_NE(mapOf(stranger).errorCode, 0);

    for (Fighter* strong : {members[2].get(), members[3].get(), members[4].get()})
        for (const char* hero : {"20002", "20003", "20010", "20016"})
            for (int level = 0; level < 9; ++level) strong->debug(std::string("hero ") + hero);
    pass(battle);
    EXPECT_EQ(why(ann(), 4), "This team isn't strong enough");
    EXPECT_EQ(why(*members[2], 4), "");

    members[2]->debug("away 20002");
    EXPECT_EQ(why(*members[2], 1), "This hero is on an expedition");
    pass(2 * hour);
    members[2]->debug("camps 100");
    EXPECT_EQ(why(*members[2], 2), "") << "for herself, once the castle is open";
    pass(fighting);
    EXPECT_EQ(why(*members[2], 2), "There is no team battle now");
    EXPECT_EQ(mapOf(ann()).currentState, EGuildTeamBattleState::Rewarding);
}

TEST_F(TeamBattle, ShowsAllMembersTheSameMapAndCountsEachFightOnce) {
    ASSERT_EQ(mapOf(ann()).isJoin, 1);
    int percent = 0;
    for (Fighter* player : {&ann(), &ben()}) {
        fight(*player, 2);
        const int done = mapOf(*player).personPercent;
        EXPECT_EQ(done == 10, player->end->winnerUserId == player->id);
        percent += done;
        restart();
        player->result();
        for (Fighter* one : {&ann(), &ben()}) EXPECT_EQ(mapOf(*one).level2.percent, percent);
        const auto heroes = player->ask<GC_Guild_TeamBattleHeroList_Rspd>(CG_Guild_TeamBattleHeroList_Rqst()).heroList;
        ASSERT_EQ(heroes.size(), 4u);
        for (const GuildTeamBattleHero& hero : heroes) EXPECT_EQ(hero.fightCount, 2);
    }
    for (int again = 0; again < 2; ++again) fight(ann(), 1, false);
    EXPECT_EQ(setOut(ann(), 1).message, "This hero has fought enough in this battle");
    EXPECT_EQ(mapOf(ann()).level1.percent, 0) << "who only looks on has shaken nothing";
}

TEST_F(TeamBattle, PaysEachPrizeOnceAndByLetterWhatWasLeft) {
    mapOf(ann());
    const int before = guildCoins(ann());
    EXPECT_NE(claim(ann(), 1), 0);
    ann().debug("camps 100");
    EXPECT_EQ(mapOf(ann()).levelFinal.state, EGuildTeamBattleLevelState::Fighting);
    for (const char* hero : {"hero 20002", "hero 20003", "hero 20010", "hero 20016"})
        for (int level = 0; level < 5; ++level) ann().debug(hero);
    fight(ann(), server::castle);
    const int damage = mapOf(ben()).levelFinal.damage;
    EXPECT_GT(damage, 0);
    EXPECT_EQ(setOut(ann(), server::castle).message, "You have stormed the castle already");

    EXPECT_EQ(claim(ann(), 1), 0);
    restart();
    EXPECT_NE(claim(ann(), 1), 0);
    EXPECT_NE(claim(ann(), -1), 0);
    EXPECT_EQ(guildCoins(ann()) - before, 20);

    const auto ranking = ben().ask<GC_Guild_TeamBattleGuildRank_Rspd>(CG_Guild_TeamBattleGuildRank_Rqst());
    EXPECT_EQ(ranking.selfGuildRank, 1);
    EXPECT_EQ(ranking.selfGuildScore, 40'000 + damage);
    EXPECT_EQ(ranking.rewardList.size(), 3u);

    EXPECT_EQ(lettersOf(ann(), fromGuild), 0);
    pass(fighting);
    restart();
    EXPECT_EQ(lettersOf(ann(), fromGuild), 1);
    EXPECT_EQ(lettersOf(ann(), left), 0) << "she may still take it herself";
    pass(6 * hour);
    restart();
    EXPECT_EQ(lettersOf(ann(), left), 1);
    pass(day);
    EXPECT_EQ(lettersOf(ann(), fromGuild), 1);
    EXPECT_EQ(lettersOf(ann(), left), 1);
    EXPECT_EQ(lettersOf(ben(), fromGuild) + lettersOf(ben(), left), 0) << "he only looked on";
    EXPECT_EQ(mapOf(ann()).guildBattleDifficulty, 2);
    EXPECT_EQ(mapOf(ann()).level1.percent, 0);
}

TEST_F(TeamBattle, IsJoinedAtTheMapAndNotByAskingForPrizes) {
    const auto joined = [&] {
        const auto all = ann().ask<GC_Guild_TeamBattlePersonRank_Rspd>(CG_Guild_TeamBattlePersonRank_Rqst()).rankList;
        return std::ranges::count_if(all, [](const auto& one) { return one.isJoin != 0; });
    };
    ASSERT_EQ(ben().ask<GC_Guild_TeamBattleRewardList_Rspd>(CG_Guild_TeamBattleRewardList_Rqst()).errorCode, 0);
    EXPECT_EQ(joined(), 0) << "he may still fight for another guild";
    mapOf(ben());
    EXPECT_EQ(joined(), 1);
}

TEST_F(TeamBattle, GoesOnForTheGuildWhereItBegan) {
    mapOf(ann());
    fight(ann(), 1);
    const int percent = mapOf(ben()).level1.percent;
    ann().debug("camps 40");
    ann().debug("band 0");  // out, and in again
    EXPECT_EQ(mapOf(ann()).isJoin, 1);
    EXPECT_GE(mapOf(ann()).level1.percent, percent);
}

TEST_F(TeamBattle, LeadsToTheCampThoughTheGuildWasLeftOnTheWay) {
    Fighter fay(*server, "fay");
    fay.debug("band 0");
    for (const char* hero : {"hero 20002", "hero 20003", "hero 20010", "hero 20016"})
        for (int level = 1; level < 4; ++level) fay.debug(hero);
    const GuildTeamBattleLevel camp = mapOf(fay).level3;
    fay.matchKey = setOut(fay, 3).matchKey;
    ASSERT_EQ(fay.ask<GC_Guild_Leave_Rspd>(CG_Guild_Leave_Rqst()).errorCode, 0);
    ASSERT_TRUE(fay.findsRival());
    ASSERT_EQ(fay.found.matchUserHeroList.size(), camp.heroList.size());
    for (size_t i = 0; i < camp.heroList.size(); ++i) {
        EXPECT_EQ(fay.found.matchUserHeroList[i].heroId, camp.heroList[i].heroId);
        EXPECT_EQ(fay.found.matchUserHeroList[i].level, camp.heroList[i].level);
    }
    fay.playToEnd();
    EXPECT_GT(mapOf(ann()).level3.percent, 0) << "it counts for those with whom she set out";
}

}  // namespace

// ---- Neighbours

TEST(TeamBattleOfNeighbours, LeavesSomethingForPeopleAtEachCamp) {
    server::Options options = TestServer::options();
    options.residents = 60;
    server::World world(options);
    world.setTime = 1'800'000'000'000;
    ASSERT_TRUE(server::openWorld(world));
    const auto pass = [&](int seconds) {
        world.setTime += seconds * 1000LL;
        while (server::runDue(world)) {
        }
    };
    pass(battle - (1'800'000'000 - server::periodStart(battle, 1'800'000'000)));
    std::string person;
    {
        server::Context context(world);
        person = context.players.create("a person");
        context.book<server::Player>(person).id = person;
        int number = 0;
        for (const std::string& resident : server::residentsNear(context, 0, 28))
            server::joinGuild(context, ++number % 2 ? "11" : "12", resident, EGuildJob::Common);
        server::joinGuild(context, "11", person, EGuildJob::Common);
        context.save();
    }
    for (int hours = 0; hours < 59; ++hours) pass(hour);
    server::Context context(world);
    const server::GuildBattle ours = server::battleOf(context, "11"), theirs = server::battleOf(context, "12");
    for (const int camp : ours.percents) {
        EXPECT_GE(camp, 60);
        EXPECT_LE(camp, 95);
    }
    EXPECT_GT(theirs.sum(), 150);
}

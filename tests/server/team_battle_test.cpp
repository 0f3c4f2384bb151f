// The team battle of guilds: who can take part, what counts, and that each reward is given once.
#include "server/guild/team_battle.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <map>
#include <memory>
#include <numeric>

#include "common/messages/heroes.h"
#include "common/messages/social.h"
#include "server/handlers/items.h"
#include "server/job.h"
#include "server/requests.h"
#include "tests/server/fighter.h"
#include "tests/server/test_guild.h"

namespace {

using server::day;
using server::hour;
// A battle takes 72 hours: 60 for fights, then 12 in which rewards can be claimed. A step of
// fightingTime from the first hours of a battle ends in these 12 hours.
constexpr int battlePeriod = 3 * day, fightingTime = 60 * hour;
// One hero of each colour, which makes it a valid team. The ids are joined with underscores, as
// the request needs them.
const std::string firstTeam = "20002_20003_20010_20016";

// Opening the map also makes a member take part in the battle. Several tests call this only for
// that effect and ignore the reply.
GC_Guild_TeamBattleData_Rspd mapOf(TestClient& player) {
    return player.ask<GC_Guild_TeamBattleData_Rspd>(CG_Guild_TeamBattleData_Rqst());
}
// Asks for a fight at a camp, 1 to 4, or at the castle. On refusal, the reason is in the reply's
// message, and otherwise the reply has the key of the match.
GC_Match_Register_Rspd enterCamp(TestClient& player, int spot, const std::string& heroes = firstTeam) {
    CG_Match_Register_Rqst request;
    request.matchType = EMatchType::GuildTeamBattle;
    request.params1 = spot;
    request.params2 = heroes;
    return player.ask<GC_Match_Register_Rspd>(request);
}
int claim(TestClient& player, int tier) {
    CG_Guild_TeamBattleRewardClaimed_Rqst request;
    request.personOrGuild = 1;
    request.rewardIndex = tier;
    return player.ask<GC_Guild_TeamBattleRewardClaimed_Rspd>(request).errorCode;
}
int guildCoins(TestClient& player) {
    return player.data().guildCoin;
}
// Returns how many mails have this title. A mail that was split into several parts counts once.
int countMails(TestClient& player, const std::string& title) {
    // A mail has its text in several languages, and one matching title is enough. Of a mail in
    // parts, only the first one matches: "Title (1/2)" counts and "Title (2/2)" doesn't.
    const auto isOne = [&](const OneMail& letter) {
        return std::ranges::any_of(letter.detailList, [&](const OneMailDetail& text) {
            return text.mailTitle == title || text.mailTitle.starts_with(title + " (1/");
        });
    };
    return static_cast<int>(std::ranges::count_if(player.ask<GC_Mail_List_Rspd>(CG_Mail_List_Rqst()).mailList, isOne));
}
const std::string guildRewardTitle = "From the four camps", unclaimedRewardTitle = "Left by the campfire";

// Five members of a guild, a few hours after a battle has begun.
struct TeamBattle : testing::Test {
    // Declared before the members, so that their connections are closed before the server goes
    // away.
    RestartableServer server;
    std::vector<std::unique_ptr<Fighter>> members;

    // The same command puts all five into the same guild.
    void SetUp() override {
        for (const char* name : {"ann", "ben", "cara", "dan", "eve"}) {
            members.push_back(std::make_unique<Fighter>(*server, name));
            members.back()->runDebugCommand("band 0");
        }
    }
    void advanceTime(double seconds) { server->advanceTime(seconds); }
    // A new server starts without the time that the test has added. The sum is read before the
    // restart and added again after it, or the battle would jump back to its first hours.
    void restart() {
        const double secondsPassed = server->secondsPassed();
        server.restart();
        advanceTime(secondsPassed);
    }
    Fighter& ann() { return *members[0]; }
    Fighter& ben() { return *members[1]; }

    // Plays a whole fight at a camp or the castle. Without playsLines, the player makes no moves
    // and so does no damage.
    void fight(Fighter& player, int spot, bool playsLines = true) {
        // Clears what is left of an earlier fight. Otherwise, the old result would satisfy the
        // last check even if this fight never ended.
        player.end.reset();
        player.round = {};
        player.batchCount = 0;
        const GC_Match_Register_Rspd reply = enterCamp(player, spot);
        ASSERT_EQ(reply.errorCode, 0) << reply.message;
        player.matchKey = reply.matchKey;
        ASSERT_TRUE(player.fetchRival()) << "a camp must have its rival without a wait";
        player.playToEnd(playsLines);
        ASSERT_TRUE(player.end);
    }
};

TEST_F(TeamBattle, InvalidTeamsAndCampsAreRefusedWithAReason) {
    const auto refusalText = [&](Fighter& player, int spot, const std::string& heroes = firstTeam) {
        return enterCamp(player, spot, heroes).message;
    };
    EXPECT_EQ(refusalText(ann(), 1, "20002_20003_20010"), "Your team needs a hero of each colour");
    EXPECT_EQ(refusalText(ann(), 1, "20002_20003_20010_20024"), "Your team needs a hero of each colour")
        << "Ann doesn't own the last hero";
    EXPECT_EQ(refusalText(ann(), 0), "There is no such match");
    EXPECT_EQ(refusalText(ann(), 6), "There is no such match");
    EXPECT_EQ(refusalText(ann(), server::castleSpot), "Take all four camps first");
    Fighter stranger(*server, "stranger");
    EXPECT_EQ(refusalText(stranger, 1), "You aren't in a guild");
    EXPECT_NE(mapOf(stranger).errorCode, 0);

    // Makes three of the five members much stronger than Ann and Ben, which the camps of the next
    // battle must reflect.
    for (Fighter* strong : {members[2].get(), members[3].get(), members[4].get()})
        for (const char* hero : {"20002", "20003", "20010", "20016"})
            for (int level = 0; level < 9; ++level) strong->runDebugCommand(std::string("hero ") + hero);
    // Exactly one period later, the next battle is as far along as this one was, so fights are
    // allowed.
    advanceTime(battlePeriod);
    EXPECT_EQ(refusalText(ann(), 4), "This team isn't strong enough");
    EXPECT_EQ(refusalText(*members[2], 4), "");

    members[2]->runOnServer([](server::Context& context) {
        // Sends the hero away for an hour by changing the stored item. Two hours later, the same
        // hero must be accepted again.
        context.editBook<server::ItemBook>().find(20002)->expeditionRemainTime = context.seconds() + hour;
    });
    EXPECT_EQ(refusalText(*members[2], 1), "This hero is on an expedition");
    advanceTime(2 * hour);
    // Sets all camps to 100 percent, which opens the castle.
    members[2]->runDebugCommand("camps 100");
    EXPECT_EQ(refusalText(*members[2], 2), "") << "members can still fight at camps when the castle is open";
    advanceTime(fightingTime);
    EXPECT_EQ(refusalText(*members[2], 2), "There is no team battle right now");
    EXPECT_EQ(mapOf(ann()).currentState, EGuildTeamBattleState::Rewarding);
}

TEST_F(TeamBattle, AllMembersSeeTheSameMapAndEachFightCountsOnce) {
    ASSERT_EQ(mapOf(ann()).isJoin, 1);
    int percent = 0;
    for (Fighter* player : {&ann(), &ben()}) {
        fight(*player, 2);
        const int done = mapOf(*player).personPercent;
        // Only a victory brings the full 10 percent, so the percentage and the winner must agree.
        EXPECT_EQ(done == 10, player->end->winnerUserId == player->id);
        percent += done;
        // After the restart, the player asks for the result again. If that counted the fight a
        // second time, the percentage on the map would be higher than the sum of what the players
        // did.
        restart();
        player->result();
        for (Fighter* one : {&ann(), &ben()}) EXPECT_EQ(mapOf(*one).level2.percent, percent);
        const auto heroes = player->ask<GC_Guild_TeamBattleHeroList_Rspd>(CG_Guild_TeamBattleHeroList_Rqst()).heroList;
        ASSERT_EQ(heroes.size(), 4u);
        // This is the number of fights that a hero has left: one of three is used.
        for (const GuildTeamBattleHero& hero : heroes) EXPECT_EQ(hero.fightCount, 2);
    }
    // Uses Ann's last two fights, so the next request must be refused.
    for (int again = 0; again < 2; ++again) fight(ann(), 1, false);
    EXPECT_EQ(enterCamp(ann(), 1).message, "This hero has fought enough in this battle");
    EXPECT_EQ(mapOf(ann()).level1.percent, 0) << "a player who draws no lines must do no damage";
    ann().runDebugCommand("camps 100");
    // The castle must accept the same heroes that have just been refused at the camp.
    EXPECT_EQ(enterCamp(ann(), server::castleSpot).message, "") << "only attacks on camps are limited for each hero";
}

TEST_F(TeamBattle, TalentsCountAtTheCastle) {
    constexpr int thickWalls = 61031;
    // Ann must have joined the battle before she can take part in it.
    mapOf(ann());
    ann().runDebugCommand("camps 100");
    ASSERT_EQ(ann().ask<GC_Talent_LevelUp_Rspd>(CG_Talent_LevelUp_Rqst{.talentId = thickWalls}).errorCode, 0);
    ann().matchKey = enterCamp(ann(), server::castleSpot).matchKey;
    ASSERT_TRUE(ann().fetchRival());
    std::map<std::string, int> maxHp;
    for (const FightUser& player : ann().loadBoard().userList) maxHp[player.userId] = player.maxHp;
    // The rival has the same health without the talent, so it serves as the measure. The talent
    // adds 2 percent, rounded down: 1050 would become 1071.
    EXPECT_EQ(maxHp[ann().id], maxHp[ann().searchResult.matchUserId] * 102 / 100);
}

TEST_F(TeamBattle, RewardsAreGivenOnceAndUnclaimedOnesAreMailed) {
    mapOf(ann());
    const int before = guildCoins(ann());
    EXPECT_NE(claim(ann(), 1), 0);
    ann().runDebugCommand("camps 100");
    EXPECT_EQ(mapOf(ann()).levelFinal.state, EGuildTeamBattleLevelState::Fighting);
    // Raises the heroes' levels, so that the attack does some damage for the ranking.
    for (const char* hero : {"hero 20002", "hero 20003", "hero 20010", "hero 20016"})
        for (int level = 0; level < 5; ++level) ann().runDebugCommand(hero);
    fight(ann(), server::castleSpot);
    // Ben reads the damage, which proves that Ann's attack is on the map of the whole guild. It
    // also makes Ben join, which matters for the mails below.
    const int damage = mapOf(ben()).levelFinal.damage;
    EXPECT_GT(damage, 0);
    EXPECT_EQ(enterCamp(ann(), server::castleSpot).message, "You have stormed the castle already");

    EXPECT_EQ(claim(ann(), 1), 0);
    // The claim must be stored, or a restart would allow a second one.
    restart();
    EXPECT_NE(claim(ann(), 1), 0);
    EXPECT_NE(claim(ann(), -1), 0);
    EXPECT_EQ(guildCoins(ann()) - before, 20);

    const auto ranking = ben().ask<GC_Guild_TeamBattleGuildRank_Rspd>(CG_Guild_TeamBattleGuildRank_Rqst());
    EXPECT_EQ(ranking.selfGuildRank, 1);
    // Each of the four full camps counts 10,000 points, and the damage at the castle is added to
    // them.
    EXPECT_EQ(ranking.selfGuildScore, 40'000 + damage);
    EXPECT_EQ(ranking.rewardList.size(), 3u);

    EXPECT_EQ(countMails(ann(), guildRewardTitle), 0);
    // When the fights end, the guild's reward is mailed at once, but Ann's own rewards stay open
    // for claims for some hours. The restarts show that mails are neither lost nor sent again.
    advanceTime(fightingTime);
    restart();
    EXPECT_EQ(countMails(ann(), guildRewardTitle), 1);
    EXPECT_EQ(countMails(ann(), unclaimedRewardTitle), 0) << "Ann can still claim the reward";
    advanceTime(6 * hour);
    restart();
    EXPECT_EQ(countMails(ann(), unclaimedRewardTitle), 1);
    // Another day later, the counts must be the same: no later job may send these mails a second
    // time.
    advanceTime(day);
    EXPECT_EQ(countMails(ann(), guildRewardTitle), 1);
    EXPECT_EQ(countMails(ann(), unclaimedRewardTitle), 1);
    EXPECT_EQ(countMails(ben(), guildRewardTitle) + countMails(ben(), unclaimedRewardTitle), 0) << "Ben didn't fight";
    // The castle was stormed, so the next battle is harder. Its map starts empty.
    EXPECT_EQ(mapOf(ann()).guildBattleDifficulty, 2);
    EXPECT_EQ(mapOf(ann()).level1.percent, 0);
}

TEST_F(TeamBattle, PlayersJoinByOpeningTheMapNotByLoadingTheRewards) {
    // Counts the members who have joined. The ranking lists others as well, so its size wouldn't
    // tell.
    const auto countJoined = [&] {
        const auto all = ann().ask<GC_Guild_TeamBattlePersonRank_Rspd>(CG_Guild_TeamBattlePersonRank_Rqst()).rankList;
        return std::ranges::count_if(all, [](const auto& one) { return one.isJoin != 0; });
    };
    ASSERT_EQ(ben().ask<GC_Guild_TeamBattleRewardList_Rspd>(CG_Guild_TeamBattleRewardList_Rqst()).errorCode, 0);
    EXPECT_EQ(countJoined(), 0) << "Ben must still be free to fight for another guild";
    mapOf(ben());
    EXPECT_EQ(countJoined(), 1);
}

TEST_F(TeamBattle, ResultsStayWithTheGuildWhereThePlayerJoined) {
    mapOf(ann());
    fight(ann(), 1);
    // Ben's view is the guild's, so it must hold Ann's result before she leaves.
    const int percent = mapOf(ben()).level1.percent;
    ann().runDebugCommand("camps 40");
    ann().runDebugCommand("band 0");  // leaves the guild and joins it again
    EXPECT_EQ(mapOf(ann()).isJoin, 1);
    // The command for the camps may have raised the percentage, so this only checks that nothing
    // was lost.
    EXPECT_GE(mapOf(ann()).level1.percent, percent);
}

TEST_F(TeamBattle, AFightContinuesAfterThePlayerLeftTheGuild) {
    Fighter fay(*server, "fay");
    fay.runDebugCommand("band 0");
    for (const char* hero : {"hero 20002", "hero 20003", "hero 20010", "hero 20016"})
        for (int level = 1; level < 4; ++level) fay.runDebugCommand(hero);
    // The map must be read before Fay leaves, because players without a guild can't open it.
    const GuildTeamBattleLevel camp = mapOf(fay).level3;
    fay.matchKey = enterCamp(fay, 3).matchKey;
    // Leaves between the registration and the search for the rival. The rival must still be the
    // camp that the map showed, hero by hero.
    ASSERT_EQ(fay.ask<GC_Guild_Leave_Rspd>(CG_Guild_Leave_Rqst()).errorCode, 0);
    ASSERT_TRUE(fay.fetchRival());
    ASSERT_EQ(fay.searchResult.matchUserHeroList.size(), camp.heroList.size());
    for (size_t i = 0; i < camp.heroList.size(); ++i) {
        EXPECT_EQ(fay.searchResult.matchUserHeroList[i].heroId, camp.heroList[i].heroId);
        EXPECT_EQ(fay.searchResult.matchUserHeroList[i].level, camp.heroList[i].level);
    }
    fay.playToEnd();
    EXPECT_GT(mapOf(ann()).level3.percent, 0) << "the fight must count for the guild in which it began";

    advanceTime(fightingTime);
    const std::vector<OneMail> mails = fay.ask<GC_Mail_List_Rspd>(CG_Mail_List_Rqst()).mailList;
    // Fay is in no guild now, but the reward goes to those who fought, wherever they are.
    ASSERT_EQ(countMails(fay, guildRewardTitle), 1);
    // The mail has one text for each language, and 10002 selects the English one.
    const auto english = std::ranges::find(mails.back().detailList, 10002, &OneMailDetail::lang);
    ASSERT_NE(english, mails.back().detailList.end());
    EXPECT_NE(english->mailContent.find("Four Kettles finished in place 1"), std::string::npos) << english->mailContent;
}

}  // namespace

// ---- Residents

TEST(TeamBattleOfResidents, LeavesAPartOfEachCampToRealPlayers) {
    // Works on the server's state directly, without connections, and sets the clock itself. The
    // players who fight here are residents, which the server's jobs control.
    server::ServerState serverState(TestServer::optionsWithResidents(60));
    serverState.fixedTime = 1'800'000'000'000;
    ASSERT_TRUE(server::openServerState(serverState));
    const auto advanceTime = [&](int seconds) {
        serverState.fixedTime += seconds * 1000LL;
        // Runs jobs until none is due, because one job may make another one due.
        while (server::runJobs(serverState)) {
        }
    };
    // Advances to the start of the next period, so that the whole fighting time lies ahead. If
    // 1000 seconds of the current period had passed, this would add 259,200 - 1000 = 258,200
    // seconds.
    advanceTime(battlePeriod - (1'800'000'000 - server::periodStart(battlePeriod, 1'800'000'000)));
    std::string realPlayer;
    {
        // This context ends with the block, after its changes are saved, so the jobs below start
        // from the stored guilds.
        server::Context context(serverState);
        realPlayer = context.players.createId("a person");
        context.editBook<server::Player>(realPlayer).id = realPlayer;
        int number = 0;
        // Odd numbers go to guild 11 and even ones to guild 12, so 28 residents make 14 in each.
        // Only guild 11 also gets a real player.
        for (const std::string& resident : server::residentsNearCups(context, 0, 28))
            server::joinGuild(context, ++number % 2 ? "11" : "12", resident, EGuildJob::Common);
        server::joinGuild(context, "11", realPlayer, EGuildJob::Common);
        context.save();
    }
    // Goes in steps of an hour, so that jobs run at their own times, and stops one hour before the
    // fights end, while the battle is still the current one.
    for (int hours = 0; hours < 59; ++hours) advanceTime(hour);
    server::Context context(serverState);
    const server::GuildBattle ours = server::currentBattle(context, "11"),
                              theirs = server::currentBattle(context, "12");
    // In the guild with a real player, the residents must do much of the work at each camp but not
    // finish any of them.
    for (const int camp : ours.percents) {
        EXPECT_GE(camp, 60);
        EXPECT_LE(camp, 95);
    }
    // The guild that has only residents must make progress, too.
    EXPECT_GT(theirs.totalPercent(), 150);
}

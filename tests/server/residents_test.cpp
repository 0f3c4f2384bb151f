// Residents: how they are created, what they do over time, and how real players meet them.
#include "server/residents.h"

#include <gtest/gtest.h>

#include <cmath>
#include <map>
#include <set>

#include "common/messages/fight.h"
#include "common/messages/guild.h"
#include "common/messages/lobby.h"
#include "engine/base/utf.h"
#include "server/handlers/heroes.h"
#include "server/job.h"
#include "server/names.h"
#include "server/requests.h"
#include "tests/server/fighter.h"

using namespace server;

namespace {

// A server with residents, which tests call directly instead of through the network.
struct ServerWithResidents {
    explicit ServerWithResidents(const std::string& database = "", int count = 300)
        : serverState(options(database, count)) {
        serverState.fixedTime = 1'800'000'000'000;
        EXPECT_TRUE(openServerState(serverState));
        // Runs the jobs that are due right at the start, so that the residents have already had
        // their first hours when a test begins.
        advanceTime(0);
    }
    static Options options(const std::string& database, int count) {
        Options options = TestServer::options();
        options.database = database;
        options.residents = count;
        return options;
    }
    void advanceTime(int seconds) {
        serverState.fixedTime += seconds * 1000LL;
        // The time jumps at once and the jobs run afterwards, so they see the final time and not
        // the moments in between. The loop goes on until no due job is left.
        while (runJobs(serverState)) {
        }
    }
    std::vector<Player> listResidents() {
        Context context(serverState);
        std::vector<Player> players;
        // The limit of 1000 is higher than the number of residents in any test here, so this
        // returns all of them, starting from the fewest cups.
        for (const std::string& id : residentsNearCups(context, 0, 1000))
            players.push_back(context.readBook<Player>(id));
        return players;
    }
    // Encodes each resident with their team into one text. Two servers have the same residents
    // exactly if these texts are equal, which also covers the order and all encoded fields.
    std::string describeAll() {
        std::string text;
        Context context(serverState);
        for (const Player& one : listResidents()) {
            text += Codec::Encode(one);
            for (const OneHero& hero : teamHeroes(context, one.id)) text += Codec::Encode(hero);
        }
        return text;
    }
    ServerState serverState;
};

// Shared by all servers of the process, since the function below is registered once for the whole
// program. A test that counts hours must clear it first.
std::map<std::string, int> hoursLived;
void countResidentHours(Context&, Player& resident, int hours) {
    hoursLived[resident.id] += hours;
}
const AtResidentHour residentHourCounter{&countResidentHours};

}  // namespace

TEST(Residents, AreCreatedOnceAndKeptAfterARestart) {
    const TemporaryDatabase file("town");
    std::string before;
    {
        ServerWithResidents testServer(file.path);
        std::set<std::string> names;
        std::map<int, int> ranks;
        Context context(testServer.serverState);
        for (const Player& one : testServer.listResidents()) {
            EXPECT_TRUE(isResident(one.id));
            EXPECT_GE(visibleLengthIfAllowed(one.nickName), 2) << one.nickName;
            EXPECT_LE(engine::utf16Length(one.nickName), 12) << one.nickName;
            // Counts the names by their search key, so that two names which players would find by
            // the same search count as one. 300 different keys are expected below.
            names.insert(nameSearchKey(one.nickName));
            ++ranks[one.rank];
            EXPECT_EQ(teamHeroes(context, one.id).size(), 4u) << one.nickName;
            EXPECT_EQ(context.lists.find("cups", one.id).value, one.cup) << "the resident must be in the ranking";
            EXPECT_EQ(context.lists.find("cups", one.id).name, one.nickName);
        }
        EXPECT_EQ(names.size(), 300u);
        // There must be residents at each rank of the table, so that players of any rank can meet
        // some.
        EXPECT_EQ(ranks.size(), context.tables.find("rank_mobile")->rows.size());
        for (const auto& [rank, count] : ranks) EXPECT_GE(count, 5) << "rank " << rank;
        before = testServer.describeAll();
        EXPECT_EQ(ServerWithResidents().describeAll(), before) << "the same seed must create the same residents";
    }
    // The first server was destroyed at the end of the block above, so this one has to take its
    // residents from the file.
    EXPECT_EQ(ServerWithResidents(file.path).describeAll(), before);
}

TEST(Residents, ActOnceAnHourAndKeepAboutTheirCups) {
    constexpr int count = 100, days = 60;
    hoursLived.clear();
    ServerWithResidents testServer("", count);
    EXPECT_EQ(hoursLived.size(), static_cast<size_t>(count));
    // The start time is a multiple of 3600, so this stops one second before the next full hour.
    // Each of the five steps below then crosses exactly one full hour.
    testServer.advanceTime(hour - 1);
    hoursLived.clear();
    std::map<std::string, Player> first;
    for (const Player& one : testServer.listResidents()) first[one.id] = one;
    for (int i = 0; i < 5; ++i) testServer.advanceTime(hour);
    for (const auto& [id, hours] : hoursLived) EXPECT_EQ(hours, 5) << id;

    double meanChange = 0, meanSquare = 0;
    int changed = 0, online = 0;
    for (int i = 0; i < days; ++i) testServer.advanceTime(server::day);
    for (const Player& one : testServer.listResidents()) {
        const int change = one.cup - first[one.id].cup;
        // Sums up the mean and the mean square in one pass. The factor 1.0 comes first so that the
        // calculation is done in doubles; change / count alone would be cut to 0 for changes below
        // 100.
        meanChange += 1.0 * change / count;
        meanSquare += 1.0 * change * change / count;
        changed += change != 0;
        online += Context(testServer.serverState).secondsOffline(one) == 0;
        EXPECT_LE(std::abs(one.rank - first[one.id].rank), 2) << one.cup << " were " << first[one.id].cup;
    }
    EXPECT_LT(std::abs(meanChange), 25);
    // The mean alone could hide large changes that cancel out: +300 for one half and -300 for the
    // other gives a mean of 0, but a root mean square of 300, which fails here.
    EXPECT_LT(std::sqrt(meanSquare), 120);
    EXPECT_GT(changed, count / 2);
    EXPECT_GT(online, 0);
    // With 100 residents, from 1 to 32 of them may be online at the end.
    EXPECT_LT(online, count / 3);
}

static GC_User_DetailData_Rspd profileOf(TestClient& caller, const std::string& id) {
    CG_User_DetailData_Rqst request;
    request.userId = id;
    return caller.ask<GC_User_DetailData_Rspd>(request);
}

// Misses all turns.
static GC_Fight_Result_Rspd loseFight(Fighter& player) {
    player.playToEnd(false);
    return player.result();
}

TEST(Residents, HaveMoreCupsThanANewPlayerWhoKeepsWinning) {
    TestServer server(TestServer::optionsWithResidents(300));
    Fighter player(server, "one");
    constexpr int cups = 100;
    player.runDebugCommand("cup " + std::to_string(cups));
    player.findRival(EMatchType::Fight);
    // This is a reference, so each later findRival replaces what it shows, and the checks below
    // always refer to the latest rival.
    const GC_Match_Result_Rspd& rival = player.searchResult;
    EXPECT_GT(rival.matchUserCup, 2 * cups);

    for (const char* hero : {"hero 20002", "hero 20003", "hero 20011", "hero 20016"})
        for (int level = 2; level <= 9; ++level) player.runDebugCommand(hero);
    // The rival found before must be given up before another search.
    player.ask<GC_Match_Cancel_Rspd>(CG_Match_Cancel_Rqst());
    player.findRival(EMatchType::Fight);
    EXPECT_LT(rival.matchUserCup, 4 * cups) << "strong heroes must not lead to stronger rivals";

    // After three losses in a row, the rival must have fewer than 200 cups, although the player's
    // own cups haven't changed. Easier rivals can therefore only come from the losses.
    for (int lost = 0; lost < 3; ++lost) {
        EXPECT_EQ(loseFight(player).cup, 0) << "nobody loses cups at this rank";
        player.findRival(EMatchType::Fight);
    }
    EXPECT_LT(rival.matchUserCup, 2 * cups);
}

TEST(Residents, FightPlayersWhoFindNobodyElse) {
    TestServer server(TestServer::optionsWithResidents(300));
    Fighter player(server, "one");
    player.runDebugCommand("cup 1000");
    std::set<std::string> rivals;
    const GC_Match_Result_Rspd& found = player.searchResult;
    for (int i = 0; i < 6; ++i) {
        player.ask<GC_Match_Cancel_Rspd>(CG_Match_Cancel_Rqst());
        player.findRival(EMatchType::Fight);
        ASSERT_TRUE(isResident(found.matchUserId)) << found.matchUserId;
        rivals.insert(found.matchUserId);
    }
    // A set drops duplicates, so six entries mean that no resident was found twice in the six
    // searches.
    EXPECT_EQ(rivals.size(), 6u) << "each search must find another resident";

    const GC_User_DetailData_Rspd profile = profileOf(player, found.matchUserId);
    EXPECT_EQ(profile.nickName, found.matchUserNickName);
    EXPECT_EQ(profile.cup, found.matchUserCup);
    EXPECT_NEAR(profile.cup, 1000, 200);
    // Turns a team into text such as "20002:4 20003:3 ", so that only the heroes, their levels and
    // their order are compared.
    const auto text = [](const std::vector<OneHero>& heroes) {
        std::string listResidents;
        for (const OneHero& hero : heroes)
            listResidents += std::to_string(hero.heroId) + ":" + std::to_string(hero.level) + " ";
        return listResidents;
    };
    EXPECT_EQ(profile.heroList.size(), 4u);
    EXPECT_EQ(text(profile.heroList), text(found.matchUserHeroList))
        << "the resident must fight with the team of their profile";
    EXPECT_NE(profileOf(player, "nobody").errorCode, 0);

    EXPECT_LT(loseFight(player).cup, 0);
    // The profile is a copy from before the fight, so the new request shows what the fight
    // changed.
    EXPECT_GT(profileOf(player, found.matchUserId).cup, profile.cup) << "the resident must win cups";
}

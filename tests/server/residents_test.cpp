// Who lives on the server: how they move in, what they do by themselves, and how people meet them.
#include "server/residents.h"

#include <gtest/gtest.h>

#include <cmath>
#include <map>
#include <set>

#include "common/messages/fight.h"
#include "common/messages/guild.h"
#include "common/messages/lobby.h"
#include "engine/base/utf.h"
#include "server/answer.h"
#include "server/handlers/heroes.h"
#include "server/job.h"
#include "server/names.h"
#include "tests/server/caller.h"

using namespace server;

namespace {

// A world without a wire, in which some live.
struct Town {
    explicit Town(const std::string& database = "", int count = 300) : world(options(database, count)) {
        world.setTime = 1'800'000'000'000;
        EXPECT_TRUE(openWorld(world));
        pass(0);
    }
    static Options options(const std::string& database, int count) {
        Options options = TestServer::options();
        options.database = database;
        options.residents = count;
        return options;
    }
    void pass(int seconds) {
        world.setTime += seconds * 1000LL;
        while (runDue(world)) {
        }
    }
    std::vector<Player> all() {
        Context context(world);
        std::vector<Player> players;
        for (const std::string& id : residentsNear(context, 0, 1000)) players.push_back(context.readBook<Player>(id));
        return players;
    }
    std::string written() {
        std::string text;
        Context context(world);
        for (const Player& one : all()) {
            text += Codec::Encode(one);
            for (const OneHero& hero : heroesOf(context, one.id)) text += Codec::Encode(hero);
        }
        return text;
    }
    World world;
};

std::map<std::string, int> hoursLived;
void countHours(Context&, Player& resident, int hours) {
    hoursLived[resident.id] += hours;
}
const AsResidentsLive countingHours{&countHours};

}  // namespace

TEST(Residents, MoveInOnceAndOutliveTheServer) {
    const PlayersFile file("town");
    std::string before;
    {
        Town town(file.path);
        std::set<std::string> names;
        std::map<int, int> ranks;
        Context context(town.world);
        for (const Player& one : town.all()) {
            EXPECT_TRUE(isResident(one.id));
            EXPECT_GE(shownCharacters(one.nickName), 2) << one.nickName;
            EXPECT_LE(engine::utf16Length(one.nickName), 12) << one.nickName;
            names.insert(likeness(one.nickName));
            ++ranks[one.rank];
            EXPECT_EQ(heroesOf(context, one.id).size(), 4u) << one.nickName;
            EXPECT_EQ(context.lists.find("cups", one.id).value, one.cup) << "rankings show him";
            EXPECT_EQ(context.lists.find("cups", one.id).name, one.nickName);
        }
        EXPECT_EQ(names.size(), 300u);
        EXPECT_EQ(ranks.size(), context.tables.find("rank_mobile")->rows.size());
        for (const auto& [rank, count] : ranks) EXPECT_GE(count, 5) << "rank " << rank;
        before = town.written();
        EXPECT_EQ(Town().written(), before) << "the same seed makes the same town";
    }
    EXPECT_EQ(Town(file.path).written(), before);
}

TEST(Residents, LiveAnHourAtATimeAndStayWhoTheyAre) {
    constexpr int count = 100, days = 60;
    hoursLived.clear();
    Town town("", count);
    EXPECT_EQ(hoursLived.size(), static_cast<size_t>(count));
    town.pass(hour - 1);
    hoursLived.clear();
    std::map<std::string, Player> first;
    for (const Player& one : town.all()) first[one.id] = one;
    for (int i = 0; i < 5; ++i) town.pass(hour);
    for (const auto& [id, hours] : hoursLived) EXPECT_EQ(hours, 5) << id;

    double drift = 0, spread = 0;
    int moved = 0, online = 0;
    for (int i = 0; i < days; ++i) town.pass(server::day);
    for (const Player& one : town.all()) {
        const int by = one.cup - first[one.id].cup;
        drift += 1.0 * by / count;
        spread += 1.0 * by * by / count;
        moved += by != 0;
        online += Context(town.world).secondsAway(one) == 0;
        EXPECT_LE(std::abs(one.rank - first[one.id].rank), 2) << one.cup << " were " << first[one.id].cup;
    }
    EXPECT_LT(std::abs(drift), 25);
    EXPECT_LT(std::sqrt(spread), 120);
    EXPECT_GT(moved, count / 2);
    EXPECT_GT(online, 0);
    EXPECT_LT(online, count / 3);
}

static GC_User_DetailData_Rspd cardOf(Caller& caller, const std::string& id) {
    CG_User_DetailData_Rqst request;
    request.userId = id;
    return caller.ask<GC_User_DetailData_Rspd>(request);
}

// He waits alone until one comes.
static GC_Match_Result_Rspd searchAlone(TestServer& server, Caller& player) {
    const std::string key = player.ask<GC_Match_Register_Rspd>(CG_Match_Register_Rqst()).matchKey;
    GC_Match_Result_Rspd found;
    for (int second = 0; second < 20 && found.roomKey.empty(); ++second) {
        server.pass(1);
        CG_Match_Result_Rqst request;
        request.matchKey = key;
        found = player.ask<GC_Match_Result_Rspd>(request);
    }
    return found;
}

// He sees the board and lets his turns go by.
static GC_Fight_Result_Rspd loseFight(TestServer& server, Caller& player, const std::string& room) {
    for (int minute = 0; minute < 10; ++minute) {
        CG_Fight_Data_Rqst request;
        request.roomKey = room;
        player.ask<GC_Fight_Data_Rspd>(request);
        CG_Fight_Refresh_Rqst news;
        news.roomKey = room;
        player.ask<GC_Fight_Refresh_Rspd>(news);
        server.pass(60);
    }
    CG_Fight_Result_Rqst request;
    request.roomKey = room;
    return player.ask<GC_Fight_Result_Rspd>(request);
}

TEST(Residents, AreAheadOfANewcomerUntilHeLoses) {
    Options options = TestServer::options();
    options.residents = 300;
    TestServer server(options);
    Caller player(server, "one");
    constexpr int cups = 100;
    player.debug("cup " + std::to_string(cups));
    GC_Match_Result_Rspd rival = searchAlone(server, player);
    EXPECT_GT(rival.matchUserCup, 2 * cups);

    for (const char* hero : {"hero 20002", "hero 20003", "hero 20011", "hero 20016"})
        for (int level = 2; level <= 9; ++level) player.debug(hero);
    player.ask<GC_Match_Cancel_Rspd>(CG_Match_Cancel_Rqst());
    rival = searchAlone(server, player);
    EXPECT_LT(rival.matchUserCup, 4 * cups) << "strong heroes bring no stronger rivals";

    for (int lost = 0; lost < 3; ++lost) {
        EXPECT_EQ(loseFight(server, player, rival.roomKey).cup, 0) << "nobody loses cups at this rank";
        rival = searchAlone(server, player);
    }
    EXPECT_LT(rival.matchUserCup, 2 * cups);
}

TEST(Residents, FightWhoFindsNobodyElse) {
    Options options = TestServer::options();
    options.residents = 300;
    TestServer server(options);
    Caller player(server, "one");
    player.debug("cup 1000");
    std::set<std::string> rivals;
    GC_Match_Result_Rspd found;
    for (int i = 0; i < 6; ++i) {
        player.ask<GC_Match_Cancel_Rspd>(CG_Match_Cancel_Rqst());
        found = searchAlone(server, player);
        ASSERT_TRUE(isResident(found.matchUserId)) << found.matchUserId;
        rivals.insert(found.matchUserId);
    }
    EXPECT_EQ(rivals.size(), 6u) << "always somebody else";

    const GC_User_DetailData_Rspd card = cardOf(player, found.matchUserId);
    EXPECT_EQ(card.nickName, found.matchUserNickName);
    EXPECT_EQ(card.cup, found.matchUserCup);
    EXPECT_NEAR(card.cup, 1000, 200);
    const auto text = [](const std::vector<OneHero>& heroes) {
        std::string all;
        for (const OneHero& hero : heroes) all += std::to_string(hero.heroId) + ":" + std::to_string(hero.level) + " ";
        return all;
    };
    EXPECT_EQ(card.heroList.size(), 4u);
    EXPECT_EQ(text(card.heroList), text(found.matchUserHeroList)) << "his own team";
    EXPECT_NE(cardOf(player, "nobody").errorCode, 0);

    EXPECT_LT(loseFight(server, player, found.roomKey).cup, 0);
    EXPECT_GT(cardOf(player, found.matchUserId).cup, card.cup) << "the winner rises";
}

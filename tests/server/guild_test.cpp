// Guilds over the wire: who may do what, what everybody reads of it, and the neighbours who live there already.
#include "common/messages/guild.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <functional>
#include <set>

#include "common/messages/player.h"
#include "common/messages/social.h"
#include "server/guild/membership.h"
#include "server/handlers/player_data.h"
#include "server/job.h"
#include "tests/server/fighter.h"

namespace {

using enum EGuildJob;

GuildData ownGuild(Caller& player) {
    return player.ask<GC_Guild_Data_Rspd>(CG_Guild_Data_Rqst()).guildData;
}
std::vector<GuildEvent> wallOf(Caller& player) {
    return player.ask<GC_Guild_EventList_Rspd>(CG_Guild_EventList_Rqst()).eventList;
}
EGuildJob jobOf(const GuildData& guild, const std::string& id) {
    const auto found = std::ranges::find(guild.memberList, id, &GuildMember::userId);
    return found == guild.memberList.end() ? EGuildJob(-1) : found->memberJob;
}
template <class Reply, class Request>
int about(Caller& player, const std::string& whom) {
    Request request;
    request.userId = whom;
    return player.ask<Reply>(request).errorCode;
}
int remove(Caller& player, const std::string& whom) {
    return about<GC_Guild_Kick_Rspd, CG_Guild_Kick_Rqst>(player, whom);
}
int setJob(Caller& player, const std::string& whom, EGuildJob job) {
    CG_Guild_ChangeJob_Rqst request;
    request.userId = whom;
    request.memberJob = job;
    return player.ask<GC_Guild_ChangeJob_Rspd>(request).errorCode;
}
GC_Guild_Enter_Rspd enter(Caller& player, const std::string& guildId) {
    CG_Guild_Enter_Rqst request;
    request.guildId = guildId;
    return player.ask<GC_Guild_Enter_Rspd>(request);
}
CG_Guild_Create_Rqst house(const std::string& name, EGuildEnter rule = EGuildEnter::None) {
    CG_Guild_Create_Rqst request;
    request.guildName = name;
    request.guildBadge = "1004";
    request.enterSetting = rule;
    return request;
}
int say(Caller& player, const std::string& text) {
    CG_Guild_Chat_Rqst request;
    request.chatContent = text;
    return player.ask<GC_Guild_Chat_Rspd>(request).errorCode;
}

struct Guilds : testing::Test {
    KeptServer server;
    Caller founder{*server, "founder"}, other{*server, "other"};
    std::string guildId;

    void SetUp() override {
        for (Caller* one : {&founder, &other}) one->debug("cup 500");
        founder.debug("coin 5000");
    }
    void found(EGuildEnter rule = EGuildEnter::None) {
        ASSERT_EQ(founder.ask<GC_Guild_Create_Rspd>(house("Wild Geese", rule)).errorCode, 0);
        guildId = ownGuild(founder).guildId;
        ASSERT_FALSE(guildId.empty());
    }
    int gold(Caller& player) { return player.ask<GC_User_Data_Rspd>(CG_User_Data_Rqst()).coin; }
};

TEST_F(Guilds, AreFoundedOnceAndPaid) {
    const int before = gold(founder);
    const CG_Guild_Create_Rqst request = house("Wild Geese");
    const std::string content = Codec::EncodeRequest(request);
    founder.post(request.GetCMD(), content);
    server.restart();
    founder.post(request.GetCMD(), content);  // its answer was lost
    EXPECT_EQ(founder.last<GC_Guild_Create_Rspd>()->errorCode, 0);
    EXPECT_EQ(gold(founder), before - 1000);
    const GuildData guild = ownGuild(founder);
    EXPECT_EQ(guild.guildName, "Wild Geese");
    EXPECT_EQ(jobOf(guild, founder.id), President);

    other.debug("coin 5000");
    const int others = gold(other);
    EXPECT_NE(other.ask<GC_Guild_Create_Rspd>(house("wild geese")).errorCode, 0) << "it looks the same";
    for (const char* name : {"", "  ", "a name of many letters", "九个汉字的公会名称", "line\nfeed\x01"})
        EXPECT_NE(other.ask<GC_Guild_Create_Rspd>(house(name)).errorCode, 0) << name;
    CG_Guild_Create_Rqst wrong = house("Ducks");
    for (const char* badge : {"", "../1001", "999", "99999999999"}) {
        wrong.guildBadge = badge;
        EXPECT_NE(other.ask<GC_Guild_Create_Rspd>(wrong).errorCode, 0) << badge;
    }
    EXPECT_EQ(gold(other), others);
    EXPECT_TRUE(ownGuild(other).guildId.empty());
    EXPECT_EQ(other.ask<GC_Guild_Create_Rspd>(house("八个汉字的公会名")).errorCode, 0);
}

// In English, with the guild's name in the title.
static int lettersOfTheGuild(Caller& player) {
    int letters = 0;
    for (const OneMail& mail : player.ask<GC_Mail_List_Rspd>(CG_Mail_List_Rqst()).mailList)
        for (const OneMailDetail& text : mail.detailList)
            letters += text.lang == 10002 && text.mailTitle.find("Wild Geese") != std::string::npos;
    return letters;
}

TEST_F(Guilds, TellWhoIsRemovedWhy) {
    found();
    EXPECT_EQ(enter(other, guildId).guildId, guildId);
    EXPECT_EQ(other.ask<GC_User_Data_Rspd>(CG_User_Data_Rqst()).guildId, guildId);
    ownGuild(founder);
    CG_Guild_Kick_Rqst request;
    request.userId = other.id;
    const std::string content = Codec::EncodeRequest(request);
    founder.post(request.GetCMD(), content);
    server.restart();
    founder.post(request.GetCMD(), content);
    EXPECT_EQ(founder.last<GC_Guild_Kick_Rspd>()->errorCode, 0);

    EXPECT_EQ(ownGuild(other).kickFlag, 1);
    EXPECT_EQ(ownGuild(other).kickFlag, 0) << "once";
    EXPECT_EQ(lettersOfTheGuild(other), 1);
    EXPECT_EQ(wallOf(founder).back().eventType, EGuildEventType::BeKick);
}

TEST_F(Guilds, GiveEachJobItsRights) {
    found();
    Caller third(*server, "third"), stranger(*server, "stranger");
    enter(other, guildId);
    enter(third, guildId);
    CG_Guild_Setting_Rqst rules;
    rules.guildBadge = "1005";
    CG_Guild_SetRecruit_Rqst text;
    text.recruitContent = "Come in";
    // By the job of who asks: with whom he may do what. The other one's job goes over the columns.
    constexpr const char* removes[] = {"----", "x---", "x---", "x---"};
    constexpr const char* promotes[] = {"----", "----", "x---", "xxx-"};
    constexpr const char* demotes[] = {"----", "----", "-x--", "-xx-"};
    const auto standAs = [&](EGuildJob his, EGuildJob others) {
        if (ownGuild(third).guildId.empty()) enter(third, guildId);
        other.debug("job " + std::to_string(static_cast<int>(his)));
        third.debug("job " + std::to_string(static_cast<int>(others)));
    };
    for (const EGuildJob his : {Common, Senior, VicePresident, President}) {
        const int row = static_cast<int>(his);
        for (const EGuildJob others : {Common, Senior, VicePresident, President}) {
            const int column = static_cast<int>(others);
            const std::string who = std::to_string(row) + " acts on " + std::to_string(column);
            standAs(his, others);
            EXPECT_EQ(setJob(other, third.id, EGuildJob(column + 1)) == 0, promotes[row][column] == 'x') << who;
            standAs(his, others);
            EXPECT_EQ(setJob(other, third.id, EGuildJob(column - 1)) == 0, demotes[row][column] == 'x') << who;
            standAs(his, others);
            EXPECT_NE(setJob(other, third.id, others), 0) << who;
            EXPECT_EQ(remove(other, third.id) == 0, removes[row][column] == 'x') << who;
        }
        standAs(his, Common);
        EXPECT_NE(setJob(other, third.id, President), 0) << row << " skips jobs";
        EXPECT_NE(remove(other, other.id), 0);
        EXPECT_EQ(other.ask<GC_Guild_Setting_Rspd>(rules).errorCode == 0, his >= VicePresident) << row;
        EXPECT_EQ(other.ask<GC_Guild_ApplyList_Rspd>(CG_Guild_ApplyList_Rqst()).errorCode == 0, his >= Senior) << row;
        EXPECT_EQ(other.ask<GC_Guild_SetRecruit_Rspd>(text).errorCode == 0, his >= Senior) << row;
        server->pass(8 * 3600);
        EXPECT_NE(other.ask<GC_Guild_Disband_Rspd>(CG_Guild_Disband_Rqst()).errorCode, 0);
        EXPECT_NE(other.ask<GC_Guild_Impeach_Rspd>(CG_Guild_Impeach_Rqst()).errorCode, 0);
    }
    EXPECT_NE(remove(stranger, third.id), 0);
    EXPECT_NE(setJob(stranger, third.id, Senior), 0);
    EXPECT_NE(stranger.ask<GC_Guild_Setting_Rspd>(rules).errorCode, 0);
    EXPECT_NE(stranger.ask<GC_Guild_ApplyList_Rspd>(CG_Guild_ApplyList_Rqst()).errorCode, 0);
    EXPECT_NE(stranger.ask<GC_Guild_Leave_Rspd>(CG_Guild_Leave_Rqst()).errorCode, 0);
    EXPECT_NE(say(stranger, "Hello?"), 0);
}

TEST_F(Guilds, LetInWhomAnOfficerWants) {
    found(EGuildEnter::Audit);
    EXPECT_EQ(enter(other, guildId).errorCode, 0);
    EXPECT_TRUE(enter(other, guildId).guildId.empty());
    const std::vector<GuildApply> waiting = founder.ask<GC_Guild_ApplyList_Rspd>(CG_Guild_ApplyList_Rqst()).applyList;
    ASSERT_EQ(waiting.size(), 1u) << "he rang twice";
    CG_Guild_Audit_Rqst yes;
    yes.applyId = waiting[0].applyId;
    yes.userId = other.id;
    yes.isAgree = 1;
    EXPECT_NE(other.ask<GC_Guild_Audit_Rspd>(yes).errorCode, 0);
    EXPECT_EQ(founder.ask<GC_Guild_Audit_Rspd>(yes).errorCode, 0);
    CG_Guild_Audit_Rqst again;
    again.applyId = yes.applyId;
    EXPECT_NE(founder.ask<GC_Guild_Audit_Rspd>(again).errorCode, 0) << "it was answered";
    EXPECT_EQ(ownGuild(other).guildId, guildId);
    EXPECT_NE(founder.ask<GC_Guild_Leave_Rspd>(CG_Guild_Leave_Rqst()).errorCode, 0) << "he leads it";

    EXPECT_EQ(setJob(founder, other.id, Senior), 0);
    EXPECT_EQ(setJob(founder, other.id, VicePresident), 0);
    EXPECT_EQ(setJob(founder, other.id, President), 0);
    EXPECT_EQ(jobOf(ownGuild(other), founder.id), VicePresident);
    EXPECT_EQ(founder.ask<GC_Guild_Leave_Rspd>(CG_Guild_Leave_Rqst()).errorCode, 0);
    EXPECT_EQ(other.ask<GC_Guild_Disband_Rspd>(CG_Guild_Disband_Rqst()).errorCode, 0);
    EXPECT_NE(enter(founder, guildId).errorCode, 0) << "it is closed";
    EXPECT_EQ(other.ask<GC_Guild_Create_Rspd>(house("Wild Geese")).errorCode, 0) << "the name is free";
}

TEST_F(Guilds, TellWhomTheyTurnDown) {
    found(EGuildEnter::Audit);
    EXPECT_EQ(enter(other, guildId).errorCode, 0);
    CG_Guild_Audit_Rqst no;
    no.applyId = founder.ask<GC_Guild_ApplyList_Rspd>(CG_Guild_ApplyList_Rqst()).applyList.at(0).applyId;
    no.userId = other.id;
    EXPECT_EQ(founder.ask<GC_Guild_Audit_Rspd>(no).errorCode, 0);
    EXPECT_TRUE(ownGuild(other).guildId.empty());
    EXPECT_EQ(lettersOfTheGuild(other), 1);
}

TEST_F(Guilds, KnowWhoStillWaitsAtTheDoor) {
    found(EGuildEnter::Audit);
    Caller host(*server, "host");
    for (const char* gift : {"cup 500", "coin 5000"}) host.debug(gift);
    ASSERT_EQ(host.ask<GC_Guild_Create_Rspd>(house("Ducks")).errorCode, 0);
    const auto waiting = [&] {
        std::vector<int> ids;
        for (const GuildApply& one : founder.ask<GC_Guild_ApplyList_Rspd>(CG_Guild_ApplyList_Rqst()).applyList)
            if (one.isHandled == 0) ids.push_back(one.applyId);
        return ids;
    };
    const auto letIn = [&](int id) {
        CG_Guild_Audit_Rqst yes;
        yes.applyId = id;
        yes.isAgree = 1;
        return founder.ask<GC_Guild_Audit_Rspd>(yes).errorCode == 0;
    };
    const auto moveOn = [&] {
        server->pass(60);
        EXPECT_EQ(enter(other, ownGuild(host).guildId).errorCode, 0);
        EXPECT_EQ(other.ask<GC_Guild_Leave_Rspd>(CG_Guild_Leave_Rqst()).errorCode, 0);
    };
    const auto waitLong = [&] { server->pass(8 * server::day); };
    for (const std::function<void()>& goAway : {std::function<void()>(moveOn), std::function<void()>(waitLong)}) {
        EXPECT_TRUE(enter(other, guildId).guildId.empty());
        const std::vector<int> before = waiting();
        ASSERT_EQ(before.size(), 1u);
        goAway();
        EXPECT_TRUE(waiting().empty());
        EXPECT_FALSE(letIn(before[0]));
        EXPECT_TRUE(ownGuild(other).guildId.empty()) << "nobody is moved without his will";
    }
    EXPECT_EQ(enter(other, guildId).errorCode, 0);
    ASSERT_EQ(waiting().size(), 1u) << "he may ring again";
    EXPECT_TRUE(letIn(waiting()[0]));
}

// "street 120": so many guilds of strong players.
void fillStreet(server::Context& context, const std::string& name, int guilds, bool& known) {
    if (name != "street") return;
    known = true;
    for (int i = 0; i < guilds; ++i) {
        const std::string leader = context.players.create("leader " + std::to_string(i));
        server::Player& player = context.book<server::Player>(leader);
        player.id = leader;
        player.cup = 3000 + i;
        server::showHome(context, server::foundGuild(context, "Strong " + std::to_string(i), leader));
    }
}
const server::DebugCommand street{&fillStreet};

TEST_F(Guilds, AreFoundHoweverSmallAndLateTheyAre) {
    found();
    other.debug("street 120");
    const auto homes = [&] { return other.ask<GC_Guild_List_Rspd>(CG_Guild_List_Rqst()).guildList; };
    ASSERT_EQ(homes().size(), 20u);
    EXPECT_EQ(homes()[0].guildName, "Wild Geese") << "there he is among his like";
    CG_Guild_Setting_Rqst rules;
    rules.guildBadge = "1004";
    rules.enterSetting = EGuildEnter::Closed;
    EXPECT_EQ(founder.ask<GC_Guild_Setting_Rspd>(rules).errorCode, 0);
    EXPECT_NE(homes()[0].guildName, "Wild Geese");
}

std::string owner;  // of a season's pass
void shine(server::Context&, const std::string& player, bool& has) {
    has = has || (!owner.empty() && player == owner);
}
const server::AskPass passOfOne{&shine, 1};

TEST_F(Guilds, ShowWhoseNameShines) {
    found(EGuildEnter::Audit);
    owner = other.id;
    enter(other, guildId);
    CG_Guild_Audit_Rqst yes;
    for (const GuildApply& one : founder.ask<GC_Guild_ApplyList_Rspd>(CG_Guild_ApplyList_Rqst()).applyList) {
        EXPECT_EQ(one.activePassport, 1);
        yes.applyId = one.applyId;
    }
    yes.isAgree = 1;
    EXPECT_EQ(founder.ask<GC_Guild_Audit_Rspd>(yes).errorCode, 0);
    CG_Guild_DonateRequest_Rqst wish;
    wish.requestItemId = 20002;
    for (Caller* one : {&founder, &other}) {
        EXPECT_EQ(say(*one, "Hello"), 0);
        EXPECT_EQ(one->ask<GC_Guild_DonateRequest_Rspd>(wish).errorCode, 0);
    }
    const auto check = [&](const auto& rows, auto id) {
        EXPECT_GE(rows.size(), 2u);
        for (const auto& row : rows) EXPECT_EQ(row.activePassport, row.*id == other.id) << row.*id;
    };
    check(ownGuild(founder).memberList, &GuildMember::userId);
    check(wallOf(founder), &GuildEvent::userId);
    check(founder.ask<GC_Guild_DonateList_Rspd>(CG_Guild_DonateList_Rqst()).donateList,
          &GuildDonateData::requesterUserId);
    Fighter fighter(*server, "other");
    fighter.meetBot();
    check(fighter.load().userList, &FightUser::userId);
    owner.clear();
}

TEST_F(Guilds, HaveThirtyPlaces) {
    found();
    for (int i = 2; i <= 30; ++i) {
        Caller neighbour(*server, "neighbour " + std::to_string(i));
        EXPECT_EQ(enter(neighbour, guildId).errorCode, 0) << i;
    }
    EXPECT_NE(enter(other, guildId).errorCode, 0);
    EXPECT_EQ(ownGuild(founder).memberList.size(), 30u);
    EXPECT_TRUE(ownGuild(other).guildId.empty());
}

TEST_F(Guilds, ReplaceALeaderWhoIsAway) {
    found();
    enter(other, guildId);
    const auto mayAsk = [&] {
        CG_User_DetailData_Rqst request;
        request.userId = founder.id;
        return other.ask<GC_User_DetailData_Rspd>(request).canImpeach;
    };
    server->pass(6 * 86400);
    EXPECT_EQ(mayAsk(), 0);
    EXPECT_NE(other.ask<GC_Guild_Impeach_Rspd>(CG_Guild_Impeach_Rqst()).errorCode, 0);
    server->pass(86400 + 60);
    EXPECT_EQ(mayAsk(), 1);
    Caller stranger(*server, "stranger");
    stranger.debug("cup 900");
    enter(stranger, guildId);
    EXPECT_EQ(stranger.ask<GC_Guild_Impeach_Rspd>(CG_Guild_Impeach_Rqst()).errorCode, 0);
    EXPECT_EQ(jobOf(ownGuild(other), other.id), President) << "and nobody who has just moved in";
    EXPECT_EQ(jobOf(ownGuild(other), founder.id), Common);
}

// Their leader was alone, and has been away for more than a month.
TEST_F(Guilds, BelongToAStrangerOnceHeHasKeptThemAliveForAWeek) {
    found();
    server->pass(40 * server::day);
    enter(other, guildId);
    const auto replace = [&] { return other.ask<GC_Guild_Impeach_Rspd>(CG_Guild_Impeach_Rqst()).errorCode == 0; };
    EXPECT_FALSE(replace());
    server->pass(6 * server::day);
    EXPECT_FALSE(replace());
    server->pass(server::day);
    Caller newest(*server, "newest");
    newest.debug("cup 900");
    enter(newest, guildId);
    EXPECT_TRUE(replace());
    EXPECT_EQ(jobOf(ownGuild(other), other.id), President);
}

TEST_F(Guilds, ShowTheirCupsAndNews) {
    found();
    const auto beat = [&](const std::string& known) {
        CG_Heartbeat_Rqst request;
        request.guideId = known;
        return founder.ask<GC_Heartbeat_Rspd>(request).guildEvent;
    };
    wallOf(founder);
    EXPECT_EQ(beat(guildId), 0);
    enter(other, guildId);
    EXPECT_EQ(beat(guildId), 1);
    EXPECT_EQ(wallOf(founder).back().nickName, wallOf(other).back().nickName);
    EXPECT_EQ(beat(guildId), 0);
    beat("");
    const auto push = founder.last<GC_User_DataChange_Rspd>();
    ASSERT_TRUE(push) << "his client believes in no guild";
    EXPECT_EQ(push->dataType, EUserDataChangeType::Guild);

    EXPECT_EQ(say(other, "Who has seen the goose?"), 0);
    EXPECT_NE(say(other, "Nobody?"), 0) << "in the same second";
    server->pass(2);
    for (const std::string& text : {std::string(), std::string("   "), std::string(101, 'a'), std::string("a\x1f")})
        EXPECT_NE(say(other, text), 0) << text;
    EXPECT_EQ(wallOf(founder).back().eventCont, "Who has seen the goose?");

    const auto cups = [&] {
        CG_Guild_List_Rqst request;
        request.guildId = "GEESE";
        const auto found = other.ask<GC_Guild_List_Rspd>(request).guildList;
        return found.size() == 1 ? found[0].guildCup : -1;
    };
    EXPECT_EQ(cups(), 1000);
    other.debug("cup 30");
    EXPECT_EQ(cups(), 1030);
    other.ask<GC_Guild_Leave_Rspd>(CG_Guild_Leave_Rqst());
    EXPECT_EQ(cups(), 500);
}

// ---- A town with residents

struct LivelyGuilds : testing::Test {
    static server::Options options() {
        server::Options options = TestServer::options();
        options.residents = 300;
        return options;
    }
    TestServer server{options()};
    Caller player{server, "one"};

    void SetUp() override {
        server.pass(1);
        player.debug("cup 200");
    }
    // The player looks in once an hour.
    void live(int hours) {
        for (int hour = 0; hour < hours; ++hour) {
            server.pass(3600);
            player.ask<GC_Heartbeat_Rspd>(CG_Heartbeat_Rqst());
        }
    }
    std::vector<GuildSimpleData> street(const std::string& text = "") {
        CG_Guild_List_Rqst request;
        request.guildId = text;
        return player.ask<GC_Guild_List_Rspd>(request).guildList;
    }
};

TEST_F(LivelyGuilds, HaveRoomForANewPlayer) {
    const std::vector<GuildSimpleData> homes = street();
    EXPECT_GE(homes.size(), 4u);
    for (const GuildSimpleData& one : homes) {
        EXPECT_GE(one.memberNum, 12) << one.guildName;
        EXPECT_LE(one.memberNum, 20) << one.guildName;
        EXPECT_LE(one.enterCup, 200) << one.guildName;
    }
    player.debug("guild 1");
    EXPECT_EQ(street().size(), 8u) << "a member only looks on";
    const GuildData guild = ownGuild(player);
    int cups = 0;
    for (const GuildMember& one : guild.memberList) cups += one.cup;
    EXPECT_EQ(street(guild.guildName).at(0).guildCup, cups);
    CG_User_DetailData_Rqst leader;
    leader.userId = guild.presidentUserId;
    EXPECT_EQ(player.ask<GC_User_DetailData_Rspd>(leader).canImpeach, 1) << "he is asleep";
    EXPECT_GE(wallOf(player).size(), 5u) << "they have talked before";
}

TEST_F(LivelyGuilds, AnswerAtTheDoorAndInTheChat) {
    const std::vector<GuildSimpleData> homes = street();
    const auto home = std::ranges::find(homes, EGuildEnter::Audit, &GuildSimpleData::enterSetting);
    ASSERT_NE(home, homes.end());
    EXPECT_TRUE(enter(player, home->guildId).guildId.empty());
    server.pass(150);
    EXPECT_EQ(ownGuild(player).guildId, home->guildId);
    // An hour of chatting.
    std::multiset<std::string> lines;
    int last = wallOf(player).back().eventId, answers = 0;
    for (int minute = 0; minute < 60; ++minute) {
        EXPECT_EQ(say(player, minute % 5 == 0 ? "Who is there?" : "I like this house"), 0);
        server.pass(60);
        CG_Guild_EventList_Rqst request;
        request.eventId = last;
        for (const GuildEvent& event : player.ask<GC_Guild_EventList_Rspd>(request).eventList) {
            last = event.eventId;
            if (event.eventType != EGuildEventType::Chat || event.userId == player.id) continue;
            ++answers;
            lines.insert(event.eventCont);
            EXPECT_EQ(event.eventCont.find('{'), std::string::npos) << event.eventCont;
        }
    }
    EXPECT_GT(answers, 20);
    for (const std::string& line : lines) EXPECT_EQ(lines.count(line), 1u) << line;
}

TEST_F(LivelyGuilds, PromoteWhoeverHelps) {
    const auto giveCard = [&](Caller& giver) {
        giver.debug("cards 20002");
        giver.debug("wish 20002");
        CG_Guild_Donate_Rqst gift;
        for (const auto& wish : giver.ask<GC_Guild_DonateList_Rspd>(CG_Guild_DonateList_Rqst()).donateList)
            if (wish.requestItemId == 20002) gift.requestId = wish.requestId;
        EXPECT_EQ(giver.ask<GC_Guild_Donate_Rspd>(gift).errorCode, 0);
    };
    player.debug("guild 1");  // though its leader sleeps
    player.debug("hero 20002");
    for (int cards = 0; cards < 20; ++cards) {
        if (cards == 10) server.pass(86400);  // that was enough for one day
        EXPECT_EQ(jobOf(ownGuild(player), player.id), Common) << cards;
        giveCard(player);
    }
    EXPECT_EQ(jobOf(ownGuild(player), player.id), Senior);
    live(3);
    EXPECT_EQ(jobOf(ownGuild(player), player.id), Senior);

    // A person leads, and hands the guild over later: what was given before counts.
    player.ask<GC_Guild_Leave_Rspd>(CG_Guild_Leave_Rqst());
    player.debug("coin 5000");
    ASSERT_EQ(player.ask<GC_Guild_Create_Rspd>(house("Wild Geese")).errorCode, 0);
    live(5);
    Caller helper(server, "helper");
    helper.debug("hero 20002");
    enter(helper, ownGuild(player).guildId);
    for (int cards = 0; cards < 22; ++cards) {
        if (cards % 10 == 0) server.pass(86400);
        giveCard(helper);
    }
    EXPECT_EQ(jobOf(ownGuild(player), helper.id), Common) << "people decide themselves";
    const std::string neighbour = ownGuild(player).memberList[1].userId;
    for (const EGuildJob job : {Senior, VicePresident, President}) EXPECT_EQ(setJob(player, neighbour, job), 0);
    giveCard(helper);
    EXPECT_EQ(jobOf(ownGuild(player), helper.id), Senior);
    EXPECT_EQ(setJob(player, helper.id, Common), 0);
    giveCard(helper);
    EXPECT_EQ(jobOf(ownGuild(player), helper.id), Common) << "whom a deputy lowers stays there";
}

TEST_F(LivelyGuilds, WaitForPeopleWhoAreOnHolidayTogether) {
    player.debug("coin 5000");
    ASSERT_EQ(player.ask<GC_Guild_Create_Rspd>(house("Wild Geese")).errorCode, 0);
    const std::string guildId = ownGuild(player).guildId;
    live(5);
    server.pass(8 * server::day);
    Caller stranger(server, "stranger");
    enter(stranger, guildId);
    EXPECT_GE(ownGuild(stranger).memberList.size(), 4u) << "residents have moved in, too";
    const auto replace = [&] { return stranger.ask<GC_Guild_Impeach_Rspd>(CG_Guild_Impeach_Rqst()).errorCode == 0; };
    EXPECT_FALSE(replace());
    server.pass(21 * server::day);
    EXPECT_FALSE(replace());
    server.pass(2 * server::day);
    EXPECT_TRUE(replace());
    EXPECT_EQ(jobOf(ownGuild(stranger), stranger.id), President) << "nobody else keeps it alive";
}

TEST_F(LivelyGuilds, FillTheHouseOfAPersonAndComeAndGo) {
    player.debug("coin 5000");
    ASSERT_EQ(player.ask<GC_Guild_Create_Rspd>(house("Wild Geese", EGuildEnter::Audit)).errorCode, 0);
    live(2);
    const auto waiting = [&] {
        const auto list = player.ask<GC_Guild_ApplyList_Rspd>(CG_Guild_ApplyList_Rqst()).applyList;
        return std::ranges::count(list, 0, &GuildApply::isHandled);
    };
    EXPECT_GE(waiting(), 1);
    EXPECT_LE(waiting(), 3);
    CG_Guild_Setting_Rqst open;
    open.guildBadge = "1001";
    EXPECT_EQ(player.ask<GC_Guild_Setting_Rspd>(open).errorCode, 0);
    const char* days = std::getenv("HALFBOARD_GUILD_DAYS");  // a longer life, to look at
    live(24 * (days ? std::atoi(days) : 2));
    const size_t members = ownGuild(player).memberList.size();
    EXPECT_GE(members, 8u);
    EXPECT_LE(members, 20u);
    std::map<EGuildEventType, int> kinds;
    for (const GuildEvent& event : wallOf(player)) ++kinds[event.eventType];
    if (days)
        for (const GuildEvent& event : wallOf(player))
            std::printf("%d %d %s: %s\n", event.eventTime, static_cast<int>(event.eventType), event.nickName.c_str(),
                        event.eventCont.c_str());
    EXPECT_GT(kinds[EGuildEventType::Enter], 0);
    EXPECT_GT(kinds[EGuildEventType::Chat], 3);
}

}  // namespace

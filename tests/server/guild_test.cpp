// Guilds: what each member may do, what the others learn of it, and guilds of residents.
#include "common/messages/guild.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <functional>
#include <set>

#include "common/messages/player.h"
#include "common/messages/social.h"
#include "server/guild/membership.h"
#include "server/handlers/orders.h"
#include "server/job.h"
#include "tests/server/fighter.h"

namespace {

using enum EGuildJob;

// Returns the player's guild as the server describes it, with an empty guildId if there is none.
// The call isn't free of effects: after a kick, the first reply has the kickFlag 1 and the next
// one 0.
GuildData ownGuild(TestClient& player) {
    return player.ask<GC_Guild_Data_Rspd>(CG_Guild_Data_Rqst()).guildData;
}
// Returns the guild's events with the newest at the end. Asking also marks them as read, so the
// next heartbeat reports no news until something else happens.
std::vector<GuildEvent> eventsOf(TestClient& player) {
    return player.ask<GC_Guild_EventList_Rspd>(CG_Guild_EventList_Rqst()).eventList;
}
// Returns -1, which equals none of the jobs, if the player isn't in the guild. Comparing the
// result with a job then fails as it should.
EGuildJob jobOf(const GuildData& guild, const std::string& id) {
    const auto found = std::ranges::find(guild.memberList, id, &GuildMember::userId);
    return found == guild.memberList.end() ? EGuildJob(-1) : found->memberJob;
}
// Works for requests that name a member by userId and nothing else. Both types must be given by
// the caller, because neither follows from the arguments.
template <class Reply, class Request>
int askAbout(TestClient& player, const std::string& memberId) {
    Request request;
    request.userId = memberId;
    return player.ask<Reply>(request).errorCode;
}
int kick(TestClient& player, const std::string& memberId) {
    return askAbout<GC_Guild_Kick_Rspd, CG_Guild_Kick_Rqst>(player, memberId);
}
// Sends the new job itself, not a step up or down. If a president gives the job President to a
// deputy, the two change places: the former president becomes VicePresident.
int setJob(TestClient& player, const std::string& memberId, EGuildJob job) {
    CG_Guild_ChangeJob_Rqst request;
    request.userId = memberId;
    request.memberJob = job;
    return player.ask<GC_Guild_ChangeJob_Rspd>(request).errorCode;
}
// An errorCode of 0 doesn't mean that the player is a member. A guild with the rule Audit accepts
// the request as an application and leaves guildId empty, while an open guild fills it at once.
GC_Guild_Enter_Rspd enterGuild(TestClient& player, const std::string& guildId) {
    CG_Guild_Enter_Rqst request;
    request.guildId = guildId;
    return player.ask<GC_Guild_Enter_Rspd>(request);
}
// Returns the request without sending it, so that tests can encode it, repeat it or replace its
// badge by a wrong one.
CG_Guild_Create_Rqst creationRequest(const std::string& name, EGuildEnter rule = EGuildEnter::None) {
    CG_Guild_Create_Rqst request;
    request.guildName = name;
    request.guildBadge = "1004";
    request.enterSetting = rule;
    return request;
}
int sendChat(TestClient& player, const std::string& text) {
    CG_Guild_Chat_Rqst request;
    request.chatContent = text;
    return player.ask<GC_Guild_Chat_Rspd>(request).errorCode;
}

// Gives each test a server that can restart and two players without a guild. Both have 500 cups,
// on which the expected totals of a guild rely, and founder has enough gold to create one. Most
// tests call createGuild first, which needs founder to be in no guild.
struct Guilds : testing::Test {
    RestartableServer server;
    TestClient founder{*server, "founder"}, other{*server, "other"};
    std::string guildId;

    void SetUp() override {
        for (TestClient* one : {&founder, &other}) one->runDebugCommand("cup 500");
        founder.runDebugCommand("coin 5000");
    }
    // Stores the new id in a field instead of returning it, because the ASSERT macros can only be
    // used in functions that return void.
    void createGuild(EGuildEnter rule = EGuildEnter::None) {
        ASSERT_EQ(founder.ask<GC_Guild_Create_Rspd>(creationRequest("Wild Geese", rule)).errorCode, 0);
        guildId = ownGuild(founder).guildId;
        ASSERT_FALSE(guildId.empty());
    }
    int gold(TestClient& player) { return player.data().coin; }
};

TEST_F(Guilds, CreatingAGuildCostsGoldOnceAndChecksNameAndBadge) {
    const int before = gold(founder);
    const CG_Guild_Create_Rqst request = creationRequest("Wild Geese");
    const std::string content = Codec::EncodeRequest(request);
    founder.post(request.GetCMD(), content);
    server.restart();
    founder.post(request.GetCMD(), content);  // repeats the request, as if its reply was lost
    EXPECT_EQ(founder.received<GC_Guild_Create_Rspd>()->errorCode, 0);
    EXPECT_EQ(gold(founder), before - 1000);
    const GuildData guild = ownGuild(founder);
    EXPECT_EQ(guild.guildName, "Wild Geese");
    EXPECT_EQ(jobOf(guild, founder.id), President);

    other.runDebugCommand("coin 5000");
    const int goldBefore = gold(other);
    EXPECT_NE(other.ask<GC_Guild_Create_Rspd>(creationRequest("wild geese")).errorCode, 0)
        << "only capitals differ from the name of another guild";
    // Refused are empty and blank names, long ones and those with control characters. Length isn't
    // measured in bytes: the nine Chinese characters here are too many, but the eight at the end
    // of the test are allowed, although their 24 bytes in UTF-8 exceed the 22 of the refused
    // English name.
    for (const char* name : {"", "  ", "a name of many letters", "九个汉字的公会名称", "line\nfeed\x01"})
        EXPECT_NE(other.ask<GC_Guild_Create_Rspd>(creationRequest(name)).errorCode, 0) << name;
    CG_Guild_Create_Rqst wrong = creationRequest("Ducks");
    // The badge is text but must be the number of an existing one. The second value merely ends
    // with digits, the third is an unknown number, and the last doesn't fit into 32 bits.
    for (const char* badge : {"", "../1001", "999", "99999999999"}) {
        wrong.guildBadge = badge;
        EXPECT_NE(other.ask<GC_Guild_Create_Rspd>(wrong).errorCode, 0) << badge;
    }
    // No refused attempt may cost gold or leave a guild behind. The valid request after it then
    // succeeds for the same player.
    EXPECT_EQ(gold(other), goldBefore);
    EXPECT_TRUE(ownGuild(other).guildId.empty());
    EXPECT_EQ(other.ask<GC_Guild_Create_Rspd>(creationRequest("八个汉字的公会名")).errorCode, 0);
}

TEST_F(Guilds, OnlyThoseThatTakeNewMembersShowANotice) {
    createGuild();
    CG_Guild_SetRecruit_Rqst notice;
    notice.recruitContent = "Come in";
    // Asks as other, who isn't a member, since notices are meant for players looking for a guild.
    const auto hasNotice = [&] {
        const auto list = other.ask<GC_Guild_List_Rspd>(CG_Guild_List_Rqst()).recruitList;
        return std::ranges::count(list, guildId, &GuildRecruitData::guildId) > 0;
    };
    const auto setRule = [&](EGuildEnter rule) {
        CG_Guild_Setting_Rqst rules;
        rules.guildBadge = "1005";
        rules.enterSetting = rule;
        ASSERT_EQ(founder.ask<GC_Guild_Setting_Rspd>(rules).errorCode, 0);
    };
    setRule(EGuildEnter::Closed);
    EXPECT_NE(founder.ask<GC_Guild_SetRecruit_Rspd>(notice).errorCode, 0) << "nobody would see it";
    setRule(EGuildEnter::None);
    notice.recruitContent = "Do come in";  // another text, because an equal request would get the stored reply
    EXPECT_EQ(founder.ask<GC_Guild_SetRecruit_Rspd>(notice).errorCode, 0) << "the refused notice must not count";
    EXPECT_TRUE(hasNotice());
    // The notice was accepted and visible before. Closing the guild must hide it without another
    // request.
    setRule(EGuildEnter::Closed);
    EXPECT_FALSE(hasNotice());
}

// Returns how many mails have the guild's name in their English title.
static int countGuildMails(TestClient& player) {
    int letters = 0;
    // A mail holds its text in several languages. Looking at one of them counts each mail once,
    // even if the guild's name appears in all titles.
    for (const OneMail& mail : player.ask<GC_Mail_List_Rspd>(CG_Mail_List_Rqst()).mailList)
        for (const OneMailDetail& text : mail.detailList)
            letters += text.lang == 10002 && text.mailTitle.find("Wild Geese") != std::string::npos;
    return letters;
}

// The kick is posted again after a restart, when other is no longer a member. The repetition must
// still be answered with 0, and must not send a second mail.
TEST_F(Guilds, AKickedMemberIsInformedOnce) {
    createGuild();
    EXPECT_EQ(enterGuild(other, guildId).guildId, guildId);
    EXPECT_EQ(other.data().guildId, guildId);
    ownGuild(founder);
    CG_Guild_Kick_Rqst request;
    request.userId = other.id;
    const std::string content = Codec::EncodeRequest(request);
    founder.post(request.GetCMD(), content);
    server.restart();
    founder.post(request.GetCMD(), content);
    EXPECT_EQ(founder.received<GC_Guild_Kick_Rspd>()->errorCode, 0);

    EXPECT_EQ(ownGuild(other).kickFlag, 1);
    EXPECT_EQ(ownGuild(other).kickFlag, 0) << "the client must be told only once";
    EXPECT_EQ(countGuildMails(other), 1);
    EXPECT_EQ(eventsOf(founder).back().eventType, EGuildEventType::BeKick);
}

TEST_F(Guilds, EachJobHasItsRights) {
    createGuild();
    TestClient third(*server, "third"), stranger(*server, "stranger");
    enterGuild(other, guildId);
    enterGuild(third, guildId);
    CG_Guild_Setting_Rqst rules;
    rules.guildBadge = "1005";
    CG_Guild_SetRecruit_Rqst text;
    text.recruitContent = "Come in";
    // Who can kick, promote or demote whom (x). Rows are the jobs of the acting member, columns those of the other one.
    constexpr const char* canKick[] = {"----", "x---", "x---", "x---"};
    // Each string is a row and each character a column, both in the order Common, Senior,
    // VicePresident, President. For example, canPromote[3][2] is x because a president can make a
    // deputy president, while canPromote[2][1] is - because a deputy can't make a senior member a
    // deputy.
    constexpr const char* canPromote[] = {"----", "----", "x---", "xxx-"};
    constexpr const char* canDemote[] = {"----", "----", "-x--", "-xx-"};
    // Must run before each attempt that may succeed, since the one before may have changed both
    // jobs. A kicked third has to enter the guild again before a job can be set.
    const auto setJobs = [&](EGuildJob actorsJob, EGuildJob targetsJob) {
        if (ownGuild(third).guildId.empty()) enterGuild(third, guildId);
        other.runDebugCommand("job " + std::to_string(static_cast<int>(actorsJob)));
        third.runDebugCommand("job " + std::to_string(static_cast<int>(targetsJob)));
    };
    for (const EGuildJob actorsJob : {Common, Senior, VicePresident, President}) {
        const int row = static_cast<int>(actorsJob);
        for (const EGuildJob targetsJob : {Common, Senior, VicePresident, President}) {
            const int column = static_cast<int>(targetsJob);
            const std::string jobs = "job " + std::to_string(row) + " acts on job " + std::to_string(column);
            setJobs(actorsJob, targetsJob);
            // Beyond the ends of the table this asks for jobs that don't exist: 4 for a president
            // here, and -1 for a common member below. Both must be refused, as the tables say.
            EXPECT_EQ(setJob(other, third.id, EGuildJob(column + 1)) == 0, canPromote[row][column] == 'x') << jobs;
            setJobs(actorsJob, targetsJob);
            EXPECT_EQ(setJob(other, third.id, EGuildJob(column - 1)) == 0, canDemote[row][column] == 'x') << jobs;
            setJobs(actorsJob, targetsJob);
            EXPECT_NE(setJob(other, third.id, targetsJob), 0) << jobs;
            // Kicking comes last because it may remove third from the guild. The refused request
            // just before it has left the jobs as they were.
            EXPECT_EQ(kick(other, third.id) == 0, canKick[row][column] == 'x') << jobs;
        }
        setJobs(actorsJob, Common);
        EXPECT_NE(setJob(other, third.id, President), 0) << row << " can't promote a member by several jobs at once";
        EXPECT_NE(kick(other, other.id), 0);
        EXPECT_EQ(other.ask<GC_Guild_Setting_Rspd>(rules).errorCode == 0, actorsJob >= VicePresident) << row;
        EXPECT_EQ(other.ask<GC_Guild_ApplyList_Rspd>(CG_Guild_ApplyList_Rqst()).errorCode == 0, actorsJob >= Senior)
            << row;
        EXPECT_EQ(other.ask<GC_Guild_SetRecruit_Rspd>(text).errorCode == 0, actorsJob >= Senior) << row;
        server->advanceTime(8 * 3600);
        // Even the president is refused while the guild has other members. A president who is
        // alone may disband it, as OfficersAcceptApplicants shows.
        EXPECT_NE(other.ask<GC_Guild_Disband_Rspd>(CG_Guild_Disband_Rqst()).errorCode, 0);
        EXPECT_NE(other.ask<GC_Guild_Impeach_Rspd>(CG_Guild_Impeach_Rqst()).errorCode, 0);
    }
    EXPECT_NE(kick(stranger, third.id), 0);
    EXPECT_NE(setJob(stranger, third.id, Senior), 0);
    EXPECT_NE(stranger.ask<GC_Guild_Setting_Rspd>(rules).errorCode, 0);
    EXPECT_NE(stranger.ask<GC_Guild_ApplyList_Rspd>(CG_Guild_ApplyList_Rqst()).errorCode, 0);
    EXPECT_NE(stranger.ask<GC_Guild_Leave_Rspd>(CG_Guild_Leave_Rqst()).errorCode, 0);
    EXPECT_NE(sendChat(stranger, "Hello?"), 0);
}

TEST_F(Guilds, OfficersAcceptApplicants) {
    createGuild(EGuildEnter::Audit);
    EXPECT_EQ(enterGuild(other, guildId).errorCode, 0);
    EXPECT_TRUE(enterGuild(other, guildId).guildId.empty());
    const std::vector<GuildApply> waiting = founder.ask<GC_Guild_ApplyList_Rspd>(CG_Guild_ApplyList_Rqst()).applyList;
    ASSERT_EQ(waiting.size(), 1u) << "a repeated application must be listed once";
    CG_Guild_Audit_Rqst yes;
    yes.applyId = waiting[0].applyId;
    yes.userId = other.id;
    yes.isAgree = 1;
    EXPECT_NE(other.ask<GC_Guild_Audit_Rspd>(yes).errorCode, 0);
    EXPECT_EQ(founder.ask<GC_Guild_Audit_Rspd>(yes).errorCode, 0);
    // Names the application but leaves out the player and the answer. It thus differs from the
    // accepted request, and the server has to judge it anew instead of repeating a stored reply.
    CG_Guild_Audit_Rqst again;
    again.applyId = yes.applyId;
    EXPECT_NE(founder.ask<GC_Guild_Audit_Rspd>(again).errorCode, 0) << "the application has already been answered";
    EXPECT_EQ(ownGuild(other).guildId, guildId);
    EXPECT_NE(founder.ask<GC_Guild_Leave_Rspd>(CG_Guild_Leave_Rqst()).errorCode, 0)
        << "the leader can't leave the guild";

    // Promotion goes one job at a time, and the last step hands over the guild. Only then can
    // founder leave, and other, now alone, can disband it. The order of these requests matters.
    EXPECT_EQ(setJob(founder, other.id, Senior), 0);
    EXPECT_EQ(setJob(founder, other.id, VicePresident), 0);
    EXPECT_EQ(setJob(founder, other.id, President), 0);
    EXPECT_EQ(jobOf(ownGuild(other), founder.id), VicePresident);
    EXPECT_EQ(founder.ask<GC_Guild_Leave_Rspd>(CG_Guild_Leave_Rqst()).errorCode, 0);
    EXPECT_EQ(other.ask<GC_Guild_Disband_Rspd>(CG_Guild_Disband_Rqst()).errorCode, 0);
    EXPECT_NE(enterGuild(founder, guildId).errorCode, 0) << "the guild was disbanded";
    EXPECT_EQ(other.ask<GC_Guild_Create_Rspd>(creationRequest("Wild Geese")).errorCode, 0)
        << "the name of a disbanded guild must be free";
}

TEST_F(Guilds, ARefusedApplicantGetsAMail) {
    createGuild(EGuildEnter::Audit);
    EXPECT_EQ(enterGuild(other, guildId).errorCode, 0);
    CG_Guild_Audit_Rqst no;
    // The answer keeps the default of isAgree, which refuses the applicant.
    no.applyId = founder.ask<GC_Guild_ApplyList_Rspd>(CG_Guild_ApplyList_Rqst()).applyList.at(0).applyId;
    no.userId = other.id;
    EXPECT_EQ(founder.ask<GC_Guild_Audit_Rspd>(no).errorCode, 0);
    EXPECT_TRUE(ownGuild(other).guildId.empty());
    EXPECT_EQ(countGuildMails(other), 1);
}

TEST_F(Guilds, ApplicationsEndWhenThePlayerJoinsElsewhereOrAfterAWeek) {
    createGuild(EGuildEnter::Audit);
    TestClient host(*server, "host");
    for (const char* gift : {"cup 500", "coin 5000"}) host.runDebugCommand(gift);
    ASSERT_EQ(host.ask<GC_Guild_Create_Rspd>(creationRequest("Ducks")).errorCode, 0);
    // Answered applications may still be in the list, so only those not yet handled are counted.
    const auto waiting = [&] {
        std::vector<int> ids;
        for (const GuildApply& one : founder.ask<GC_Guild_ApplyList_Rspd>(CG_Guild_ApplyList_Rqst()).applyList)
            if (one.isHandled == 0) ids.push_back(one.applyId);
        return ids;
    };
    const auto acceptApplication = [&](int id) {
        CG_Guild_Audit_Rqst yes;
        yes.applyId = id;
        yes.isAgree = 1;
        return founder.ask<GC_Guild_Audit_Rspd>(yes).errorCode == 0;
    };
    // Joins the other guild and leaves it at once. The player is then without a guild, so a
    // wrongly accepted old application would show up as membership in the first one.
    const auto joinElsewhere = [&] {
        server->advanceTime(60);
        EXPECT_EQ(enterGuild(other, ownGuild(host).guildId).errorCode, 0);
        EXPECT_EQ(other.ask<GC_Guild_Leave_Rspd>(CG_Guild_Leave_Rqst()).errorCode, 0);
    };
    const auto waitLong = [&] { server->advanceTime(8 * server::day); };
    // Each lambda has a type of its own, and the list needs a common one. In both rounds the
    // player applies, the application ends, and accepting it must fail.
    for (const std::function<void()>& endApplication :
         {std::function<void()>(joinElsewhere), std::function<void()>(waitLong)}) {
        EXPECT_TRUE(enterGuild(other, guildId).guildId.empty());
        const std::vector<int> before = waiting();
        ASSERT_EQ(before.size(), 1u);
        endApplication();
        EXPECT_TRUE(waiting().empty());
        EXPECT_FALSE(acceptApplication(before[0]));
        EXPECT_TRUE(ownGuild(other).guildId.empty())
            << "an ended application must not move the player to another guild";
    }
    EXPECT_EQ(enterGuild(other, guildId).errorCode, 0);
    ASSERT_EQ(waiting().size(), 1u) << "the player must be able to apply again";
    EXPECT_TRUE(acceptApplication(waiting()[0]));
}

TEST_F(Guilds, SmallGuildsAreListedToPlayersWithSimilarCups) {
    createGuild();
    other.runOnServer([](server::Context& context) {
        // Creates 120 guilds directly in the server's data, with leaders of 3000 to 3119 cups.
        // They are far more than the 20 places in the list, so a guild of 500 cups would be
        // missing if the strongest came first.
        for (int i = 0; i < 120; ++i) {
            const std::string leader = context.players.createId("leader " + std::to_string(i));
            server::Player& player = context.editBook<server::Player>(leader);
            player.id = leader;
            player.cup = 3000 + i;
            server::updateOpenGuildList(context, server::registerGuild(context, "Strong " + std::to_string(i), leader));
        }
    });
    const auto listedGuilds = [&] { return other.ask<GC_Guild_List_Rspd>(CG_Guild_List_Rqst()).guildList; };
    ASSERT_EQ(listedGuilds().size(), 20u);
    EXPECT_EQ(listedGuilds()[0].guildName, "Wild Geese") << "guilds of players with similar cups come first";
    CG_Guild_Setting_Rqst rules;
    rules.guildBadge = "1004";
    rules.enterSetting = EGuildEnter::Closed;
    EXPECT_EQ(founder.ask<GC_Guild_Setting_Rspd>(rules).errorCode, 0);
    EXPECT_NE(listedGuilds()[0].guildName, "Wild Geese");
}

TEST_F(Guilds, MembersWithASeasonPassAreMarked) {
    createGuild(EGuildEnter::Audit);
    constexpr int seasonPass = 30001;
    other.runOnServer([](server::Context& context) {
        server::ProductEntry::find(E_ShopType::MAZE_PASS)->deliver(context, *context.player, seasonPass);
    });
    enterGuild(other, guildId);
    CG_Guild_Audit_Rqst yes;
    // There is one application, so the loop both checks its mark and keeps its id for the answer.
    for (const GuildApply& one : founder.ask<GC_Guild_ApplyList_Rspd>(CG_Guild_ApplyList_Rqst()).applyList) {
        EXPECT_EQ(one.activePassport, 1);
        yes.applyId = one.applyId;
    }
    yes.isAgree = 1;
    EXPECT_EQ(founder.ask<GC_Guild_Audit_Rspd>(yes).errorCode, 0);
    CG_Guild_DonateRequest_Rqst wish;
    wish.requestItemId = 20002;
    // Both players write and ask for cards, so that each list checked below has rows of a player
    // with the pass and of one without.
    for (TestClient* one : {&founder, &other}) {
        EXPECT_EQ(sendChat(*one, "Hello"), 0);
        EXPECT_EQ(one->ask<GC_Guild_DonateRequest_Rspd>(wish).errorCode, 0);
    }
    // Expects the mark 1 in the rows of other and 0 in the rest. The lists name the user id
    // differently, so the caller passes a pointer to that field. At least two rows are required,
    // as an empty list would pass unnoticed.
    const auto check = [&](const auto& rows, auto id) {
        EXPECT_GE(rows.size(), 2u);
        for (const auto& row : rows) EXPECT_EQ(row.activePassport, row.*id == other.id) << row.*id;
    };
    check(ownGuild(founder).memberList, &GuildMember::userId);
    check(eventsOf(founder), &GuildEvent::userId);
    check(founder.ask<GC_Guild_DonateList_Rspd>(CG_Guild_DonateList_Rqst()).donateList,
          &GuildDonateData::requesterUserId);
    // Logs in under the name of other and is therefore the same player, whose pass must be visible
    // in a fight, too. The bot has none.
    Fighter fighter(*server, "other");
    fighter.startFightWithBot();
    check(fighter.loadBoard().userList, &FightUser::userId);
}

TEST_F(Guilds, AGuildHasThirtyMembersAtMost) {
    createGuild();
    // Counting starts at 2 because the founder is the first member. The 29 neighbours fill the
    // guild, and other would be the 31st.
    for (int i = 2; i <= 30; ++i) {
        TestClient neighbour(*server, "neighbour " + std::to_string(i));
        EXPECT_EQ(enterGuild(neighbour, guildId).errorCode, 0) << i;
    }
    EXPECT_NE(enterGuild(other, guildId).errorCode, 0);
    EXPECT_EQ(ownGuild(founder).memberList.size(), 30u);
    EXPECT_TRUE(ownGuild(other).guildId.empty());
}

TEST_F(Guilds, MembersCanReplaceALeaderWhoIsAwayForAWeek) {
    createGuild();
    enterGuild(other, guildId);
    const auto canReplaceLeader = [&] {
        CG_User_DetailData_Rqst request;
        request.userId = founder.id;
        return other.ask<GC_User_DetailData_Rspd>(request).canImpeach;
    };
    server->advanceTime(6 * 86400);
    EXPECT_EQ(canReplaceLeader(), 0);
    EXPECT_NE(other.ask<GC_Guild_Impeach_Rspd>(CG_Guild_Impeach_Rqst()).errorCode, 0);
    // Together with the six days before, the leader has now been away for a week and a minute. The
    // request then comes from a stranger who has just entered and has more cups, yet the older
    // member must become the leader.
    server->advanceTime(86400 + 60);
    EXPECT_EQ(canReplaceLeader(), 1);
    TestClient stranger(*server, "stranger");
    stranger.runDebugCommand("cup 900");
    enterGuild(stranger, guildId);
    EXPECT_EQ(stranger.ask<GC_Guild_Impeach_Rspd>(CG_Guild_Impeach_Rqst()).errorCode, 0);
    EXPECT_EQ(jobOf(ownGuild(other), other.id), President) << "a new member must not become the leader";
    EXPECT_EQ(jobOf(ownGuild(other), founder.id), Common);
}

// The leader is the only member, and has been away for more than a month.
TEST_F(Guilds, AfterAWeekANewMemberCanReplaceALongAbsentLeader) {
    createGuild();
    server->advanceTime(40 * server::day);
    enterGuild(other, guildId);
    const auto replaceLeader = [&] { return other.ask<GC_Guild_Impeach_Rspd>(CG_Guild_Impeach_Rqst()).errorCode == 0; };
    EXPECT_FALSE(replaceLeader());
    // The leader's absence is long enough from the start, so what counts here is how long other
    // has been a member: six days are too few, seven are enough. The newest member has more cups
    // but must not be preferred.
    server->advanceTime(6 * server::day);
    EXPECT_FALSE(replaceLeader());
    server->advanceTime(server::day);
    TestClient newest(*server, "newest");
    newest.runDebugCommand("cup 900");
    enterGuild(newest, guildId);
    EXPECT_TRUE(replaceLeader());
    EXPECT_EQ(jobOf(ownGuild(other), other.id), President);
}

TEST_F(Guilds, MembersSeeNewsAndTheirTotalOfCups) {
    createGuild();
    // Returns 1 if the guild has events that the player hasn't read. The request names the guild
    // that the client believes to be in, which lets the server notice a client that doesn't know
    // its guild.
    const auto sendHeartbeat = [&](const std::string& knownGuild) {
        CG_Heartbeat_Rqst request;
        request.guideId = knownGuild;
        return founder.ask<GC_Heartbeat_Rspd>(request).guildEvent;
    };
    eventsOf(founder);
    EXPECT_EQ(sendHeartbeat(guildId), 0);
    enterGuild(other, guildId);
    EXPECT_EQ(sendHeartbeat(guildId), 1);
    EXPECT_EQ(eventsOf(founder).back().nickName, eventsOf(other).back().nickName);
    EXPECT_EQ(sendHeartbeat(guildId), 0);
    sendHeartbeat("");
    const auto push = founder.received<GC_User_DataChange_Rspd>();
    ASSERT_TRUE(push) << "the client must learn its guild, as the heartbeat named none";
    EXPECT_EQ(push->dataType, EUserDataChangeType::Guild);

    EXPECT_EQ(sendChat(other, "Who has seen the goose?"), 0);
    EXPECT_NE(sendChat(other, "Nobody?"), 0) << "only one message a second is allowed";
    // Without this pause the texts below could be refused for coming too soon, and the test would
    // say nothing about their content.
    server->advanceTime(2);
    for (const std::string& text : {std::string(), std::string("   "), std::string(101, 'a'), std::string("a\x1f")})
        EXPECT_NE(sendChat(other, text), 0) << text;
    EXPECT_EQ(eventsOf(founder).back().eventCont, "Who has seen the goose?");

    // Searches by a part of the name in capitals, so it also shows that the search ignores case.
    // It returns -1 unless exactly one guild is found.
    const auto cups = [&] {
        CG_Guild_List_Rqst request;
        request.guildId = "GEESE";
        const auto found = other.ask<GC_Guild_List_Rspd>(request).guildList;
        return found.size() == 1 ? found[0].guildCup : -1;
    };
    EXPECT_EQ(cups(), 1000);
    // The command adds to the cups: other rises from 500 to 530, and the guild from 1000 to 1030.
    // When other leaves, the 500 of the founder remain.
    other.runDebugCommand("cup 30");
    EXPECT_EQ(cups(), 1030);
    other.ask<GC_Guild_Leave_Rspd>(CG_Guild_Leave_Rqst());
    EXPECT_EQ(cups(), 500);
}

// ---- Guilds of residents

struct ResidentGuilds : testing::Test {
    // These tests run with 300 residents, players that the server itself controls. They have
    // guilds of their own, and also apply to the guild of a real player, chat there and donate.
    TestServer server{TestServer::optionsWithResidents(300)};
    TestClient player{server, "one"};

    void SetUp() override {
        server.advanceTime(1);
        player.runDebugCommand("cup 200");
    }
    // Lets hours pass, with one heartbeat in each.
    void passHours(int hours) {
        for (int hour = 0; hour < hours; ++hour) {
            server.advanceTime(3600);
            // The heartbeat keeps the player active. Tests that need an absent leader call
            // advanceTime directly instead.
            player.ask<GC_Heartbeat_Rspd>(CG_Heartbeat_Rqst());
        }
    }
    // Without a text the server suggests guilds that suit the player. With one it searches for
    // guilds by name.
    std::vector<GuildSimpleData> guildList(const std::string& text = "") {
        CG_Guild_List_Rqst request;
        request.guildId = text;
        return player.ask<GC_Guild_List_Rspd>(request).guildList;
    }
};

TEST_F(ResidentGuilds, NewPlayersFindGuildsWithRoom) {
    const std::vector<GuildSimpleData> listedGuilds = guildList();
    EXPECT_GE(listedGuilds.size(), 4u);
    // At most 20 of the 30 places are taken, and the 200 cups of the player are enough to enter.
    for (const GuildSimpleData& one : listedGuilds) {
        EXPECT_GE(one.memberNum, 12) << one.guildName;
        EXPECT_LE(one.memberNum, 20) << one.guildName;
        EXPECT_LE(one.enterCup, 200) << one.guildName;
    }
    player.runDebugCommand("guild 1");
    EXPECT_EQ(guildList().size(), 8u) << "members see the best guilds instead";
    const GuildData guild = ownGuild(player);
    int cups = 0;
    for (const GuildMember& one : guild.memberList) cups += one.cup;
    EXPECT_EQ(guildList(guild.guildName).at(0).guildCup, cups);
    CG_User_DetailData_Rqst leader;
    leader.userId = guild.presidentUserId;
    EXPECT_EQ(player.ask<GC_User_DetailData_Rspd>(leader).canImpeach, 1) << "the guild's leader is always away";
    EXPECT_GE(eventsOf(player).size(), 5u) << "the chat must not be empty";
}

TEST_F(ResidentGuilds, ResidentsAcceptApplicantsAndAnswerInTheChat) {
    const std::vector<GuildSimpleData> listedGuilds = guildList();
    const auto home = std::ranges::find(listedGuilds, EGuildEnter::Audit, &GuildSimpleData::enterSetting);
    ASSERT_NE(home, listedGuilds.end());
    EXPECT_TRUE(enterGuild(player, home->guildId).guildId.empty());
    server.advanceTime(150);
    EXPECT_EQ(ownGuild(player).guildId, home->guildId);
    std::multiset<std::string> lines;
    int last = eventsOf(player).back().eventId, answers = 0;
    for (int minute = 0; minute < 60; ++minute) {
        EXPECT_EQ(sendChat(player, minute % 5 == 0 ? "Who is there?" : "I like this house"), 0);
        server.advanceTime(60);
        CG_Guild_EventList_Rqst request;
        // Asks only for events after the last one seen. The id is stored before other kinds of
        // events and the player's own messages are skipped, so these aren't fetched again either.
        request.eventId = last;
        for (const GuildEvent& event : player.ask<GC_Guild_EventList_Rspd>(request).eventList) {
            last = event.eventId;
            if (event.eventType != EGuildEventType::Chat || event.userId == player.id) continue;
            ++answers;
            lines.insert(event.eventCont);
            // A brace would be a placeholder in the text that was not filled in.
            EXPECT_EQ(event.eventCont.find('{'), std::string::npos) << event.eventCont;
        }
    }
    EXPECT_GT(answers, 20);
    for (const std::string& line : lines) EXPECT_EQ(lines.count(line), 1u) << line;
}

TEST_F(ResidentGuilds, ResidentLeadersPromoteMembersWhoDonate) {
    // The wish command provides a request for this card within the guild, and the loop finds its
    // id. Cards are supplied each time, so the giver never runs out of them.
    const auto giveCard = [&](TestClient& giver) {
        giver.runDebugCommand("cards 20002");
        giver.runDebugCommand("wish 20002");
        CG_Guild_Donate_Rqst gift;
        for (const auto& wish : giver.ask<GC_Guild_DonateList_Rspd>(CG_Guild_DonateList_Rqst()).donateList)
            if (wish.requestItemId == 20002) gift.requestId = wish.requestId;
        EXPECT_EQ(giver.ask<GC_Guild_Donate_Rspd>(gift).errorCode, 0);
    };
    player.runDebugCommand("guild 1");  // its leader is a resident who is always away
    player.runDebugCommand("hero 20002");
    // The job is checked before each card, so the player must still be Common after 19 cards and
    // becomes Senior with the 20th. Three more hours must not bring another promotion.
    for (int cards = 0; cards < 20; ++cards) {
        if (cards == 10) server.advanceTime(86400);  // only ten cards a day count
        EXPECT_EQ(jobOf(ownGuild(player), player.id), Common) << cards;
        giveCard(player);
    }
    EXPECT_EQ(jobOf(ownGuild(player), player.id), Senior);
    passHours(3);
    EXPECT_EQ(jobOf(ownGuild(player), player.id), Senior);

    // Cards that were given under a real leader count once a resident leads the guild.
    player.ask<GC_Guild_Leave_Rspd>(CG_Guild_Leave_Rqst());
    player.runDebugCommand("coin 5000");
    ASSERT_EQ(player.ask<GC_Guild_Create_Rspd>(creationRequest("Wild Geese")).errorCode, 0);
    passHours(5);
    TestClient helper(server, "helper");
    helper.runDebugCommand("hero 20002");
    enterGuild(helper, ownGuild(player).guildId);
    // A day passes before the cards 0, 10 and 20, so the daily limit never stops the donations.
    // The 22 cards exceed the 20 that a resident leader asks for.
    for (int cards = 0; cards < 22; ++cards) {
        if (cards % 10 == 0) server.advanceTime(86400);
        giveCard(helper);
    }
    EXPECT_EQ(jobOf(ownGuild(player), helper.id), Common) << "real players must promote members themselves";
    const std::string neighbour = ownGuild(player).memberList[1].userId;
    // Hands the guild to a resident step by step, which leaves the player as VicePresident. The
    // next card makes the new leader look at all that helper has given, and the old cards count.
    for (const EGuildJob job : {Senior, VicePresident, President}) EXPECT_EQ(setJob(player, neighbour, job), 0);
    giveCard(helper);
    EXPECT_EQ(jobOf(ownGuild(player), helper.id), Senior);
    // The player still has the right to demote a senior member as a deputy. That decision must
    // outlast the next donation, although the number of cards is more than sufficient.
    EXPECT_EQ(setJob(player, helper.id, Common), 0);
    giveCard(helper);
    EXPECT_EQ(jobOf(ownGuild(player), helper.id), Common)
        << "a member who was demoted by a deputy must not be promoted again";
}

TEST_F(ResidentGuilds, ALeaderAmongResidentsCanBeReplacedAfterAMonth) {
    player.runDebugCommand("coin 5000");
    ASSERT_EQ(player.ask<GC_Guild_Create_Rspd>(creationRequest("Wild Geese")).errorCode, 0);
    const std::string guildId = ownGuild(player).guildId;
    passHours(5);
    // The leader sends nothing from here on. After 8 and 29 days the request is refused, and after
    // 31 it is granted. A week isn't enough here, unlike in a guild without residents.
    server.advanceTime(8 * server::day);
    TestClient stranger(server, "stranger");
    enterGuild(stranger, guildId);
    EXPECT_GE(ownGuild(stranger).memberList.size(), 4u) << "residents must have joined, too";
    const auto replaceLeader = [&] {
        return stranger.ask<GC_Guild_Impeach_Rspd>(CG_Guild_Impeach_Rqst()).errorCode == 0;
    };
    EXPECT_FALSE(replaceLeader());
    server.advanceTime(21 * server::day);
    EXPECT_FALSE(replaceLeader());
    server.advanceTime(2 * server::day);
    EXPECT_TRUE(replaceLeader());
    EXPECT_EQ(jobOf(ownGuild(stranger), stranger.id), President) << "the stranger is the only active real player";
}

TEST_F(ResidentGuilds, ResidentsJoinAPlayersGuildAndChat) {
    player.runDebugCommand("coin 5000");
    ASSERT_EQ(player.ask<GC_Guild_Create_Rspd>(creationRequest("Wild Geese", EGuildEnter::Audit)).errorCode, 0);
    passHours(2);
    const auto waiting = [&] {
        const auto list = player.ask<GC_Guild_ApplyList_Rspd>(CG_Guild_ApplyList_Rqst()).applyList;
        return std::ranges::count(list, 0, &GuildApply::isHandled);
    };
    EXPECT_GE(waiting(), 1);
    EXPECT_LE(waiting(), 3);
    // The default enterSetting replaces Audit, so residents can enter without an answer from the
    // player. The number of members expected below depends on that.
    CG_Guild_Setting_Rqst open;
    open.guildBadge = "1001";
    EXPECT_EQ(player.ask<GC_Guild_Setting_Rspd>(open).errorCode, 0);
    const char* days = std::getenv("HALFBOARD_GUILD_DAYS");  // simulates more days and prints the guild's news
    passHours(24 * (days ? std::atoi(days) : 2));
    const size_t members = ownGuild(player).memberList.size();
    EXPECT_GE(members, 8u);
    EXPECT_LE(members, 20u);
    // An event type that didn't occur is read as 0 from the map, so the checks at the end fail
    // instead of using a missing entry.
    std::map<EGuildEventType, int> eventCounts;
    for (const GuildEvent& event : eventsOf(player)) ++eventCounts[event.eventType];
    if (days)
        for (const GuildEvent& event : eventsOf(player))
            std::printf("%d %d %s: %s\n", event.eventTime, static_cast<int>(event.eventType), event.nickName.c_str(),
                        event.eventCont.c_str());
    EXPECT_GT(eventCounts[EGuildEventType::Enter], 0);
    EXPECT_GT(eventCounts[EGuildEventType::Chat], 3);
}

}  // namespace

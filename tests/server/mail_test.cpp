// Letters over the wire: what is in them arrives once, and old ones make room for new ones.
#include <gtest/gtest.h>

#include <algorithm>
#include <fstream>
#include <set>

#include "common/messages/player.h"
#include "common/messages/social.h"
#include "server/handlers/mail.h"
#include "server/job.h"
#include "tests/server/caller.h"

namespace {

constexpr int letterWithChest = 3;

// "greet 7": a letter with gold that stays for a day. "quote 1": one that somebody's words stand in.
void greet(server::Context& context, const std::string& name, int count, bool& known) {
    if (name != "greet" && name != "quote") return;
    server::Letter letter{.row = 4, .gifts = {{2, count}}, .days = 1};
    if (name == "quote") letter = {.values = {"<a>[color=#f00]&{0}"}, .texts = {{10002, "Wren", "{0}", "{0}!"}}};
    server::post(context, context.player->id, letter);
    known = true;
}
const server::DebugCommand greeting{&greet};

struct Mail : testing::Test {
    KeptServer server;
    Caller player{*server, "one"};

    std::vector<OneMail> list(int held = 0) {
        CG_Mail_List_Rqst request;
        request.mailId = held;
        return player.ask<GC_Mail_List_Rspd>(request).mailList;
    }
    template <class Reply, class Request>
    Reply about(int mailId) {
        Request request;
        request.mailId = mailId;
        return player.ask<Reply>(request);
    }
    GC_Mail_Claimed_Rspd claim(int mailId) { return about<GC_Mail_Claimed_Rspd, CG_Mail_Claimed_Rqst>(mailId); }
    GC_Mail_Read_Rspd read(int mailId) { return about<GC_Mail_Read_Rspd, CG_Mail_Read_Rqst>(mailId); }
    GC_Mail_Delete_Rspd throwAway(int mailId) { return about<GC_Mail_Delete_Rspd, CG_Mail_Delete_Rqst>(mailId); }
    int gold() { return player.ask<GC_User_Data_Rspd>(CG_User_Data_Rqst()).coin; }
};

TEST_F(Mail, WelcomesANewPlayerInHisLanguageAndMissesHimAfterAWeek) {
    const std::vector<OneMail> first = list();
    ASSERT_EQ(first.size(), 1u);
    EXPECT_EQ(first[0].mailStatus, EMailStatus::Unclaimed);
    ASSERT_EQ(first[0].detailList.size(), 3u);
    for (const OneMailDetail& text : first[0].detailList) {
        EXPECT_FALSE(text.mailTitle.empty() || text.mailSender.empty()) << text.lang;
        EXPECT_EQ(text.mailContent.find(text.mailTitle), std::string::npos) << "the title stands above it";
        EXPECT_EQ(text.mailContent.find(text.mailSender), std::string::npos);
    }
    server->pass(6 * server::day);
    player.logIn("one");
    EXPECT_EQ(list().size(), 1u);
    server->pass(7 * server::day);
    player.logIn("one");
    player.logIn("one");
    EXPECT_EQ(list().size(), 2u) << "he came back once";
}

TEST_F(Mail, GivesWhatIsInItOnce) {
    player.debug("greet 30");
    const int before = gold();
    CG_Mail_Claimed_Rqst request;
    request.mailId = 2;
    const std::string content = Codec::EncodeRequest(request);
    player.post(request.GetCMD(), content);
    server.restart();
    player.post(request.GetCMD(), content);  // its answer was lost
    const GC_Mail_Claimed_Rspd* reply = player.last<GC_Mail_Claimed_Rspd>();
    ASSERT_TRUE(reply);
    ASSERT_EQ(reply->mailList.size(), 1u);
    EXPECT_EQ(reply->mailList[0].mailStatus, EMailStatus::Claimed);
    ASSERT_EQ(reply->itemList.size(), 1u);
    EXPECT_EQ(reply->itemList[0].count, 30);
    EXPECT_EQ(gold(), before + 30);

    const GC_Mail_Claimed_Rspd again = claim(2);
    EXPECT_EQ(again.errorCode, 0) << "it shows as empty";
    EXPECT_TRUE(again.itemList.empty());
    EXPECT_EQ(gold(), before + 30);
}

TEST_F(Mail, GivesAllAtOnce) {
    player.debug("greet 30");
    player.debug("greet 12");
    player.debug("news 1");
    player.debug("mail " + std::to_string(letterWithChest));
    const int before = gold();
    const GC_Mail_Claimed_Rspd reply = claim(0);
    EXPECT_EQ(reply.mailList.size(), 4u) << "not the news";
    std::set<int> kinds;
    int shownGold = 0, cards = 0;
    for (const OneItem& item : reply.itemList) {
        EXPECT_TRUE(kinds.insert(item.itemId).second) << "each thing shows once";
        if (item.itemId == 2) shownGold = item.count;
        if (item.itemId > 20000) cards += item.count;
    }
    EXPECT_EQ(gold(), before + shownGold);
    EXPECT_GT(shownGold, 200 + 30 + 12) << "some was in the chest";
    EXPECT_GT(cards, 0);
    EXPECT_TRUE(claim(0).itemList.empty());
    EXPECT_EQ(gold(), before + shownGold);
}

TEST_F(Mail, IsNewsForWhoeverPlays) {
    int told = 0;
    const auto hasNews = [&] {
        CG_Heartbeat_Rqst request;
        request.mailTime = told;
        const GC_Heartbeat_Rspd reply = player.ask<GC_Heartbeat_Rspd>(request);
        told = reply.mailTime;
        return reply.mailEvent > 0;
    };
    hasNews();
    EXPECT_FALSE(hasNews());
    player.debug("news 1");
    player.debug("news 1");
    EXPECT_TRUE(hasNews());
    EXPECT_FALSE(hasNews());
    player.debug("news 1");
    EXPECT_TRUE(hasNews()) << "in the same second";
}

TEST_F(Mail, ShowsPlayersWordsAsTheyAre) {
    player.debug("quote 1");
    const OneMailDetail text = list().back().detailList.at(0);
    EXPECT_EQ(text.mailTitle, "<a>[color=#f00]&{0}") << "titles hold no markup";
    EXPECT_EQ(text.mailContent, "&lt;a>［color=#f00]&amp;{0}!");
}

TEST_F(Mail, GoesWhenItsTimeIsOverAndSaysSoOnce) {
    player.debug("greet 30");
    server->pass(server::day + 1);
    const int before = gold();
    EXPECT_NE(claim(2).errorCode, 0);
    EXPECT_EQ(gold(), before);
    const std::vector<OneMail> mails = list(2);
    ASSERT_EQ(mails.size(), 2u);
    EXPECT_EQ(mails[1].mailId, 2);
    EXPECT_EQ(mails[1].mailStatus, EMailStatus::Deleted);
    EXPECT_EQ(list(2).size(), 1u);
}

TEST_F(Mail, IsThrownAwayWhenItIsEmpty) {
    player.debug("news 1");
    EXPECT_NE(throwAway(1).errorCode, 0) << "there is a gift in it";
    claim(1);
    EXPECT_EQ(throwAway(1).errorCode, 0);
    EXPECT_EQ(throwAway(1).errorCode, 0) << "it is away";
    EXPECT_EQ(read(2).errorCode, 0);
    EXPECT_EQ(read(1).errorCode, 1);
    const std::vector<OneMail> left = list(2);
    ASSERT_EQ(left.size(), 1u);
    EXPECT_EQ(left[0].mailStatus, EMailStatus::Read);
}

TEST_F(Mail, MakesRoomButNeverOfGifts) {
    player.debug("news 2");
    read(3);
    player.debug("news 48");
    std::vector<OneMail> mails = list(3);
    ASSERT_EQ(mails.size(), 51u);
    EXPECT_EQ(mails.back().mailId, 3) << "what was read goes first";
    EXPECT_EQ(mails.back().mailStatus, EMailStatus::Deleted);
    for (int i = 0; i < 60; ++i) player.debug("greet 1");
    player.debug("news 2");
    mails = list();
    EXPECT_EQ(std::ranges::count_if(mails, [](const OneMail& mail) { return !mail.itemList.empty(); }), 61);
    EXPECT_EQ(mails.size(), 71u) << "the last news are there, however many gifts wait";
    EXPECT_TRUE(mails.back().itemList.empty());
}

TEST_F(Mail, HearsTheMakersOnceAMinute) {
    const auto write = [&](const std::string& text) {
        CG_User_Feedback_Rqst request;
        request.feedback = text;
        return player.ask<GC_User_Feedback_Rspd>(request).errorCode == 0;
    };
    EXPECT_FALSE(write("Four"));
    EXPECT_FALSE(write(std::string(201, 'a')));
    EXPECT_TRUE(write("大鹅很可爱"));
    server->pass(59);
    EXPECT_FALSE(write("Where is the goose?"));
    server->pass(1);
    EXPECT_TRUE(write("Where is the goose?"));
}

}  // namespace

// Of two with the same one the wrong letter would go out.
TEST(Letters, HaveEachTheirOwnNumber) {
    std::ifstream file(TestServer::options().data + "/letters.csv");
    std::set<int> known;
    for (std::string line; std::getline(file, line);)
        if (const size_t comma = line.find(',');
            comma != std::string::npos && comma > 0 && line.find_first_not_of("0123456789") == comma) {
            EXPECT_TRUE(known.insert(std::stoi(line)).second) << line;
        }
    EXPECT_FALSE(known.empty());
}

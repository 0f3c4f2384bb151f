// Mail: gifts are given once, and old mail makes room for new mail.
#include <gtest/gtest.h>

#include <algorithm>
#include <fstream>
#include <set>

#include "common/messages/social.h"
#include "server/handlers/mail.h"
#include "server/job.h"
#include "tests/server/test_client.h"

namespace {

// Sends mails to one player and checks what the client's requests for listing, reading, claiming
// and deleting them answer. The greeting of a new player is always mail 1, so the first mail a
// test sends is mail 2, and the numbers go on from there. Mails come from sendMail, called on the
// server, or from debug commands. Tests move the server's clock to let mails expire or to bring a
// player back after some days.
constexpr int mailWithChest = 3;

// The player needs the running server, so it must be declared after it.
struct Mail : testing::Test {
    RestartableServer server;
    TestClient player{*server, "one"};

    // With 0, only existing mails are expected. With the number of the newest mail the client
    // knows, the reply also names mails that have been removed since, at its end.
    std::vector<OneMail> list(int newestKnown = 0) {
        CG_Mail_List_Rqst request;
        request.mailId = newestKnown;
        return player.ask<GC_Mail_List_Rspd>(request).mailList;
    }
    // Works for each request that has a mailId. The reply type comes first and must be given,
    // since nothing in the call shows it.
    template <class Reply, class Request>
    Reply askAboutMail(int mailId) {
        Request request;
        request.mailId = mailId;
        return player.ask<Reply>(request);
    }
    GC_Mail_Claimed_Rspd claim(int mailId) { return askAboutMail<GC_Mail_Claimed_Rspd, CG_Mail_Claimed_Rqst>(mailId); }
    GC_Mail_Read_Rspd read(int mailId) { return askAboutMail<GC_Mail_Read_Rspd, CG_Mail_Read_Rqst>(mailId); }
    GC_Mail_Delete_Rspd deleteMail(int mailId) {
        return askAboutMail<GC_Mail_Delete_Rspd, CG_Mail_Delete_Rqst>(mailId);
    }
    void send(const server::NewMail& mail) {
        player.runOnServer([&](server::Context& context) { server::sendMail(context, context.player->id, mail); });
    }
    // Item 2 is gold. The mail lasts one day, which the test of expired mail relies on.
    void sendGold(int count) { send({.row = 4, .gifts = {{2, count}}, .days = 1}); }
    int gold() { return player.data().coin; }
};

TEST_F(Mail, NewAndReturningPlayersGetAGreeting) {
    const std::vector<OneMail> first = list();
    ASSERT_EQ(first.size(), 1u);
    EXPECT_EQ(first[0].mailStatus, EMailStatus::Unclaimed);
    ASSERT_EQ(first[0].detailList.size(), 3u);
    for (const OneMailDetail& text : first[0].detailList) {
        EXPECT_FALSE(text.mailTitle.empty() || text.mailSender.empty()) << text.lang;
        EXPECT_EQ(text.mailContent.find(text.mailTitle), std::string::npos) << "the text must not repeat the title";
        EXPECT_EQ(text.mailContent.find(text.mailSender), std::string::npos);
    }
    // Six days away are too few for another greeting, seven are enough.
    server->advanceTime(6 * server::day);
    player.logIn("one");
    EXPECT_EQ(list().size(), 1u);
    server->advanceTime(7 * server::day);
    player.logIn("one");
    player.logIn("one");
    EXPECT_EQ(list().size(), 2u) << "a return must be greeted once";
}

TEST_F(Mail, GiftsAreGivenOnce) {
    sendGold(30);
    const int before = gold();
    CG_Mail_Claimed_Rqst request;
    request.mailId = 2;
    // Encoded once and posted twice, so that both requests have the same bytes.
    const std::string content = Codec::EncodeRequest(request);
    player.post(request.GetCMD(), content);
    // After the restart, only what was stored can tell the server that this request has been
    // answered. The reply must still show the 30 gold, though they aren't given again.
    server.restart();
    player.post(request.GetCMD(), content);  // repeats the request, as if its reply was lost
    const GC_Mail_Claimed_Rspd* reply = player.received<GC_Mail_Claimed_Rspd>();
    ASSERT_TRUE(reply);
    ASSERT_EQ(reply->mailList.size(), 1u);
    EXPECT_EQ(reply->mailList[0].mailStatus, EMailStatus::Claimed);
    ASSERT_EQ(reply->itemList.size(), 1u);
    EXPECT_EQ(reply->itemList[0].count, 30);
    EXPECT_EQ(gold(), before + 30);

    // This is a new claim, not a repeated one, so its list of items is empty.
    const GC_Mail_Claimed_Rspd again = claim(2);
    EXPECT_EQ(again.errorCode, 0) << "claiming an empty mail must be no error";
    EXPECT_TRUE(again.itemList.empty());
    EXPECT_EQ(gold(), before + 30);
}

TEST_F(Mail, AllGiftsCanBeClaimedAtOnce) {
    sendGold(30);
    sendGold(12);
    player.runDebugCommand("news 1");
    player.runDebugCommand("mail " + std::to_string(mailWithChest));
    const int before = gold();
    // Mail 0 stands for all mails. Four have gifts: the greeting, the two with gold and the one
    // with the chest. The news has none.
    const GC_Mail_Claimed_Rspd reply = claim(0);
    EXPECT_EQ(reply.mailList.size(), 4u) << "mails without gifts can't be claimed";
    std::set<int> kinds;
    int shownGold = 0, cards = 0;
    for (const OneItem& item : reply.itemList) {
        // Gold comes from several mails, so the reply must add it up under one item.
        EXPECT_TRUE(kinds.insert(item.itemId).second) << "the same item must not be listed twice";
        if (item.itemId == 2) shownGold = item.count;
        if (item.itemId > 20000) cards += item.count;
    }
    EXPECT_EQ(gold(), before + shownGold);
    EXPECT_GT(shownGold, 200 + 30 + 12) << "the chest must add some gold";
    EXPECT_GT(cards, 0);
    EXPECT_TRUE(claim(0).itemList.empty());
    EXPECT_EQ(gold(), before + shownGold);
}

TEST_F(Mail, HeartbeatsReportNewMailOnce) {
    int lastMailTime = 0;
    const auto hasNews = [&] {
        CG_Heartbeat_Rqst request;
        request.mailTime = lastMailTime;
        const GC_Heartbeat_Rspd reply = player.ask<GC_Heartbeat_Rspd>(request);
        // Keeps the time from each reply for the next request, as a client does.
        lastMailTime = reply.mailTime;
        return reply.mailEvent > 0;
    };
    // Takes note of the greeting, so its answer doesn't matter.
    hasNews();
    EXPECT_FALSE(hasNews());
    player.runDebugCommand("news 1");
    player.runDebugCommand("news 1");
    EXPECT_TRUE(hasNews());
    EXPECT_FALSE(hasNews());
    player.runDebugCommand("news 1");
    EXPECT_TRUE(hasNews()) << "a second mail in the same second must be reported, too";
}

TEST_F(Mail, PlayersTextsAreQuotedWithoutMarkup) {
    // The value contains {0} itself, which must stay as it is: a text that was filled in isn't
    // filled in again. In the content, < and & are escaped and [ becomes a wide bracket.
    send({.values = {"<a>[color=#f00]&{0}"}, .texts = {{10002, "Wren", "{0}", "{0}!"}}});
    const OneMailDetail text = list().back().detailList.at(0);
    EXPECT_EQ(text.mailTitle, "<a>[color=#f00]&{0}") << "titles are shown without markup, so they stay as they are";
    EXPECT_EQ(text.mailContent, "&lt;a>［color=#f00]&amp;{0}!");
}

TEST_F(Mail, ExpiredMailIsReportedAsDeletedOnce) {
    sendGold(30);
    // One second longer than the mail lasts.
    server->advanceTime(server::day + 1);
    const int before = gold();
    EXPECT_NE(claim(2).errorCode, 0);
    EXPECT_EQ(gold(), before);
    // The greeting is still there and comes first, the expired mail follows as deleted. The next
    // list leaves it out.
    const std::vector<OneMail> mails = list(2);
    ASSERT_EQ(mails.size(), 2u);
    EXPECT_EQ(mails[1].mailId, 2);
    EXPECT_EQ(mails[1].mailStatus, EMailStatus::Deleted);
    EXPECT_EQ(list(2).size(), 1u);
}

TEST_F(Mail, OnlyMailWithoutGiftsCanBeDeleted) {
    player.runDebugCommand("news 1");
    EXPECT_NE(deleteMail(1).errorCode, 0) << "a mail with an unclaimed gift can't be deleted";
    // Once its gift is taken, the greeting can be deleted.
    claim(1);
    EXPECT_EQ(deleteMail(1).errorCode, 0);
    EXPECT_EQ(deleteMail(1).errorCode, 0) << "deleting a mail twice must be no error";
    EXPECT_EQ(read(2).errorCode, 0);
    EXPECT_EQ(read(1).errorCode, 1);
    // Mail 1 isn't reported as deleted here, since the player deleted it.
    const std::vector<OneMail> left = list(2);
    ASSERT_EQ(left.size(), 1u);
    EXPECT_EQ(left[0].mailStatus, EMailStatus::Read);
}

TEST_F(Mail, OldMailMakesRoomUnlessItHasGifts) {
    player.runDebugCommand("news 2");
    read(3);
    // Now there are 51 mails: the greeting, 2 and 3, then 4 to 51. One too many, so mail 3 goes,
    // and the list has 50 mails and one deleted.
    player.runDebugCommand("news 48");
    std::vector<OneMail> mails = list(3);
    ASSERT_EQ(mails.size(), 51u);
    EXPECT_EQ(mails.back().mailId, 3) << "mails that were read must be deleted first";
    EXPECT_EQ(mails.back().mailStatus, EMailStatus::Deleted);
    for (int i = 0; i < 60; ++i) sendGold(1);
    player.runDebugCommand("news 2");
    mails = list();
    // The 60 mails with gold and the greeting, none of which may make room.
    EXPECT_EQ(std::ranges::count_if(mails, [](const OneMail& mail) { return !mail.itemList.empty(); }), 61);
    // 61 with gifts and the 10 newest without. The last in the list is the newest.
    EXPECT_EQ(mails.size(), 71u) << "the newest mails must stay, however many mails have gifts";
    EXPECT_TRUE(mails.back().itemList.empty());
}

TEST_F(Mail, PlayersCanSendFeedbackOnceAMinute) {
    const auto sendFeedback = [&](const std::string& text) {
        CG_User_Feedback_Rqst request;
        request.feedback = text;
        return player.ask<GC_User_Feedback_Rspd>(request).errorCode == 0;
    };
    EXPECT_FALSE(sendFeedback("Four"));
    EXPECT_FALSE(sendFeedback(std::string(201, 'a')));
    // Five characters are enough, though they take 15 bytes. The two refused texts before didn't
    // start the minute.
    EXPECT_TRUE(sendFeedback("大鹅很可爱"));
    server->advanceTime(59);
    EXPECT_FALSE(sendFeedback("Where is the goose?"));
    // 59 and 1 make the full minute, so the refused try in between didn't start it again.
    server->advanceTime(1);
    EXPECT_TRUE(sendFeedback("Where is the goose?"));
}

}  // namespace

// Letters are chosen by number. If two had the same one, the wrong letter could be sent.
TEST(Letters, EachLetterHasItsOwnNumber) {
    std::ifstream file(TestServer::options().data + "/letters.csv");
    std::set<int> isHandled;
    // Takes only lines with nothing but digits before the first comma: "12,a" counts, "id,a" and
    // ",a" don't.
    for (std::string line; std::getline(file, line);)
        if (const size_t comma = line.find(',');
            comma != std::string::npos && comma > 0 && line.find_first_not_of("0123456789") == comma) {
            EXPECT_TRUE(isHandled.insert(std::stoi(line)).second) << line;
        }
    // Without this, a missing file would pass as one without duplicates.
    EXPECT_FALSE(isHandled.empty());
}

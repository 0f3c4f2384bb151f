// Mail: reading, collecting and deleting it, and feedback to the developers.
#include "client/account/account_prox.h"
#include "client/core/event_ctrl.h"
#include "client/core/time_utils.h"
#include "client/net/net_manager.h"
#include "client/player/game_data_porx.h"
#include "client/social/mail_proxy.h"
#include "client/social/mail_sys.h"
#include "common/messages/social.h"
#include "engine/device/device.h"
#include "engine/toolkit/list.h"
#include "engine/toolkit/root.h"
#include "tests/play/play_test.h"
#include "tests/server/test_client.h"

namespace {

// The two numbers aren't of one kind: welcome is the id of a single mail in the mailbox, while
// fromTheGuild is an argument of the debug command "mail", which one test repeats 54 times to get
// 54 mails.
constexpr int welcome = 1, fromTheGuild = 2;

class Mail : public PlayTest {
  protected:
    void startGame(const TestGame::Options& options = {}) {
        start(options);
        ASSERT_TRUE(game().enterGame());
        // The greeting comes only some time after entering. Waiting for it gives each test the
        // same start of one unread mail, and the later counts include it.
        ASSERT_TRUE(happensSoon([] { return MailProxy::inst().GetMailData(welcome); }));
        game().run(1);
    }

    // A failed ASSERT leaves only the helper it stands in. That is why the tests wrap this call
    // and sendMail in ASSERT_NO_FATAL_FAILURE, which makes the test stop too.
    void openMailbox() {
        ASSERT_TRUE(game().tap("BattleMainView/otherBtn") && game().tap("BattleMainView/mailBtn"));
        ASSERT_TRUE(showsSoon("MailView"));
        game().run(0.5);
    }
    // mailCount is the size of the whole mailbox afterwards, not the number of new mails: "news 2"
    // on top of the greeting needs 3. The size must match exactly, so one mail too many fails as
    // well.
    void sendMail(const std::string& command, size_t mailCount) {
        game().runDebugCommands({command});  // the server pushes new mail to the game
        ASSERT_TRUE(happensSoon([&] { return MailProxy::inst().mailDatas.MailDict.size() == mailCount; })) << command;
    }
    // The number on the badge of the lobby's menu, or an empty text without a badge.
    std::string badgeText() {
        return game().shows("BattleMainView/otherRedPoint") ? game().text("BattleMainView/otherRedPoint/count") : "";
    }
    // The point is in the units of the interface, and the scale turns it into pixels: at a scale
    // of 0.5, {200, 1500} is pressed at pixel {100, 750}. Time runs between Down and Up, so the
    // game sees two separate events, and the rest lets a window react.
    void tapAt(engine::Vec2 point) {
        const engine::Vec2 pixel = point * engine::ui::Root::inst().scale();
        for (const auto type : {engine::PointerEvent::Down, engine::PointerEvent::Up}) {
            engine::Device::sendPointer({type, pixel});
            game().run(0.1);
        }
        game().run(0.4);
    }
    // This is the client's own copy of the gold, which can lag behind the server's.
    static int gold() { return gameDataPorx::inst()._data.coin; }
};

TEST_F(Mail, IsReadCollectedAndDeleted) {
    startGame();
    EXPECT_EQ(badgeText(), "1") << "a new player must have a mail with a greeting";
    ASSERT_NO_FATAL_FAILURE(sendMail("news 1", 2));
    EXPECT_EQ(badgeText(), "2");
    // Taken before anything is collected, as the gift is checked as a difference of 200.
    const int before = gold();
    ASSERT_NO_FATAL_FAILURE(openMailbox());
    ASSERT_TRUE(game().tap("MailView/mailsList/0"));
    game().run(0.5);
    EXPECT_EQ(game().text("MailInfoView/mailTitleTxt"), "The lanterns are lit");
    tapAt({200, 1500});
    EXPECT_TRUE(game().shows("MailInfoView")) << "only a tap outside the mail may close it";
    ASSERT_TRUE(happensSoon([] { return MailProxy::inst().UnreadCount() == 1; })) << "the mail must count as read";
    ASSERT_TRUE(game().tap("MailInfoView/deleteBtn"));
    ASSERT_TRUE(happensSoon([&] { return !game().shows("MailInfoView"); }));
    // There is no waiting here: once the window has closed, the mail must already be gone from the
    // dictionary.
    EXPECT_EQ(MailProxy::inst().mailDatas.MailDict.size(), 1u);

    game().run(0.5);
    // The list has moved up, so row 0 is now the greeting, the mail that carries the gold.
    ASSERT_TRUE(game().tap("MailView/mailsList/0"));
    game().run(0.5);
    ASSERT_TRUE(game().tap("MailInfoView/claimBtn"));
    ASSERT_NO_FATAL_FAILURE(closeRewards());
    EXPECT_EQ(gold(), before + 200);
    ASSERT_TRUE(game().shows("MailInfoView/deleteBtn")) << "the mail must stay open below its gifts";
    // The tap itself is the condition, so it is tried again until the button takes it, and not
    // repeated after that.
    EXPECT_TRUE(happensSoon([&] { return game().tap("MailInfoView/deleteBtn"); }));
    ASSERT_TRUE(happensSoon([&] { return !game().shows("MailInfoView"); }));
    EXPECT_TRUE(game().shows("MailView/nomailGroup"));
    game().pressBack();
    game().run(0.5);
    EXPECT_FALSE(game().shows("MailView"));
    EXPECT_EQ(badgeText(), "");
}

TEST_F(Mail, CountsAsReadAlthoughTheLastOneStillWaits) {
    startGame();
    ASSERT_NO_FATAL_FAILURE(sendMail("news 2", 3));
    ASSERT_NO_FATAL_FAILURE(openMailbox());
    // Only the first read request gets its reply a second late (times = 1). The second mail's
    // reply can therefore overtake it, and both must still count.
    game().server().injectFaults({.delayShare = 1, .delaySeconds = 1, .command = CG_Mail_Read_Rqst::wCmd, .times = 1});
    for (const char* row : {"MailView/mailsList/0", "MailView/mailsList/1"}) {
        ASSERT_TRUE(game().tap(row));
        // This pause must stay well below the delay of one second, or the first reply would arrive
        // before the second mail is opened. Of three unread mails one is left at the end.
        game().run(0.2);
        game().pressBack();
    }
    EXPECT_TRUE(happensSoon([] { return MailProxy::inst().UnreadCount() == 1; }));
}

TEST_F(Mail, CanBeCollectedAllAtOnce) {
    startGame();
    game().runDebugCommands({"news 45"});
    // With the greeting, 1 + 45 + 54 = 100 mails have been sent by now, but only 65 may stay.
    // Nothing waits for a count in between, as mails are dropped on the way.
    for (int i = 0; i < 54; ++i) game().runDebugCommands({"mail " + std::to_string(fromTheGuild)});
    ASSERT_NO_FATAL_FAILURE(openMailbox());
    ASSERT_TRUE(happensSoon([] { return MailProxy::inst().mailDatas.MailDict.size() == 65; }))
        << "old mails must make room for new ones";
    game().run(0.5);
    // The cast gives null both when nothing is found and when the widget isn't a list, so one
    // check covers both.
    auto* list = dynamic_cast<engine::ui::List*>(game().find("MailView/mailsList"));
    ASSERT_TRUE(list);
    EXPECT_EQ(list->numItems(), 65);
    // The list counts 65 items but builds widgets only for those in view. A row for each mail
    // would make 65 children.
    EXPECT_LT(list->numChildren(), 12) << "only visible rows may exist";
    const int coins = gameDataPorx::inst()._data.guildCoin;
    ASSERT_TRUE(game().tap("MailView/claimAllBtn"));
    ASSERT_NO_FATAL_FAILURE(closeRewards());
    // Each guild mail brings 20 coins, so one tap must add 54 * 20 = 1080. This also shows that
    // none of the guild mails was among those dropped.
    EXPECT_EQ(gameDataPorx::inst()._data.guildCoin, coins + 54 * 20);
    EXPECT_EQ(MailProxy::inst().UnreadCount(), 10) << "the newest mails must be unread";
    // With nothing left to collect, the button must refuse the tap.
    EXPECT_FALSE(game().tap("MailView/claimAllBtn"));
}

TEST_F(Mail, IsShownToItsOwnerBeforeTheServerAnswers) {
    startGame();
    ASSERT_NO_FATAL_FAILURE(sendMail("news 1", 2));
    const std::string first = AccountProx::inst().getUId();
    // From here on every request for the mail list fails, so mails seen after the next login can't
    // have come from a fresh list.
    game().server().injectFaults({.httpErrorShare = 1, .command = CG_Mail_List_Rqst::wCmd});
    ASSERT_TRUE(game().openSettings() && game().tap("SettingView/loginOutBtn"));
    game().run(0.5);
    ASSERT_TRUE(game().tap("MsgBoxView/double_okBtn"));
    ASSERT_TRUE(happensSoon([&] { return !game().shows("MainView"); }));
    // Leaving the account must empty the dictionary. Without this check, the two mails found below
    // could simply have been left in memory.
    EXPECT_TRUE(MailProxy::inst().mailDatas.MailDict.empty());
    ASSERT_TRUE(game().enterGame());
    // The kept mails belong to one player, so the check below means something only if the same
    // account has come back.
    ASSERT_EQ(AccountProx::inst().getUId(), first);
    // Checked at once, without happensSoon, as the mails must be there before any answer.
    EXPECT_EQ(MailProxy::inst().mailDatas.MailDict.size(), 2u);
    EXPECT_EQ(badgeText(), "2");
}

TEST_F(Mail, StaysWhileAllMailsAreLoadedAgain) {
    startGame();
    ASSERT_NO_FATAL_FAILURE(sendMail("news 1", 2));
    TestClient sameAccount = connectAsSamePlayer(game());
    // The mail is deleted over a second connection, so this client still holds both mails and
    // learns of the loss only by loading the list again.
    ASSERT_EQ(sameAccount.ask<GC_Mail_Delete_Rspd>(CG_Mail_Delete_Rqst{.mailId = 2}).errorCode, 0);
    NetManager::inst().CatchUpHandler.raise();
    EventCtrl::inst().ServerRspd(GC_Mail_List_Rspd());  // an earlier request has found no new mails
    // The empty reply came while the full list was still on its way. It must not be taken for that
    // list, or the mailbox would be wiped. Only the real reply then removes mail 2.
    EXPECT_EQ(MailProxy::inst().mailDatas.MailDict.size(), 2u);
    EXPECT_TRUE(happensSoon([] { return MailProxy::inst().mailDatas.MailDict.size() == 1; }));
}

TEST_F(Mail, DisappearsWhenItExpires) {
    startGame();
    OneMail last;
    // The mail exists only in the client, so its removal can't be the server's work. The client's
    // own clock has to do it.
    last.mailId = 77;
    last.createTime = static_cast<int>(TimeUtils::ServerTime());
    last.expireTime = last.createTime + 5;
    MailProxy::inst().SetMailData(last, false);
    // No message announced this mail, so the badge has to be brought up to date by hand. It then
    // counts the greeting and this one.
    MailSys::inst().CheckMailRedPoint();
    EXPECT_EQ(badgeText(), "2");
    MailSys::inst().ShowMailInfoView(77);
    game().run(1);
    EXPECT_TRUE(game().shows("MailInfoView"));
    // Together with the second before, 7 seconds have passed, more than the 5 the mail lives. Both
    // the open window and the badge must notice.
    game().run(6);
    EXPECT_FALSE(game().shows("MailInfoView"));
    EXPECT_EQ(badgeText(), "1");
}

TEST_F(Mail, StaysOpenWhileAnotherMailIsDeleted) {
    startGame();
    ASSERT_NO_FATAL_FAILURE(sendMail("news 2", 3));
    // The reply to this request arrives while mail 3 is open, and the window must not take it for
    // the deletion of its own mail.
    MailProxy::inst().DeleteMail(2);
    MailSys::inst().ShowMailInfoView(3);
    ASSERT_TRUE(happensSoon([] { return !MailProxy::inst().GetMailData(2); }));
    // Gives the window time to close wrongly; checked at once, it would pass too early.
    game().run(0.5);
    EXPECT_TRUE(game().shows("MailInfoView"));
}

TEST_F(Mail, SendsFeedbackToTheDevelopers) {
    startGame();
    ASSERT_TRUE(game().openSettings() && game().tap("SettingView/contactUsBtn"));
    game().run(0.5);
    EXPECT_FALSE(game().tap("FeedbackView/sendBtn")) << "an empty text can't be sent";
    tapAt({200, 1350});
    ASSERT_TRUE(game().type("FeedbackView/inputContent", "More geese, please!"));
    ASSERT_TRUE(game().tap("FeedbackView/sendBtn"));
    // The field is emptied when the feedback has been accepted, so an empty text shows that the
    // first one is through.
    ASSERT_TRUE(happensSoon([&] { return game().text("FeedbackView/inputContent").empty(); }));
    ASSERT_TRUE(game().type("FeedbackView/inputContent", "And more geese!"));
    ASSERT_TRUE(game().tap("FeedbackView/sendBtn"));
    game().run(1);
    EXPECT_EQ(game().text("FeedbackView/inputContent"), "And more geese!")
        << "the text must stay, as a minute hasn't passed since the last one";
    // The second text must be held back by the client itself: the server has seen one request, not
    // two.
    EXPECT_EQ(game().server().requestCount(CG_User_Feedback_Rqst::wCmd), 1);
}

TEST_F(Mail, KeepsTheNextFeedbackWhenTheLastOneWasLate) {
    startGame();
    MailSys::inst().ShowFeedbackView();
    game().run(0.5);
    ASSERT_TRUE(game().type("FeedbackView/inputContent", "More geese, please!"));
    // The reply has to come after the window was closed, opened again and typed into, which takes
    // about a second.
    NetManager::inst().SleepHttp(1);
    ASSERT_TRUE(game().tap("FeedbackView/sendBtn") && game().tap("FeedbackView/closeBtn"));
    game().run(0.5);
    MailSys::inst().ShowFeedbackView();
    game().run(0.5);
    // The window opens with the unsent text still in it, and typing adds to its end. The late
    // reply must not delete this longer text, which differs from the one sent.
    ASSERT_TRUE(game().type("FeedbackView/inputContent", " And more ducks!"));
    // The time of the last feedback is set by the reply, so it tells when the late one has
    // arrived.
    ASSERT_TRUE(happensSoon([] { return MailProxy::inst().lastFeedbackServerTime > 0; }));
    game().run(0.1);
    EXPECT_EQ(game().text("FeedbackView/inputContent"), "More geese, please! And more ducks!");
}

// A tap beside the window closes it.
TEST_F(Mail, KeepsAFeedbackThatWasNotSent) {
    startGame();
    // The first round types a text and closes the window by a tap beside it. The second, with the
    // empty text, only opens it again to see what was kept.
    for (const char* const text : {"More geese, please!", ""}) {
        MailSys::inst().ShowFeedbackView();
        game().run(0.5);
        ASSERT_TRUE(*text == 0 || game().type("FeedbackView/inputContent", text));
        if (*text != 0) tapAt({20, 20});
        game().run(0.5);
    }
    EXPECT_EQ(game().text("FeedbackView/inputContent"), "More geese, please!");
    // A sent text is deleted, even if the window was closed before the reply.
    ASSERT_TRUE(game().tap("FeedbackView/sendBtn") && game().tap("FeedbackView/closeBtn"));
    ASSERT_TRUE(happensSoon([] { return MailProxy::inst().lastFeedbackServerTime > 0; }));
    MailSys::inst().ShowFeedbackView();
    game().run(0.5);
    EXPECT_EQ(game().text("FeedbackView/inputContent"), "");
}

class MailWithReplyFaults : public Mail, public testing::WithParamInterface<ReplyFault> {};

TEST_P(MailWithReplyFaults, GivesItsItemsOnce) {
    startGame();
    const int before = gold();
    ASSERT_NO_FATAL_FAILURE(openMailbox());
    // A copy, as the parameter is shared and can't be changed, while the command has to be filled
    // in here.
    server::InjectedFaults faults = GetParam().faults;
    faults.command = CG_Mail_Claimed_Rqst::wCmd;
    game().server().injectFaults(faults);
    ASSERT_TRUE(game().tap("MailView/claimAllBtn"));
    // The result is ignored on purpose: the tap may be refused or accepted, but the gift must come
    // once either way.
    game().tap("MailView/claimAllBtn");  // a second, impatient tap
    // Each fault brings its own time to play out before the faults are switched off.
    game().run(GetParam().seconds);
    game().server().injectFaults({});
    // After a fault the player may try again.
    for (int tries = 0; tries < 3 && MailProxy::inst().isCliam(); ++tries) {
        game().tap("MailView/claimAllBtn");
        game().run(5);
    }
    EXPECT_FALSE(MailProxy::inst().isCliam());
    if (faults.refuseShare == 0) {  // after a refusal the client doesn't learn the new gold
        EXPECT_TRUE(happensSoon([&] { return gold() == before + 200; })) << gold() - before;
    }
    // A second connection reads the gold the server holds. Collecting twice would give before +
    // 400 here, even if the client showed the right number.
    EXPECT_EQ(connectAsSamePlayer(game()).data().coin, before + 200);
}

INSTANTIATE_TEST_SUITE_P(Replies, MailWithReplyFaults, replyFaults(), replyFaultName);
// A refusal is added to the shared faults: the server turns down the first request only, so a
// later try can succeed.
INSTANTIATE_TEST_SUITE_P(Refusals, MailWithReplyFaults,
                         testing::Values(ReplyFault{"Refused", {.refuseShare = 1, .times = 1}, 3}), replyFaultName);

}  // namespace

// Letters reach the player, and what is in them is his once.
#include "client/account/account_prox.h"
#include "client/core/time_utils.h"
#include "client/player/game_data_porx.h"
#include "client/social/mail_proxy.h"
#include "client/social/mail_sys.h"
#include "common/messages/social.h"
#include "engine/device/device.h"
#include "engine/toolkit/list.h"
#include "engine/toolkit/root.h"
#include "tests/play/play_test.h"
#include "tests/server/caller.h"

namespace {

constexpr int welcome = 1, fromTheGuild = 2;

class Mail : public PlayTest {
  protected:
    void begin(const Practice::Options& options = {}) {
        m_play = &start(options);
        ASSERT_TRUE(game().enterGame());
        ASSERT_TRUE(soon([] { return MailProxy::inst().GetMailData(welcome); }));
        game().run(1);
    }
    Practice& game() { return *m_play; }
    bool soon(const std::function<bool()>& condition) { return game().waitFor(condition, 15); }

    void openBox() {
        ASSERT_TRUE(game().tap("BattleMainView/otherBtn") && game().tap("BattleMainView/mailBtn"));
        ASSERT_TRUE(soon([&] { return game().shows("MailView"); }));
        game().run(0.5);
    }
    void post(const std::string& command, size_t letters) {
        game().debug({command});  // his client hears of it by itself
        ASSERT_TRUE(soon([&] { return MailProxy::inst().mailDatas.MailDict.size() == letters; })) << command;
    }
    void closeGifts() {
        ASSERT_TRUE(soon([&] { return game().shows("OpenBoxView/okBtn"); }));
        game().run(1);
        ASSERT_TRUE(game().tap("OpenBoxView/okBtn"));
        ASSERT_TRUE(soon([&] { return !game().shows("OpenBoxView"); }));
    }
    // The number on the lobby's menu; empty without a red point.
    std::string redPoint() {
        return game().shows("BattleMainView/otherRedPoint") ? game().text("BattleMainView/otherRedPoint/count") : "";
    }
    void tapAt(engine::Vec2 point) {
        const engine::Vec2 pixel = point * engine::ui::Root::inst().scale();
        for (const auto type : {engine::PointerEvent::Down, engine::PointerEvent::Up}) {
            engine::Device::sendPointer({type, pixel});
            game().run(0.1);
        }
        game().run(0.4);
    }
    static int gold() { return gameDataPorx::inst()._data.coin; }

  private:
    Practice* m_play = nullptr;
};

TEST_F(Mail, IsReadCollectedAndThrownAway) {
    begin();
    EXPECT_EQ(redPoint(), "1") << "the town greets a new player";
    ASSERT_NO_FATAL_FAILURE(post("news 1", 2));
    EXPECT_EQ(redPoint(), "2");
    const int before = gold();
    ASSERT_NO_FATAL_FAILURE(openBox());
    ASSERT_TRUE(game().tap("MailView/mailsList/0"));
    game().run(0.5);
    EXPECT_EQ(game().text("MailInfoView/mailTitleTxt"), "The lanterns are lit");
    tapAt({200, 1500});
    EXPECT_TRUE(game().shows("MailInfoView")) << "only a tap beside the paper closes it";
    ASSERT_TRUE(soon([] { return MailProxy::inst().UnreadCount() == 1; })) << "he has read it";
    ASSERT_TRUE(game().tap("MailInfoView/deleteBtn"));
    ASSERT_TRUE(soon([&] { return !game().shows("MailInfoView"); }));
    EXPECT_EQ(MailProxy::inst().mailDatas.MailDict.size(), 1u);

    game().run(0.5);
    ASSERT_TRUE(game().tap("MailView/mailsList/0"));
    game().run(0.5);
    ASSERT_TRUE(game().tap("MailInfoView/claimBtn"));
    ASSERT_NO_FATAL_FAILURE(closeGifts());
    EXPECT_EQ(gold(), before + 200);
    ASSERT_TRUE(game().shows("MailInfoView/deleteBtn")) << "the letter lies open below its gifts";
    EXPECT_TRUE(soon([&] { return game().tap("MailInfoView/deleteBtn"); }));
    ASSERT_TRUE(soon([&] { return !game().shows("MailInfoView"); }));
    EXPECT_TRUE(game().shows("MailView/nomailGroup"));
    game().back();
    game().run(0.5);
    EXPECT_FALSE(game().shows("MailView"));
    EXPECT_EQ(redPoint(), "");
}

TEST_F(Mail, GivesEverythingOfAHundredLettersAtOnce) {
    begin();
    game().debug({"news 45"});
    for (int i = 0; i < 54; ++i) game().debug({"mail " + std::to_string(fromTheGuild)});
    ASSERT_NO_FATAL_FAILURE(openBox());
    ASSERT_TRUE(soon([] { return MailProxy::inst().mailDatas.MailDict.size() == 65; })) << "old news made room";
    game().run(0.5);
    auto* list = dynamic_cast<engine::ui::List*>(game().find("MailView/mailsList"));
    ASSERT_TRUE(list);
    EXPECT_EQ(list->numItems(), 65);
    EXPECT_LT(list->numChildren(), 12) << "only those in view exist";
    const int coins = gameDataPorx::inst()._data.guildCoin;
    ASSERT_TRUE(game().tap("MailView/claimAllBtn"));
    ASSERT_NO_FATAL_FAILURE(closeGifts());
    EXPECT_EQ(gameDataPorx::inst()._data.guildCoin, coins + 54 * 20);
    EXPECT_EQ(MailProxy::inst().UnreadCount(), 10) << "the last news";
    EXPECT_FALSE(game().tap("MailView/claimAllBtn"));
}

TEST_F(Mail, IsThereBeforeTheServerAnswersAndBelongsToItsReader) {
    begin();
    ASSERT_NO_FATAL_FAILURE(post("news 1", 2));
    const std::string first = AccountProx::inst().getUId();
    game().server().misbehave({.httpErrorShare = 1, .command = CG_Mail_List_Rqst::wCmd});
    ASSERT_TRUE(game().openSettings() && game().tap("SettingView/loginOutBtn"));
    game().run(0.5);
    ASSERT_TRUE(game().tap("MsgBoxView/double_okBtn"));
    ASSERT_TRUE(soon([&] { return !game().shows("MainView"); }));
    EXPECT_TRUE(MailProxy::inst().mailDatas.MailDict.empty());
    ASSERT_TRUE(game().enterGame());
    ASSERT_EQ(AccountProx::inst().getUId(), first);
    EXPECT_EQ(MailProxy::inst().mailDatas.MailDict.size(), 2u);
    EXPECT_EQ(redPoint(), "2");
}

TEST_F(Mail, LeavesWhenItsTimeIsOver) {
    begin();
    OneMail last;
    last.mailId = 77;
    last.createTime = static_cast<int>(TimeUtils::ServerTime());
    last.expireTime = last.createTime + 5;
    MailProxy::inst().SetMailData(last, false);
    MailSys::inst().CheckMailRedPoint();
    EXPECT_EQ(redPoint(), "2");
    MailSys::inst().ShowMailInfoView(77);
    game().run(1);
    EXPECT_TRUE(game().shows("MailInfoView"));
    game().run(6);
    EXPECT_FALSE(game().shows("MailInfoView"));
    EXPECT_EQ(redPoint(), "1");
}

TEST_F(Mail, BringsThePlayersWordsToTheMakers) {
    begin();
    ASSERT_TRUE(game().openSettings() && game().tap("SettingView/contactUsBtn"));
    game().run(0.5);
    EXPECT_FALSE(game().tap("FeedbackView/sendBtn")) << "there is nothing to send";
    tapAt({200, 1350});
    ASSERT_TRUE(game().type("FeedbackView/inputContent", "More geese, please!"));
    ASSERT_TRUE(game().tap("FeedbackView/sendBtn"));
    ASSERT_TRUE(soon([&] { return game().text("FeedbackView/inputContent").empty(); }));
    ASSERT_TRUE(game().type("FeedbackView/inputContent", "And more geese!"));
    ASSERT_TRUE(game().tap("FeedbackView/sendBtn"));
    game().run(1);
    EXPECT_EQ(game().text("FeedbackView/inputContent"), "And more geese!") << "a minute hasn't passed";
    EXPECT_EQ(game().server().requestCount(CG_User_Feedback_Rqst::wCmd), 1);
}

class TroubledMail : public Mail, public testing::WithParamInterface<Mishap> {};

TEST_P(TroubledMail, GivesWhatIsInItOnce) {
    begin();
    const int before = gold();
    ASSERT_NO_FATAL_FAILURE(openBox());
    server::Misbehaviour trouble = GetParam().kind;
    trouble.command = CG_Mail_Claimed_Rqst::wCmd;
    game().server().misbehave(trouble);
    ASSERT_TRUE(game().tap("MailView/claimAllBtn"));
    game().tap("MailView/claimAllBtn");  // he is in a hurry
    game().run(GetParam().seconds);
    game().server().misbehave({});
    // Whatever he was told, he finds out how things stand, and may try again.
    for (int tries = 0; tries < 3 && MailProxy::inst().isCliam(); ++tries) {
        game().tap("MailView/claimAllBtn");
        game().run(5);
    }
    EXPECT_FALSE(MailProxy::inst().isCliam());
    if (trouble.refuseShare == 0) {  // a refusal tells of no gold
        EXPECT_TRUE(soon([&] { return gold() == before + 200; })) << gold() - before;
    }
    Caller same(game().server());
    same.token = AccountProx::inst().account.token;
    EXPECT_EQ(same.ask<GC_User_Data_Rspd>(CG_User_Data_Rqst()).coin, before + 200);
}

INSTANTIATE_TEST_SUITE_P(Replies, TroubledMail, mishaps(), nameOfMishap);
INSTANTIATE_TEST_SUITE_P(Refusals, TroubledMail, testing::Values(Mishap{"Refused", {.refuseShare = 1, .times = 1}, 3}),
                         nameOfMishap);

}  // namespace

// The mailbox on the device: mails from the server are merged, sorted and stored.
#include "client/resources/orvel_manager.h"
#include "client/social/mail_file.h"
#include "client/social/mail_proxy.h"
#include "tests/client/client_test.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

// The mail has no gifts and no texts. Tests add them where they matter.
OneMail makeMail(int id, EMailStatus status, int createTime = 0) {
    OneMail mail;
    mail.mailId = id;
    mail.mailStatus = status;
    mail.createTime = createTime;
    return mail;
}

class MailStore : public ClientTest {
  protected:
    // The mailbox is a singleton that outlives the test. Forgetting its mails here, even after a
    // failed test, lets the next one start empty.
    ~MailStore() override { MailProxy::inst().Forget(); }
    MailProxy& mailbox = MailProxy::inst();
};

TEST_F(MailStore, MergesTheMailsOfTheServer) {
    EXPECT_TRUE(mailbox.GetMailDataSortedKeys().empty());
    EXPECT_EQ(mailbox.GetMailMaxId(), 0);
    // Mail 5 is the newest but comes last because it is claimed. The deleted mail 11 is not taken
    // in and doesn't raise the highest id. Unread and unclaimed mails both count as unread, which
    // makes 2.
    mailbox.SetMailDatas({makeMail(5, EMailStatus::Claimed, 100), makeMail(7, EMailStatus::Unread, 50),
                          makeMail(9, EMailStatus::Unclaimed, 80), makeMail(11, EMailStatus::Deleted)});
    EXPECT_THAT(mailbox.GetMailDataSortedKeys(), ElementsAre(9, 7, 5));
    EXPECT_EQ(mailbox.GetMailMaxId(), 9);
    EXPECT_EQ(mailbox.UnreadCount(), 2);
    EXPECT_FALSE(mailbox.isCliam()) << "mails without gifts can't be claimed";

    OneMail gift = makeMail(5, EMailStatus::Unclaimed, 200);
    gift.itemList = {{2, 50}};
    // Mail 7 is removed by its new status, mail 5 is updated, and mail 9 stays although the list
    // doesn't name it. Mail 5 now leads with time 200 against 80, so the time decides and not the
    // id.
    mailbox.SetMailDatas({makeMail(7, EMailStatus::Deleted), gift});
    EXPECT_THAT(mailbox.GetMailDataSortedKeys(), ElementsAre(5, 9));
    EXPECT_TRUE(mailbox.isCliam());
    gift.mailStatus = EMailStatus::Claimed;
    mailbox.SetMailDatas({gift});
    // Mail 9 is still unclaimed, but it has no gifts.
    EXPECT_FALSE(mailbox.isCliam());
    EXPECT_TRUE(mailbox.GetMailData(5)->accachment) << "a claimed mail must still show that it had gifts";
}

TEST_F(MailStore, ShowsTheLanguageThatThePlayerReadsBest) {
    const auto titleIn = [&](std::initializer_list<int> languages) {
        OneMail mail = makeMail(1, EMailStatus::Unread);
        // The title is the language number, so it shows which text was chosen.
        for (const int language : languages) mail.detailList.push_back({language, "", std::to_string(language), ""});
        // The same id is used each time, so the texts of the call before must be replaced.
        // Otherwise the empty list at the end would still show "10003".
        mailbox.SetMailDatas({mail});
        return mailbox.GetMailData(1)->Detail().title;
    };
    EXPECT_EQ(titleIn({10001, 10002, 10003}), "10002");
    EXPECT_EQ(titleIn({10003, 10001}), "10001");
    EXPECT_EQ(titleIn({10003}), "10003");
    EXPECT_EQ(titleIn({}), "");
}

TEST_F(MailStore, CanBeReadByScripts) {
    OneMail mail = makeMail(3, EMailStatus::Unclaimed);
    mail.itemList = {{2, 50}};
    mail.detailList = {{10002, "Halda", "Noon", ""}};
    mailbox.SetMailDatas({makeMail(1, EMailStatus::Unread), mail});
    // Lua lists start at 1, so itemList[1] is the first gift. The joined result is "Noon", 50,
    // true, false and nil, the last for mail 2, which doesn't exist.
    OrvelManager::inst().DoString(R"(
        local letter, plain = MailProxy:GetMailData(3), MailProxy:GetMailData(1)
        seen = letter:Detail().title .. letter.itemList[1].itemCount .. tostring(letter.accachment) ..
               tostring(plain.accachment) .. tostring(MailProxy:GetMailData(2)))",
                                  "test");
    EXPECT_EQ(OrvelManager::inst().GetGlobal("seen").as<std::string>(), "Noon50truefalsenil");
    OrvelManager::inst().Dispose();
}

TEST_F(MailStore, ReadsItsFileUnlessItIsDamaged) {
    OneMail mail = makeMail(3, EMailStatus::Read, 1'800'000'000);
    mail.itemList = {{2, 50}, {20002, 7}};
    // 300 letters don't fit a length of one byte, and the second text has an empty title and
    // characters of several bytes.
    mail.detailList = {{10002, "Halda", "Noon", std::string(300, 'x')}, {10001, "哈尔妲", "", "正午"}};
    mailbox.SetMailDatas({makeMail(1, EMailStatus::Unread), mail});
    const std::string file = WriteMails(mailbox.mailDatas);
    const auto read = ReadMails(file);
    ASSERT_TRUE(read);
    ASSERT_EQ(read->MailDict.size(), 2u);
    // The index is a place in the list and not an id: place 1 holds mail 3.
    const MailData& same = read->MailDict[1];
    EXPECT_EQ(same.id, 3);
    EXPECT_EQ(same.staus, E_MailStaus::READ);
    EXPECT_TRUE(same.accachment);
    EXPECT_EQ(same.createTime, 1'800'000'000);
    EXPECT_EQ(same.itemList.at(1).itemCount, 7);
    EXPECT_EQ(same.mailContentDict.at(0).content, std::string(300, 'x'));
    EXPECT_EQ(same.mailContentDict.at(1).sender, "哈尔妲");
    // Writing the mails again must give the same bytes, which also covers the fields that aren't
    // compared above.
    EXPECT_EQ(WriteMails(*read), file);

    // Every shorter beginning of the file, the empty one included, must be refused.
    for (size_t length = 0; length < file.size(); ++length) EXPECT_FALSE(ReadMails(file.substr(0, length))) << length;
    for (size_t place = 0; place < file.size(); ++place) {
        std::string damaged = file;
        // Flipping the highest bit makes small numbers large, such as 2 into 130, so counts and
        // lengths may point far beyond the end.
        damaged[place] = static_cast<char>(damaged[place] ^ 0x80);
        ReadMails(damaged);  // may return a wrong mail, but must not crash
    }
    // Bytes after the last mail are an error, too.
    EXPECT_FALSE(ReadMails(file + "x"));
}

}  // namespace

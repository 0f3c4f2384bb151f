// The letter box on the device: what the server tells is merged, sorted and kept.
#include "client/resources/orvel_manager.h"
#include "client/social/mail_file.h"
#include "client/social/mail_proxy.h"
#include "tests/client/client_test.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

OneMail letter(int id, EMailStatus status, int createTime = 0) {
    OneMail mail;
    mail.mailId = id;
    mail.mailStatus = status;
    mail.createTime = createTime;
    return mail;
}

class MailStore : public ClientTest {
  protected:
    ~MailStore() override { MailProxy::inst().Forget(); }
    MailProxy& box = MailProxy::inst();
};

TEST_F(MailStore, MergesWhatTheServerLists) {
    EXPECT_TRUE(box.GetMailDataSortedKeys().empty());
    EXPECT_EQ(box.GetMailMaxId(), 0);
    box.SetMailDatas({letter(5, EMailStatus::Claimed, 100), letter(7, EMailStatus::Unread, 50),
                      letter(9, EMailStatus::Unclaimed, 80), letter(11, EMailStatus::Deleted)});
    EXPECT_THAT(box.GetMailDataSortedKeys(), ElementsAre(9, 7, 5));
    EXPECT_EQ(box.GetMailMaxId(), 9);
    EXPECT_EQ(box.UnreadCount(), 2);
    EXPECT_FALSE(box.isCliam()) << "nothing came with them";

    OneMail gift = letter(5, EMailStatus::Unclaimed, 200);
    gift.itemList = {{2, 50}};
    box.SetMailDatas({letter(7, EMailStatus::Deleted), gift});
    EXPECT_THAT(box.GetMailDataSortedKeys(), ElementsAre(5, 9));
    EXPECT_TRUE(box.isCliam());
    gift.mailStatus = EMailStatus::Claimed;
    box.SetMailDatas({gift});
    EXPECT_FALSE(box.isCliam());
    EXPECT_TRUE(box.GetMailData(5)->accachment) << "it still shows what it was";
}

TEST_F(MailStore, ShowsTheTextThatThePlayerReadsBest) {
    const auto titleIn = [&](std::initializer_list<int> languages) {
        OneMail mail = letter(1, EMailStatus::Unread);
        for (const int language : languages) mail.detailList.push_back({language, "", std::to_string(language), ""});
        box.SetMailDatas({mail});
        return box.GetMailData(1)->Detail().title;
    };
    EXPECT_EQ(titleIn({10001, 10002, 10003}), "10002");
    EXPECT_EQ(titleIn({10003, 10001}), "10001");
    EXPECT_EQ(titleIn({10003}), "10003");
    EXPECT_EQ(titleIn({}), "");
}

TEST_F(MailStore, IsOpenToScripts) {
    OneMail mail = letter(3, EMailStatus::Unclaimed);
    mail.itemList = {{2, 50}};
    mail.detailList = {{10002, "Halda", "Noon", ""}};
    box.SetMailDatas({letter(1, EMailStatus::Unread), mail});
    OrvelManager::inst().DoString(R"(
        local letter, plain = MailProxy:GetMailData(3), MailProxy:GetMailData(1)
        seen = letter:Detail().title .. letter.itemList[1].itemCount .. tostring(letter.accachment) ..
               tostring(plain.accachment) .. tostring(MailProxy:GetMailData(2)))",
                                  "test");
    EXPECT_EQ(OrvelManager::inst().GetGlobal("seen").as<std::string>(), "Noon50truefalsenil");
    OrvelManager::inst().Dispose();
}

TEST_F(MailStore, ComesBackFromItsFileOrNotAtAll) {
    OneMail mail = letter(3, EMailStatus::Read, 1'800'000'000);
    mail.itemList = {{2, 50}, {20002, 7}};
    mail.detailList = {{10002, "Halda", "Noon", std::string(300, 'x')}, {10001, "哈尔妲", "", "正午"}};
    box.SetMailDatas({letter(1, EMailStatus::Unread), mail});
    const std::string file = WriteMails(box.mailDatas);
    const auto read = ReadMails(file);
    ASSERT_TRUE(read);
    ASSERT_EQ(read->MailDict.size(), 2u);
    const MailData& same = read->MailDict[1];
    EXPECT_EQ(same.id, 3);
    EXPECT_EQ(same.staus, E_MailStaus::READ);
    EXPECT_TRUE(same.accachment);
    EXPECT_EQ(same.createTime, 1'800'000'000);
    EXPECT_EQ(same.itemList.at(1).itemCount, 7);
    EXPECT_EQ(same.mailContentDict.at(0).content, std::string(300, 'x'));
    EXPECT_EQ(same.mailContentDict.at(1).sender, "哈尔妲");
    EXPECT_EQ(WriteMails(*read), file);

    for (size_t length = 0; length < file.size(); ++length) EXPECT_FALSE(ReadMails(file.substr(0, length))) << length;
    for (size_t place = 0; place < file.size(); ++place) {
        std::string damaged = file;
        damaged[place] = static_cast<char>(damaged[place] ^ 0x80);
        ReadMails(damaged);  // it may be another letter, but never harm
    }
    EXPECT_FALSE(ReadMails(file + "x"));
}

}  // namespace

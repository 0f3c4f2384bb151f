#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "engine/base/fields.h"

// UNREAD: the mail needs the player's attention, because it is unread or its items aren't collected.
enum class E_MailStaus { UNREAD, READ };

struct MailDetailData {
    int languageId = 0;
    std::string title, content, sender;
    FIELDS(MailDetailData, languageId, title, content, sender)
};

struct GameItem {
    int itemId = 0;
    int itemCount = 0;
    FIELDS(GameItem, itemId, itemCount)
};

struct MailData {
    int id = 0;
    std::vector<MailDetailData> mailContentDict;  // the texts, one entry for each language
    E_MailStaus staus = E_MailStaus::UNREAD;
    bool accachment = false;  // the mail has an attachment: items, collected or not
    std::vector<GameItem> itemList;
    int64_t createTime = 0, expiredTime = 0;  // Unix seconds

    int64_t remainTime() const;
    // Returns the texts in the player's language, or else in the default language, or else in any.
    const MailDetailData& Detail() const;
};

struct MailModel {
    std::vector<MailData> MailDict;  // in the order of their arrival
};

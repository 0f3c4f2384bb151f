#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "engine/base/fields.h"

// Whether a letter still wants the player: it is unread, or something is in it.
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
    std::vector<MailDetailData> mailContentDict;  // one for each language
    E_MailStaus staus = E_MailStaus::UNREAD;
    bool accachment = false;  // something came with it, whether collected or not
    std::vector<GameItem> itemList;
    int64_t createTime = 0, expiredTime = 0;  // Unix seconds

    int64_t remainTime() const;
    // In the player's language if it was written in that, else in another one; empty texts where there are none.
    const MailDetailData& Detail() const;
};

struct MailModel {
    std::vector<MailData> MailDict;  // as they came; one that changes keeps its place
};

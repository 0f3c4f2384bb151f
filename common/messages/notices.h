#pragma once

#include "common/wire/message.h"

struct Notice {
    int lang = 0;  // ELangType: 10001, 10002, 10003
    std::string noticeTitle;
    std::string noticeContent;  // body, rich text that may hold links
    FIELDS(Notice, lang, noticeTitle, noticeContent)
};

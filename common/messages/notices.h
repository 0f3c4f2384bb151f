#pragma once

#include "common/wire/message.h"

struct Notice {
    int lang = 0;  // id of the language: 10001, 10002 or 10003
    std::string noticeTitle;
    std::string noticeContent;  // rich text; may contain links
    FIELDS(Notice, lang, noticeTitle, noticeContent)
};

#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "client/social/mail_data.h"

// The letter box as a file: an object graph in the MS-NRBF record format.
std::string WriteMails(const MailModel& mails);
// None for anything else.
std::optional<MailModel> ReadMails(std::string_view file);

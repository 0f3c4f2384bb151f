#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "client/social/mail_data.h"

// Returns the mails as a file: an object graph in the MS-NRBF record format.
std::string WriteMails(const MailModel& mails);
// Returns nullopt if `file` isn't such a file.
std::optional<MailModel> ReadMails(std::string_view file);

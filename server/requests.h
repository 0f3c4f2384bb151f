#pragma once

#include <string>

#include "server/world.h"

namespace server {

// Opens the database and prepares the server's data. Returns false if that fails.
bool openWorld(World& world);
// Carries out a request and returns the body of the response: a JSON list of messages. If a handler throws, this
// function throws, too, and nothing is saved.
std::string answerRequest(World& world, int command, const std::string& token, const std::string& content,
                          int64_t sentAt);
// Runs the scheduled jobs whose time has come, for a few milliseconds. Returns whether some are left.
bool runJobs(World& world);
std::string encodeMessage(const HttpMsgRspdBase& reply);

}  // namespace server

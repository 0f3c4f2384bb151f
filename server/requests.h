#pragma once

#include <string>

#include "server/server_state.h"

namespace server {

// Opens the database and prepares the server's data. Returns false if that fails.
bool openServerState(ServerState& serverState);
// Carries out a request and returns the body of the response: a JSON list of messages. If a handler throws, this
// function throws, too, and nothing is saved.
std::string answerRequest(ServerState& serverState, int command, const std::string& token, const std::string& content,
                          int64_t sentAt);
// Runs the scheduled jobs whose time has come, for a few milliseconds. Returns whether some are left.
bool runJobs(ServerState& serverState);
std::string encodeMessage(const HttpMsgRspdBase& reply);

}  // namespace server

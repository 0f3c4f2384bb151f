#pragma once

#include <string>

#include "server/world.h"

namespace server {

// Opens the players' file and makes it ready. False when it can't be had.
bool openWorld(World& world);
// What comes back to a client: all messages of one request, in JSON. Throws what a handler throws; nothing has changed
// then.
std::string answer(World& world, int command, const std::string& token, const std::string& content, int64_t sentAt);
// A few milliseconds' worth of what is due, also when nobody asks. False when nothing is left.
bool runDue(World& world);
std::string envelope(const HttpMsgRspdBase& reply);

}  // namespace server

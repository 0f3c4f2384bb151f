#pragma once

#include "server/guild/guild.h"
#include "server/residents.h"

// A debug command: "band 13" moves the player and 13 residents into one guild. All players who use it join the same
// guild.
inline void joinTestGuild(server::Context& context, const std::string& name, int residents, bool& isHandled) {
    if (name != "band") return;
    const std::string id = "900";
    const std::vector<std::string> residentIds = server::residentsNearCups(context, 0, residents);
    if (static_cast<int>(residentIds.size()) < residents) return;  // the server is still creating its residents
    isHandled = true;
    const auto joinAs = [&](const std::string& player, EGuildJob job) {
        if (!server::guildIdOf(context, player).empty()) server::leaveGuild(context, player);
        server::joinGuild(context, id, player, job);
    };
    const bool isNew = !server::readGuildBook(context, id).exists();
    joinAs(context.player->id, isNew ? EGuildJob::President : EGuildJob::Common);
    for (const std::string& one : residentIds) joinAs(one, EGuildJob::Common);
    server::editGuildBook(context, id).name = "Four Kettles";
    server::editGuildBook(context, id).badge = "1008";
}
inline const server::DebugCommand bandCommand{&joinTestGuild};

#pragma once

#include "server/guild/guild.h"
#include "server/residents.h"

// "band 13": the player belongs to a guild with all others who have said so, and with so many residents.
inline void joinBand(server::Context& context, const std::string& name, int residents, bool& known) {
    if (name != "band") return;
    const std::string id = "900";
    const std::vector<std::string> neighbours = server::residentsNear(context, 0, residents);
    if (static_cast<int>(neighbours.size()) < residents) return;  // they are still moving in
    known = true;
    const auto enter = [&](const std::string& player, EGuildJob job) {
        if (!server::guildIdOf(context, player).empty()) server::leaveGuild(context, player);
        server::joinGuild(context, id, player, job);
    };
    const bool isNew = !server::lookAtGuild(context, id).exists();
    enter(context.player->id, isNew ? EGuildJob::President : EGuildJob::Common);
    for (const std::string& one : neighbours) enter(one, EGuildJob::Common);
    server::guildBook(context, id).name = "Four Kettles";
    server::guildBook(context, id).badge = "1008";
}
inline const server::DebugCommand bandJoining{&joinBand};

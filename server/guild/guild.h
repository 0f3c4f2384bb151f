#pragma once

#include <string>
#include <vector>

#include "common/messages/guild.h"
#include "server/handler.h"

// What all that happens in guilds stands on: who belongs to which, and what its members read about each other. Gifts,
// shops, the mine and the team battle keep records of their own beside their handlers.
namespace server {

struct Membership {
    std::string player;
    EGuildJob job = EGuildJob::Common;
    int cardsGiven = 0;
    int joined = 0;   // Unix second
    int thanked = 0;  // how often he could rise for his cards
    FIELDS(Membership, player, job, cardsGiven, joined, thanked)
};
struct JoinRequest {
    int id = 0, made = 0;  // Unix second
    std::string player;
    int isHandled = 0, isAgreed = 0;
    std::string handler;  // the officer's id
    FIELDS(JoinRequest, id, made, player, isHandled, isAgreed, handler)
};

// Of a guild by its id. The lists "guilds" (cups, name) and "guild events" (numbers) go with it.
struct GuildBook {
    std::string name, badge, description;
    EGuildEnter enter = EGuildEnter::None;
    int enterCup = 0;
    std::string recruitText;
    int recruitedAt = 0;              // Unix second
    std::vector<Membership> members;  // in the order in which they came
    std::vector<GuildEvent> events;   // the newest 50, oldest first
    std::vector<JoinRequest> requests;
    int house = 0;  // row of guild_houses.csv that speaks for it, in everybody's language, where it has no words yet
    std::vector<int> said;  // by residents: rows of guild_lines.csv, the latest last
    FIELDS(GuildBook, name, badge, description, enter, enterCup, recruitText, recruitedAt, members, events, requests,
           house, said)

    bool exists() const { return !members.empty(); }
    // Null for who doesn't belong to it.
    const Membership* find(const std::string& player) const;
    Membership* find(const std::string& player);
};
// Which guild somebody belongs to.
struct MemberBook {
    std::string guild;   // its id; empty without one
    int wasRemoved = 0;  // and hasn't read it yet
    int lastEvent = 0;   // that went out to him
    int wasGreeted = 0;  // with a gift, in the first guild of all
    int saidAt = 0;      // his last words in the chat, Unix second
    int movedInAt = 0;   // the last time anywhere, Unix second
    FIELDS(MemberBook, guild, wasRemoved, lastEvent, wasGreeted, saidAt, movedInAt)
};

// Empty for somebody without a guild, and for an empty id.
const GuildBook& lookAtGuild(Context& context, const std::string& guildId);
GuildBook& guildBook(Context& context, const std::string& guildId);
std::string guildIdOf(Context& context, const std::string& playerId);

// A line of the guild's feed. Its members hear of it with their next heartbeat.
void noteEvent(Context& context, const std::string& guildId, EGuildEventType type, const std::string& playerId,
               const std::string& text = "", int number = 0);
using AtGuildEvent = Hook<struct GuildEvents, Context&, const std::string&, const GuildEvent&>;  // the guild, the line
// His client asks for his guild anew: something in it, or of his own standing in it, has changed.
void tellGuildChanged(Context& context, const std::string& playerId);

// Both keep all that the lists and records say of it, and tell the features below. He isn't in another guild.
void joinGuild(Context& context, const std::string& guildId, const std::string& playerId, EGuildJob job);
void leaveGuild(Context& context, const std::string& playerId);
using AtGuildLeft = Hook<struct GuildLeft, Context&, const std::string&, const std::string&>;  // the guild, the player
// Its last member has gone, and so do all records that features keep of it.
using AtGuildClosed = Hook<struct GuildClosed, Context&, const std::string&>;

// In a moment one of the residents in it says something that fits: an occasion of guild_lines.csv, such as "thanks".
// {0} in the line is this player's name.
void residentsSpeak(Context& context, const std::string& guildId, const std::string& occasion,
                    const std::string& playerId);

// What a feature adds to 11101 and to the record of the player's own guild in it.
using GuildDataPart = Hook<struct GuildDataParts, Context&, GC_Guild_Data_Rspd&>;

}  // namespace server

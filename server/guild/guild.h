#pragma once

#include <string>
#include <vector>

#include "common/messages/guild.h"
#include "server/handler.h"

// The members and the feed of a guild. Features such as the guild shop store their data in books of their own.
namespace server {

struct Membership {
    std::string player;
    EGuildJob job = EGuildJob::Common;
    int cardsGiven = 0;
    int joined = 0;   // Unix second
    int thanked = 0;  // number of promotions that the member has received for donated cards
    FIELDS(Membership, player, job, cardsGiven, joined, thanked)
};
struct JoinRequest {
    int id = 0, made = 0;  // `made` is a Unix second
    std::string player;
    int isHandled = 0, isAgreed = 0;
    std::string handler;  // the officer's id
    FIELDS(JoinRequest, id, made, player, isHandled, isAgreed, handler)
};

// The data of one guild. The list "guilds" contains its name and the sum of its members' cups.
struct GuildBook {
    std::string name, badge, description;
    EGuildEnter enter = EGuildEnter::None;
    int enterCup = 0;
    std::string recruitText;
    int recruitedAt = 0;              // Unix second
    std::vector<Membership> members;  // in the order of joining
    std::vector<GuildEvent> events;   // the newest 50, oldest first
    std::vector<JoinRequest> requests;
    int house = 0;          // for guilds of residents, the row of guild_houses.csv with their default texts; else 0
    std::vector<int> said;  // rows of guild_lines.csv with the texts that residents have said, the latest last
    FIELDS(GuildBook, name, badge, description, enter, enterCup, recruitText, recruitedAt, members, events, requests,
           house, said)

    bool exists() const { return !members.empty(); }
    // Returns null if the player isn't a member.
    const Membership* find(const std::string& player) const;
    Membership* find(const std::string& player);
};
// The data of a player as a member of a guild. It stays when the player leaves the guild.
struct MemberBook {
    std::string guild;   // the guild's id; empty if the player has none
    int wasRemoved = 0;  // 1 until the player has seen that they were kicked
    int lastEvent = 0;   // id of the last event sent to the player
    int wasGreeted = 0;  // 1 after the player has received the welcome mail, which is sent only once
    int saidAt = 0;      // Unix second of the last chat message
    int movedInAt = 0;   // Unix second at which the player last joined any guild
    FIELDS(MemberBook, guild, wasRemoved, lastEvent, wasGreeted, saidAt, movedInAt)
};

// Returns a guild's data, which can't be changed. It is empty if there is no such guild.
const GuildBook& readGuildBook(Context& context, const std::string& guildId);
GuildBook& editGuildBook(Context& context, const std::string& guildId);
// Returns an empty text for players without a guild.
std::string guildIdOf(Context& context, const std::string& playerId);
// The guild's data that lists show beside a player's name. The texts are empty if the player has no guild.
struct GuildSummary {
    std::string id, name, badge;
};
GuildSummary guildOf(Context& context, const std::string& playerId);

// Adds an event to the guild's feed. The next heartbeat tells the members' clients about it.
void addGuildEvent(Context& context, const std::string& guildId, EGuildEventType type, const std::string& playerId,
                   const std::string& text = "", int number = 0);
// Runs for each new event. The text is the guild's id.
using AtGuildEvent = Hook<struct GuildEvents, Context&, const std::string&, const GuildEvent&>;
// Makes the player's client reload its guild data.
void pushGuildChanged(Context& context, const std::string& playerId);

// Adds a player, who must not be in a guild, and updates all books and lists.
void joinGuild(Context& context, const std::string& guildId, const std::string& playerId, EGuildJob job);
// Removes a player from their guild, and deletes the guild if they were its last member.
void leaveGuild(Context& context, const std::string& playerId);
// Runs when a member has left. The texts are the guild's id and the player's id.
using AtGuildLeft = Hook<struct GuildLeft, Context&, const std::string&, const std::string&>;
// Runs when the last member has left. Features delete their data about the guild here.
using AtGuildClosed = Hook<struct GuildClosed, Context&, const std::string&>;

// Lets a resident of the guild send a chat message within a minute. `occasion` selects the possible texts in
// guild_lines.csv, for example "thanks". {0} in a text is replaced by the name of the player `playerId`.
void scheduleResidentChat(Context& context, const std::string& guildId, const std::string& occasion,
                          const std::string& playerId);

// Adds a feature's part to the reply with the data of the player's own guild.
using GuildDataPart = Hook<struct GuildDataParts, Context&, GC_Guild_Data_Rspd&>;

}  // namespace server

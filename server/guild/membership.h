#pragma once

#include "server/guild/guild.h"

// Joining and leaving guilds, and the members' jobs. Used by request handlers and residents (simulated players).
namespace server {

int maxGuildMembers(Context& context);
// If a resident leads the guild, join requests are answered and members are promoted automatically.
bool isLedByResident(const GuildBook& guild);
int cupsOfGuild(Context& context, const std::string& guildId);
// Returns why a text isn't allowed, in English, or an empty text if it is.
std::string textRefusalReason(Context& context, const std::string& text, int longest);
// Returns a text from a table in the requesting player's language. `column` is the column's name without the language:
// "text_" stands for "text_10002" and so on.
std::string translatedText(Context& context, const std::string& table, int row, const std::string& column);

// Creates a guild with one member, its leader. Returns its id, or an empty text if the name is taken.
std::string registerGuild(Context& context, const std::string& name, const std::string& founder);
// Updates the guild's entry in the list of guilds that accept members. Call this when its rules change.
void updateOpenGuildList(Context& context, const std::string& guildId);
// Shows the guild with this text in the list of guilds that look for members.
void publishRecruitText(Context& context, const std::string& guildId, const std::string& text);
// Returns why the player can't join or apply, in English, or an empty text if they can.
std::string joinRefusalReason(Context& context, const std::string& guildId, const Player& player);
void addNewMember(Context& context, const std::string& guildId, const std::string& playerId);
void addJoinRequest(Context& context, const std::string& guildId, const std::string& playerId);
// Returns whether a join request still waits for an answer.
bool isJoinRequestOpen(Context& context, const JoinRequest& request);
// Accepts or rejects a join request. Returns why that failed, in English, or an empty text if it worked.
std::string answerJoinRequest(Context& context, const std::string& guildId, int requestId, bool isAgreed,
                              const std::string& officer);
void setMemberJob(Context& context, const std::string& guildId, const std::string& playerId, EGuildJob job);

// Runs when a player asks to join a guild. The text is the guild's id.
using AtJoinRequest = Hook<struct JoinRequested, Context&, const std::string&>;

}  // namespace server

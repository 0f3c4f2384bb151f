#pragma once

#include "server/guild/guild.h"

// How players come, rise and go in a guild. What people ask for and what residents do goes the same ways.
namespace server {

int placesInAGuild(Context& context);
// Whether its leader is one of the residents, who then let people in and promote them.
bool isLedByResident(const GuildBook& guild);
// The members' cups together.
int cupsOfGuild(Context& context, const std::string& guildId);
// What players wrote for everybody: why it can't stand there, in English; empty when it can.
std::string faultOfText(Context& context, const std::string& text, int longest);
// Of a table with a column for each language, such as "text_10002", for who asks.
std::string inHisLanguage(Context& context, const std::string& table, int row, const std::string& column);

// Its id; empty, and nothing has happened, when another guild has this name.
std::string foundGuild(Context& context, const std::string& name, const std::string& founder);
// Whoever looks for a home finds it as long as it has room. To be called when its rules have changed.
void showHome(Context& context, const std::string& guildId);
// What it has to say to who looks for a home hangs outside from now on.
void hangOut(Context& context, const std::string& guildId, const std::string& text);
// Why he can't move in or ask for it, in English; empty when he can.
std::string whyNotIn(Context& context, const std::string& guildId, const Player& player);
void letIn(Context& context, const std::string& guildId, const std::string& playerId);
void ringTheBell(Context& context, const std::string& guildId, const std::string& playerId);
// Nobody has answered him, and he still looks for a home.
bool isAtTheDoor(Context& context, const JoinRequest& request);
// An officer's answer to a request that is still open; why it couldn't be carried out, in English.
std::string answerRequest(Context& context, const std::string& guildId, int requestId, bool isAgreed,
                          const std::string& officer);
// By one, and the guild reads of it.
void changeJob(Context& context, const std::string& guildId, const std::string& playerId, EGuildJob job);

// Somebody waits at a guild's door.
using AtJoinRequest = Hook<struct JoinRequested, Context&, const std::string&>;

}  // namespace server

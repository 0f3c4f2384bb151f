#pragma once

#include <string>
#include <vector>

#include "common/messages/account.h"
#include "common/messages/player.h"
#include "common/messages/server.h"
#include "server/handler.h"

struct GC_User_DetailData_Rspd;

namespace server {

// The player's whole record, as the client needs it after each login.
void tellPlayerData(Context& context);

// What a feature adds to it, from its own record.
using PlayerDataPart = Hook<struct PlayerData, Context&, GC_User_Data_Rspd&>;

// What a feature adds to the reply of a login, and to that of a heartbeat: guild, friends and mail each set whether
// they have news.
using LoginPart = Hook<struct LoginParts, Context&, GC_User_Login_Rspd&>;
using HeartbeatPart = Hook<struct HeartbeatParts, Context&, const CG_Heartbeat_Rqst&, GC_Heartbeat_Rspd&>;

// The guild that others see beside a player's name; all empty without one. Whoever knows guilds joins in.
struct GuildCard {
    std::string id, name, badge;
};
using AskGuild = Hook<struct GuildOf, Context&, const std::string&, GuildCard&>;
inline GuildCard guildOf(Context& context, const std::string& playerId) {
    GuildCard card;
    AskGuild::run(context, playerId, card);
    return card;
}

// Whether a player has the season's pass: his name shines wherever others see it. Whoever sells it joins in.
using AskPass = Hook<struct PassOf, Context&, const std::string&, bool&>;
inline bool hasPass(Context& context, const std::string& playerId) {
    bool has = false;
    AskPass::run(context, playerId, has);
    return has;
}

// An amount of a player's has changed by so many.
using AtChange = Hook<struct Change, Context&, const Player&, Amount, int>;

// The ids of all who belong to a guild. Whoever knows guilds joins in.
using AskGuildMembers = Hook<struct MembersOf, Context&, const std::string&, std::vector<std::string>&>;
inline std::vector<std::string> membersOf(Context& context, const std::string& guildId) {
    std::vector<std::string> members;
    AskGuildMembers::run(context, guildId, members);
    return members;
}

// A hero of this member of his guild has helped the player on an expedition with so many stars, which has come home.
using AtGuildHelp = Hook<struct GuildHelp, Context&, const std::string&, int>;

// What a feature adds to the card that others see of him, such as his job in the guild.
using PlayerCardPart = Hook<struct PlayerCard, Context&, const Player&, GC_User_DetailData_Rspd&>;

// Up to how many runes of each colour his fights fill the pouch; and his client hears of it when that isn't `before`
// any more.
int runeRoom(Context& context, const Player& player);
void tellRuneRoom(Context& context, const Player& player, int before, int reason = 0);

// How far the player has come in the guide. The opening fight takes the steps before afterOpening.
constexpr int afterOpening = 10;
int guideStep(Context& context);

// He has won the opening fight, which his client plays alone.
using AtOpeningWon = Hook<struct OpeningWon, Context&, Player&>;

}  // namespace server

/*
 * Keeps who belongs to which guild, in two books that must agree: a player's MemberBook names the
 * guild, and the GuildBook lists its members. joinGuild and leaveGuild change both, along with the
 * list that holds the sum of the members' cups for each guild; updateGuildCups carries later wins
 * and losses over to it. Leaving runs AtGuildLeft and, when nobody remains, AtGuildClosed, before
 * the guild's book is emptied. addGuildEvent writes the feed and hands the new event to
 * AtGuildEvent.
 */
#include "server/guild/guild.h"

#include <algorithm>

#include "common/messages/player.h"
#include "server/handlers/player_data.h"
#include "server/handlers/season_pass.h"
#include "server/residents.h"

namespace server {

static const char* const guilds = "guilds";

// The prefix keeps a guild's books apart from those stored under a player's id. cards.cpp uses the
// same form for its requests.
static std::string guildBookOwner(const std::string& guildId) {
    return "guild " + guildId;
}

const Membership* GuildBook::find(const std::string& player) const {
    const auto found = std::ranges::find(members, player, &Membership::player);
    return found == members.end() ? nullptr : &*found;
}
// as_const picks the other overload; without it this one would call itself forever. The cast is
// allowed because the book isn't const here.
Membership* GuildBook::find(const std::string& player) {
    return const_cast<Membership*>(std::as_const(*this).find(player));
}

const GuildBook& readGuildBook(Context& context, const std::string& guildId) {
    return context.readBook<GuildBook>(guildBookOwner(guildId));
}
GuildBook& editGuildBook(Context& context, const std::string& guildId) {
    return context.editBook<GuildBook>(guildBookOwner(guildId));
}
std::string guildIdOf(Context& context, const std::string& playerId) {
    return context.readBook<MemberBook>(playerId).guild;
}
GuildSummary guildOf(Context& context, const std::string& playerId) {
    const std::string guildId = guildIdOf(context, playerId);
    const GuildBook& guild = readGuildBook(context, guildId);
    return {guildId, guild.name, guild.badge};
}

void addGuildEvent(Context& context, const std::string& guildId, EGuildEventType type, const std::string& playerId,
                   const std::string& text, int number) {
    constexpr size_t maxEvents = 50;
    GuildBook& guild = editGuildBook(context, guildId);
    GuildEvent& event = guild.events.emplace_back();
    event.eventId = context.lists.nextNumber("guild event");  // unique among all guilds
    event.eventType = type;
    event.eventTime = context.seconds();
    event.userId = playerId;
    event.eventCont = text;
    event.eventParam = number;
    // Someone who isn't on the list of members, such as a player who has just left, keeps the
    // default job in the event.
    if (const Membership* member = std::as_const(guild).find(playerId)) event.memberJob = member->job;
    if (const Player* player = context.findPlayer(playerId)) {
        event.nickName = player->nickName;
        event.head = player->head;
        event.headFrame = player->headFrame;
        event.activePassport = hasSeasonPass(context, playerId);
    }
    // Copied because erasing the oldest event shifts the rest, and `event` would no longer refer
    // to the new one.
    const GuildEvent noted = event;
    if (guild.events.size() > maxEvents) guild.events.erase(guild.events.begin());
    AtGuildEvent::run(context, guildId, noted);
}

void pushGuildChanged(Context& context, const std::string& playerId) {
    if (isResident(playerId)) return;
    GC_User_DataChange_Rspd& news = context.pushTo<GC_User_DataChange_Rspd>(playerId);
    news.dataType = EUserDataChangeType::Guild;
}

void joinGuild(Context& context, const std::string& guildId, const std::string& playerId, EGuildJob job) {
    MemberBook& member = context.editBook<MemberBook>(playerId);
    member.guild = guildId;
    member.wasRemoved = 0;
    member.movedInAt = context.seconds();
    // The 0 is cardsGiven: whoever comes back to a guild starts counting anew.
    editGuildBook(context, guildId).members.push_back({playerId, job, 0, context.seconds()});
    const Player* player = context.findPlayer(playerId);
    context.lists.increase(guilds, guildId, player ? player->cup : 0);
    pushGuildChanged(context, playerId);
}

void leaveGuild(Context& context, const std::string& playerId) {
    // Reads the id and clears it in one step. The hooks below get it as an argument, as the
    // player's book no longer has it.
    const std::string guildId = std::exchange(context.editBook<MemberBook>(playerId).guild, "");
    if (guildId.empty()) return;
    GuildBook& guild = editGuildBook(context, guildId);
    std::erase_if(guild.members, [&](const Membership& one) { return one.player == playerId; });
    const Player* player = context.findPlayer(playerId);
    context.lists.increase(guilds, guildId, player ? -player->cup : 0);
    AtGuildLeft::run(context, guildId, playerId);
    pushGuildChanged(context, playerId);
    if (guild.exists()) return;
    // Runs while the guild's book still holds its name and other data, which the last line clears.
    AtGuildClosed::run(context, guildId);
    context.lists.remove(guilds, guildId);
    guild = {};
}

static void updateGuildCups(Context& context, const Player& player, Amount kind, int by) {
    if (kind != Amount::Cup) return;
    const std::string guildId = guildIdOf(context, player.id);
    if (!guildId.empty()) context.lists.increase(guilds, guildId, by);
}
static const AtAmountChanged updateGuildCupsHook{&updateGuildCups};

}  // namespace server

#include "server/guild/guild.h"

#include <algorithm>

#include "common/messages/player.h"
#include "server/handlers/player_data.h"
#include "server/residents.h"

namespace server {

static const char* const guilds = "guilds";

static std::string bookName(const std::string& guildId) {
    return "guild " + guildId;
}

const Membership* GuildBook::find(const std::string& player) const {
    const auto found = std::ranges::find(members, player, &Membership::player);
    return found == members.end() ? nullptr : &*found;
}
Membership* GuildBook::find(const std::string& player) {
    return const_cast<Membership*>(std::as_const(*this).find(player));
}

const GuildBook& lookAtGuild(Context& context, const std::string& guildId) {
    return context.readBook<GuildBook>(bookName(guildId));
}
GuildBook& guildBook(Context& context, const std::string& guildId) {
    return context.book<GuildBook>(bookName(guildId));
}
std::string guildIdOf(Context& context, const std::string& playerId) {
    return context.readBook<MemberBook>(playerId).guild;
}

void noteEvent(Context& context, const std::string& guildId, EGuildEventType type, const std::string& playerId,
               const std::string& text, int number) {
    constexpr size_t most = 50;
    GuildBook& guild = guildBook(context, guildId);
    GuildEvent& event = guild.events.emplace_back();
    event.eventId =
        context.lists.next("guild event");  // one row of numbers for all guilds, since players change theirs
    event.eventType = type;
    event.eventTime = context.seconds();
    event.userId = playerId;
    event.eventCont = text;
    event.eventParam = number;
    if (const Membership* member = std::as_const(guild).find(playerId)) event.memberJob = member->job;
    if (const Player* player = context.find(playerId)) {
        event.nickName = player->nickName;
        event.head = player->head;
        event.headFrame = player->headFrame;
        event.activePassport = hasPass(context, playerId);
    }
    const GuildEvent noted = event;
    if (guild.events.size() > most) guild.events.erase(guild.events.begin());
    AtGuildEvent::run(context, guildId, noted);
}

void tellGuildChanged(Context& context, const std::string& playerId) {
    if (isResident(playerId)) return;
    GC_User_DataChange_Rspd& news = context.pushTo<GC_User_DataChange_Rspd>(playerId);
    news.dataType = EUserDataChangeType::Guild;
}

void joinGuild(Context& context, const std::string& guildId, const std::string& playerId, EGuildJob job) {
    MemberBook& member = context.book<MemberBook>(playerId);
    member.guild = guildId;
    member.wasRemoved = 0;
    member.movedInAt = context.seconds();
    guildBook(context, guildId).members.push_back({playerId, job, 0, context.seconds()});
    const Player* player = context.find(playerId);
    context.lists.add(guilds, guildId, player ? player->cup : 0);
    tellGuildChanged(context, playerId);
}

void leaveGuild(Context& context, const std::string& playerId) {
    const std::string guildId = std::exchange(context.book<MemberBook>(playerId).guild, "");
    if (guildId.empty()) return;
    GuildBook& guild = guildBook(context, guildId);
    std::erase_if(guild.members, [&](const Membership& one) { return one.player == playerId; });
    const Player* player = context.find(playerId);
    context.lists.add(guilds, guildId, player ? -player->cup : 0);
    AtGuildLeft::run(context, guildId, playerId);
    tellGuildChanged(context, playerId);
    if (guild.exists()) return;
    AtGuildClosed::run(context, guildId);
    context.lists.remove(guilds, guildId);
    guild = {};
}

static void followCups(Context& context, const Player& player, Amount kind, int by) {
    if (kind != Amount::Cup) return;
    const std::string guildId = guildIdOf(context, player.id);
    if (!guildId.empty()) context.lists.add(guilds, guildId, by);
}
static const AtChange cupsOfAll{&followCups};

// ---- What others show of a player's guild

static void tellCard(Context& context, const std::string& playerId, GuildCard& card) {
    const std::string guildId = guildIdOf(context, playerId);
    if (guildId.empty()) return;
    const GuildBook& guild = lookAtGuild(context, guildId);
    card = {guildId, guild.name, guild.badge};
}
static const AskGuild cards{&tellCard};

static void tellMembers(Context& context, const std::string& guildId, std::vector<std::string>& members) {
    for (const Membership& one : lookAtGuild(context, guildId).members) members.push_back(one.player);
}
static const AskGuildMembers everybody{&tellMembers};

}  // namespace server

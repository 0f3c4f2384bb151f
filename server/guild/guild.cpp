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

const GuildBook& lookAtGuild(Visit& visit, const std::string& guildId) {
    return visit.look<GuildBook>(bookName(guildId));
}
GuildBook& guildBook(Visit& visit, const std::string& guildId) {
    return visit.book<GuildBook>(bookName(guildId));
}
std::string guildIdOf(Visit& visit, const std::string& playerId) {
    return visit.look<MemberBook>(playerId).guild;
}

void noteEvent(Visit& visit, const std::string& guildId, EGuildEventType type, const std::string& playerId,
               const std::string& text, int number) {
    constexpr size_t most = 50;
    GuildBook& guild = guildBook(visit, guildId);
    GuildEvent& event = guild.events.emplace_back();
    event.eventId = visit.lists.next("guild event");  // one row of numbers for all guilds, since players change theirs
    event.eventType = type;
    event.eventTime = visit.seconds();
    event.userId = playerId;
    event.eventCont = text;
    event.eventParam = number;
    if (const Membership* member = std::as_const(guild).find(playerId)) event.memberJob = member->job;
    if (const Player* player = visit.find(playerId)) {
        event.nickName = player->nickName;
        event.head = player->head;
        event.headFrame = player->headFrame;
        event.activePassport = hasPass(visit, playerId);
    }
    const GuildEvent noted = event;
    if (guild.events.size() > most) guild.events.erase(guild.events.begin());
    AtGuildEvent::run(visit, guildId, noted);
}

void tellGuildChanged(Visit& visit, const std::string& playerId) {
    if (isResident(playerId)) return;
    GC_User_DataChange_Rspd& news = visit.tell<GC_User_DataChange_Rspd>(playerId);
    news.dataType = EUserDataChangeType::Guild;
}

void joinGuild(Visit& visit, const std::string& guildId, const std::string& playerId, EGuildJob job) {
    MemberBook& member = visit.book<MemberBook>(playerId);
    member.guild = guildId;
    member.wasRemoved = 0;
    member.movedInAt = visit.seconds();
    guildBook(visit, guildId).members.push_back({playerId, job, 0, visit.seconds()});
    const Player* player = visit.find(playerId);
    visit.lists.add(guilds, guildId, player ? player->cup : 0);
    tellGuildChanged(visit, playerId);
}

void leaveGuild(Visit& visit, const std::string& playerId) {
    const std::string guildId = std::exchange(visit.book<MemberBook>(playerId).guild, "");
    if (guildId.empty()) return;
    GuildBook& guild = guildBook(visit, guildId);
    std::erase_if(guild.members, [&](const Membership& one) { return one.player == playerId; });
    const Player* player = visit.find(playerId);
    visit.lists.add(guilds, guildId, player ? -player->cup : 0);
    AtGuildLeft::run(visit, guildId, playerId);
    tellGuildChanged(visit, playerId);
    if (guild.exists()) return;
    AtGuildClosed::run(visit, guildId);
    visit.lists.remove(guilds, guildId);
    guild = {};
}

static void followCups(Visit& visit, const Player& player, Amount kind, int by) {
    if (kind != Amount::Cup) return;
    const std::string guildId = guildIdOf(visit, player.id);
    if (!guildId.empty()) visit.lists.add(guilds, guildId, by);
}
static const AtChange cupsOfAll{&followCups};

// ---- What others show of a player's guild

static void tellCard(Visit& visit, const std::string& playerId, GuildCard& card) {
    const std::string guildId = guildIdOf(visit, playerId);
    if (guildId.empty()) return;
    const GuildBook& guild = lookAtGuild(visit, guildId);
    card = {guildId, guild.name, guild.badge};
}
static const AskGuild cards{&tellCard};

static void tellMembers(Visit& visit, const std::string& guildId, std::vector<std::string>& members) {
    for (const Membership& one : lookAtGuild(visit, guildId).members) members.push_back(one.player);
}
static const AskGuildMembers everybody{&tellMembers};

}  // namespace server

// What the members of a guild read on its wall: who comes and goes, and what they say to each other.
#include <algorithm>

#include "engine/base/format.h"
#include "server/guild/membership.h"
#include "server/handlers/player_data.h"
#include "server/names.h"

namespace server {

// What residents say stands in a table, in all languages.
static GuildEvent asHeReadsIt(Context& context, const GuildEvent& event) {
    GuildEvent shown = event;
    if (event.eventType != EGuildEventType::Chat || event.eventParam == 0) return shown;
    shown.eventCont = engine::format(inHisLanguage(context, "guild_lines", event.eventParam, "text_"), event.eventCont);
    shown.eventParam = 0;
    return shown;
}

static void tellEvents(Context& context, const CG_Guild_EventList_Rqst& request) {
    constexpr size_t mostAtFirst = 20;
    GC_Guild_EventList_Rspd& reply = context.reply<GC_Guild_EventList_Rspd>();
    const std::string guildId = guildIdOf(context, context.player->id);
    if (guildId.empty()) return;  // he has just left: his client finds out
    const std::vector<GuildEvent>& events = lookAtGuild(context, guildId).events;
    const size_t skipped = request.eventId == 0 ? events.size() - std::min(events.size(), mostAtFirst) : 0;
    for (size_t i = skipped; i < events.size(); ++i)
        if (events[i].eventId > request.eventId) reply.eventList.push_back(asHeReadsIt(context, events[i]));
    if (!events.empty()) context.book<MemberBook>().lastEvent = events.back().eventId;
}
static const Handles<&tellEvents> reading;

static void say(Context& context, const CG_Guild_Chat_Rqst& request) {
    constexpr int longest = 100;
    const auto refuse = [&](const std::string& why) { context.refuse<GC_Guild_Chat_Rspd>(EServerError::Refused, why); };
    const std::string guildId = guildIdOf(context, context.player->id);
    MemberBook& member = context.book<MemberBook>();
    if (guildId.empty()) return refuse("You are in no guild");
    if (shownCharacters(request.chatContent) == 0) return refuse("There is nothing to read in it");
    if (const std::string fault = faultOfText(context, request.chatContent, longest); !fault.empty())
        return refuse(fault);
    // Devices wait for two seconds, but this clock counts whole ones.
    if (member.saidAt == context.seconds()) return refuse("One after the other, please");
    member.saidAt = context.seconds();
    context.reply<GC_Guild_Chat_Rspd>();
    noteEvent(context, guildId, EGuildEventType::Chat, context.player->id, request.chatContent);
}
static const Handles<&say> talking;

static void tellOfHelp(Context& context, const std::string& helper, int stars) {
    const std::string guildId = guildIdOf(context, context.player->id);
    if (!guildId.empty() && guildIdOf(context, helper) == guildId)
        noteEvent(context, guildId, EGuildEventType::Expedition, context.player->id,
                  context.readBook<Player>(helper).nickName, stars);
}
static const AtGuildHelp expeditionNews{&tellOfHelp};

static void tellOfEvents(Context& context, const CG_Heartbeat_Rqst& request, GC_Heartbeat_Rspd& reply) {
    const MemberBook& member = context.readBook<MemberBook>(context.player->id);
    // What he was told of it may have been lost.
    if (request.guideId != member.guild) tellGuildChanged(context, context.player->id);
    if (member.guild.empty()) return;
    const std::vector<GuildEvent>& events = lookAtGuild(context, member.guild).events;
    reply.guildEvent = !events.empty() && events.back().eventId > member.lastEvent;
}
static const HeartbeatPart feedNews{&tellOfEvents};

}  // namespace server

// The guild's feed: events such as joining and leaving, and the chat.
#include <algorithm>

#include "engine/base/format.h"
#include "server/guild/membership.h"
#include "server/handlers/player_data.h"
#include "server/names.h"

namespace server {

// Translates the chat messages of residents, which are stored as rows of guild_lines.csv.
static GuildEvent translatedEvent(Context& context, const GuildEvent& event) {
    GuildEvent shown = event;
    if (event.eventType != EGuildEventType::Chat || event.eventParam == 0) return shown;
    shown.eventCont =
        engine::format(translatedText(context, "guild_lines", event.eventParam, "text_"), event.eventCont);
    shown.eventParam = 0;
    return shown;
}

static void sendGuildEvents(Context& context, const CG_Guild_EventList_Rqst& request) {
    constexpr size_t maxEventsAtFirst = 20;
    GC_Guild_EventList_Rspd& reply = context.reply<GC_Guild_EventList_Rspd>();
    const std::string guildId = guildIdOf(context, context.player->id);
    if (guildId.empty()) return;  // the player has just left the guild, and their client will soon know
    const std::vector<GuildEvent>& events = readGuildBook(context, guildId).events;
    const size_t skipped = request.eventId == 0 ? events.size() - std::min(events.size(), maxEventsAtFirst) : 0;
    for (size_t i = skipped; i < events.size(); ++i)
        if (events[i].eventId > request.eventId) reply.eventList.push_back(translatedEvent(context, events[i]));
    if (!events.empty()) context.editBook<MemberBook>().lastEvent = events.back().eventId;
}
static const RegisterHandler<&sendGuildEvents> sendGuildEventsHandler;

static void sendChatMessage(Context& context, const CG_Guild_Chat_Rqst& request) {
    constexpr int maxLength = 100;
    const auto refuse = [&](const std::string& why) { context.refuse<GC_Guild_Chat_Rspd>(EServerError::Refused, why); };
    const std::string guildId = guildIdOf(context, context.player->id);
    MemberBook& member = context.editBook<MemberBook>();
    if (guildId.empty()) return refuse("You aren't in a guild");
    if (visibleLengthIfAllowed(request.chatContent) == 0) return refuse("This message is empty");
    if (const std::string refusal = textRefusalReason(context, request.chatContent, maxLength); !refusal.empty())
        return refuse(refusal);
    // The client waits two seconds between messages. The server refuses only a second message in the same second.
    if (member.saidAt == context.seconds()) return refuse("One at a time, please");
    member.saidAt = context.seconds();
    context.reply<GC_Guild_Chat_Rspd>();
    addGuildEvent(context, guildId, EGuildEventType::Chat, context.player->id, request.chatContent);
}
static const RegisterHandler<&sendChatMessage> sendChatMessageHandler;

static void addExpeditionEvent(Context& context, const std::string& helper, int stars) {
    const std::string guildId = guildIdOf(context, context.player->id);
    if (!guildId.empty() && guildIdOf(context, helper) == guildId)
        addGuildEvent(context, guildId, EGuildEventType::Expedition, context.player->id,
                      context.readBook<Player>(helper).nickName, stars);
}
static const AtGuildHelp addExpeditionEventHook{&addExpeditionEvent};

static void fillNewEventFlag(Context& context, const CG_Heartbeat_Rqst& request, GC_Heartbeat_Rspd& reply) {
    const MemberBook& member = context.readBook<MemberBook>(context.player->id);
    // The push about a change of guild may have been lost, so check which guild the client shows.
    if (request.guideId != member.guild) pushGuildChanged(context, context.player->id);
    if (member.guild.empty()) return;
    const std::vector<GuildEvent>& events = readGuildBook(context, member.guild).events;
    reply.guildEvent = !events.empty() && events.back().eventId > member.lastEvent;
}
static const HeartbeatPart fillNewEventFlagPart{&fillNewEventFlag};

}  // namespace server

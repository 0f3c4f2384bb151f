#include <algorithm>
#include <climits>

#include "common/messages/server.h"
#include "engine/base/hash.h"
#include "server/handlers/player_data.h"

// What a client asks before anybody has logged in.
namespace server {

// This server has the files that players update from, or knows who does.
static std::string resourceServer(const World& world) {
    const std::string& resources = world.options.resources;
    if (!resources.starts_with("http://") && !resources.starts_with("https://")) return world.url + "/res/";
    return resources.ends_with('/') ? resources : resources + "/";
}

static void findServer(Context& context, const CG_Gate_Rqst& request) {
    GC_Gate_Rspd& reply = context.reply<GC_Gate_Rspd>();
    reply.gameUrl = context.world.url + "/game";
    reply.resUrl = resourceServer(context.world);
    reply.privatePolicyUrl = context.world.url + "/PrivacyPolicy.html";
    reply.serverId = "1";
    reply.serverName = "This machine";
    reply.noticeAutoCloseTime = 60;
    if (const Tables::Table* notices = context.tables.find("notices"))
        for (const auto& [lang, cells] : notices->rows) reply.noticeList.push_back({lang, cells[1], cells[2]});
}
static const Handles<&findServer, Who::Guests> gate;

static void tellVersions(Context& context, const CG_Ping_Rqst& request) {
    GC_Ping_Rspd& reply = context.reply<GC_Ping_Rspd>();
    for (const std::string& name : context.tables.sharedNames())
        if (const Tables::Table* table = context.tables.find(name)) reply.configList.push_back({name, table->md5});
}
static const Handles<&tellVersions, Who::Guests> ping;

static void sendTables(Context& context, const CG_Load_Csv_Rqst& request) {
    GC_Load_Csv_Rspd& reply = context.reply<GC_Load_Csv_Rspd>();
    const std::string& list = request.fileNameList;
    for (size_t at = 0; at < list.size();) {
        const size_t end = std::min(list.find('|', at), list.size());
        const std::string name = list.substr(at, end - at);
        at = end + 1;
        const Tables::Table* table = Tables::isShared(name) ? context.tables.find(name) : nullptr;
        const bool isIn = std::ranges::count(reply.fileContentList, name, &ConfigFileContent::fileName) > 0;
        if (table && !isIn) reply.fileContentList.push_back({name, engine::toBase64(table->text)});
    }
}
static const Handles<&sendTables, Who::Guests> tables;

static void takeErrorReport(Context& context, const CG_Client_Error_Rqst& request) {
    context.log("client error, version " + request.ver + ": " + request.err + "\n" + request.stackTrack);
    context.reply<GC_Client_Error_Rspd>();
}
static const Handles<&takeErrorReport, Who::Guests> errors;

// A heartbeat isn't sent again when its answer is lost, and the next one has the same number then.
static bool hasMissedNews(const World::Session& session, int heard) {
    const auto isUnheard = [&](const auto& one) {
        return one->GetCMD() == GC_Heartbeat_Rspd::wCmd &&
               static_cast<const GC_Heartbeat_Rspd&>(*one).heartbeat > heard;
    };
    return std::ranges::any_of(session.answered, [&](const World::Session::Answered& earlier) {
        return earlier.answers.size() > 1 && std::ranges::any_of(earlier.answers, isUnheard);
    });
}

static void beat(Context& context, const CG_Heartbeat_Rqst& request) {
    World::Session& session = context.world.sessions[context.player->id];
    if (hasMissedNews(session, request.heartbeat)) session.seenAt = 0;  // he hears all anew
    GC_Heartbeat_Rspd& reply = context.reply<GC_Heartbeat_Rspd>();
    reply.heartbeat = std::max(request.heartbeat, 0) % INT_MAX + 1;
    reply.onlineTime = request.onlineTime;
    reply.mailTime = request.mailTime;
    HeartbeatPart::fill(context, request, reply);
    context.heartbeat = reply.heartbeat;
}
static const Handles<&beat> heartbeat;

}  // namespace server

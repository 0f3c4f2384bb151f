/*
 * Answers a client's first requests and its regular heartbeats. Guests may ask for addresses and
 * notices, table checksums and table texts, or report an error; the heartbeat needs a logged-in
 * player. One reply lists table names with their md5, and another returns the texts for the names
 * requested. A heartbeat compares the client's last number with the answers kept in the session,
 * then numbers the new reply and lets the registered parts complete it.
 */
#include <algorithm>
#include <climits>

#include "common/messages/server.h"
#include "engine/base/hash.h"
#include "server/handlers/player_data.h"

// Heartbeats, and what a client requests before the login.
namespace server {

// Returns the URL from which clients download updates. The options can name another server for them.
static std::string resourceUrl(const ServerState& serverState) {
    const std::string& resources = serverState.options.resources;
    // An option without either scheme falls back to this server's own folder. Both results end in
    // a slash, so that a file name can follow directly.
    if (!resources.starts_with("http://") && !resources.starts_with("https://")) return serverState.url + "/res/";
    return resources.ends_with('/') ? resources : resources + "/";
}

static void sendServerInfo(Context& context, const CG_Gate_Rqst& request) {
    GC_Gate_Rspd& reply = context.reply<GC_Gate_Rspd>();
    reply.gameUrl = context.serverState.url + "/game";
    reply.resUrl = resourceUrl(context.serverState);
    reply.privatePolicyUrl = context.serverState.url + "/PrivacyPolicy.html";
    reply.serverId = "1";
    reply.serverName = "This machine";
    reply.noticeAutoCloseTime = 60;
    for (const auto& [lang, cells] : context.tables.rows("notices"))
        reply.noticeList.push_back({lang, cells[1], cells[2]});
}
static const RegisterHandler<&sendServerInfo, Access::Guests> sendServerInfoHandler;

static void sendTableVersions(Context& context, const CG_Ping_Rqst& request) {
    GC_Ping_Rspd& reply = context.reply<GC_Ping_Rspd>();
    for (const std::string& name : context.tables.clientTableNames())
        if (const Tables::Table* table = context.tables.find(name)) reply.configList.push_back({name, table->md5});
}
static const RegisterHandler<&sendTableVersions, Access::Guests> sendTableVersionsHandler;

static void sendTables(Context& context, const CG_Load_Csv_Rqst& request) {
    GC_Load_Csv_Rspd& reply = context.reply<GC_Load_Csv_Rspd>();
    const std::string& list = request.fileNameList;
    for (size_t at = 0; at < list.size();) {
        // After the last '|', find() returns npos, which min() turns into the end of the list.
        // "a|b" gives "a" from 0 to 1 and "b" from 2 to 3; then `at` is 4 and the loop ends.
        const size_t end = std::min(list.find('|', at), list.size());
        const std::string name = list.substr(at, end - at);
        at = end + 1;
        // A table that isn't for clients is skipped like an unknown one, without a refusal. A
        // repeated name adds its text once.
        const Tables::Table* table = Tables::isForClients(name) ? context.tables.find(name) : nullptr;
        const bool isAdded = std::ranges::count(reply.fileContentList, name, &ConfigFileContent::fileName) > 0;
        if (table && !isAdded) reply.fileContentList.push_back({name, engine::toBase64(table->text)});
    }
}
static const RegisterHandler<&sendTables, Access::Guests> sendTablesHandler;

static void logClientError(Context& context, const CG_Client_Error_Rqst& request) {
    context.log("client error, version " + request.ver + ": " + request.err + "\n" + request.stackTrack);
    context.reply<GC_Client_Error_Rspd>();
}
static const RegisterHandler<&logClientError, Access::Guests> logClientErrorHandler;

// Returns whether the client has missed pushes, because the reply to a heartbeat was lost. `lastHeartbeat` is the
// number of the last reply that it received.
static bool hasMissedPushes(const ServerState::Session& session, int lastHeartbeat) {
    const auto isUnconfirmed = [&](const auto& one) {
        return one->GetCMD() == GC_Heartbeat_Rspd::wCmd &&
               static_cast<const GC_Heartbeat_Rspd&>(*one).heartbeat > lastHeartbeat;
    };
    return std::ranges::any_of(session.answered, [&](const ServerState::Session::AnsweredRequest& earlier) {
        // An entry with one answer carried no pushes, so its loss doesn't matter. If an entry
        // holds reply 8 and a push, and the client reports 7, the push counts as missed.
        return earlier.answers.size() > 1 && std::ranges::any_of(earlier.answers, isUnconfirmed);
    });
}

static void answerHeartbeat(Context& context, const CG_Heartbeat_Rqst& request) {
    ServerState::Session& session = context.serverState.sessions[context.player->id];
    if (hasMissedPushes(session, request.heartbeat)) session.seenAt = 0;  // 0: send everything again, as at a login
    GC_Heartbeat_Rspd& reply = context.reply<GC_Heartbeat_Rspd>();
    // The result stays between 1 and INT_MAX: 7 gives 8, -5 gives 1, and INT_MAX wraps to 1
    // instead of overflowing.
    reply.heartbeat = std::max(request.heartbeat, 0) % INT_MAX + 1;
    reply.onlineTime = request.onlineTime;
    reply.mailTime = request.mailTime;
    // Runs after the values above are set, because a part may replace them: the one in mail.cpp
    // overwrites mailTime.
    HeartbeatPart::fillReply(context, request, reply);
    context.heartbeat = reply.heartbeat;
}
static const RegisterHandler<&answerHeartbeat> answerHeartbeatHandler;

}  // namespace server

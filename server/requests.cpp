#include "server/requests.h"

#include <algorithm>
#include <iostream>

#include "common/messages/server.h"
#include "common/wire/codec.h"
#include "engine/base/hash.h"
#include "server/handler.h"
#include "server/job.h"

// Answers a request: runs the jobs whose time has come, finds the player, and calls the handler. If the client has
// repeated a request, it gets the earlier replies. Pushes that wait for the player are added to the response.
namespace server {

static void logError(const ServerState& serverState, const std::string& what) {
    if (!serverState.options.quiet) std::clog << "server: " << what << std::endl;
}

std::string encodeMessage(const HttpMsgRspdBase& reply) {
    return MsgHelper::EncodeMsg(reply.GetCMD(), Codec::EncodeReply(reply));
}

static std::string encodeReplies(const Replies& answers, int now) {
    std::string body = "[";
    for (const auto& reply : answers) {
        reply->timestamp = now;
        body += (body.size() > 1 ? "," : "") + encodeMessage(*reply);
    }
    return body + "]";
}

// ---- Repeated requests

// The replies to a player's last requests that changed something. They are stored, so that a request isn't carried out
// twice even if the server restarts before the client repeats the request.
namespace {
struct StoredReply {
    int command = 0;
    std::string content;
    FIELDS(StoredReply, command, content)
};
struct StoredReplies {
    std::vector<StoredReply> answers;
    FIELDS(StoredReplies, answers)
};
}  // namespace

static void storeReplies(Context& context) {
    StoredReplies stored;
    for (const auto& one : context.replies) stored.answers.push_back({one->GetCMD(), Codec::EncodeReply(*one)});
    Database& database = context.serverState.database;
    database.change("INSERT OR REPLACE INTO answered (player, request, answers, at) VALUES (?, ?, ?, ?)",
                    {context.player->id, context.requestHash, Codec::Encode(stored), context.seconds()});
    database.change(
        "DELETE FROM answered WHERE player = ?1 AND number <= "
        "(SELECT number FROM answered WHERE player = ?1 ORDER BY number DESC LIMIT 1 OFFSET 8)",
        {context.player->id});
}

// Adds the stored replies if the client has repeated a request. Returns false if the request is new.
static bool repeatStoredReplies(Context& context) {
    const std::vector<Database::Row> found = context.serverState.database.select(
        "SELECT answers FROM answered WHERE player = ? AND request = ?", {context.player->id, context.requestHash});
    StoredReplies stored;
    std::string fault;
    if (found.empty() ||
        !Codec::DecodeRecord(JsonData::parse(found[0][0], fault), StoredReplies::recordType(), &stored))
        return false;
    for (const StoredReply& one : stored.answers)
        context.replies.push_back(MsgHelper::DecodeMsg(one.command, one.content));
    return true;
}

// ---- Time

// Deletes replies and sessions after an hour. Clients don't repeat requests that are older.
static void deleteOldSessions(Context& context) {
    context.serverState.database.change("DELETE FROM answered WHERE at < ?", {context.seconds() - hour});
    std::erase_if(context.serverState.sessions,
                  [&](const auto& one) { return context.now - one.second.seenAt > hour * 1000; });
}
static const Job<&deleteOldSessions> deleteOldSessionsJob{"forget who is absent", hour};

bool runJobs(ServerState& serverState) {
    try {
        serverState.scheduler.run();
        return serverState.scheduler.isBehind();
    } catch (const std::exception& fault) {
        logError(serverState, std::string("scheduled jobs: ") + fault.what());
        return false;
    }
}

static void runBeforeRequestHook(ServerState& serverState) {
    if (!serverState.scheduler.isBehind()) runJobs(serverState);
    BeforeRequest::forEach([&](auto callback) { runInOwnContext(serverState, "before a request", callback); });
}

// ---- Requests

// Adds an error reply of the type that belongs to the request.
static void addErrorReply(Context& context, int command, EServerError code, const std::string& why) {
    context.log("request " + std::to_string(command) + ": " + why);
    if (!MsgObjectFactory::ContainsCMD(command + 1)) return;
    context.replies.push_back(MsgObjectFactory::createRspdMsgObjectByCommand(command + 1));
    context.replies.back()->errorCode = static_cast<int>(code);
    context.replies.back()->message = context.tables.translate(why, context.player ? context.player->lang : 0);
}

static void handleRequest(Context& context, int command, const std::string& content, bool hasToken) {
    const HandlerEntry* handler = HandlerEntry::find(command);
    if (!handler) return addErrorReply(context, command, EServerError::Refused, "This server can't do that yet");
    if (handler->access == Access::LoggedIn && !context.player) {
        // A token without a player was valid until a later login replaced it.
        if (hasToken)
            return addErrorReply(context, command, EServerError::LoggedInElsewhere,
                                 "You are now playing on another device");
        return addErrorReply(context, command, EServerError::NotLoggedIn, "Nobody is logged in");
    }
    std::string fault;
    const JsonData json = JsonData::parse(content, fault);
    const auto request = MsgObjectFactory::createRqstMsgObjectByCommand(command);
    if (!fault.empty() || !Codec::DecodeRequest(json, *request))
        return addErrorReply(context, command, EServerError::Refused, "The request can't be read");
    handler->run(context, *request);
    // Replies to guests aren't stored: they may contain a login token, of which the database holds only the hash.
    if (handler->access == Access::LoggedIn && context.hasChanges()) storeReplies(context);
}

// Runs the callbacks of a hook, each in its own context, and adds their pushes to `answers`.
template <class HookType, class... Arguments>
static void runPushHook(ServerState& serverState, const std::string& playerId, Replies& answers,
                        Arguments... arguments) {
    HookType::forEach([&](auto callback) {
        Replies added;
        const bool isDone = runInOwnContext(serverState, "pushes to " + playerId, [&](Context& context) {
            context.setPlayer(playerId);
            callback(context, arguments...);
            added = std::move(context.replies);
        });
        if (isDone) std::ranges::move(added, std::back_inserter(answers));
    });
}

// Returns the earlier replies if the client has repeated a request, or null if the request is new.
static const Replies* findEarlierReplies(const ServerState& serverState, const std::string& playerId,
                                         const std::string& request) {
    const auto session = serverState.sessions.find(playerId);
    if (session == serverState.sessions.end()) return nullptr;
    for (const ServerState::Session::AnsweredRequest& earlier : session->second.answered)
        if (earlier.request == request) return &earlier.answers;
    return nullptr;
}

std::string answerRequest(ServerState& serverState, int command, const std::string& token, const std::string& content,
                          int64_t sentAt) {
    constexpr size_t maxAnswered = 16;
    serverState.tables.checkFilesAgain();
    runBeforeRequestHook(serverState);
    Context context(serverState);
    context.requestHash = engine::md5(token + content);
    context.sentAt = sentAt;
    const std::string playerId = serverState.players.idByToken(token);
    if (const Replies* earlier = findEarlierReplies(serverState, playerId, context.requestHash))
        return encodeReplies(*earlier, context.seconds());
    if (!playerId.empty()) context.setPlayer(playerId);
    if (playerId.empty() || !repeatStoredReplies(context)) handleRequest(context, command, content, !token.empty());
    if (context.player && std::abs(context.seconds() - context.player->seenAt) >= 60)
        context.player->seenAt = context.seconds();
    context.save();

    Replies answers = std::move(context.replies);
    if (context.player) {
        const std::string& id = context.player->id;
        ServerState::Session& session = serverState.sessions[id];
        if (context.isLogin) session = {};  // AtLogin sends everything again
        std::ranges::move(answers, std::back_inserter(session.waitingPushes));
        answers = std::exchange(session.waitingPushes, {});
        // The player was away for long, or the server has restarted. Pushes were lost, so send all data again.
        if (context.isLogin || session.seenAt == 0) runPushHook<AtLogin>(serverState, id, answers);
        if (context.heartbeat != 0) runPushHook<AtHeartbeat>(serverState, id, answers, context.heartbeat);
        session.seenAt = context.now;
    }
    const std::string body = encodeReplies(answers, context.seconds());
    if (!playerId.empty()) {
        std::deque<ServerState::Session::AnsweredRequest>& answered = serverState.sessions[playerId].answered;
        answered.push_back({context.requestHash, std::move(answers)});
        if (answered.size() > maxAnswered) answered.pop_front();
    }
    return body;
}

// ---- Start

static void createStoredRepliesTable(Database& database) {
    database.change(
        "CREATE TABLE IF NOT EXISTS answered (number INTEGER PRIMARY KEY AUTOINCREMENT, player TEXT NOT NULL, "
        "request TEXT NOT NULL, answers TEXT NOT NULL, at INTEGER NOT NULL, UNIQUE (player, request))");
    database.change("CREATE INDEX IF NOT EXISTS answered_player ON answered (player, number)");
    database.change("CREATE INDEX IF NOT EXISTS answered_at ON answered (at)");
    database.commit();
}

bool openServerState(ServerState& serverState) {
    if (const std::string name = findDuplicateName(); !name.empty()) {
        logError(serverState, "can't start: two features define the same " + name);
        return false;
    }
    if (!serverState.database.open(serverState.options.database)) return false;
    try {
        serverState.players.createTables();
        serverState.lists.createTables();
        createStoredRepliesTable(serverState.database);
        serverState.scheduler.createTable();
        // Each callback has its own context, because the first callbacks change the server's clock.
        AtServerStart::forEach([&](auto callback) {
            Context context(serverState);
            callback(context);
            context.save();
        });
        serverState.scheduler.schedulePeriodicJobs();
        return true;
    } catch (const std::exception& fault) {
        logError(serverState, fault.what());
        return false;
    }
}

}  // namespace server

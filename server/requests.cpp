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

static void logError(const World& world, const std::string& what) {
    if (!world.options.quiet) std::clog << "server: " << what << std::endl;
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
    Database& database = context.world.database;
    database.change("INSERT OR REPLACE INTO answered (player, request, answers, at) VALUES (?, ?, ?, ?)",
                    {context.player->id, context.requestHash, Codec::Encode(stored), context.seconds()});
    database.change(
        "DELETE FROM answered WHERE player = ?1 AND number <= "
        "(SELECT number FROM answered WHERE player = ?1 ORDER BY number DESC LIMIT 1 OFFSET 8)",
        {context.player->id});
}

// Adds the stored replies if the client has repeated a request. Returns false if the request is new.
static bool repeatStoredReplies(Context& context) {
    const std::vector<Database::Row> found = context.world.database.select(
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
    context.world.database.change("DELETE FROM answered WHERE at < ?", {context.seconds() - hour});
    std::erase_if(context.world.sessions,
                  [&](const auto& one) { return context.now - one.second.seenAt > hour * 1000; });
}
static const Job<&deleteOldSessions> deleteOldSessionsJob{"forget who is absent", hour};

bool runJobs(World& world) {
    try {
        world.scheduler.run();
        return world.scheduler.isBehind();
    } catch (const std::exception& fault) {
        logError(world, std::string("scheduled jobs: ") + fault.what());
        return false;
    }
}

static void runBeforeRequestHook(World& world) {
    if (!world.scheduler.isBehind()) runJobs(world);
    BeforeRequest::forEach([&](auto callback) { runInOwnContext(world, "before a request", callback); });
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
    if (!handler)
        return addErrorReply(context, command, EServerError::Refused, "This server doesn't know what you ask for");
    if (handler->access == Access::LoggedIn && !context.player) {
        // A later login has replaced the token.
        if (hasToken)
            return addErrorReply(context, command, EServerError::LoggedInElsewhere, "You play on another device now");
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
static void runPushHook(World& world, const std::string& playerId, Replies& answers, Arguments... arguments) {
    HookType::forEach([&](auto callback) {
        Replies added;
        const bool isDone = runInOwnContext(world, "pushes to " + playerId, [&](Context& context) {
            context.setPlayer(playerId);
            callback(context, arguments...);
            added = std::move(context.replies);
        });
        if (isDone) std::ranges::move(added, std::back_inserter(answers));
    });
}

// Returns the earlier replies if the client has repeated a request, or null if the request is new.
static const Replies* findEarlierReplies(const World& world, const std::string& playerId, const std::string& request) {
    const auto session = world.sessions.find(playerId);
    if (session == world.sessions.end()) return nullptr;
    for (const World::Session::AnsweredRequest& earlier : session->second.answered)
        if (earlier.request == request) return &earlier.answers;
    return nullptr;
}

std::string answerRequest(World& world, int command, const std::string& token, const std::string& content,
                          int64_t sentAt) {
    constexpr size_t maxAnswered = 16;
    world.tables.checkFilesAgain();
    runBeforeRequestHook(world);
    Context context(world);
    context.requestHash = engine::md5(token + content);
    context.sentAt = sentAt;
    const std::string playerId = world.players.idByToken(token);
    if (const Replies* earlier = findEarlierReplies(world, playerId, context.requestHash))
        return encodeReplies(*earlier, context.seconds());
    if (!playerId.empty()) context.setPlayer(playerId);
    if (playerId.empty() || !repeatStoredReplies(context)) handleRequest(context, command, content, !token.empty());
    if (context.player && std::abs(context.seconds() - context.player->seenAt) >= 60)
        context.player->seenAt = context.seconds();
    context.save();

    Replies answers = std::move(context.replies);
    if (context.player) {
        const std::string& id = context.player->id;
        World::Session& session = world.sessions[id];
        if (context.isLogin) session = {};  // AtLogin sends everything again
        std::ranges::move(answers, std::back_inserter(session.waitingPushes));
        answers = std::exchange(session.waitingPushes, {});
        // The player was away for long, or the server has restarted. Pushes were lost, so send all data again.
        if (context.isLogin || session.seenAt == 0) runPushHook<AtLogin>(world, id, answers);
        if (context.heartbeat != 0) runPushHook<AtHeartbeat>(world, id, answers, context.heartbeat);
        session.seenAt = context.now;
    }
    const std::string body = encodeReplies(answers, context.seconds());
    if (!playerId.empty()) {
        std::deque<World::Session::AnsweredRequest>& answered = world.sessions[playerId].answered;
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

bool openWorld(World& world) {
    if (const std::string name = findDuplicateName(); !name.empty()) {
        logError(world, "can't start: two features define the " + name);
        return false;
    }
    if (!world.database.open(world.options.database)) return false;
    try {
        world.players.createTables();
        world.lists.createTables();
        createStoredRepliesTable(world.database);
        world.scheduler.createTable();
        // Each callback has its own context, because the first callbacks change the server's clock.
        AtServerStart::forEach([&](auto callback) {
            Context context(world);
            callback(context);
            context.save();
        });
        world.scheduler.schedulePeriodicJobs();
        return true;
    } catch (const std::exception& fault) {
        logError(world, fault.what());
        return false;
    }
}

}  // namespace server

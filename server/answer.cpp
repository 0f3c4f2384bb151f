/*
 * Takes a request from its token to the JSON text that goes back. answer() first lets due work
 * run, then looks for an earlier answer to the same request, in the session and then in the
 * database, and calls the handler only if there is none. The context is saved before hooks add
 * what the player hears unasked, since these run in contexts of their own. Recent answers are kept
 * twice: in the session for quick repeats, and in the table `answered`, which outlasts a restart.
 * openWorld() must have created that table before the first request.
 */
#include "server/answer.h"

#include <algorithm>
#include <iostream>

#include "common/messages/server.h"
#include "common/wire/codec.h"
#include "engine/base/hash.h"
#include "server/handler.h"
#include "server/job.h"

// The way of each request: what is due, who asks, whether he was answered before, his handler, and what he hears.
namespace server {

static void complain(const World& world, const std::string& what) {
    if (!world.options.quiet) std::clog << "server: " << what << std::endl;
}

std::string envelope(const HttpMsgRspdBase& reply) {
    return MsgHelper::EncodeMsg(reply.GetCMD(), Codec::EncodeReply(reply));
}

// The timestamp is set here and not when a reply is made, so a repeated answer carries the present
// time. A comma is needed once the body is longer than its opening bracket: no replies give "[]".
static std::string written(const Replies& answers, int now) {
    std::string body = "[";
    for (const auto& reply : answers) {
        reply->timestamp = now;
        body += (body.size() > 1 ? "," : "") + envelope(*reply);
    }
    return body + "]";
}

// ---- What was done before

// The newest requests of each player that changed something, and what he was told. By it a server that starts anew
// knows what has been done already.
namespace {
struct KeptAnswer {
    int command = 0;
    std::string content;
    FIELDS(KeptAnswer, command, content)
};
struct KeptAnswers {
    std::vector<KeptAnswer> answers;
    FIELDS(KeptAnswers, answers)
};
}  // namespace

// Runs before the context is saved, so the answers are committed together with the changes they
// report. A repeat can't find one without the other.
static void keepAnswers(Context& context) {
    KeptAnswers kept;
    for (const auto& one : context.replies) kept.answers.push_back({one->GetCMD(), Codec::EncodeReply(*one)});
    Database& database = context.world.database;
    database.change("INSERT OR REPLACE INTO answered (player, request, answers, at) VALUES (?, ?, ?, ?)",
                    {context.player->id, context.request, Codec::Encode(kept), context.seconds()});
    // Keeps the player's eight newest rows. The subquery finds the ninth newest number: with rows
    // 1 to 9 it is 1, and row 1 goes. With fewer than nine rows it is NULL, and nothing is
    // deleted.
    database.change(
        "DELETE FROM answered WHERE player = ?1 AND number <= "
        "(SELECT number FROM answered WHERE player = ?1 ORDER BY number DESC LIMIT 1 OFFSET 8)",
        {context.player->id});
}

// False when this request is new.
static bool answerAgain(Context& context) {
    // Needs context.player. On success the old replies stand in context.replies as if the handler
    // had just run. A row that can't be decoded counts as not found.
    const std::vector<Database::Row> found = context.world.database.select(
        "SELECT answers FROM answered WHERE player = ? AND request = ?", {context.player->id, context.request});
    KeptAnswers kept;
    std::string fault;
    if (found.empty() || !Codec::DecodeRecord(JsonData::parse(found[0][0], fault), KeptAnswers::recordType(), &kept))
        return false;
    for (const KeptAnswer& one : kept.answers)
        context.replies.push_back(MsgHelper::DecodeMsg(one.command, one.content));
    return true;
}

// ---- Time

// A request that is older won't come again.
static void forgetAbsent(Context& context) {
    context.world.database.change("DELETE FROM answered WHERE at < ?", {context.seconds() - hour});
    // Session times are in milliseconds, those in the table in seconds. A dropped session also
    // loses its waiting messages, and the player's next request runs the AtLogin hooks again.
    std::erase_if(context.world.sessions,
                  [&](const auto& one) { return context.now - one.second.seenAt > hour * 1000; });
}
static const Job<&forgetAbsent> forgetting{"forget who is absent", hour};

// Returns true while work is left, so the caller can call again. After an exception it returns
// false, which ends such a loop.
bool runJobs(World& world) {
    try {
        world.scheduler.run();
        return world.scheduler.isBehind();
    } catch (const std::exception& fault) {
        complain(world, std::string("scheduled jobs: ") + fault.what());
        return false;
    }
}

static void passTime(World& world) {
    // While the scheduler is behind, a request doesn't work on the backlog, so it needn't wait for
    // it. The hooks run in any case, and one that throws is logged without stopping the others.
    if (!world.scheduler.isBehind()) runJobs(world);
    AsTimePasses::each([&](auto callback) { runInOwnContext(world, "as time passes", callback); });
}

// ---- Requests

// An error reply of whatever class belongs to the request.
static void refuse(Context& context, int command, EServerError code, const std::string& why) {
    context.log("request " + std::to_string(command) + ": " + why);
    // The reply to a command has the next number. If no message has that number, the refusal is
    // only logged and adds no reply.
    if (!MsgObjectFactory::ContainsCMD(command + 1)) return;
    context.replies.push_back(MsgObjectFactory::createRspdMsgObjectByCommand(command + 1));
    context.replies.back()->errorCode = static_cast<int>(code);
    context.replies.back()->message = context.tables.translate(why, context.player ? context.player->lang : 0);
}

static void carryOut(Context& context, int command, const std::string& content, bool hasToken) {
    const HandlerEntry* handler = HandlerEntry::find(command);
    if (!handler) return refuse(context, command, EServerError::Refused, "This server doesn't know what you ask for");
    if (handler->who == Who::Players && !context.player) {
        // Each login ends the one before it.
        if (hasToken)
            return refuse(context, command, EServerError::LoggedInElsewhere, "You play on another device now");
        return refuse(context, command, EServerError::NotLoggedIn, "Nobody is logged in");
    }
    std::string fault;
    const JsonData json = JsonData::parse(content, fault);
    const auto request = MsgObjectFactory::createRqstMsgObjectByCommand(command);
    if (!fault.empty() || !Codec::DecodeRequest(json, *request))
        return refuse(context, command, EServerError::Refused, "The request can't be read");
    // An exception from the handler leaves answer() before anything is saved, and the context's
    // destructor then rolls the database back.
    handler->run(context, *request);
    // What guests are told may be a new token, which stands in no file.
    if (handler->who == Who::Players && context.hasChanges()) keepAnswers(context);
}

// What a client hears unasked.
template <class HookType, class... Arguments>
static void tellUnasked(World& world, const std::string& playerId, Replies& answers, Arguments... arguments) {
    // The caller must have saved its own context, as runInOwnContext() throws when the database
    // has uncommitted changes. Replies are passed on only if the hook's context could be saved, so
    // the player isn't told of something that was undone.
    HookType::each([&](auto callback) {
        Replies heard;
        const bool isDone = runInOwnContext(world, "what " + playerId + " hears unasked", [&](Context& context) {
            context.enter(playerId);
            callback(context, arguments...);
            heard = std::move(context.replies);
        });
        if (isDone) std::ranges::move(heard, std::back_inserter(answers));
    });
}

std::string answer(World& world, int command, const std::string& token, const std::string& content, int64_t sentAt) {
    constexpr size_t kept = 16;
    world.tables.lookAgain();
    passTime(world);
    Context context(world);
    // Requests with equal token and content count as the same one, even if they were sent at
    // different times.
    context.request = engine::md5(token + content);
    context.sentAt = sentAt;
    const std::string playerId = world.players.byToken(token);
    const auto session = world.sessions.find(playerId);
    if (session != world.sessions.end())
        for (const World::Session::Answered& earlier : session->second.answered)
            if (earlier.request == context.request) return written(earlier.answers, context.seconds());
    if (!playerId.empty()) context.enter(playerId);
    if (playerId.empty() || !answerAgain(context)) carryOut(context, command, content, !token.empty());
    // Updated once a minute at most, so that not every request rewrites the player's record: 59
    // seconds change nothing, 60 do. This comes after carryOut(), where it would make a request
    // that only reads look like one with changes.
    if (context.player && std::abs(context.seconds() - context.player->seenAt) >= 60)
        context.player->seenAt = context.seconds();
    context.save();

    Replies answers = std::move(context.replies);
    if (context.player) {
        const std::string& id = context.player->id;
        World::Session& mine = world.sessions[id];
        if (context.isLogin) mine = {};  // all of it comes anew
        // Messages that were already waiting go out ahead of this request's own replies.
        std::ranges::move(answers, std::back_inserter(mine.waiting));
        answers = std::exchange(mine.waiting, {});
        // Or the server has forgotten him meanwhile, or has started since his login.
        if (context.isLogin || mine.seenAt == 0) tellUnasked<AtLogin>(world, id, answers);
        if (context.heartbeat != 0) tellUnasked<AtHeartbeat>(world, id, answers, context.heartbeat);
        mine.seenAt = context.now;
    }
    const std::string body = written(answers, context.seconds());
    // A request whose token belongs to nobody, such as a guest's login, isn't remembered. The
    // stored list includes the waiting and unasked messages, so a client that lost the response
    // gets these again too.
    if (!playerId.empty()) {
        std::deque<World::Session::Answered>& answered = world.sessions[playerId].answered;
        answered.push_back({context.request, std::move(answers)});
        if (answered.size() > kept) answered.pop_front();
    }
    return body;
}

// ---- Start

static void openAnswers(Database& database) {
    // INSERT OR REPLACE in keepAnswers() relies on the UNIQUE pair to find the old row.
    // AUTOINCREMENT doesn't reuse numbers, so a higher number is always a newer row.
    database.change(
        "CREATE TABLE IF NOT EXISTS answered (number INTEGER PRIMARY KEY AUTOINCREMENT, player TEXT NOT NULL, "
        "request TEXT NOT NULL, answers TEXT NOT NULL, at INTEGER NOT NULL, UNIQUE (player, request))");
    database.change("CREATE INDEX IF NOT EXISTS answered_player ON answered (player, number)");
    database.change("CREATE INDEX IF NOT EXISTS answered_at ON answered (at)");
    database.commit();
}

// The tables must exist before the AtStart hooks run, since these may save. A hook that throws
// makes the whole start fail, unlike the hooks that run during requests.
bool openWorld(World& world) {
    if (const std::string name = duplicateName(); !name.empty()) {
        complain(world, "two features have a " + name);
        return false;
    }
    if (!world.database.open(world.options.database)) return false;
    try {
        world.players.open();
        world.lists.open();
        openAnswers(world.database);
        world.scheduler.createTable();
        // In contexts of their own: the first ones set the world's clock.
        AtStart::each([&](auto callback) {
            Context context(world);
            callback(context);
            context.save();
        });
        world.scheduler.schedulePeriodicJobs();
        return true;
    } catch (const std::exception& fault) {
        complain(world, fault.what());
        return false;
    }
}

}  // namespace server

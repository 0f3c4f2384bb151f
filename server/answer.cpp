#include "server/answer.h"

#include <algorithm>
#include <iostream>

#include "common/messages/server.h"
#include "common/wire/codec.h"
#include "engine/base/hash.h"
#include "server/due.h"
#include "server/handler.h"

// The way of each request: what is due, who asks, whether he was answered before, his handler, and what he hears.
namespace server {

static void complain(const World& world, const std::string& what) {
    if (!world.options.quiet) std::clog << "server: " << what << std::endl;
}

std::string envelope(const HttpMsgRspdBase& reply) {
    return MsgHelper::EncodeMsg(reply.GetCMD(), Codec::EncodeReply(reply));
}

static std::string written(const Answers& answers, int now) {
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

static void keepAnswers(Visit& visit) {
    KeptAnswers kept;
    for (const auto& one : visit.answers) kept.answers.push_back({one->GetCMD(), Codec::EncodeReply(*one)});
    Database& database = visit.world.database;
    database.change("INSERT OR REPLACE INTO answered (player, request, answers, at) VALUES (?, ?, ?, ?)",
                    {visit.player->id, visit.request, Codec::Encode(kept), visit.seconds()});
    database.change(
        "DELETE FROM answered WHERE player = ?1 AND number <= "
        "(SELECT number FROM answered WHERE player = ?1 ORDER BY number DESC LIMIT 1 OFFSET 8)",
        {visit.player->id});
}

// False when this request is new.
static bool answerAgain(Visit& visit) {
    const std::vector<Database::Row> found = visit.world.database.select(
        "SELECT answers FROM answered WHERE player = ? AND request = ?", {visit.player->id, visit.request});
    KeptAnswers kept;
    std::string fault;
    if (found.empty() || !Codec::DecodeRecord(JsonData::parse(found[0][0], fault), KeptAnswers::recordType(), &kept))
        return false;
    for (const KeptAnswer& one : kept.answers) visit.answers.push_back(MsgHelper::DecodeMsg(one.command, one.content));
    return true;
}

// ---- Time

// A request that is older won't come again.
static void forgetAbsent(Visit& visit) {
    visit.world.database.change("DELETE FROM answered WHERE at < ?", {visit.seconds() - hour});
    std::erase_if(visit.world.sessions, [&](const auto& one) { return visit.now - one.second.seenAt > hour * 1000; });
}
static const Due<&forgetAbsent> forgetting{"forget who is absent", hour};

bool runDue(World& world) {
    try {
        world.timetable.run();
        return world.timetable.isBehind();
    } catch (const std::exception& fault) {
        complain(world, std::string("what is due: ") + fault.what());
        return false;
    }
}

static void passTime(World& world) {
    if (!world.timetable.isBehind()) runDue(world);
    AsTimePasses::each([&](auto join) { runInOwnVisit(world, "as time passes", join); });
}

// ---- Requests

// An error reply of whatever class belongs to the request.
static void refuse(Visit& visit, int command, EServerError code, const std::string& why) {
    visit.log("request " + std::to_string(command) + ": " + why);
    if (!MsgObjectFactory::ContainsCMD(command + 1)) return;
    visit.answers.push_back(MsgObjectFactory::createRspdMsgObjectByCommand(command + 1));
    visit.answers.back()->errorCode = static_cast<int>(code);
    visit.answers.back()->message = visit.tables.translate(why, visit.player ? visit.player->lang : 0);
}

static void carryOut(Visit& visit, int command, const std::string& content, bool hasToken) {
    const HandlerEntry* handler = HandlerEntry::find(command);
    if (!handler) return refuse(visit, command, EServerError::Refused, "This server doesn't know what you ask for");
    if (handler->who == Who::Players && !visit.player) {
        // Each login ends the one before it.
        if (hasToken) return refuse(visit, command, EServerError::LoggedInElsewhere, "You play on another device now");
        return refuse(visit, command, EServerError::NotLoggedIn, "Nobody is logged in");
    }
    std::string fault;
    const JsonData json = JsonData::parse(content, fault);
    const auto request = MsgObjectFactory::createRqstMsgObjectByCommand(command);
    if (!fault.empty() || !Codec::DecodeRequest(json, *request))
        return refuse(visit, command, EServerError::Refused, "The request can't be read");
    handler->run(visit, *request);
    // What guests are told may be a new token, which stands in no file.
    if (handler->who == Who::Players && visit.hasChanges()) keepAnswers(visit);
}

// What a client hears unasked.
template <class Join, class... Arguments>
static void tellUnasked(World& world, const std::string& playerId, Answers& answers, Arguments... arguments) {
    Join::each([&](auto join) {
        Answers heard;
        const bool isDone = runInOwnVisit(world, "what " + playerId + " hears unasked", [&](Visit& visit) {
            visit.enter(playerId);
            join(visit, arguments...);
            heard = std::move(visit.answers);
        });
        if (isDone) std::ranges::move(heard, std::back_inserter(answers));
    });
}

std::string answer(World& world, int command, const std::string& token, const std::string& content, int64_t sentAt) {
    constexpr size_t kept = 16;
    world.tables.lookAgain();
    passTime(world);
    Visit visit(world);
    visit.request = engine::md5(token + content);
    visit.sentAt = sentAt;
    const std::string playerId = world.players.byToken(token);
    const auto session = world.sessions.find(playerId);
    if (session != world.sessions.end())
        for (const World::Session::Answered& earlier : session->second.answered)
            if (earlier.request == visit.request) return written(earlier.answers, visit.seconds());
    if (!playerId.empty()) visit.enter(playerId);
    if (playerId.empty() || !answerAgain(visit)) carryOut(visit, command, content, !token.empty());
    if (visit.player && std::abs(visit.seconds() - visit.player->seenAt) >= 60) visit.player->seenAt = visit.seconds();
    visit.save();

    Answers answers = std::move(visit.answers);
    if (visit.player) {
        const std::string& id = visit.player->id;
        World::Session& mine = world.sessions[id];
        if (visit.isLogin) mine = {};  // all of it comes anew
        std::ranges::move(answers, std::back_inserter(mine.waiting));
        answers = std::exchange(mine.waiting, {});
        // Or the server has forgotten him meanwhile, or has started since his login.
        if (visit.isLogin || mine.seenAt == 0) tellUnasked<AtLogin>(world, id, answers);
        if (visit.heartbeat != 0) tellUnasked<AtHeartbeat>(world, id, answers, visit.heartbeat);
        mine.seenAt = visit.now;
    }
    const std::string body = written(answers, visit.seconds());
    if (!playerId.empty()) {
        std::deque<World::Session::Answered>& answered = world.sessions[playerId].answered;
        answered.push_back({visit.request, std::move(answers)});
        if (answered.size() > kept) answered.pop_front();
    }
    return body;
}

// ---- Start

static void openAnswers(Database& database) {
    database.change(
        "CREATE TABLE IF NOT EXISTS answered (number INTEGER PRIMARY KEY AUTOINCREMENT, player TEXT NOT NULL, "
        "request TEXT NOT NULL, answers TEXT NOT NULL, at INTEGER NOT NULL, UNIQUE (player, request))");
    database.change("CREATE INDEX IF NOT EXISTS answered_player ON answered (player, number)");
    database.change("CREATE INDEX IF NOT EXISTS answered_at ON answered (at)");
    database.commit();
}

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
        world.timetable.open();
        // In visits of their own: the first ones set the world's clock.
        AtStart::each([&](auto join) {
            Visit visit(world);
            join(visit);
            visit.save();
        });
        world.timetable.begin();
        return true;
    } catch (const std::exception& fault) {
        complain(world, fault.what());
        return false;
    }
}

}  // namespace server

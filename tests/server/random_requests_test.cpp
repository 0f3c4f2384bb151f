// Clients that send random requests in any order. The server must answer all of them, keep fights consistent, accept
// moves only from the mover, and pay each fight once.
#include <gtest/gtest.h>

#include <climits>
#include <map>
#include <memory>
#include <set>

#include "common/messages/fight.h"
#include "server/match/room.h"
#include "server/requests.h"
#include "tests/server/fight/random_line.h"
#include "tests/server/test_client.h"

namespace {

// What the server paid each player for fights.
struct Payments {
    // Sums over all fights, by player id. checkPayment() compares them with what the players own
    // in the end.
    std::map<std::string, int> cups, coins;
    std::set<std::pair<std::string, std::string>> seats;  // by room and player
};
Payments* payments = nullptr;  // null while other tests run

// Runs for rewards in other tests of this program too, hence the check for null.
void recordPayment(server::Context&, const server::RewardedFight& end) {
    if (!payments) return;
    // emplace() reports false if this player was already paid for this room.
    EXPECT_TRUE(payments->seats.emplace(end.fight.room, end.player.id).second) << "a fight was paid twice";
    const GC_Fight_Result_Rspd& result = end.fight.result;
    payments->cups[end.player.id] += result.cup;
    payments->coins[end.player.id] += result.coin;
}
// Nothing uses this object by name. It exists to have recordPayment called when a fight is
// rewarded.
const server::AtFightRewarded paymentRecorder{&recordPayment};

class RandomClients {
  public:
    // The dice and the server get the same seed, so a failing seed can be played again. Time is
    // fixed and moves only when sendRandomRequest() adds to it, which keeps runs independent of
    // the machine's speed.
    explicit RandomClients(uint64_t seed) : m_dice(seed), m_serverState(options(seed)) {
        payments = &m_paid;
        m_serverState.fixedTime = 1'800'000'000'000;
        EXPECT_TRUE(server::openServerState(m_serverState));
        for (std::string& id : m_ids) {
            server::Context context(m_serverState);
            id = context.players.createId("");
            context.editBook<server::Player>(id).id = id;
            context.setPlayer(id);
            bool isHandled = false;
            // 21 kinds less one make 20 runs for each of the five players, 100 before the first
            // random request.
            for (int kind = 2; kind <= 22; ++kind)
                if (kind != static_cast<int>(EMatchType::HeroTrial))  // it needs a hero
                    server::DebugCommand::run(context, "enter", kind, isHandled);
            context.save();
        }
    }
    // The recorder outlives this object, so it must not keep a pointer to m_paid.
    ~RandomClients() { payments = nullptr; }
    // Sends a request with random contents as a random player.
    void sendRandomRequest(int command) {
        constexpr int64_t waits[] = {0, 0, 100, 400, 1'000, 4'000, 20'000, 200'000};
        // The inner roll sets a bound from 1 to 8, and the outer one picks an index below it, so
        // short waits are much more frequent. The longest needs the highest result twice, which is
        // 1 in 64.
        m_serverState.fixedTime += waits[roll(roll(8) + 1)];
        server::Context context(m_serverState);
        context.setPlayer(m_ids[roll(std::size(m_ids))]);
        server::BeforeRequest::run(context);
        // About one request in 200 follows a new login, so players also come back in the middle of
        // fights.
        if (roll(200) == 0) server::AtLogin::run(context);

        const auto request = MsgObjectFactory::createRqstMsgObjectByCommand(command);
        fillRandomly(context, engine::MessageType::find(command)->type(), request.get());
        std::map<std::string, std::pair<size_t, int>> before;  // number of moves, and whose turn it is
        // Must be taken before the handler runs, because a move changes both the count and the
        // mover.
        for (const auto& room : server::allRooms(context).rooms)
            before[room->key] = {room->fight->moves().size(), room->fight->mover()};
        server::HandlerEntry::find(command)->run(context, *request);
        for (const auto& room : server::allRooms(context).rooms) {
            const auto previous = before.find(room->key);
            // A room that the request itself has created isn't in the map and has no earlier mover
            // to compare with.
            const bool hasNewMove = previous != before.end() && room->fight->moves().size() > previous->second.first;
            if (hasNewMove && command != CG_Fight_GiveUp_Rqst::wCmd) {
                // The sender must hold the seat whose turn it was before the request. For a player
                // without a seat in the room, seatOf() is negative, so a stranger's move fails
                // here too.
                EXPECT_EQ(room->seatOf(context.player->id), previous->second.second) << command;
            }
            checkRoom(*room);
        }
        context.save();
    }
    // The totals must match exactly, so no request sent before may give or take cups or gold in
    // any other way.
    void checkPayment() {
        server::Context context(m_serverState);
        for (const std::string& id : m_ids) {
            const server::Player& player = *context.findPlayer(id);
            int gold = m_paid.coins[id];
            // Reaching a rank also pays gold. A player whose highest rank is 3 must own the gold
            // of rows 2 and 3 on top of the coins from fights, and one who never left rank 1 only
            // the latter.
            for (int rank = 2; rank <= player.rankMax; ++rank)
                gold += context.tables.number("rank_mobile", rank, "gold");
            EXPECT_EQ(player.cup, m_paid.cups[id]);
            EXPECT_EQ(player.coin, gold);
        }
    }
    // Counts pairs of room and player, so a fight that pays two players counts twice.
    int fights() const { return static_cast<int>(m_paid.seats.size()); }

  private:
    static server::Options options(uint64_t seed) {
        server::Options options = TestServer::options();
        options.seed = static_cast<unsigned>(seed);
        return options;
    }
    // Returns a number from 0 to below - 1. There must be something to choose from, so callers
    // check for empty lists first.
    size_t roll(size_t below) { return static_cast<size_t>(m_dice.roll(static_cast<int>(below))); }

    void checkRoom(const server::Room& room) {
        for (const fight::Cell& cell : room.fight->state().cells) {
            EXPECT_TRUE(cell.colour >= 0 && cell.colour <= 4) << cell.colour;
            // Holds in both directions: no hero may stay on the board without hit points, and no
            // empty cell may have any.
            EXPECT_EQ(cell.hero != 0, cell.hp > 0) << cell.hp;
        }
        if (room.isOver()) {
            // Playing a fight again takes long, so do it once, and check after each request that the fight stays so.
            std::unique_ptr<fight::Fight>& again = m_playedAgain[room.key];
            // Rebuilds the fight from its rules, setup and moves alone. An equal result proves
            // that nothing else had an influence. If moves were added after the end, the lists
            // differ and the fight is played again.
            if (!again || again->moves() != room.fight->moves())
                again = std::make_unique<fight::Fight>(room.rules, room.fight->setup(), room.fight->moves());
            EXPECT_EQ(again->winner(), room.fight->winner());
            EXPECT_EQ(again->baseHp(0), room.fight->baseHp(0));
        }
    }

    // Returns a text that mostly fits the field, of this player's fight or of another one.
    std::string randomText(server::Context& context, const std::string& field, const server::Room* room) {
        const auto& searches = server::allRooms(context).searches;
        // One text in ten ignores the field and is empty, malformed, far too long, or full of
        // numbers out of range.
        if (roll(10) == 0) {
            const std::string unusual[] = {
                "", "0_0", "-1_0,0_0,0_0", "\xff\xfe'\"", std::string(5000, '9'), "20001_20001_x_99999999999999_-7"};
            return unusual[roll(std::size(unusual))];
        }
        if (field == "roomKey") return room ? room->key : "";
        if (field == "matchKey") return searches.empty() ? "" : searches[roll(searches.size())].key;
        // A line of moves can only be made up for a fight that is still going on. Otherwise the
        // field gets the fixed text below.
        if (field == "moveList" && room && !room->isOver()) return randomLine(*room->fight, m_dice);
        return "20001_20002_20003_20004";
    }
    int randomNumber(const std::string& field, const server::Room* room) {
        constexpr int unusual[] = {-1, 99, 1000, 20001, 20003, 20016, 30001, 40001, INT_MAX, INT_MIN};
        if (roll(10) == 0) return unusual[roll(std::size(unusual))];
        if (field == "roundId" && room) return room->fight->roundId();
        // Gives the current event or the one before it with equal chance, so requests that come
        // too late are tried as well.
        if (field == "roundEventId" && room) return room->fight->roundData().roundEventId - static_cast<int>(roll(2));
        // Half of these numbers are 0 or 1, which suits flags and seats. The others range from 0
        // to 23.
        return static_cast<int>(roll(roll(2) ? 2 : 24));
    }
    void fillRandomly(server::Context& context, const engine::RecordType& type, void* request) {
        const auto& rooms = server::allRooms(context).rooms;
        const server::Room* room = rooms.empty() ? nullptr : rooms[roll(rooms.size())].get();
        // Starts from any room, then prefers a running fight of the sender, taking each with a
        // chance of 2 in 3. Purely random rooms would rarely allow a valid move, yet requests
        // about other players' fights must occur too.
        for (const auto& own : rooms)
            if (own->seatOf(context.player->id) >= 0 && !own->isOver() && roll(3)) room = own.get();
        // The list of fields ends with an entry without a name. Fields of other kinds keep their
        // default values.
        for (const engine::Field* field = type.fields; field->name; ++field) {
            if (field->kind == engine::Field::Int) field->setNumber(request, randomNumber(field->name, room));
            if (field->kind == engine::Field::IntList)
                for (size_t i = roll(5); i > 0; --i)
                    field->valueIn<std::vector<int>>(request).push_back(randomNumber(field->name, room));
            if (field->kind == engine::Field::Text)
                field->valueIn<std::string>(request) = randomText(context, field->name, room);
        }
    }

    fight::Dice m_dice;
    server::ServerState m_serverState;
    std::string m_ids[5];
    Payments m_paid;
    std::map<std::string, std::unique_ptr<fight::Fight>> m_playedAgain;  // by room
};

TEST(RandomRequests, FightsStayConsistentAndArePaidOnce) {
    // All requests about searches and fights, except the two that would change the counts: a debug command, and the one
    // that restores lost cups.
    std::vector<int> commands;
    for (const server::HandlerEntry* one = server::HandlerEntry::first; one; one = one->next)
        if (one->command >= 10200 && one->command < 10400 && one->command != CG_Fight_Protect_Rqst::wCmd &&
            one->command != CG_Fight_GmCmd_Rqst::wCmd)
            commands.push_back(one->command);
    // The dice pick commands by index. Sorting makes a seed stand for the same requests, whatever
    // order the handlers are linked in.
    std::ranges::sort(commands);
    // Adds 48 entries, so that the requests that carry fights forward come often enough for fights
    // to reach their end.
    for (int copies = 0; copies < 12; ++copies)
        for (const int command : {CG_Fight_RoundMove_Rqst::wCmd, CG_Fight_RoundEnd_Rqst::wCmd,
                                  CG_Fight_Refresh_Rqst::wCmd, CG_Match_Result_Rqst::wCmd})
            commands.push_back(command);
    int fights = 0;
    // Stops at the first failure, so the trace names the seed to repeat. All seeds together send
    // up to 10 * 2500 = 25,000 requests.
    for (uint64_t seed = 1; seed <= 10 && !HasFailure(); ++seed) {
        SCOPED_TRACE(seed);
        RandomClients clients(seed);
        // A second set of dice with the same seed picks the commands, apart from the one inside
        // the clients that picks the contents.
        fight::Dice dice(seed);
        for (int i = 0; i < 2500 && !HasFailure(); ++i)
            clients.sendRandomRequest(commands[static_cast<size_t>(dice.roll(static_cast<int>(commands.size())))]);
        clients.checkPayment();
        fights += clients.fights();
    }
    // Fails if changed rules or messages make nearly all random requests invalid, as the checks
    // above would then pass without testing much.
    EXPECT_GT(fights, 50) << "too few fights were played to prove anything";
}

// Covers all handlers, not only those for fights. The checks on rooms still run after each
// request, but checkPayment() is left out, because these commands include ones that change cups or
// gold by themselves.
TEST(RandomRequests, NoRequestMakesAHandlerThrow) {
    RandomClients clients(7);
    for (int round = 0; round < 40; ++round)
        for (const server::HandlerEntry* one = server::HandlerEntry::first; one; one = one->next)
            EXPECT_NO_THROW(clients.sendRandomRequest(one->command)) << one->command;
}

}  // namespace

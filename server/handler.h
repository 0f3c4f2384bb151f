#pragma once

#include <functional>
#include <map>
#include <memory>
#include <stdexcept>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "common/enums.h"
#include "common/messages/server.h"
#include "common/wire/message.h"
#include "server/lists.h"
#include "server/players.h"
#include "server/server.h"
#include "server/tables.h"
#include "server/world.h"

namespace server {

using Amount = EUserDataChangeType;

// The player who asks. Nobody does before the login, and in what happens by time; whoever wants something of him all
// the same has failed, and not the server.
class Asker {
  public:
    Asker& operator=(Player* player) {
        m_player = player;
        return *this;
    }
    explicit operator bool() const { return m_player; }
    Player& operator*() const {
        if (!m_player) throw std::logic_error("nobody is asking here");
        return *m_player;
    }
    Player* operator->() const { return &**this; }

  private:
    Player* m_player = nullptr;
};

// One request on its way: who asks, what the answer may use, and what goes back. All that a handler changes is kept
// when it has ended: records, lists, logins, what is due and what others are told. When it throws, it is as if nobody
// had asked. What happens by time has visits too (due.h), without a player.
class Visit {
  public:
    explicit Visit(World& world);
    ~Visit();
    Visit(const Visit&) = delete;
    Visit& operator=(const Visit&) = delete;

    World& world;
    const Options& options;
    Tables& tables;
    Players& players;
    Lists& lists;
    const int64_t now;  // Unix milliseconds
    int seconds() const { return static_cast<int>(now / 1000); }
    // Days begin at midnight UTC, weeks on Monday.
    int day() const { return seconds() / 86400; }
    int week() const { return (day() + 3) / 7; }
    // For what begins anew each day: `last` is the day that the record counts for, and becomes the present one.
    bool isNewDay(int& last) const { return std::exchange(last, day()) != day(); }
    bool isNewWeek(int& last) const { return std::exchange(last, week()) != week(); }
    int secondsToNextDay() const { return 86400 - seconds() % 86400; }

    // At this Unix second `what` happens to the owner, once; a second call moves it. See due.h.
    void due(const std::string& what, int at, const std::string& owner = "");
    // The same to everybody in a list, one after the other, each in a visit of his own, while others play on.
    void dueForAll(const std::string& what, int at, const std::string& list);
    void notDue(const std::string& what, const std::string& owner = "");
    // 0: it isn't.
    int dueAt(const std::string& what, const std::string& owner = "");

    std::string request;  // names it: one that comes again, since it was lost or late, has the same name
    int64_t sentAt = 0;   // by the clock of his device, Unix milliseconds
    Asker player;
    // Another player's record; null for an id that nobody has.
    Player* find(const std::string& id);
    // How long ago he last asked for anything; 0 while he plays.
    int secondsAway(const Player& whose) const;

    // A feature's own record of a player, or of whatever it names: `book<GuildBook>("guild 12")`. Its class lists
    // FIELDS, and new ones go to the end. `void begin(Visit&)`, if it has that, fills it for those who have none yet.
    template <class T>
    T& book(const std::string& owner);
    template <class T>
    T& book() {
        return book<T>(player->id);
    }
    // The same for reading alone: nothing is written, whoever the owner is.
    template <class T>
    const T& look(const std::string& owner) {
        return *static_cast<const T*>(opened<T>(owner).record.get());
    }

    Answers answers;
    // Adds a reply or a push; they arrive in this order.
    template <class T>
    T& answer() {
        return static_cast<T&>(*answers.emplace_back(std::make_unique<T>()));
    }
    // Adds a reply that says no. `code` is one of EServerError or of the message's own; the text is written in English
    // and reaches the player in his language, by server/data/refusals.csv.
    template <class T, class Code>
    T& refuse(Code code, std::string_view why) {
        T& reply = answer<T>();
        reply.errorCode = static_cast<int>(code);
        reply.message = tables.translate(why, player ? player->lang : 0);
        return reply;
    }
    // A push for anybody: here when he is asking, else with the next answer that he gets. Whoever has been away for
    // long, or missed it since the server started anew, gets all that a login brings instead.
    template <class T>
    T& tell(const std::string& playerId) {
        if (player && player->id == playerId) return answer<T>();
        return static_cast<T&>(wait(playerId, std::make_unique<T>()));
    }

    // Changes an amount of the player's and tells him. False, without a change, when there is too little.
    bool change(Amount kind, int by, int reason = 0) { return change(*player, kind, by, reason); }
    bool change(Player& whose, Amount kind, int by, int reason = 0);

    // From now on he is the one who asks.
    void enter(const std::string& playerId);
    bool isLogin = false;  // he hears all that his client needs unasked, after this
    int heartbeat = 0;     // the number of the answer to one
    void save();
    // Whether there is anything to save.
    bool hasChanges() const;
    void log(const std::string& text) const;

  private:
    struct Book {
        const engine::RecordType* type = nullptr;
        std::shared_ptr<void> record;
        std::string before;
        bool mayChange = false;
    };
    template <class T>
    Book& opened(const std::string& owner);
    // False: it was never written.
    bool open(const std::string& owner, Book& book, void* record);
    HttpMsgRspdBase& wait(const std::string& playerId, std::unique_ptr<HttpMsgRspdBase> push);
    std::map<std::pair<std::string, std::string>, Book> m_books;                     // by owner and class
    std::vector<std::pair<std::string, std::unique_ptr<HttpMsgRspdBase>>> m_pushes;  // by player
};

// Does something in a visit of its own, and tells whether that went well. What fails there is logged, and takes nothing
// from anybody. Not in the middle of a visit that has changed something.
bool apart(World& world, const std::string& what, const std::function<void(Visit&)>& run);

// The classes of all books. They stand in the file by name.
struct BookClass {
    explicit BookClass(const engine::RecordType& type) : type(type), next(first) { first = this; }
    const engine::RecordType& type;
    const BookClass* next;
    static const BookClass* first;
};
template <class T>
struct BookClassOf {
    inline static const BookClass known{T::recordType()};
};

template <class T>
T& Visit::book(const std::string& owner) {
    Book& book = opened<T>(owner);
    book.mayChange = true;
    return *static_cast<T*>(book.record.get());
}

template <class T>
Visit::Book& Visit::opened(const std::string& owner) {
    static_cast<void>(&BookClassOf<T>::known);
    Book& book = m_books[{owner, T::recordType().name}];
    if (!book.record) {
        book.type = &T::recordType();
        const auto record = std::make_shared<T>();
        const bool isNew = !open(owner, book, record.get());
        book.record = record;
        if constexpr (requires { record->begin(*this); })
            if (isNew) record->begin(*this);
    }
    return book;
}

// A place where other files join in without being named there:
//
//     using AtNewRank = Joint<struct NewRank, Visit&, Player&>;  // in a header
//     AtNewRank::run(visit, player);                             // where it happens
//     static const AtNewRank chests{&unlockAll};                 // in any other file
//
// Where order counts, smaller numbers come first; without one it is 0.
template <class Name, class... Arguments>
class Joint {
  public:
    explicit Joint(void (*join)(Arguments...), int order = 0) : m_join(join), m_order(order) {
        const Joint** place = &s_first;
        while (*place && (*place)->m_order < order) place = &(*place)->m_next;
        m_next = std::exchange(*place, this);
    }
    static void run(Arguments... arguments) {
        each([&](auto join) { join(arguments...); });
    }
    // For the parts of a reply, which only read: one that fails is missing in it, and the rest arrives.
    template <class... More>
    static void fill(Visit& visit, More&... more) {
        each([&](auto join) {
            try {
                join(visit, more...);
            } catch (const std::exception& fault) {
                visit.log(std::string("a part of a reply: ") + fault.what());
            }
        });
    }
    // For who calls them himself, to keep what fails in one from the others.
    template <class Call>
    static void each(Call call) {
        for (const Joint* one = s_first; one; one = one->m_next) call(one->m_join);
    }

  private:
    void (*m_join)(Arguments...);
    int m_order;
    mutable const Joint* m_next;
    inline static const Joint* s_first = nullptr;
};

// A player has logged in, or comes back to a server that doesn't know any more what he has missed: what his client
// needs unasked goes out. 10103 has the order -10. Each has a visit of its own, so that no feature's fault keeps him
// out.
using AtLogin = Joint<struct Login, Visit&>;
// A heartbeat is answered with this number: what has come for the player meanwhile goes out with it, in the same way.
using AtHeartbeat = Joint<struct Heartbeat, Visit&, int>;
// The server has opened its file, and nobody has asked yet.
using AtStart = Joint<struct Start, Visit&>;
// Before each request, each in a visit without a player: for what lives in memory, such as fights. All else is due
// (due.h).
using AsTimePasses = Joint<struct TimePasses, Visit&>;
// A player has reached a rank for the first time.
using AtNewRank = Joint<struct NewRank, Visit&, Player&>;

// Whether a player has the privileges of subscribers: whoever knows a reason sets `privileged`.
using AskPrivilege = Joint<struct Privilege, Visit&, const Player&, bool&>;
// A debug command, "name 12": whoever knows it does it and sets `known`.
using DebugCommand = Joint<struct Debug, Visit&, const std::string&, int, bool&>;

using Handler = void (*)(Visit& visit, const HttpMsgRqstBase& request);

// A handler makes itself known where it is written:
//
//     static void setLanguage(Visit& visit, const CG_User_SetLang_Rqst& request) { ... }
//     static const Handles<&setLanguage> entry;
//
// Requests of a player who isn't logged in never reach it, unless it says Guests.
enum class Who { Players, Guests };

struct HandlerEntry {
    static HandlerEntry* first;
    HandlerEntry(int command, Who who, Handler run) : command(command), who(who), run(run), next(first) {
        first = this;
    }
    static const HandlerEntry* find(int command) {
        for (const HandlerEntry* one = first; one; one = one->next)
            if (one->command == command) return one;
        return nullptr;
    }
    int command;
    Who who;
    Handler run;
    HandlerEntry* next;
};

// What two features have called alike: a book, a request that both handle, something due. Empty when there is none,
// else the server doesn't start.
std::string usedTwice();

template <class Function>
struct RequestOf;
template <class Request>
struct RequestOf<void (*)(Visit&, const Request&)> {
    using Type = Request;
};

template <auto Function, Who Allowed = Who::Players>
struct Handles : HandlerEntry {
    using Request = typename RequestOf<decltype(Function)>::Type;
    Handles()
        : HandlerEntry(Request::wCmd, Allowed, [](Visit& visit, const HttpMsgRqstBase& request) {
              Function(visit, static_cast<const Request&>(request));
          }) {}
};

}  // namespace server

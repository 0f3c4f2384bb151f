#pragma once

#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "common/enums.h"
#include "common/messages/server.h"
#include "common/wire/message.h"
#include "server/players.h"
#include "server/server.h"
#include "server/tables.h"
#include "server/world.h"

namespace server {

using Amount = EUserDataChangeType;

// One request on its way: who asks, what the answer may use, and what goes back. What a handler changes of players and
// books is saved when it has ended, all of it or, when it throws, nothing.
class Visit {
  public:
    explicit Visit(World& world);

    World& world;
    const Options& options;
    Tables& tables;
    Players& players;
    const int64_t now;  // Unix milliseconds
    int seconds() const { return static_cast<int>(now / 1000); }
    int day() const { return seconds() / 86400; }

    std::string request;       // names it: one that comes again, since it was lost or late, has the same name
    Player* player = nullptr;  // null before the login
    // Another player's record; null for an id that nobody has.
    Player* find(const std::string& id);

    // A feature's own record of a player, or of whatever it names: `book<GuildBook>("guild 12")`. Its class lists
    // FIELDS, and new ones go to the end. `void begin(Visit&)`, if it has that, fills it for those who have none yet.
    template <class T>
    T& book(const std::string& owner);
    template <class T>
    T& book() {
        return book<T>(player->id);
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
    // A push for anybody: here when he is asking, else with the next answer that he gets.
    template <class T>
    T& tell(const std::string& playerId) {
        if (player && player->id == playerId) return answer<T>();
        return static_cast<T&>(wait(playerId, std::make_unique<T>()));
    }

    // Changes an amount of the player's and tells him. False, without a change, when there is too little.
    bool change(Amount kind, int by, int reason = 0) { return change(*player, kind, by, reason); }
    bool change(Player& whose, Amount kind, int by, int reason = 0);

    // From now on somebody is logged in.
    void enter(const std::string& playerId);
    void save();
    // Whether there is anything to save.
    bool hasChanges() const;
    void log(const std::string& text) const;

  private:
    struct Book {
        const engine::RecordType* type = nullptr;
        std::shared_ptr<void> record;
        std::string before;
    };
    // False: it was never written.
    bool open(const std::string& owner, Book& book);
    HttpMsgRspdBase& wait(const std::string& playerId, std::unique_ptr<HttpMsgRspdBase> push);
    void sendPushes();
    std::map<std::pair<std::string, std::string>, Book> m_books;                     // by owner and class
    std::vector<std::pair<std::string, std::unique_ptr<HttpMsgRspdBase>>> m_pushes;  // by player
};

template <class T>
T& Visit::book(const std::string& owner) {
    Book& book = m_books[{owner, T::recordType().name}];
    if (!book.record) {
        book.type = &T::recordType();
        const auto record = std::make_shared<T>();
        book.record = record;
        const bool isNew = !open(owner, book);
        if constexpr (requires { record->begin(*this); })
            if (isNew) record->begin(*this);
    }
    return *static_cast<T*>(book.record.get());
}

// A place where other files join in without being named there:
//
//     using AtNewRank = Joint<struct NewRank, Visit&, Player&>;  // in a header
//     AtNewRank::run(visit, player);                             // where it happens
//     static const AtNewRank chests{&unlockAll};                 // in any other file
template <class Name, class... Arguments>
class Joint {
  public:
    explicit Joint(void (*join)(Arguments...)) : m_join(join), m_next(s_first) { s_first = this; }
    static void run(Arguments... arguments) {
        for (const Joint* one = s_first; one; one = one->m_next) one->m_join(arguments...);
    }

  private:
    void (*m_join)(Arguments...);
    const Joint* m_next;
    inline static const Joint* s_first = nullptr;
};

// A player has logged in; what his client needs unasked goes out.
using AtLogin = Joint<struct Login, Visit&>;
// Before each request.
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

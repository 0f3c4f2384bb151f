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

// The player who sent the request. Empty before the login and in scheduled jobs: access then throws, which fails that
// request or job but not the server.
class RequestingPlayer {
  public:
    RequestingPlayer& operator=(Player* player) {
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

// The context of one request: its player, the server's data and the replies. It is also a transaction: when the handler
// returns, all changes to records, lists, logins and scheduled jobs are saved, and pushes to other players go out; when
// it throws, none do. Scheduled jobs (job.h) have contexts too, without a player.
class Context {
  public:
    explicit Context(World& world);
    ~Context();
    Context(const Context&) = delete;
    Context& operator=(const Context&) = delete;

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
    // For daily limits: returns whether `last` isn't today, and sets it to today.
    bool isNewDay(int& last) const { return std::exchange(last, day()) != day(); }
    bool isNewWeek(int& last) const { return std::exchange(last, week()) != week(); }
    int secondsToNextDay() const { return 86400 - seconds() % 86400; }

    // Schedules the job `name` (see job.h) for this owner, once, at a Unix second. A second call reschedules it.
    void schedule(const std::string& name, int at, const std::string& owner = "");
    // Schedules a job for each entry of a list. Every entry has its own context, and requests are answered in between.
    void scheduleForAll(const std::string& name, int at, const std::string& list);
    void cancelJob(const std::string& name, const std::string& owner = "");
    // The Unix second for which the job is scheduled, or 0 if it isn't.
    int scheduledAt(const std::string& name, const std::string& owner = "");

    std::string request;  // hash of the request; the same when the client sends it again
    int64_t sentAt = 0;   // by the clock of the player's device, in Unix milliseconds
    RequestingPlayer player;
    // Returns any player's record, or null if no player has this id.
    Player* find(const std::string& id);
    // Seconds since the player's last request; 0 while they are online.
    int secondsAway(const Player& whose) const;

    // Returns a feature's stored record of a player, or of anything else with a name: `book<GuildBook>("guild 12")`.
    // Its class lists FIELDS, new ones at the end. An optional `void begin(Context&)` fills the record when it is new.
    template <class T>
    T& book(const std::string& owner);
    template <class T>
    T& book() {
        return book<T>(player->id);
    }
    // Like book(), but read-only: nothing is saved, not even a new record.
    template <class T>
    const T& readBook(const std::string& owner) {
        return *static_cast<const T*>(opened<T>(owner).record.get());
    }

    Replies replies;
    // Adds a reply or a push to the requesting player. The client receives them in the order of these calls.
    template <class T>
    T& reply() {
        return static_cast<T&>(*replies.emplace_back(std::make_unique<T>()));
    }
    // Adds an error reply. `code` is an EServerError or one of the message's own codes. `why` is an English text, which
    // the player reads in their own language: server/data/refusals.csv translates it.
    template <class T, class Code>
    T& refuse(Code code, std::string_view why) {
        T& refusal = reply<T>();
        refusal.errorCode = static_cast<int>(code);
        refusal.message = tables.translate(why, player ? player->lang : 0);
        return refusal;
    }
    // Adds a push to any player. It goes out with the reply to that player's next request, or with this one if it is
    // theirs. Pushes are lost after a long absence or a restart of the server; AtLogin then sends the player
    // everything.
    template <class T>
    T& pushTo(const std::string& playerId) {
        if (player && player->id == playerId) return reply<T>();
        return static_cast<T&>(queuePush(playerId, std::make_unique<T>()));
    }

    // Changes an amount such as the player's gold, and sends them the new one. Returns false and changes nothing if
    // they have too little.
    bool change(Amount kind, int by, int reason = 0) { return change(*player, kind, by, reason); }
    bool change(Player& whose, Amount kind, int by, int reason = 0);

    // Makes this player the one who asks.
    void enter(const std::string& playerId);
    bool isLogin = false;  // AtLogin runs after this request
    int heartbeat = 0;     // number of the reply to a heartbeat; 0 for any other request
    void save();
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
    // Reads the stored record. Returns false if there is none yet.
    bool open(const std::string& owner, Book& book, void* record);
    HttpMsgRspdBase& queuePush(const std::string& playerId, std::unique_ptr<HttpMsgRspdBase> push);
    std::map<std::pair<std::string, std::string>, Book> m_books;                     // by owner and class name
    std::vector<std::pair<std::string, std::unique_ptr<HttpMsgRspdBase>>> m_pushes;  // by the player who gets it
};

// Runs a function in a context of its own. If it throws, the error is logged, its changes are discarded and this
// returns false. Not allowed inside a context that has already changed the database.
bool runInOwnContext(World& world, const std::string& what, const std::function<void(Context&)>& run);

// Registers each class of records. They are stored by class name, so no two may share one: see duplicateName().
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
T& Context::book(const std::string& owner) {
    Book& book = opened<T>(owner);
    book.mayChange = true;
    return *static_cast<T*>(book.record.get());
}

template <class T>
Context::Book& Context::opened(const std::string& owner) {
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

}  // namespace server

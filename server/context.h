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
#include "server/server_state.h"
#include "server/tables.h"

namespace server {

using Amount = EUserDataChangeType;

// The player who sent the request. There is none before the login and in scheduled jobs. Using the player there throws
// an exception, so that only this request or job fails.
class RequestingPlayer {
  public:
    RequestingPlayer& operator=(Player* player) {
        m_player = player;
        return *this;
    }
    explicit operator bool() const { return m_player; }
    Player& operator*() const {
        if (!m_player) throw std::logic_error("this code needs a player, but the context has none");
        return *m_player;
    }
    Player* operator->() const { return &**this; }

  private:
    Player* m_player = nullptr;
};

// The context of one request: its player, the server's data and the replies. It is also a transaction: when the handler
// returns, all changes are saved, and pushes to other players are sent. When the handler throws, all changes and pushes
// are discarded. Scheduled jobs (job.h) have contexts without a player.
class Context {
  public:
    explicit Context(ServerState& serverState);
    ~Context();
    Context(const Context&) = delete;
    Context& operator=(const Context&) = delete;

    ServerState& serverState;
    const Options& options;
    Tables& tables;
    Players& players;
    Lists& lists;
    const int64_t now;  // Unix milliseconds
    int seconds() const { return static_cast<int>(now / 1000); }
    // Days begin at midnight UTC, weeks on Monday.
    int day() const { return seconds() / 86400; }
    int week() const { return (day() + 3) / 7; }
    // Sets `last` to today, and returns whether it was another day. Used to reset daily limits.
    bool advanceToToday(int& last) const { return std::exchange(last, day()) != day(); }
    bool advanceToThisWeek(int& last) const { return std::exchange(last, week()) != week(); }
    int secondsToNextDay() const { return 86400 - seconds() % 86400; }

    // Schedules the job `name` (see job.h) for this owner, once, at a Unix second. A second call reschedules it.
    void schedule(const std::string& name, int at, const std::string& owner = "");
    void cancelJob(const std::string& name, const std::string& owner = "");
    // Returns the Unix second for which the job is scheduled, or 0 if it isn't scheduled.
    int scheduledAt(const std::string& name, const std::string& owner = "");

    std::string requestHash;  // the same when the client repeats the request
    int64_t sentAt = 0;       // by the clock of the player's device, in Unix milliseconds
    RequestingPlayer player;
    // Returns any player's record, or null if no player has this id.
    Player* findPlayer(const std::string& id);
    // Returns the seconds since the player's last request, or 0 while they are online.
    int secondsOffline(const Player& anyPlayer) const;

    // A book is a stored record: the data that one feature keeps about one owner. The owner is a player, or anything
    // else with a name: `editBook<GuildBook>("guild 12")`. Changes to the book are saved with the context.
    //
    // A book class lists its FIELDS; add new ones at the end. If the class has a method `void initialize(Context&)`,
    // this runs when the book is new.
    template <class T>
    T& editBook(const std::string& owner);
    template <class T>
    T& editBook() {
        return editBook<T>(player->id);
    }
    // Like editBook(), but the book can't be changed, and reading a new one doesn't store it.
    template <class T>
    const T& readBook(const std::string& owner) {
        return *static_cast<const T*>(loadBook<T>(owner).record.get());
    }

    Replies replies;
    // Adds a reply or a push to the requesting player. The client receives them in the order of these calls.
    template <class T>
    T& reply() {
        return static_cast<T&>(*replies.emplace_back(std::make_unique<T>()));
    }
    // Adds an error reply. `code` is an EServerError or one of the message's own codes. `why` is an English text; the
    // player reads its translation from server/data/refusals.csv.
    template <class T, class Code>
    void refuse(Code code, std::string_view why) {
        addRefusal<T>(code, why);
    }
    // Like refuse(), but returns the added reply, so that the caller can fill in further fields.
    template <class T, class Code>
    T& addRefusal(Code code, std::string_view why) {
        T& added = reply<T>();
        added.errorCode = static_cast<int>(code);
        added.message = tables.translate(why, player ? player->lang : 0);
        return added;
    }
    // Adds a push to any player. The requesting player gets it with this reply, others with their next reply. Pushes
    // are lost if the player is away for long or the server restarts. AtLogin then sends all data again.
    template <class T>
    T& pushTo(const std::string& playerId) {
        if (player && player->id == playerId) return reply<T>();
        return static_cast<T&>(queuePush(playerId, std::make_unique<T>()));
    }

    // Changes an amount, such as the player's gold, and pushes the new value to the player. Returns false and changes
    // nothing if the player has too little.
    bool change(Amount kind, int by, int reason = 0) { return change(*player, kind, by, reason); }
    bool change(Player& anyPlayer, Amount kind, int by, int reason = 0);

    // Makes this player the requesting player.
    void setPlayer(const std::string& playerId);
    bool isLogin = false;  // AtLogin runs after this request
    int heartbeat = 0;     // number of the reply to a heartbeat; 0 for any other request
    void save();
    bool hasChanges() const;
    void log(const std::string& text) const;

  private:
    struct LoadedBook {
        const engine::RecordType* type = nullptr;
        std::shared_ptr<void> record;
        std::string storedText;
        bool mayChange = false;
    };
    template <class T>
    LoadedBook& loadBook(const std::string& owner);
    // Reads the stored record into `record`. Returns false if there is none yet.
    bool readStoredRecord(const std::string& owner, LoadedBook& book, void* record);
    HttpMsgRspdBase& queuePush(const std::string& playerId, std::unique_ptr<HttpMsgRspdBase> push);
    std::map<std::pair<std::string, std::string>, LoadedBook> m_books;               // by owner and class name
    std::vector<std::pair<std::string, std::unique_ptr<HttpMsgRspdBase>>> m_pushes;  // by the player who receives it
};

// Runs a function in its own context. If the function throws, logs the error, discards the changes and returns false.
// Don't call this while another context has unsaved changes in the database.
bool runInOwnContext(ServerState& serverState, const std::string& what, const std::function<void(Context&)>& run);

// The list of all book classes. Books are stored by class name: findDuplicateName() finds names that are used twice.
struct RegisteredBookClass {
    explicit RegisteredBookClass(const engine::RecordType& type) : type(type), next(first) { first = this; }
    const engine::RecordType& type;
    const RegisteredBookClass* next;
    static const RegisteredBookClass* first;
};
template <class T>
struct RegisterBookClass {
    inline static const RegisteredBookClass entry{T::recordType()};
};

template <class T>
T& Context::editBook(const std::string& owner) {
    LoadedBook& book = loadBook<T>(owner);
    book.mayChange = true;
    return *static_cast<T*>(book.record.get());
}

template <class T>
Context::LoadedBook& Context::loadBook(const std::string& owner) {
    static_cast<void>(&RegisterBookClass<T>::entry);
    LoadedBook& book = m_books[{owner, T::recordType().name}];
    if (!book.record) {
        book.type = &T::recordType();
        const auto record = std::make_shared<T>();
        const bool isNew = !readStoredRecord(owner, book, record.get());
        book.record = record;
        if constexpr (requires { record->initialize(*this); })
            if (isNew) record->initialize(*this);
    }
    return book;
}

}  // namespace server

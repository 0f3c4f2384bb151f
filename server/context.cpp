/*
 * Gives each piece of work a Context that gathers its changes and keeps or drops them together.
 * Records are loaded as books along with their encoded text, and save() writes those whose text
 * has changed, commits, and only then hands over the queued pushes. Without save(), the destructor
 * rolls the database back and the pushes are lost. runInOwnContext() wraps these steps for work
 * that may fail alone.
 */
#include <algorithm>
#include <iostream>
#include <set>
#include <stdexcept>

#include "common/wire/codec.h"
#include "server/job.h"

namespace server {

// Null is in place before constructors of static objects run, so entries can link themselves in
// from any file in any order.
HandlerEntry* HandlerEntry::first = nullptr;
const RegisteredBookClass* RegisteredBookClass::first = nullptr;

// The prefixes keep the three kinds apart, so a book and a job may share a name. Returns an empty
// string if all names are unique.
std::string findDuplicateName() {
    std::set<std::string> names;
    std::string duplicate;
    const auto add = [&](const std::string& name) {
        if (!names.insert(name).second) duplicate = name;
    };
    for (const RegisteredBookClass* one = RegisteredBookClass::first; one; one = one->next)
        add(std::string("book ") + one->type.name);
    for (const HandlerEntry* one = HandlerEntry::first; one; one = one->next)
        add("handler of " + std::to_string(one->command));
    for (const JobEntry* one = JobEntry::first; one; one = one->next) add(std::string("job ") + one->name);
    return duplicate;
}

Context::Context(ServerState& serverState)
    : serverState(serverState),
      options(serverState.options),
      tables(serverState.tables),
      players(serverState.players),
      lists(serverState.lists),
      now(serverState.now()) {}

Context::~Context() {
    serverState.database.rollBack();
}

void Context::setPlayer(const std::string& playerId) {
    player = &editBook<Player>(playerId);
}

Player* Context::findPlayer(const std::string& id) {
    Player& found = editBook<Player>(id);
    return found.id.empty() ? nullptr : &found;
}

int Context::secondsOffline(const Player& anyPlayer) const {
    constexpr int maxRequestInterval = 30;  // in seconds, between the requests of a client that is running
    if (player && player->id == anyPlayer.id) return 0;
    const auto session = serverState.sessions.find(anyPlayer.id);
    // Stored in seconds, compared in milliseconds. The session's time may be fresher than the
    // record's, so the later one counts. Last seen at 130000 with now at 155000 gives 25 seconds,
    // which is returned as 0; at 170000 it is 40.
    int64_t seenAt = 1000LL * anyPlayer.seenAt;
    if (session != serverState.sessions.end()) seenAt = std::max(seenAt, session->second.seenAt);
    const int away = static_cast<int>((now - seenAt) / 1000);
    return away < maxRequestInterval ? 0 : away;
}

static std::string encodeRecord(const engine::RecordType& type, const void* record) {
    std::string text;
    Codec::EncodeRecord(type, record, text);
    return text;
}

bool Context::readStoredRecord(const std::string& owner, LoadedBook& book, void* record) {
    const std::optional<std::string> stored = players.readRecord(owner, book.type->name);
    if (stored) {
        std::string fault;
        const JsonData json = JsonData::parse(*stored, fault);
        if (!fault.empty() || !Codec::DecodeRecord(json, *book.type, record))
            throw std::runtime_error(std::string(book.type->name) + " of " + owner +
                                     " can't be read: the stored record is damaged");
    }
    // Encoded anew instead of keeping the stored string, so a mere difference in format isn't
    // taken for a change. A new record that stays at its defaults isn't written either.
    book.storedText = encodeRecord(*book.type, record);
    return stored.has_value();
}

bool Context::hasChanges() const {
    return serverState.database.hasChanges() || std::ranges::any_of(m_books, [](const auto& entry) {
               const LoadedBook& book = entry.second;
               return book.mayChange && encodeRecord(*book.type, book.record.get()) != book.storedText;
           });
}

void Context::save() {
    for (auto& [key, book] : m_books) {
        if (!book.mayChange) continue;
        std::string now = encodeRecord(*book.type, book.record.get());
        if (now == book.storedText) continue;
        players.writeRecord(key.first, key.second, now);
        book.storedText = std::move(now);
    }
    serverState.database.commit();
    // Pushes follow the commit, so nobody hears of changes that failed to be stored.
    for (auto& [playerId, push] : m_pushes) serverState.queuePush(playerId, std::move(push));
    m_pushes.clear();
}

HttpMsgRspdBase& Context::queuePush(const std::string& playerId, std::unique_ptr<HttpMsgRspdBase> push) {
    // The reference outlasts growth of m_pushes, because the list holds only the pointer. The
    // caller can fill in the message until save() hands it over.
    return *m_pushes.emplace_back(playerId, std::move(push)).second;
}

bool runInOwnContext(ServerState& serverState, const std::string& what, const std::function<void(Context&)>& run) {
    // Both contexts share one database transaction: the inner save() would commit the outer
    // changes, and a failure would roll them back. This is thrown outside the try block, so it
    // reaches the caller.
    if (serverState.database.hasChanges())
        throw std::logic_error("\"" + what + "\" can't run: the outer context has unsaved changes in the database");
    try {
        Context context(serverState);
        run(context);
        context.save();
        return true;
    } catch (const std::exception& fault) {
        Context(serverState).log(what + ": " + fault.what());
        return false;
    }
}

// Replace control characters: texts of players could otherwise fake a log entry or change the terminal.
void Context::log(const std::string& text) const {
    if (options.quiet) return;
    std::string entry;
    for (const char letter : text) {
        // Without the cast, bytes of UTF-8 letters would be negative where char is signed, and
        // would be replaced by spaces.
        const bool isControl = static_cast<unsigned char>(letter) < ' ' || letter == '\x7f';
        entry += letter == '\n' ? "\n    " : std::string(1, isControl ? ' ' : letter);
    }
    std::clog << "server: " << entry << std::endl;
}

}  // namespace server

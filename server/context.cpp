#include <algorithm>
#include <iostream>
#include <set>
#include <stdexcept>

#include "common/wire/codec.h"
#include "server/job.h"

namespace server {

HandlerEntry* HandlerEntry::first = nullptr;
const BookClass* BookClass::first = nullptr;

std::string duplicateName() {
    std::set<std::string> known;
    std::string twice;
    const auto add = [&](const std::string& name) {
        if (!known.insert(name).second) twice = name;
    };
    for (const BookClass* one = BookClass::first; one; one = one->next) add(std::string("book ") + one->type.name);
    for (const HandlerEntry* one = HandlerEntry::first; one; one = one->next)
        add("handler of " + std::to_string(one->command));
    for (const JobEntry* one = JobEntry::first; one; one = one->next) add(std::string("job ") + one->name);
    return twice;
}

Context::Context(World& world)
    : world(world),
      options(world.options),
      tables(world.tables),
      players(world.players),
      lists(world.lists),
      now(world.now()) {}

Context::~Context() {
    world.database.rollBack();
}

void Context::enter(const std::string& playerId) {
    player = &book<Player>(playerId);
}

Player* Context::find(const std::string& id) {
    Player& found = book<Player>(id);
    return found.id.empty() ? nullptr : &found;
}

int Context::secondsAway(const Player& whose) const {
    constexpr int pause = 30;  // between two requests of who plays
    if (player && player->id == whose.id) return 0;
    const auto session = world.sessions.find(whose.id);
    int64_t seenAt = 1000LL * whose.seenAt;
    if (session != world.sessions.end()) seenAt = std::max(seenAt, session->second.seenAt);
    const int away = static_cast<int>((now - seenAt) / 1000);
    return away < pause ? 0 : away;
}

static std::string written(const engine::RecordType& type, const void* record) {
    std::string text;
    Codec::EncodeRecord(type, record, text);
    return text;
}

bool Context::open(const std::string& owner, Book& book, void* record) {
    const std::optional<std::string> kept = players.read(owner, book.type->name);
    if (kept) {
        std::string fault;
        const JsonData json = JsonData::parse(*kept, fault);
        if (!fault.empty() || !Codec::DecodeRecord(json, *book.type, record))
            throw std::runtime_error(std::string(book.type->name) + " of " + owner + " is broken");
    }
    book.before = written(*book.type, record);
    return kept.has_value();
}

bool Context::hasChanges() const {
    return world.database.hasChanges() || std::ranges::any_of(m_books, [](const auto& entry) {
               const Book& book = entry.second;
               return book.mayChange && written(*book.type, book.record.get()) != book.before;
           });
}

void Context::save() {
    for (auto& [key, book] : m_books) {
        if (!book.mayChange) continue;
        std::string now = written(*book.type, book.record.get());
        if (now == book.before) continue;
        players.write(key.first, key.second, now);
        book.before = std::move(now);
    }
    world.database.commit();
    for (auto& [playerId, push] : m_pushes) world.queuePush(playerId, std::move(push));
    m_pushes.clear();
}

HttpMsgRspdBase& Context::queuePush(const std::string& playerId, std::unique_ptr<HttpMsgRspdBase> push) {
    return *m_pushes.emplace_back(playerId, std::move(push)).second;
}

bool runInOwnContext(World& world, const std::string& what, const std::function<void(Context&)>& run) {
    if (world.database.hasChanges()) throw std::logic_error("a context within another: " + what);
    try {
        Context context(world);
        run(context);
        context.save();
        return true;
    } catch (const std::exception& fault) {
        Context(world).log(what + ": " + fault.what());
        return false;
    }
}

// Players may have written some of it: it stays one entry, and does nothing to a terminal.
void Context::log(const std::string& text) const {
    if (options.quiet) return;
    std::string entry;
    for (const char letter : text) {
        const bool isControl = static_cast<unsigned char>(letter) < ' ' || letter == '\x7f';
        entry += letter == '\n' ? "\n    " : std::string(1, isControl ? ' ' : letter);
    }
    std::clog << "server: " << entry << std::endl;
}

}  // namespace server

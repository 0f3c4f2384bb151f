#include "server/due.h"

#include <algorithm>
#include <chrono>
#include <iostream>
#include <stdexcept>

namespace server {

const DueEntry* DueEntry::first = nullptr;

const DueEntry* DueEntry::find(const std::string& what) {
    for (const DueEntry* one = first; one; one = one->next)
        if (one->what == what) return one;
    return nullptr;
}

static void write(Database& database, const std::string& what, const std::string& owner, int at, int next) {
    if (!DueEntry::find(what)) throw std::logic_error("nobody knows what is due: " + what);
    database.change("REPLACE INTO due (what, owner, at, next) VALUES (?, ?, ?, ?)", {what, owner, at, next});
}

void Context::due(const std::string& what, int at, const std::string& owner) {
    write(world.database, what, owner, at, at);
}

void Context::dueForAll(const std::string& what, int at, const std::string& list) {
    write(world.database, what, list, at, at);
    world.database.change("UPDATE due SET last = '' WHERE what = ? AND owner = ?", {what, list});
}

void Context::notDue(const std::string& what, const std::string& owner) {
    world.database.change("DELETE FROM due WHERE what = ? AND owner = ?", {what, owner});
}

int Context::dueAt(const std::string& what, const std::string& owner) {
    const std::vector<Database::Row> found =
        world.database.select("SELECT at FROM due WHERE what = ? AND owner = ?", {what, owner});
    return found.empty() ? 0 : std::stoi(found[0][0]);
}

void Timetable::open() {
    Database& database = m_world.database;
    // `last` is there when the owner is a list: who of it had it last. What failed has a later `next`.
    database.change(
        "CREATE TABLE IF NOT EXISTS due (what TEXT, owner TEXT, at INTEGER NOT NULL, next INTEGER NOT NULL, last TEXT, "
        "PRIMARY KEY (what, owner)) WITHOUT ROWID");
    database.change("CREATE INDEX IF NOT EXISTS due_next ON due (next, at)");
    database.commit();
}

// It does nothing, but its row tells which hour this world has reached.
static void passHour(Context&) {}
static const Due<&passHour> hours{"hour", hour};

namespace {
struct WeeksAheadBook {
    int weeks = 0;  // of the world's clock before the machine's, since the last start
    FIELDS(WeeksAheadBook, weeks)
};
}  // namespace

// Records tell the time at which something ends. When the machine's clock has been set back by more than a few days,
// they would wait for weeks or for ever; so the world's goes on from where it was, on the same weekday at the same
// hour. It stays as far ahead at the next starts: else each pause of some days would take it back to the same days.
void Timetable::keepUp(Context& context) {
    constexpr int64_t patience = 3 * day, longestPause = 8 * week;
    const std::vector<Database::Row> row = m_world.database.select("SELECT at FROM due WHERE what = ?", {hours.what});
    if (row.empty()) return;
    const int64_t reached = std::stoll(row[0][0]) - hour, machine = m_world.now() / 1000;
    int& weeks = context.book<WeeksAheadBook>("clock").weeks;
    const int64_t sinceThen = machine + int64_t{week} * weeks - reached;
    const bool isBehind = machine < reached - patience;
    if (!isBehind || sinceThen < -patience || sinceThen > longestPause) weeks = 0;
    while (machine + int64_t{week} * weeks < reached - patience) ++weeks;
    m_world.ahead += 1000LL * week * weeks;
}

void Timetable::begin() {
    const int now = static_cast<int>(m_world.now() / 1000);
    for (const DueEntry* one = DueEntry::first; one; one = one->next) {
        if (one->period == 0) continue;
        const int begin = beginOf(one->period, now), end = begin + one->period;
        m_world.database.change("INSERT OR IGNORE INTO due (what, owner, at, next) VALUES (?, '', ?, ?)",
                                {one->what, begin, now});
        // The clock was set back by less.
        m_world.database.change("UPDATE due SET at = ?3, next = ?3 WHERE what = ?1 AND owner = ?2 AND next > ?3",
                                {one->what, "", end});
    }
    m_world.database.commit();
}

// Before anything that was running goes on.
static void setClockRight(Context& context) {
    context.world.timetable.keepUp(context);
}
static const AtStart clockIsRight{&setClockRight, -9};

void Timetable::run() {
    using Clock = std::chrono::steady_clock;
    // Where a test moves the clock, all is done when it asks next.
    const std::chrono::milliseconds share(m_world.setTime != 0 ? 20'000 : 5);
    const Clock::time_point end = Clock::now() + share;
    m_isBehind = false;
    while (!m_isBehind && runNext()) m_isBehind = Clock::now() >= end;
}

// False when nothing is left to do.
bool Timetable::runNext() {
    Database& database = m_world.database;
    const int now = static_cast<int>(m_world.now() / 1000);
    const std::vector<Database::Row> next = database.select(
        "SELECT what, owner, at, last IS NOT NULL, last, next FROM due WHERE next <= ? ORDER BY next, at LIMIT 1",
        {now});
    if (next.empty()) return false;
    const std::string &what = next[0][0], &owner = next[0][1], &last = next[0][4];
    const int at = std::stoi(next[0][2]);
    const bool isForAll = next[0][3] == "1";
    if (!isForAll) {
        run(what, owner, at, [&](Context& context) { context.notDue(what, owner); });
        return true;
    }
    const std::string one = m_world.lists.after(owner, last);
    if (one.empty()) {
        Context context(m_world);
        context.notDue(what, owner);
        context.save();
        return true;
    }
    // What becomes due meanwhile comes between them. But when the server was down for long, they are all done before
    // what was due much later: that may be the end of the next season, which clears the list.
    const int then = std::min(std::stoi(next[0][5]) + 1, now);
    run(what, one, at, [&](Context&) {
        database.change("UPDATE due SET last = ?, next = ? WHERE what = ? AND owner = ?", {one, then, what, owner});
    });
    return true;
}

void Timetable::run(const std::string& what, const std::string& owner, int at,
                    const std::function<void(Context&)>& tickOff) {
    const DueEntry* entry = DueEntry::find(what);
    const int now = static_cast<int>(m_world.now() / 1000);
    try {
        Context context(m_world);
        tickOff(context);
        if (entry && entry->period > 0) {
            at = beginOf(entry->period, now);
            context.due(what, at + entry->period, owner);
        }
        if (entry) entry->run(context, owner, at);
        context.save();
        // Whom it was about hears it when he asks next.
        if (context.player)
            for (auto& push : context.answers) m_world.tell(context.player->id, std::move(push));
    } catch (const std::exception& fault) {
        constexpr int pause = 60;
        if (!m_world.options.quiet)
            std::clog << "server: " << what << " " << owner << ": " << fault.what() << std::endl;
        Context context(m_world);
        tickOff(context);
        write(m_world.database, what, owner, at, now + pause);
        context.save();
    }
}

}  // namespace server

#include "server/scheduler.h"

#include <chrono>
#include <iostream>
#include <stdexcept>

#include "server/job.h"

namespace server {

const JobEntry* JobEntry::first = nullptr;

const JobEntry* JobEntry::find(const std::string& name) {
    for (const JobEntry* one = first; one; one = one->next)
        if (one->name == name) return one;
    return nullptr;
}

static void storeJob(Database& database, const std::string& name, const std::string& owner, int at, int next) {
    if (!JobEntry::find(name)) throw std::logic_error("there is no job called " + name);
    database.change("REPLACE INTO due (what, owner, at, next) VALUES (?, ?, ?, ?)", {name, owner, at, next});
}

void Context::schedule(const std::string& name, int at, const std::string& owner) {
    storeJob(serverState.database, name, owner, at, at);
}

void Context::cancelJob(const std::string& name, const std::string& owner) {
    serverState.database.change("DELETE FROM due WHERE what = ? AND owner = ?", {name, owner});
}

int Context::scheduledAt(const std::string& name, const std::string& owner) {
    const std::vector<Database::Row> found =
        serverState.database.select("SELECT at FROM due WHERE what = ? AND owner = ?", {name, owner});
    return found.empty() ? 0 : std::stoi(found[0][0]);
}

void Scheduler::createTable() {
    Database& database = m_serverState.database;
    // `at` is the planned time. `next` is the time of the next try, which is later than `at` after a failure.
    database.change(
        "CREATE TABLE IF NOT EXISTS due (what TEXT, owner TEXT, at INTEGER NOT NULL, next INTEGER NOT NULL, "
        "PRIMARY KEY (what, owner)) WITHOUT ROWID");
    database.change("CREATE INDEX IF NOT EXISTS due_next ON due (next, at)");
    database.commit();
}

// The row of this job in the database tells which hour the server's clock has reached.
static void doNothing(Context&) {}
static const Job<&doNothing> hourlyJob{"hour", hour};

namespace {
struct ClockCorrectionBook {
    int weeks = 0;          // by which the server's clock was ahead of the machine's at the last start
    int reachedBefore = 0;  // Unix second that the server had reached when the machine's clock was set back
    FIELDS(ClockCorrectionBook, weeks, reachedBefore)
};
}  // namespace

// Keeps the server's clock from going back. Stored records contain times, such as the end of an offer. If the machine's
// clock was set back by more than three days, these times would be far away. The server's clock then stays ahead by
// whole weeks, so that weekday and hour are right, also after later restarts.
void Scheduler::correctClock(Context& context) {
    constexpr int64_t tolerance = 3 * day;
    const std::vector<Database::Row> row =
        m_serverState.database.select("SELECT at FROM due WHERE what = ?", {hourlyJob.name});
    if (row.empty()) return;
    const int64_t reached = std::stoll(row[0][0]) - hour, machine = m_serverState.now() / 1000;
    ClockCorrectionBook& correction = context.editBook<ClockCorrectionBook>("clock");
    int& weeks = correction.weeks;
    const auto secondsBehind = [&] { return reached - machine - int64_t{week} * weeks; };
    if (weeks == 0) correction.reachedBefore = static_cast<int>(reached);
    // Drop the correction when the machine's clock is right again. Otherwise the server's clock would jump weeks ahead.
    const bool isRightAgain = weeks > 0 && machine >= correction.reachedBefore;
    if (isRightAgain) weeks = 0;
    if (secondsBehind() > (isRightAgain ? 0 : tolerance))
        while (secondsBehind() > 0) ++weeks;
    m_serverState.clockOffset += 1000LL * week * weeks;
}

void Scheduler::schedulePeriodicJobs() {
    const int now = static_cast<int>(m_serverState.now() / 1000);
    for (const JobEntry* one = JobEntry::first; one; one = one->next) {
        if (one->period == 0) continue;
        const int begin = periodStart(one->period, now), end = begin + one->period;
        m_serverState.database.change("INSERT OR IGNORE INTO due (what, owner, at, next) VALUES (?, '', ?, ?)",
                                      {one->name, begin, now});
        // The planned time is too late if the clock was set back by less than correctClock() tolerates.
        m_serverState.database.change("UPDATE due SET at = ?3, next = ?3 WHERE what = ?1 AND owner = ?2 AND next > ?3",
                                      {one->name, "", end});
    }
    m_serverState.database.commit();
}

// Runs before most other callbacks, as they rely on the time.
static void correctClockAtStart(Context& context) {
    context.serverState.scheduler.correctClock(context);
}
static const AtServerStart correctClockAtStartHook{&correctClockAtStart, -9};

void Scheduler::run() {
    using Clock = std::chrono::steady_clock;
    // In tests that set the clock, all jobs must be done before the next request.
    const std::chrono::milliseconds timeLimit(m_serverState.fixedTime != 0 ? 20'000 : 5);
    const Clock::time_point end = Clock::now() + timeLimit;
    m_isBehind = false;
    while (!m_isBehind && runNextJob()) m_isBehind = Clock::now() >= end;
}

bool Scheduler::runNextJob() {
    const int now = static_cast<int>(m_serverState.now() / 1000);
    if (now < m_pauseEnd) return false;
    const std::vector<Database::Row> next = m_serverState.database.select(
        "SELECT what, owner, at FROM due WHERE next <= ? ORDER BY next, at LIMIT 1", {now});
    if (next.empty()) return false;
    const std::string &name = next[0][0], &owner = next[0][1];
    int at = std::stoi(next[0][2]);
    const JobEntry* entry = JobEntry::find(name);
    try {
        Context context(m_serverState);
        context.cancelJob(name, owner);
        if (entry && entry->period > 0) {
            at = periodStart(entry->period, now);
            context.schedule(name, at + entry->period, owner);
        }
        if (entry) entry->run(context, owner, at);
        context.save();
        // If the job has called setPlayer(), this player gets the replies with their next request.
        if (context.player)
            for (auto& push : context.replies) m_serverState.queuePush(context.player->id, std::move(push));
    } catch (const std::exception& fault) {
        constexpr int retryDelay = 60;
        if (!m_serverState.options.quiet)
            std::clog << "server: the job \"" << name << "\" for \"" << owner
                      << "\" failed and runs again in a minute: " << fault.what() << std::endl;
        // Pause all jobs until this one is stored again. If the disk is full, storing it throws, and without the pause,
        // the jobs would fail ten times a second.
        m_pauseEnd = now + retryDelay;
        Context context(m_serverState);
        storeJob(m_serverState.database, name, owner, at, now + retryDelay);
        context.save();
        m_pauseEnd = 0;
    }
    return true;
}

}  // namespace server

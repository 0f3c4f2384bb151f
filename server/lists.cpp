#include "server/lists.h"

#include <algorithm>

#include "server/job.h"
#include "server/names.h"

namespace server {

void Lists::open() {
    // A list without a name was cleared. What stood in it goes little by little, since there may be very much.
    m_database.change("CREATE TABLE IF NOT EXISTS list (id INTEGER PRIMARY KEY, name TEXT UNIQUE)");
    // The row numbers tell who came first to where he stands.
    m_database.change(
        "CREATE TABLE IF NOT EXISTS listing (number INTEGER PRIMARY KEY, list INTEGER NOT NULL, id TEXT NOT NULL, "
        "value INTEGER NOT NULL, name TEXT NOT NULL, likeness TEXT NOT NULL, UNIQUE (list, id))");
    m_database.change("CREATE INDEX IF NOT EXISTS listing_value ON listing (list, value DESC)");
    m_database.change("CREATE INDEX IF NOT EXISTS listing_name ON listing (list, likeness) WHERE likeness <> ''");
    m_database.change("CREATE TABLE IF NOT EXISTS number (what TEXT PRIMARY KEY, last INTEGER NOT NULL) WITHOUT ROWID");
    m_database.commit();
}

// The list is the first value of each statement.
static const std::string inList = " FROM listing WHERE list = (SELECT id FROM list WHERE name = ?1) ";
static const std::string selected = "SELECT id, value, name" + inList;

static std::vector<Listed> listed(const std::vector<Database::Row>& rows) {
    std::vector<Listed> found;
    for (const Database::Row& row : rows) found.push_back({row[0], std::stoll(row[1]), row[2]});
    return found;
}

void Lists::write(const std::string& list, const Listed& one) {
    m_database.change("INSERT OR IGNORE INTO list (name) VALUES (?)", {list});
    m_database.change(
        "REPLACE INTO listing (list, id, value, name, likeness) "
        "VALUES ((SELECT id FROM list WHERE name = ?), ?, ?, ?, ?)",
        {list, one.id, one.value, one.name, likeness(one.name)});
}

void Lists::set(const std::string& list, const std::string& id, int64_t value) {
    const Listed before = find(list, id);
    if (before.id.empty() || before.value != value) write(list, {id, value, before.name});
}

void Lists::add(const std::string& list, const std::string& id, int64_t by) {
    set(list, id, find(list, id).value + by);
}

void Lists::name(const std::string& list, const std::string& id, const std::string& name) {
    if (find(list, id).id.empty()) return write(list, {id, 0, name});
    m_database.change(
        "UPDATE listing SET name = ?3, likeness = ?4 WHERE list = (SELECT id FROM list WHERE name = ?1) AND id = ?2",
        {list, id, name, likeness(name)});
}

bool Lists::take(const std::string& list, const std::string& text, const std::string& id) {
    const std::string owner = "SELECT id" + inList + "AND likeness = ? AND likeness <> '' AND id <> ? LIMIT 1";
    if (!m_database.select(owner, {list, likeness(text), id}).empty()) return false;
    name(list, id, text);
    return true;
}

void Lists::remove(const std::string& list, const std::string& id) {
    m_database.change("DELETE" + inList + "AND id = ?", {list, id});
}
void Lists::clear(const std::string& list) {
    m_database.change("UPDATE list SET name = NULL WHERE name = ?", {list});
}
void Lists::rename(const std::string& list, const std::string& name) {
    clear(name);
    m_database.change("UPDATE list SET name = ?2 WHERE name = ?1", {list, name});
}

bool Lists::sweep() {
    const std::vector<Database::Row> cleared = m_database.select("SELECT id FROM list WHERE name IS NULL LIMIT 1");
    if (cleared.empty()) return false;
    const int64_t id = std::stoll(cleared[0][0]);
    m_database.change("DELETE FROM listing WHERE number IN (SELECT number FROM listing WHERE list = ? LIMIT 200)",
                      {id});
    if (m_database.select("SELECT id FROM listing WHERE list = ? LIMIT 1", {id}).empty())
        m_database.change("DELETE FROM list WHERE id = ?", {id});
    return true;
}
static void sweepLists(Context& context) {
    if (context.lists.sweep()) context.schedule("sweep lists", context.seconds());
}
static const Job<&sweepLists> sweeping{"sweep lists", hour};

Listed Lists::find(const std::string& list, const std::string& id) {
    const std::vector<Listed> found = listed(m_database.select(selected + "AND id = ?", {list, id}));
    return found.empty() ? Listed() : found[0];
}

int Lists::count(const std::string& list) {
    return std::stoi(m_database.select("SELECT COUNT(*)" + inList, {list})[0][0]);
}

std::vector<Listed> Lists::best(const std::string& list, int most, int behind) {
    return listed(m_database.select(selected + "ORDER BY value DESC, number LIMIT ? OFFSET ?", {list, most, behind}));
}

int Lists::place(const std::string& list, const std::string& id) {
    const std::vector<Database::Row> own =
        m_database.select("SELECT value, number" + inList + "AND id = ?", {list, id});
    if (own.empty()) return 0;
    const int64_t value = std::stoll(own[0][0]), number = std::stoll(own[0][1]);
    const auto count = [&](const char* where, Database::Values values) {
        return std::stoi(m_database.select("SELECT COUNT(*)" + inList + where, values)[0][0]);
    };
    return 1 + count("AND value > ?", {list, value}) + count("AND value = ? AND number < ?", {list, value, number});
}

Listed Lists::ahead(const std::string& list, const std::string& id) {
    const std::vector<Database::Row> own =
        m_database.select("SELECT value, number" + inList + "AND id = ?", {list, id});
    if (own.empty()) return {};
    const int64_t value = std::stoll(own[0][0]), number = std::stoll(own[0][1]);
    std::vector<Listed> next = listed(m_database.select(
        selected + "AND value = ? AND number < ? ORDER BY number DESC LIMIT 1", {list, value, number}));
    if (next.empty())
        next = listed(m_database.select(selected + "AND value > ? ORDER BY value, number DESC LIMIT 1", {list, value}));
    return next.empty() ? Listed() : next[0];
}

std::vector<Listed> Lists::near(const std::string& list, int64_t value, int most) {
    std::vector<Listed> found =
        listed(m_database.select(selected + "AND value >= ? ORDER BY value LIMIT ?", {list, value, most}));
    std::ranges::reverse(found);
    const std::vector<Listed> below =
        listed(m_database.select(selected + "AND value < ? ORDER BY value DESC LIMIT ?", {list, value, most}));
    found.insert(found.end(), below.begin(), below.end());
    while (static_cast<int>(found.size()) > most) {
        const bool isFirstFarther = found.front().value - value > value - found.back().value;
        found.erase(isFirstFarther ? found.begin() : found.end() - 1);
    }
    return found;
}

std::vector<Listed> Lists::search(const std::string& list, const std::string& part, int most) {
    const std::string wanted = likeness(part);
    if (wanted.empty()) return {};
    // The names stand close together in their index; fetching each row to compare its value would take ten times as
    // long.
    return listed(m_database.select(
        "SELECT id, value, name FROM listing WHERE number IN (SELECT number FROM listing INDEXED BY listing_name "
        "WHERE list = (SELECT id FROM list WHERE name = ?) AND likeness <> '' AND instr(likeness, ?) > 0 LIMIT 500) "
        "ORDER BY value DESC, number LIMIT ?",
        {list, wanted, most}));
}

std::string Lists::after(const std::string& list, const std::string& id) {
    const std::vector<Database::Row> next =
        m_database.select("SELECT id" + inList + "AND id > ? ORDER BY id LIMIT 1", {list, id});
    return next.empty() ? "" : next[0][0];
}

int Lists::next(const std::string& what) {
    m_database.change("INSERT INTO number (what, last) VALUES (?, 1) ON CONFLICT (what) DO UPDATE SET last = last + 1",
                      {what});
    return std::stoi(m_database.select("SELECT last FROM number WHERE what = ?", {what})[0][0]);
}

}  // namespace server

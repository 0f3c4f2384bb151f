/*
 * Stores ranked lists of entries in an SQLite database, where one table holds the entries of all
 * lists. They rank by value, then by the row's `number`. Setting a value or name reads the entry
 * first, then decides between writing a new row, which moves the entry behind its equals, and
 * leaving its place alone. A list comes into being with its first entry. `createTables` must run
 * before the other methods, which leave the commit to their caller.
 */
#include "server/lists.h"

#include <algorithm>

#include "server/names.h"

namespace server {

void Lists::createTables() {
    m_database.change("CREATE TABLE IF NOT EXISTS list (id INTEGER PRIMARY KEY, name TEXT UNIQUE)");
    // Entries with the same value rank by `number`: the older one comes first.
    m_database.change(
        "CREATE TABLE IF NOT EXISTS listing (number INTEGER PRIMARY KEY, list INTEGER NOT NULL, id TEXT NOT NULL, "
        "value INTEGER NOT NULL, name TEXT NOT NULL, likeness TEXT NOT NULL, UNIQUE (list, id))");
    m_database.change("CREATE INDEX IF NOT EXISTS listing_value ON listing (list, value DESC)");
    // SQLite uses a partial index only if the statement itself demands the index's condition. That
    // is why `claimName` and `searchByName` repeat `likeness <> ''`.
    m_database.change("CREATE INDEX IF NOT EXISTS listing_name ON listing (list, likeness) WHERE likeness <> ''");
    m_database.change("CREATE TABLE IF NOT EXISTS number (what TEXT PRIMARY KEY, last INTEGER NOT NULL) WITHOUT ROWID");
    m_database.commit();
}

// Parts of statements. The first value of each statement is the list's name.
static const std::string fromList = " FROM listing WHERE list = (SELECT id FROM list WHERE name = ?1) ";
// `toEntries` reads the columns by position, so their order must stay id, value, name. A plain `?`
// appended after `?1` becomes `?2`.
static const std::string selectEntries = "SELECT id, value, name" + fromList;

static std::vector<ListEntry> toEntries(const std::vector<Database::Row>& rows) {
    std::vector<ListEntry> found;
    for (const Database::Row& row : rows) found.push_back({row[0], std::stoll(row[1]), row[2]});
    return found;
}

// REPLACE deletes the old row with this list and id, and inserts one with the highest `number`.
// The list's row must exist first, or its id would be NULL, which the table forbids.
void Lists::write(const std::string& list, const ListEntry& one) {
    m_database.change("INSERT OR IGNORE INTO list (name) VALUES (?)", {list});
    m_database.change(
        "REPLACE INTO listing (list, id, value, name, likeness) "
        "VALUES ((SELECT id FROM list WHERE name = ?), ?, ?, ?, ?)",
        {list, one.id, one.value, one.name, nameSearchKey(one.name)});
}

void Lists::set(const std::string& list, const std::string& id, int64_t value) {
    const ListEntry before = find(list, id);
    // An unchanged value isn't written, because a new row would cost the entry its place among
    // equals. The check of the id lets in a new entry with value 0, which would otherwise look
    // unchanged.
    if (before.id.empty() || before.value != value) write(list, {id, value, before.name});
}

void Lists::increase(const std::string& list, const std::string& id, int64_t by) {
    set(list, id, find(list, id).value + by);
}

void Lists::setName(const std::string& list, const std::string& id, const std::string& name) {
    if (find(list, id).id.empty()) return write(list, {id, 0, name});
    // Updates the row in place, so a new name doesn't change the rank.
    m_database.change(
        "UPDATE listing SET name = ?3, likeness = ?4 WHERE list = (SELECT id FROM list WHERE name = ?1) AND id = ?2",
        {list, id, name, nameSearchKey(name)});
}

bool Lists::claimName(const std::string& list, const std::string& text, const std::string& id) {
    // An entry's own name doesn't count as taken, and names whose key is empty never clash.
    const std::string owner = "SELECT id" + fromList + "AND likeness = ? AND likeness <> '' AND id <> ? LIMIT 1";
    if (!m_database.select(owner, {list, nameSearchKey(text), id}).empty()) return false;
    setName(list, id, text);
    return true;
}

void Lists::remove(const std::string& list, const std::string& id) {
    m_database.change("DELETE" + fromList + "AND id = ?", {list, id});
}
void Lists::clear(const std::string& list) {
    // The entries must go first: they are found through the list's row, and without it they would
    // stay behind.
    m_database.change("DELETE" + fromList, {list});
    m_database.change("DELETE FROM list WHERE name = ?", {list});
}

ListEntry Lists::find(const std::string& list, const std::string& id) {
    const std::vector<ListEntry> found = toEntries(m_database.select(selectEntries + "AND id = ?", {list, id}));
    return found.empty() ? ListEntry() : found[0];
}

int Lists::count(const std::string& list) {
    return std::stoi(m_database.select("SELECT COUNT(*)" + fromList, {list})[0][0]);
}

std::vector<ListEntry> Lists::bestEntries(const std::string& list, int maxCount, int offset) {
    return toEntries(
        m_database.select(selectEntries + "ORDER BY value DESC, number LIMIT ? OFFSET ?", {list, maxCount, offset}));
}

int Lists::position(const std::string& list, const std::string& id) {
    const std::vector<Database::Row> own =
        m_database.select("SELECT value, number" + fromList + "AND id = ?", {list, id});
    if (own.empty()) return 0;
    const int64_t value = std::stoll(own[0][0]), number = std::stoll(own[0][1]);
    const auto count = [&](const char* where, Database::Values values) {
        return std::stoi(m_database.select("SELECT COUNT(*)" + fromList + where, values)[0][0]);
    };
    // With the values 50, 40, 40, 40, the newest of the three equals gets 1 + 1 + 2 = 4. This
    // order must match the one in `bestEntries`.
    return 1 + count("AND value > ?", {list, value}) + count("AND value = ? AND number < ?", {list, value, number});
}

ListEntry Lists::entryAbove(const std::string& list, const std::string& id) {
    const std::vector<Database::Row> own =
        m_database.select("SELECT value, number" + fromList + "AND id = ?", {list, id});
    if (own.empty()) return {};
    const int64_t value = std::stoll(own[0][0]), number = std::stoll(own[0][1]);
    // Among equals, the entry above is the one with the next smaller number. If there is none, it
    // is the newest entry with the next higher value, because that one ranks last among its own
    // equals.
    std::vector<ListEntry> next = toEntries(m_database.select(
        selectEntries + "AND value = ? AND number < ? ORDER BY number DESC LIMIT 1", {list, value, number}));
    if (next.empty())
        next = toEntries(
            m_database.select(selectEntries + "AND value > ? ORDER BY value, number DESC LIMIT 1", {list, value}));
    return next.empty() ? ListEntry() : next[0];
}

std::vector<ListEntry> Lists::nearestEntries(const std::string& list, int64_t value, int maxCount) {
    std::vector<ListEntry> found =
        toEntries(m_database.select(selectEntries + "AND value >= ? ORDER BY value LIMIT ?", {list, value, maxCount}));
    std::ranges::reverse(found);
    const std::vector<ListEntry> below = toEntries(
        m_database.select(selectEntries + "AND value < ? ORDER BY value DESC LIMIT ?", {list, value, maxCount}));
    found.insert(found.end(), below.begin(), below.end());
    // Each side has at most `maxCount` entries, so while there are too many, the two ends lie on
    // different sides of `value`. At equal distance the lower one goes. With value 100, maxCount 2
    // and the entries 130, 105, 98, 90, first 130 goes (30 > 10), then 90 (5 < 10).
    while (static_cast<int>(found.size()) > maxCount) {
        const bool isFirstFarther = found.front().value - value > value - found.back().value;
        found.erase(isFirstFarther ? found.begin() : found.end() - 1);
    }
    return found;
}

std::vector<ListEntry> Lists::searchByName(const std::string& list, const std::string& part, int maxCount) {
    const std::string wanted = nameSearchKey(part);
    // An empty key is contained in every name and would match them all.
    if (wanted.empty()) return {};
    // Search in the index of names first. Reading each row for its value would take ten times as long.
    return toEntries(m_database.select(
        "SELECT id, value, name FROM listing WHERE number IN (SELECT number FROM listing INDEXED BY listing_name "
        "WHERE list = (SELECT id FROM list WHERE name = ?) AND likeness <> '' AND instr(likeness, ?) > 0 LIMIT 500) "
        "ORDER BY value DESC, number LIMIT ?",
        {list, wanted, maxCount}));
}

int Lists::nextNumber(const std::string& what) {
    // The first call stores 1, and later ones add 1. The counter is separate from the lists, so
    // removing entries doesn't bring a number back.
    m_database.change("INSERT INTO number (what, last) VALUES (?, 1) ON CONFLICT (what) DO UPDATE SET last = last + 1",
                      {what});
    return std::stoi(m_database.select("SELECT last FROM number WHERE what = ?", {what})[0][0]);
}

}  // namespace server

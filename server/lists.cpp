#include "server/lists.h"

#include <algorithm>

#include "server/names.h"

namespace server {

void Lists::open() {
    // The row numbers tell who came first to where he stands.
    m_database.change(
        "CREATE TABLE IF NOT EXISTS listed (number INTEGER PRIMARY KEY, list TEXT NOT NULL, id TEXT NOT NULL, "
        "value INTEGER NOT NULL, name TEXT NOT NULL, likeness TEXT NOT NULL, UNIQUE (list, id))");
    m_database.change("CREATE INDEX IF NOT EXISTS listed_value ON listed (list, value DESC)");
    m_database.change("CREATE INDEX IF NOT EXISTS listed_name ON listed (list, likeness) WHERE likeness <> ''");
    m_database.change("CREATE TABLE IF NOT EXISTS number (what TEXT PRIMARY KEY, last INTEGER NOT NULL) WITHOUT ROWID");
    m_database.commit();
}

static std::vector<Listed> listed(const std::vector<Database::Row>& rows) {
    std::vector<Listed> found;
    for (const Database::Row& row : rows) found.push_back({row[0], std::stoll(row[1]), row[2]});
    return found;
}

void Lists::write(const std::string& list, const Listed& one) {
    m_database.change("REPLACE INTO listed (list, id, value, name, likeness) VALUES (?, ?, ?, ?, ?)",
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
    if (find(list, id).id.empty()) write(list, {id});
    m_database.change("UPDATE listed SET name = ?, likeness = ? WHERE list = ? AND id = ?",
                      {name, likeness(name), list, id});
}

bool Lists::take(const std::string& list, const std::string& text, const std::string& id) {
    const bool isTaken = !m_database
                              .select(
                                  "SELECT id FROM listed WHERE list = ? AND likeness = ? AND likeness <> '' AND "
                                  "id <> ? LIMIT 1",
                                  {list, likeness(text), id})
                              .empty();
    if (!isTaken) name(list, id, text);
    return !isTaken;
}

void Lists::remove(const std::string& list, const std::string& id) {
    m_database.change("DELETE FROM listed WHERE list = ? AND id = ?", {list, id});
}
void Lists::clear(const std::string& list) {
    m_database.change("DELETE FROM listed WHERE list = ?", {list});
}

Listed Lists::find(const std::string& list, const std::string& id) {
    const std::vector<Listed> found =
        listed(m_database.select("SELECT id, value, name FROM listed WHERE list = ? AND id = ?", {list, id}));
    return found.empty() ? Listed() : found[0];
}

int Lists::count(const std::string& list) {
    return std::stoi(m_database.select("SELECT COUNT(*) FROM listed WHERE list = ?", {list})[0][0]);
}

std::vector<Listed> Lists::best(const std::string& list, int most, int behind) {
    return listed(m_database.select(
        "SELECT id, value, name FROM listed WHERE list = ? ORDER BY value DESC, number LIMIT ? OFFSET ?",
        {list, most, behind}));
}

int Lists::place(const std::string& list, const std::string& id) {
    const std::vector<Database::Row> own =
        m_database.select("SELECT value, number FROM listed WHERE list = ? AND id = ?", {list, id});
    if (own.empty()) return 0;
    const int64_t value = std::stoll(own[0][0]), number = std::stoll(own[0][1]);
    const auto count = [&](const char* where, Database::Values values) {
        return std::stoi(
            m_database.select(std::string("SELECT COUNT(*) FROM listed WHERE list = ?") + where, values)[0][0]);
    };
    return 1 + count(" AND value > ?", {list, value}) + count(" AND value = ? AND number < ?", {list, value, number});
}

std::vector<Listed> Lists::near(const std::string& list, int64_t value, int most) {
    std::vector<Listed> found = listed(
        m_database.select("SELECT id, value, name FROM listed WHERE list = ? AND value >= ? ORDER BY value LIMIT ?",
                          {list, value, most}));
    std::ranges::reverse(found);
    const std::vector<Listed> below = listed(
        m_database.select("SELECT id, value, name FROM listed WHERE list = ? AND value < ? ORDER BY value DESC LIMIT ?",
                          {list, value, most}));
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
    return listed(m_database.select(
        "SELECT id, value, name FROM listed WHERE list = ? AND instr(likeness, ?) > 0 ORDER BY value DESC, number "
        "LIMIT ?",
        {list, wanted, most}));
}

int Lists::next(const std::string& what) {
    m_database.change("INSERT INTO number (what, last) VALUES (?, 1) ON CONFLICT (what) DO UPDATE SET last = last + 1",
                      {what});
    return std::stoi(m_database.select("SELECT last FROM number WHERE what = ?", {what})[0][0]);
}

}  // namespace server

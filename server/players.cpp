#include "server/players.h"

#include <openssl/sha.h>
#include <sys/random.h>

#include <stdexcept>

namespace server {

static std::string hex(const unsigned char* bytes, size_t count) {
    static const char digits[] = "0123456789abcdef";
    std::string text;
    for (size_t i = 0; i < count; ++i) {
        text += digits[bytes[i] >> 4];
        text += digits[bytes[i] & 15];
    }
    return text;
}

static std::string secretHash(std::string_view secret) {
    unsigned char hash[SHA256_DIGEST_LENGTH];
    SHA256(reinterpret_cast<const unsigned char*>(secret.data()), secret.size(), hash);
    return hex(hash, sizeof hash);
}

static std::string randomText(size_t bytes) {
    unsigned char buffer[32];
    if (getrandom(buffer, bytes, 0) != static_cast<ssize_t>(bytes)) throw std::runtime_error("no random bytes");
    return hex(buffer, bytes);
}

void Players::open() {
    m_database.change("CREATE TABLE IF NOT EXISTS entry (hash TEXT PRIMARY KEY, player TEXT NOT NULL)");
    // Whether an account was bound without having been a login before.
    if (m_database.select("SELECT name FROM pragma_table_info('entry') WHERE name = 'bound'").empty())
        m_database.change("ALTER TABLE entry ADD COLUMN bound INTEGER NOT NULL DEFAULT 0");
    m_database.change("CREATE TABLE IF NOT EXISTS token (player TEXT PRIMARY KEY, hash TEXT NOT NULL UNIQUE)");
    m_database.change(
        "CREATE TABLE IF NOT EXISTS book (owner TEXT, name TEXT, record TEXT NOT NULL, PRIMARY KEY (owner, name)) "
        "WITHOUT ROWID");
    // An earlier form of what each player was told last.
    m_database.change("DELETE FROM book WHERE name = 'LastChange'");
    m_database.commit();
}

std::string Players::find(const char* select, std::string_view value) {
    if (value.empty()) return "";
    const std::vector<Database::Row> found = m_database.select(select, {value});
    return found.empty() ? "" : found[0][0];
}

std::string Players::byLogin(std::string_view loginData) {
    return loginData.empty() ? "" : find("SELECT player FROM entry WHERE hash = ?", secretHash(loginData));
}
std::string Players::byToken(std::string_view token) {
    return token.empty() ? "" : find("SELECT player FROM token WHERE hash = ?", secretHash(token));
}

std::string Players::create(std::string_view loginData) {
    std::string id;
    // Among a hundred thousand, two would have the same one.
    do id = "1" + std::to_string(std::stoul(randomText(4), nullptr, 16));
    while (!find("SELECT owner FROM book WHERE owner = ? LIMIT 1", id).empty());
    if (!loginData.empty())
        m_database.change("REPLACE INTO entry (hash, player) VALUES (?, ?)", {secretHash(loginData), id});
    return id;
}

void Players::bind(std::string_view proof, const std::string& id) {
    m_database.change("DELETE FROM entry WHERE player = ? AND bound", {id});
    m_database.change(
        "INSERT INTO entry (hash, player, bound) VALUES (?, ?, 1) "
        "ON CONFLICT (hash) DO UPDATE SET player = excluded.player",
        {secretHash(proof), id});
}

std::string Players::newToken(const std::string& id) {
    const std::string token = randomText(24);
    m_database.change("REPLACE INTO token (player, hash) VALUES (?, ?)", {id, secretHash(token)});
    return token;
}

void Players::endToken(const std::string& id) {
    m_database.change("DELETE FROM token WHERE player = ?", {id});
}

std::vector<std::string> Players::all() {
    std::vector<std::string> ids;
    for (Database::Row& row : m_database.select("SELECT owner FROM book WHERE name = 'Player'"))
        ids.push_back(std::move(row[0]));
    return ids;
}

std::optional<std::string> Players::read(const std::string& owner, const std::string& book) {
    std::vector<Database::Row> found =
        m_database.select("SELECT record FROM book WHERE owner = ? AND name = ?", {owner, book});
    if (found.empty()) return {};
    return std::move(found[0][0]);
}
void Players::write(const std::string& owner, const std::string& book, const std::string& record) {
    m_database.change("REPLACE INTO book (owner, name, record) VALUES (?, ?, ?)", {owner, book, record});
}
void Players::erase(const std::string& owner) {
    m_database.change("DELETE FROM book WHERE owner = ?", {owner});
}

}  // namespace server

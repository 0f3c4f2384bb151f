/*
 * Finds player ids by login or token and stores the players' books as text, all through a shared
 * Database. createTables() must run first, because the other functions use its three tables. Login
 * data and tokens are hashed both when stored and when looked up, so a lookup compares hashes.
 * Apart from createTables(), nothing here calls commit().
 */
#include "server/players.h"

#include <openssl/sha.h>
#include <sys/random.h>

#include <stdexcept>

namespace server {

static std::string toHex(const unsigned char* bytes, size_t count) {
    static const char digits[] = "0123456789abcdef";
    std::string text;
    for (size_t i = 0; i < count; ++i) {
        text += digits[bytes[i] >> 4];
        text += digits[bytes[i] & 15];
    }
    return text;
}

// Even an empty text gets a hash of 64 digits, so idByLogin(), idByToken() and createId() test for
// empty input first.
static std::string hashSecret(std::string_view secret) {
    unsigned char hash[SHA256_DIGEST_LENGTH];
    SHA256(reinterpret_cast<const unsigned char*>(secret.data()), secret.size(), hash);
    return toHex(hash, sizeof hash);
}

static std::string randomHex(size_t bytes) {
    unsigned char buffer[32];
    if (getrandom(buffer, bytes, 0) != static_cast<ssize_t>(bytes))
        throw std::runtime_error("the system returned no random bytes");
    return toHex(buffer, bytes);
}

void Players::createTables() {
    // `bound` is 1 for logins that bindAccount() has added.
    m_database.change(
        "CREATE TABLE IF NOT EXISTS entry (hash TEXT PRIMARY KEY, player TEXT NOT NULL, "
        "bound INTEGER NOT NULL DEFAULT 0)");
    // The primary key allows one token per player, and UNIQUE one player per token. Logins are
    // keyed by hash instead, so a player can have several.
    m_database.change("CREATE TABLE IF NOT EXISTS token (player TEXT PRIMARY KEY, hash TEXT NOT NULL UNIQUE)");
    m_database.change(
        "CREATE TABLE IF NOT EXISTS book (owner TEXT, name TEXT, record TEXT NOT NULL, PRIMARY KEY (owner, name)) "
        "WITHOUT ROWID");
    m_database.commit();
}

// The query must take one parameter; the first column of the first row is returned.
std::string Players::selectFirst(const char* select, std::string_view value) {
    if (value.empty()) return "";
    const std::vector<Database::Row> found = m_database.select(select, {value});
    return found.empty() ? "" : found[0][0];
}

std::string Players::idByLogin(std::string_view loginData) {
    return loginData.empty() ? "" : selectFirst("SELECT player FROM entry WHERE hash = ?", hashSecret(loginData));
}
std::string Players::idByToken(std::string_view token) {
    return token.empty() ? "" : selectFirst("SELECT player FROM token WHERE hash = ?", hashSecret(token));
}

// An id counts as taken if its owner has a book. The entry is replaced, so login data that led to
// another player leads to the new one from now on.
std::string Players::createId(std::string_view loginData) {
    std::string id;
    // Try again if the id is taken, which is likely to happen once among 100,000 players.
    do id = "1" + std::to_string(m_randomIds());
    while (!selectFirst("SELECT owner FROM book WHERE owner = ? LIMIT 1", id).empty());
    if (!loginData.empty())
        m_database.change("REPLACE INTO entry (hash, player) VALUES (?, ?)", {hashSecret(loginData), id});
    return id;
}

// Only rows with `bound` set are deleted, and a conflict changes the player but not `bound`. Say a
// player was created with login X and binds X, Y and Z in turn: X keeps 0 and stays, Y is added
// with 1, and binding Z removes Y.
void Players::bindAccount(std::string_view proof, const std::string& id) {
    m_database.change("DELETE FROM entry WHERE player = ? AND bound", {id});
    m_database.change(
        "INSERT INTO entry (hash, player, bound) VALUES (?, ?, 1) "
        "ON CONFLICT (hash) DO UPDATE SET player = excluded.player",
        {hashSecret(proof), id});
}

std::string Players::createToken(const std::string& id) {
    const std::string token = randomHex(24);
    m_database.change("REPLACE INTO token (player, hash) VALUES (?, ?)", {id, hashSecret(token)});
    return token;
}

void Players::revokeToken(const std::string& id) {
    m_database.change("DELETE FROM token WHERE player = ?", {id});
}

// Nothing means that there is no such book; a stored empty text is returned as a text.
std::optional<std::string> Players::readRecord(const std::string& owner, const std::string& book) {
    std::vector<Database::Row> found =
        m_database.select("SELECT record FROM book WHERE owner = ? AND name = ?", {owner, book});
    if (found.empty()) return {};
    return std::move(found[0][0]);
}
void Players::writeRecord(const std::string& owner, const std::string& book, const std::string& record) {
    m_database.change("REPLACE INTO book (owner, name, record) VALUES (?, ?, ?)", {owner, book, record});
}
// The owner's rows in `entry` and `token` stay.
void Players::eraseRecords(const std::string& owner) {
    m_database.change("DELETE FROM book WHERE owner = ?", {owner});
}

}  // namespace server

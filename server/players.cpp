#include "server/players.h"

#include <openssl/sha.h>
#include <sqlite3.h>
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

Players::~Players() {
    sqlite3_close(m_database);
}

bool Players::open(const std::string& file) {
    if (sqlite3_open(file.empty() ? ":memory:" : file.c_str(), &m_database) != SQLITE_OK) return false;
    return sqlite3_exec(m_database,
                        "PRAGMA journal_mode = WAL; PRAGMA synchronous = NORMAL;"
                        "CREATE TABLE IF NOT EXISTS entry (hash TEXT PRIMARY KEY, player TEXT NOT NULL, account TEXT);"
                        "CREATE TABLE IF NOT EXISTS token (player TEXT PRIMARY KEY, hash TEXT NOT NULL UNIQUE);"
                        "CREATE TABLE IF NOT EXISTS book (owner TEXT, name TEXT, record TEXT NOT NULL,"
                        " PRIMARY KEY (owner, name)) WITHOUT ROWID;"
                        "CREATE INDEX IF NOT EXISTS entry_account ON entry (account);",
                        nullptr, nullptr, nullptr) == SQLITE_OK;
}

namespace {
struct Statement {
    Statement(sqlite3* database, const char* text, std::initializer_list<std::string_view> values) {
        if (sqlite3_prepare_v2(database, text, -1, &handle, nullptr) != SQLITE_OK)
            throw std::runtime_error(sqlite3_errmsg(database));
        int place = 0;
        for (const std::string_view value : values)
            sqlite3_bind_text(handle, ++place, value.data(), static_cast<int>(value.size()), SQLITE_TRANSIENT);
    }
    ~Statement() { sqlite3_finalize(handle); }
    std::optional<std::string> first() const {
        if (sqlite3_step(handle) != SQLITE_ROW) return {};
        return std::string(reinterpret_cast<const char*>(sqlite3_column_text(handle, 0)),
                           static_cast<size_t>(sqlite3_column_bytes(handle, 0)));
    }
    sqlite3_stmt* handle = nullptr;
};
}  // namespace

void Players::run(const char* statement, std::initializer_list<std::string_view> values) {
    const Statement prepared(m_database, statement, values);
    if (sqlite3_step(prepared.handle) != SQLITE_DONE) throw std::runtime_error(sqlite3_errmsg(m_database));
}

std::string Players::find(const char* select, std::string_view value) {
    return value.empty() ? "" : Statement(m_database, select, {value}).first().value_or("");
}

std::string Players::byLogin(std::string_view loginData) {
    return loginData.empty() ? "" : find("SELECT player FROM entry WHERE hash = ?", secretHash(loginData));
}
std::string Players::byToken(std::string_view token) {
    return token.empty() ? "" : find("SELECT player FROM token WHERE hash = ?", secretHash(token));
}
std::string Players::byBinding(const std::string& account) {
    return find("SELECT player FROM entry WHERE account = ?", account);
}

std::string Players::create(std::string_view loginData) {
    const std::string id = "1" + std::to_string(std::stoul(randomText(4), nullptr, 16));
    if (!loginData.empty()) moveLogin(loginData, id);
    return id;
}

void Players::moveLogin(std::string_view loginData, const std::string& id) {
    run("REPLACE INTO entry (hash, player) VALUES (?, ?)", {secretHash(loginData), id});
}

void Players::bind(const std::string& account, std::string_view proof, const std::string& id) {
    run("DELETE FROM entry WHERE player = ? AND account IS NOT NULL", {id});
    run("REPLACE INTO entry (hash, player, account) VALUES (?, ?, ?)", {secretHash(proof), id, account});
}

std::string Players::newToken(const std::string& id) {
    const std::string token = randomText(24);
    run("REPLACE INTO token (player, hash) VALUES (?, ?)", {id, secretHash(token)});
    return token;
}

void Players::endToken(const std::string& id) {
    run("DELETE FROM token WHERE player = ?", {id});
}

std::optional<std::string> Players::read(const std::string& owner, const std::string& book) {
    return Statement(m_database, "SELECT record FROM book WHERE owner = ? AND name = ?", {owner, book}).first();
}
void Players::write(const std::string& owner, const std::string& book, const std::string& record) {
    run("REPLACE INTO book (owner, name, record) VALUES (?, ?, ?)", {owner, book, record});
}

void Players::begin() {
    run("BEGIN");
}
void Players::commit() {
    run("COMMIT");
}
void Players::rollBack() {
    run("ROLLBACK");
}

}  // namespace server

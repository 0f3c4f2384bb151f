/*
 * Keeps players in an SQLite database, each as one encoded record, with the token's hash and the
 * binding in columns of their own for lookups. open() must succeed before anything else is called.
 * The lookups go through find(), which decodes the record, and the changes through run(), which
 * throws if a statement fails. Both use Statement to prepare, bind and release the SQL.
 */
#include "server/player.h"

#include <openssl/sha.h>
#include <sqlite3.h>
#include <sys/random.h>

#include <ctime>
#include <stdexcept>

#include "common/wire/codec.h"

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

// An empty secret stays empty instead of getting a hash, so that find() stops at once and no row
// is searched for.
static std::string secretHash(std::string_view secret) {
    if (secret.empty()) return {};
    unsigned char hash[SHA256_DIGEST_LENGTH];
    SHA256(reinterpret_cast<const unsigned char*>(secret.data()), secret.size(), hash);
    return hex(hash, sizeof hash);
}

// The buffer limits a call to 32 bytes. Each byte becomes two digits, so 4 bytes give 8 digits and
// 24 give 48.
static std::string randomText(size_t bytes) {
    unsigned char buffer[32];
    if (getrandom(buffer, bytes, 0) != static_cast<ssize_t>(bytes)) throw std::runtime_error("no random bytes");
    return hex(buffer, bytes);
}

Players::~Players() {
    sqlite3_close(m_database);
}

bool Players::open(const std::string& file) {
    // An empty file name gives a database in memory, which is gone when the connection closes.
    if (sqlite3_open(file.empty() ? ":memory:" : file.c_str(), &m_database) != SQLITE_OK) return false;
    return sqlite3_exec(m_database,
                        "PRAGMA journal_mode = WAL; PRAGMA synchronous = NORMAL;"
                        "CREATE TABLE IF NOT EXISTS player (id TEXT PRIMARY KEY, token TEXT, binding TEXT,"
                        " record TEXT NOT NULL);"
                        "CREATE TABLE IF NOT EXISTS login (hash TEXT PRIMARY KEY, player TEXT NOT NULL);"
                        "CREATE INDEX IF NOT EXISTS player_token ON player (token);",
                        nullptr, nullptr, nullptr) == SQLITE_OK;
}

namespace {
// The destructor finalizes the statement even if run() or find() throws after preparing it.
struct Statement {
    Statement(sqlite3* database, const std::string& text, std::initializer_list<std::string_view> values) {
        if (sqlite3_prepare_v2(database, text.c_str(), -1, &handle, nullptr) != SQLITE_OK)
            throw std::runtime_error(sqlite3_errmsg(database));
        int place = 0;
        // SQLite counts parameters from 1, hence the increment before use. SQLITE_TRANSIENT makes
        // it copy each text, so the values needn't outlive the constructor.
        for (const std::string_view value : values)
            sqlite3_bind_text(handle, ++place, value.data(), static_cast<int>(value.size()), SQLITE_TRANSIENT);
    }
    ~Statement() { sqlite3_finalize(handle); }
    sqlite3_stmt* handle = nullptr;
};
}  // namespace

void Players::run(const char* statement, std::initializer_list<std::string_view> values) {
    const Statement prepared(m_database, statement, values);
    if (sqlite3_step(prepared.handle) != SQLITE_DONE) throw std::runtime_error(sqlite3_errmsg(m_database));
}

// The condition becomes part of the SQL itself, so it must be fixed text from the code; only the
// value is bound.
std::optional<Player> Players::find(const char* condition, std::string_view value) {
    if (value.empty()) return {};
    const Statement prepared(m_database, std::string("SELECT record FROM player WHERE ") + condition, {value});
    if (sqlite3_step(prepared.handle) != SQLITE_ROW) return {};
    std::string fault;
    const JsonData json =
        JsonData::parse(reinterpret_cast<const char*>(sqlite3_column_text(prepared.handle, 0)), fault);
    Player player;
    // A broken record throws rather than returning nothing, so that it isn't mistaken for a player
    // who doesn't exist.
    if (!fault.empty() || !Codec::Decode(json, player)) throw std::runtime_error("a player's record is broken");
    return player;
}

std::optional<Player> Players::byId(const std::string& id) {
    return find("id = ?", id);
}
std::optional<Player> Players::byLogin(std::string_view loginData) {
    return find("id = (SELECT player FROM login WHERE hash = ?)", secretHash(loginData));
}
std::optional<Player> Players::byToken(std::string_view token) {
    return find("token = ?", secretHash(token));
}
// The key must have the form that save() writes: type 2 and id "abc" give "2:abc".
std::optional<Player> Players::byBinding(int type, const std::string& bindingId) {
    return bindingId.empty() ? std::nullopt : find("binding = ?", std::to_string(type) + ":" + bindingId);
}

Player Players::create(std::string_view loginData) {
    Player player;
    // The eight hex digits are read as a number from 0 to 4294967295 and put behind a "1":
    // 0000001f gives "131". If the id is taken, the primary key makes the INSERT fail and run()
    // throws, so no player is overwritten.
    player.id = "1" + std::to_string(std::stoul(randomText(4), nullptr, 16));
    player.registered = static_cast<int>(std::time(nullptr));
    run("INSERT INTO player (id, record) VALUES (?, ?)", {player.id, Codec::Encode(player)});
    if (!loginData.empty()) moveLogin(loginData, player.id);
    return player;
}

void Players::moveLogin(std::string_view loginData, const std::string& id) {
    run("REPLACE INTO login (hash, player) VALUES (?, ?)", {secretHash(loginData), id});
}

// byBinding() searches the column, not the record, so both are written together. The token column
// is left alone, and saving doesn't log the player out.
void Players::save(const Player& player) {
    const std::string binding =
        player.bindingId.empty() ? "" : std::to_string(player.bindingType) + ":" + player.bindingId;
    run("UPDATE player SET record = ?, binding = ? WHERE id = ?", {Codec::Encode(player), binding, player.id});
}

std::string Players::newToken(const std::string& id) {
    const std::string token = randomText(24);
    run("UPDATE player SET token = ? WHERE id = ?", {secretHash(token), id});
    return token;
}

void Players::endToken(const std::string& id) {
    // NULL equals nothing in SQL, so byToken() can't match this row until newToken() fills it
    // again.
    run("UPDATE player SET token = NULL WHERE id = ?", {id});
}

}  // namespace server

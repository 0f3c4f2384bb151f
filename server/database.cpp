#include "server/database.h"

#include <fcntl.h>
#include <sqlite3.h>
#include <sys/file.h>
#include <unistd.h>

#include <chrono>
#include <stdexcept>
#include <thread>

namespace server {

Database::~Database() {
    for (const auto& [text, statement] : m_prepared) sqlite3_finalize(statement);
    sqlite3_close(m_database);
    // Close this file after the database: closing any handle of a file releases all locks that the process has on it.
    if (m_lockedFile >= 0) close(m_lockedFile);
}

static constexpr int timeout =
    5'000;  // milliseconds; another program may be reading the file, or an earlier server is still shutting down

// Locks the file, so that no second server can change it.
bool Database::lockFile(const std::string& file) {
    if (file.empty()) return true;
    m_lockedFile = ::open(file.c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0644);
    constexpr int retryInterval = 20;
    for (int waited = 0; m_lockedFile >= 0 && waited < timeout; waited += retryInterval) {
        if (flock(m_lockedFile, LOCK_EX | LOCK_NB) == 0) return true;
        std::this_thread::sleep_for(std::chrono::milliseconds(retryInterval));
    }
    return false;
}

bool Database::open(const std::string& file) {
    return lockFile(file) && sqlite3_open(file.empty() ? ":memory:" : file.c_str(), &m_database) == SQLITE_OK &&
           sqlite3_busy_timeout(m_database, timeout) == SQLITE_OK &&
           sqlite3_exec(m_database, "PRAGMA journal_mode = WAL; PRAGMA synchronous = NORMAL;", nullptr, nullptr,
                        nullptr) == SQLITE_OK;
}

// A prepared statement with its values. SQLite compiles each text only once.
struct Database::Statement {
    Statement(Database& database, const std::string& text, Values values) : database(database.m_database) {
        sqlite3_stmt*& prepared = database.m_prepared[text];
        if (!prepared) throwOnError(sqlite3_prepare_v2(this->database, text.c_str(), -1, &prepared, nullptr));
        handle = prepared;
        int parameter = 0;
        for (const Value& value : values) {
            ++parameter;
            throwOnError(value.isNumber ? sqlite3_bind_int64(handle, parameter, value.number)
                                        : sqlite3_bind_text(handle, parameter, value.text.data(),
                                                            static_cast<int>(value.text.size()), SQLITE_STATIC));
        }
    }
    ~Statement() {
        sqlite3_reset(handle);
        sqlite3_clear_bindings(handle);
    }
    // Returns false after the last row.
    bool fetchRow() {
        const int result = sqlite3_step(handle);
        if (result != SQLITE_ROW && result != SQLITE_DONE) throwOnError(result);
        return result == SQLITE_ROW;
    }
    void throwOnError(int result) const {
        if (result != SQLITE_OK) throw std::runtime_error(sqlite3_errmsg(database));
    }
    sqlite3* database;
    sqlite3_stmt* handle = nullptr;
};

std::vector<Database::Row> Database::select(const std::string& text, Values values) {
    std::vector<Row> rows;
    Statement statement(*this, text, values);
    while (statement.fetchRow()) {
        Row& row = rows.emplace_back();
        for (int i = 0; i < sqlite3_column_count(statement.handle); ++i) {
            const auto* cell = reinterpret_cast<const char*>(sqlite3_column_text(statement.handle, i));
            row.emplace_back(cell ? cell : "", static_cast<size_t>(sqlite3_column_bytes(statement.handle, i)));
        }
    }
    return rows;
}

void Database::run(const std::string& text, Values values) {
    Statement statement(*this, text, values);
    while (statement.fetchRow()) {
    }
}

bool Database::hasChanges() const {
    return sqlite3_get_autocommit(m_database) == 0;
}

void Database::change(const std::string& statement, Values values) {
    if (!hasChanges()) run("BEGIN IMMEDIATE");
    run(statement, values);
}

void Database::commit() {
    if (hasChanges()) run("COMMIT");
}

void Database::rollBack() {
    // Some errors have already ended the transaction.
    if (hasChanges()) sqlite3_exec(m_database, "ROLLBACK", nullptr, nullptr, nullptr);
}

}  // namespace server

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
    // Not before: the system takes a process's locks on a file with the first of its handles.
    if (m_reserved >= 0) close(m_reserved);
}

static constexpr int patience = 5'000;  // milliseconds: a backup or a tool may be reading, or the last server ending

// Two servers would each give and take as if they were alone.
bool Database::reserve(const std::string& file) {
    if (file.empty()) return true;
    m_reserved = ::open(file.c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0644);
    constexpr int aMoment = 20;
    for (int waited = 0; m_reserved >= 0 && waited < patience; waited += aMoment) {
        if (flock(m_reserved, LOCK_EX | LOCK_NB) == 0) return true;
        std::this_thread::sleep_for(std::chrono::milliseconds(aMoment));
    }
    return false;
}

bool Database::open(const std::string& file) {
    return reserve(file) && sqlite3_open(file.empty() ? ":memory:" : file.c_str(), &m_database) == SQLITE_OK &&
           sqlite3_busy_timeout(m_database, patience) == SQLITE_OK &&
           sqlite3_exec(m_database, "PRAGMA journal_mode = WAL; PRAGMA synchronous = NORMAL;", nullptr, nullptr,
                        nullptr) == SQLITE_OK;
}

// Prepared once, and ready for the next time when it goes.
struct Database::Statement {
    Statement(Database& database, const std::string& text, Values values) : database(database.m_database) {
        sqlite3_stmt*& prepared = database.m_prepared[text];
        if (!prepared) check(sqlite3_prepare_v2(this->database, text.c_str(), -1, &prepared, nullptr));
        handle = prepared;
        int place = 0;
        for (const Value& value : values) {
            ++place;
            check(value.isNumber ? sqlite3_bind_int64(handle, place, value.number)
                                 : sqlite3_bind_text(handle, place, value.text.data(),
                                                     static_cast<int>(value.text.size()), SQLITE_STATIC));
        }
    }
    ~Statement() {
        sqlite3_reset(handle);
        sqlite3_clear_bindings(handle);
    }
    // False behind the last row.
    bool step() {
        const int result = sqlite3_step(handle);
        if (result != SQLITE_ROW && result != SQLITE_DONE) check(result);
        return result == SQLITE_ROW;
    }
    void check(int result) const {
        if (result != SQLITE_OK) throw std::runtime_error(sqlite3_errmsg(database));
    }
    sqlite3* database;
    sqlite3_stmt* handle = nullptr;
};

std::vector<Database::Row> Database::select(const std::string& text, Values values) {
    std::vector<Row> rows;
    Statement statement(*this, text, values);
    while (statement.step()) {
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
    while (statement.step()) {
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
    // Some faults have done it already.
    if (hasChanges()) sqlite3_exec(m_database, "ROLLBACK", nullptr, nullptr, nullptr);
}

}  // namespace server

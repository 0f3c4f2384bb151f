#include "server/database.h"

#include <sqlite3.h>

#include <stdexcept>

namespace server {

Database::~Database() {
    for (const auto& [text, statement] : m_prepared) sqlite3_finalize(statement);
    sqlite3_close(m_database);
}

bool Database::open(const std::string& file) {
    constexpr int patience = 5'000;  // milliseconds: a backup or a tool may be reading
    return sqlite3_open(file.empty() ? ":memory:" : file.c_str(), &m_database) == SQLITE_OK &&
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

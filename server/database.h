#pragma once

#include <cstdint>
#include <initializer_list>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

struct sqlite3;
struct sqlite3_stmt;

namespace server {

// The SQLite file that holds the server's data. commit() writes all changes since the last commit, or none of them.
class Database {
  public:
    Database() = default;
    ~Database();
    Database(const Database&) = delete;
    Database& operator=(const Database&) = delete;
    // Opens the file, or a database in memory if the name is empty. Returns false if another process has locked the
    // file.
    bool open(const std::string& file);

    // A text or a number that replaces a "?" in a statement.
    struct Value {
        Value(std::string_view text) : text(text) {}
        Value(const std::string& text) : text(text) {}
        Value(const char* text) : text(text) {}
        Value(int64_t number) : number(number), isNumber(true) {}
        Value(int number) : number(number), isNumber(true) {}
        std::string_view text;
        int64_t number = 0;
        bool isNumber = false;
    };
    using Values = std::initializer_list<Value>;
    using Row = std::vector<std::string>;
    std::vector<Row> select(const std::string& statement, Values values = {});
    // Runs a statement that writes. Begins a transaction if none is open.
    void change(const std::string& statement, Values values = {});
    bool hasChanges() const;
    void commit();
    void rollBack();

  private:
    struct Statement;
    void run(const std::string& statement, Values values = {});
    bool lockFile(const std::string& file);
    int m_lockedFile = -1;
    sqlite3* m_database = nullptr;
    std::unordered_map<std::string, sqlite3_stmt*> m_prepared;
};

}  // namespace server

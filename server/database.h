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

// The file that holds all players. What is changed stands in it when somebody commits, as a whole, or not at all.
class Database {
  public:
    Database() = default;
    ~Database();
    Database(const Database&) = delete;
    Database& operator=(const Database&) = delete;
    // Empty: in memory. False when it can't be had, or another process goes on having it open.
    bool open(const std::string& file);

    // A text or a number in the place of a "?".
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
    // Begins what the next commit ends. All that is written goes this way.
    void change(const std::string& statement, Values values = {});
    bool hasChanges() const;
    void commit();
    void rollBack();

  private:
    struct Statement;
    void run(const std::string& statement, Values values = {});
    bool reserve(const std::string& file);
    int m_reserved = -1;
    sqlite3* m_database = nullptr;
    std::unordered_map<std::string, sqlite3_stmt*> m_prepared;
};

}  // namespace server

#pragma once

#include <map>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "common/tables/parameter.h"

namespace server {

// The design tables, the texts of all languages, and the server's own lists, read again when somebody saves one.
// Players may be at it meanwhile: one that is broken, half saved or gone is told in the log, and the last good one
// serves.
class Tables {
  public:
    // The first folder that has a table counts.
    explicit Tables(std::vector<std::string> folders, bool quiet = false)
        : m_folders(std::move(folders)), m_isQuiet(quiet) {}
    // Before anybody plays by them. False, with a line in the log for each, when one can't be read or none is there.
    bool areGood();

    struct Table {
        std::string text, md5;
        std::map<std::string, size_t, std::less<>> columns;  // by name without its kind
        std::map<int, std::vector<std::string>> rows;        // by the first cell
        std::map<std::string, std::vector<std::string>, std::less<>>
            byText;  // instead, when the first column is "text"
    };
    // Before each request: from now on a file that was saved meanwhile is read again.
    void lookAgain() { ++m_look; }
    // Null when there is none; names from outside are safe to ask for.
    const Table* find(const std::string& name);
    // Of those that clients hold too.
    static bool isShared(const std::string& name) { return name.ends_with("_mobile"); }
    std::vector<std::string> sharedNames() const;

    // 0 or empty where there is no such row, or nothing in it. A number that can't be read, or without its column,
    // throws std::runtime_error: nobody buys for 0 what has a price.
    int number(const std::string& table, int row, std::string_view column);
    std::string text(const std::string& table, int row, std::string_view column);
    bool hasRow(const std::string& table, int row);
    // A refusal as its player reads it, by his language id; English where nobody has translated it.
    std::string translate(std::string_view text, int lang);
    int parameter(Parameter which) { return number("worldpar_mobile", static_cast<int>(which), "val"); }

  private:
    struct File {
        Table table;
        bool isGood = false;                             // the table is one that could be read
        std::pair<long long, unsigned long long> state;  // when it was written, and its size
        int lookedAt = 0;
    };
    void read(File& file, const std::string& path);

    std::vector<std::string> m_folders;
    bool m_isQuiet;
    std::map<std::string, File> m_files;
    int m_look = 1;
};

}  // namespace server

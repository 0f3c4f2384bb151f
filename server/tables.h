#pragma once

#include <map>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "common/tables/parameter.h"

namespace server {

// The design tables, the texts of all languages, and the server's own tables. If a file changes, its table is read
// again. If the new file is invalid or missing, the server logs an error and keeps the last valid table.
class Tables {
  public:
    // If several folders contain a table, the first one is used.
    explicit Tables(std::vector<std::string> folders, bool quiet = false)
        : m_folders(std::move(folders)), m_isQuiet(quiet) {}
    // Reads all tables at the start. Returns false and logs the problems if one is invalid or a folder has none.
    bool checkAll();

    using Rows = std::map<int, std::vector<std::string>>;
    struct Table {
        std::string text, md5;
        std::map<std::string, size_t, std::less<>>
            columns;  // index by column name, without the type: "cost" for "cost(v:u)"
        Rows rows;    // by id, the first cell
        std::map<std::string, std::vector<std::string>, std::less<>>
            byText;  // used instead of `rows` if the first column is "text"
    };
    // Makes find() check whether files have changed. Call this before each request.
    void checkFilesAgain() { ++m_checkNumber; }
    // Returns null if there is no such table. `name` may come from a client, so only file names are accepted.
    const Table* find(const std::string& name);
    // Returns the cells of all rows, by id. Returns no rows if there is no such table.
    const Rows& rows(const std::string& table);
    // Returns whether clients have this table, too.
    static bool isForClients(const std::string& name) { return name.ends_with("_mobile"); }
    std::vector<std::string> clientTableNames() const;

    // number() and text() return 0 or an empty text if the row doesn't exist or the cell is empty. number() throws an
    // exception if the column is missing or the cell isn't a number, so that nothing is sold for 0 by mistake.
    int number(const std::string& table, int row, std::string_view column);
    std::string text(const std::string& table, int row, std::string_view column);
    bool hasRow(const std::string& table, int row);
    // Translates an error text into a player's language. Texts without a translation stay English.
    std::string translate(std::string_view text, int lang);
    int parameter(Parameter which) { return number("worldpar_mobile", static_cast<int>(which), "val"); }

  private:
    struct File {
        Table table;
        bool isValid = false;                            // `table` holds a valid version
        std::pair<long long, unsigned long long> state;  // time of the last change, and size
        int lastCheck = 0;
    };
    void reloadFile(File& file, const std::string& path);

    std::vector<std::string> m_folders;
    bool m_isQuiet;
    std::map<std::string, File> m_files;
    int m_checkNumber = 1;
};

}  // namespace server

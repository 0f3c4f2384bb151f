/*
 * Reads design tables from CSV files, keeps them in memory and answers lookups by row and column.
 * The lookups go through find(), which compares a file's time and size with the remembered ones
 * and calls reloadFile() if they differ. That parses the file into a separate table and replaces
 * the old one only after all checks have passed. A known table is examined just once per check
 * number, so pointers and references into it hold until the first lookup after checkFilesAgain().
 */
#include "server/tables.h"

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <iostream>
#include <stdexcept>

#include "common/tables/column.h"
#include "engine/base/csv.h"
#include "engine/base/hash.h"
#include "engine/files/files.h"

namespace server {

using engine::Files;

// Column headers tell the type: "cost(v:u)" is a number, "power_add(list:u)" a list of numbers, "name(v:s)" a text.
static void checkNumbersInCell(const std::string& header, std::string_view cell) {
    // Texts and empty cells pass unchecked, so an empty number cell doesn't make a table invalid.
    if (cell.empty() || (!header.ends_with(":u)") && !header.ends_with(":i)"))) return;
    const bool isList = header.find("(list:") != std::string::npos;
    // Only an exception from cellNumber() matters here; its result is dropped. In a list column,
    // "10:25" is checked as "10", then as "25"; a plain number is checked whole in one pass.
    for (;;) {
        const size_t end = isList ? cell.find(':') : cell.npos;
        cellNumber(cell.substr(0, end));
        if (end == cell.npos) return;
        cell.remove_prefix(end + 1);
    }
}

static Tables::Table parseTable(std::string text) {
    Tables::Table table;
    table.text = std::move(text);
    table.md5 = engine::md5(table.text);
    engine::CsvReader reader(table.text);
    std::vector<std::string> headers;
    for (int record = 0; reader.next(); ++record) {
        const std::vector<std::string_view>& cells = reader.cells();
        // The table outlives the reader, so it needs its own copies of the cells.
        const std::vector<std::string> row(cells.begin(), cells.end());
        if (record == 0) {
            headers = row;
            // "cost(v:u)" is stored as "cost", and a header without a bracket is stored whole. If
            // two headers give the same name, emplace() keeps the first.
            for (size_t i = 0; i < row.size(); ++i) table.columns.emplace(row[i].substr(0, row[i].find('(')), i);
        }
        if (record < 2) continue;  // the second line describes the columns for designers
        const auto fail = [&](const std::string& what) {
            throw std::runtime_error("line " + std::to_string(reader.line()) + ": " + what);
        };
        for (size_t i = 0; i < row.size(); ++i) {
            try {
                checkNumbersInCell(headers[i], row[i]);
            } catch (const std::runtime_error& fault) {
                fail(headers[i] + ": " + fault.what());
            }
        }
        if (headers[0] == "text") {
            table.byText[row[0]] = row;
        } else {
            const int id = std::atoi(row[0].c_str());
            // The last row with an id wins, unless the first column is an unsigned number or "id".
            // There a repeated id rejects the whole file.
            const bool isNew = table.rows.insert_or_assign(id, row).second;
            if (!isNew && (headers[0].ends_with(":u)") || headers[0] == "id"))
                fail("there are two rows with the id " + row[0]);
        }
    }
    return table;
}

// An unreadable file counts as an empty text. On the first load `file.table` has no rows yet, so
// the comparison of game parameters finds nothing missing.
void Tables::reloadFile(File& file, const std::string& path) {
    // Stays empty on a successful first load, which therefore logs nothing.
    std::string message = file.isValid ? "loaded again after a change" : "";
    try {
        Table table = parseTable(Files::read(path).value_or(""));
        // Clients can't use an empty table.
        if (table.columns.empty() || (path.ends_with("_mobile.csv") && table.rows.empty()))
            throw std::runtime_error("the table has no rows");
        // Designers may delete rows of other tables. But a deleted game parameter would count as 0.
        if (path.ends_with("/worldpar_mobile.csv"))
            for (const auto& [id, cells] : file.table.rows)
                if (!table.rows.contains(id))
                    throw std::runtime_error("row " + std::to_string(id) +
                                             " is missing; restore it, because the game needs it");
        // Nothing in `file` changes before this point, so an exception above leaves the last valid
        // table in use.
        file.table = std::move(table);
        file.isValid = true;
    } catch (const std::runtime_error& fault) {
        message = fault.what();
        if (file.isValid) message += "; the last valid version is used until you fix this";
    }
    if (!m_isQuiet && !message.empty()) std::clog << "server: " << path << ": " << message << std::endl;
}

const Tables::Table* Tables::find(const std::string& name) {
    const auto known = m_files.find(name);
    // Known names have passed this test before, as only names that pass it get into `m_files`.
    if (known == m_files.end() && !Files::isSafeName(name)) return nullptr;
    if (known == m_files.end() || known->second.lastCheck != m_checkNumber) {
        std::string path;
        for (const std::string& folder : m_folders)
            if (path.empty() && Files::exists(folder + "/" + name + ".csv")) path = folder + "/" + name + ".csv";
        std::error_code error;
        const auto written = std::filesystem::last_write_time(path, error).time_since_epoch().count();
        const auto size = error ? 0 : std::filesystem::file_size(path, error);
        // Returns before an entry is created, so requests for made-up names don't fill `m_files`.
        if (error && known == m_files.end()) return nullptr;
        File& file = m_files[name];
        file.lastCheck = m_checkNumber;
        // Keep the old table while the file is missing: some editors delete it for a moment when they save it.
        if (!error && file.state != std::pair(static_cast<long long>(written), static_cast<unsigned long long>(size))) {
            // Remembered before the parsing, so that an invalid file is read and logged once and
            // not again until it changes.
            file.state = {written, size};
            reloadFile(file, path);
        }
    }
    // The entry exists by now. It is invalid if no version of the file could be loaded so far.
    const File& file = m_files[name];
    return file.isValid ? &file.table : nullptr;
}

bool Tables::checkAll() {
    bool all = true;
    for (const std::string& folder : m_folders) {
        const std::vector<std::string> files = Files::list(folder, "*.csv");
        if (files.empty()) std::clog << "server: the folder " << folder << " has no tables" << std::endl;
        all = all && !files.empty();
        // find() comes before `all`, so that the remaining tables are still loaded and their
        // problems logged after a failure.
        for (const std::string& file : files) all = find(file.substr(0, file.size() - 4)) && all;
    }
    return all;
}

// Lists what is in the folders without loading it, so a name can belong to an invalid table, and a
// table in two folders appears twice.
std::vector<std::string> Tables::clientTableNames() const {
    std::vector<std::string> names;
    for (const std::string& folder : m_folders)
        for (const std::string& file : Files::list(folder, "*_mobile.csv"))
            names.push_back(file.substr(0, file.size() - 4));
    return names;
}

const Tables::Rows& Tables::rows(const std::string& table) {
    // Static, because the caller gets a reference that must outlast this call.
    static const Rows none;
    const Table* found = find(table);
    return found ? found->rows : none;
}

bool Tables::hasRow(const std::string& table, int row) {
    return rows(table).contains(row);
}

// Unlike number(), this also returns an empty text if the column is missing.
std::string Tables::text(const std::string& table, int row, std::string_view column) {
    const Table* found = find(table);
    if (!found) return {};
    const auto cells = found->rows.find(row);
    const auto index = found->columns.find(column);
    return cells == found->rows.end() || index == found->columns.end() ? std::string() : cells->second[index->second];
}

std::string Tables::translate(std::string_view text, int lang) {
    if (const Table* refusals = find("refusals")) {
        const auto row = refusals->byText.find(text);
        // The columns are named after the language numbers: for `lang` 2, the header is "2", with
        // or without a type in brackets.
        const auto column = refusals->columns.find(std::to_string(lang));
        if (row != refusals->byText.end() && column != refusals->columns.end()) return row->second[column->second];
    }
    return std::string(text);
}

int Tables::number(const std::string& table, int row, std::string_view column) {
    const Table* found = find(table);
    if (!found) return 0;
    const auto index = found->columns.find(column);
    // Checked before the row, so a wrong column name is noticed even if the row doesn't exist.
    if (index == found->columns.end()) throw std::runtime_error(table + ".csv has no column " + std::string(column));
    const auto cells = found->rows.find(row);
    if (cells == found->rows.end() || cells->second[index->second].empty()) return 0;
    try {
        // Can still fail after a valid load, because parseTable() checks only columns whose header
        // declares numbers.
        return cellNumber(cells->second[index->second]);
    } catch (const std::runtime_error& fault) {
        throw std::runtime_error(table + ".csv, row " + std::to_string(row) + ", column " + std::string(column) + ": " +
                                 fault.what());
    }
}

}  // namespace server

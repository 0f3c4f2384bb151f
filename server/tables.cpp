#include "server/tables.h"

#include <cstdlib>
#include <filesystem>

#include "engine/base/csv.h"
#include "engine/base/hash.h"
#include "engine/files/files.h"

namespace server {

using engine::Files;

const Tables::Table* Tables::find(const std::string& name) {
    const auto known = m_tables.find(name);
    if (known != m_tables.end() && known->second.lookedAt == m_look) return &known->second;
    if (!Files::isSafeName(name)) return nullptr;
    std::string path;
    for (const std::string& folder : m_folders)
        if (path.empty() && Files::exists(folder + "/" + name + ".csv")) path = folder + "/" + name + ".csv";
    std::error_code error;
    const auto changed = std::filesystem::last_write_time(path, error).time_since_epoch().count();
    if (error) return nullptr;
    Table& table = m_tables[name];
    const bool isCurrent = table.changed == changed && !table.text.empty();
    if (!isCurrent) table = {};
    table.lookedAt = m_look;
    if (isCurrent) return &table;

    table.text = Files::read(path).value_or("");
    table.md5 = engine::md5(table.text);
    table.changed = changed;
    engine::CsvReader reader(table.text);
    for (int record = 0; reader.next(); ++record) {
        const std::vector<std::string_view>& cells = reader.cells();
        if (record == 0)
            for (size_t i = 0; i < cells.size(); ++i) table.columns.emplace(cells[i].substr(0, cells[i].find('(')), i);
        if (record < 2) continue;
        const std::vector<std::string> row(cells.begin(), cells.end());
        if (table.columns.contains("text") && table.columns["text"] == 0)
            table.byText[row[0]] = row;
        else
            table.rows[std::atoi(row[0].c_str())] = row;
    }
    return &table;
}

std::vector<std::string> Tables::sharedNames() const {
    std::vector<std::string> names;
    for (const std::string& folder : m_folders)
        for (const std::string& file : Files::list(folder, "*_mobile.csv"))
            names.push_back(file.substr(0, file.size() - 4));
    return names;
}

bool Tables::hasRow(const std::string& table, int row) {
    const Table* found = find(table);
    return found && found->rows.contains(row);
}

std::string Tables::text(const std::string& table, int row, std::string_view column) {
    const Table* found = find(table);
    if (!found) return {};
    const auto cells = found->rows.find(row);
    const auto place = found->columns.find(column);
    return cells == found->rows.end() || place == found->columns.end() ? std::string() : cells->second[place->second];
}

std::string Tables::translate(std::string_view text, int lang) {
    if (const Table* refusals = find("refusals")) {
        const auto row = refusals->byText.find(text);
        const auto column = refusals->columns.find(std::to_string(lang));
        if (row != refusals->byText.end() && column != refusals->columns.end()) return row->second[column->second];
    }
    return std::string(text);
}

int Tables::number(const std::string& table, int row, std::string_view column) {
    return std::atoi(text(table, row, column).c_str());
}

}  // namespace server

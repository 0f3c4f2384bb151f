#include "client/config/config_manager.h"

#include <algorithm>
#include <stdexcept>

#include "client/config/csv_helper.h"
#include "client/core/file_utils.h"
#include "engine/base/csv.h"
#include "engine/base/log.h"
#include "engine/files/files.h"

using engine::Files;
using engine::Log;

template <class Add>
static void eachPiece(std::string_view cell, Add add) {
    for (;;) {
        const size_t end = cell.find(':');
        add(cell.substr(0, end));
        if (end == std::string_view::npos) return;
        cell.remove_prefix(end + 1);
    }
}

static void fill(const Column& column, void* row, std::string_view cell) {
    if (cell.empty()) return;
    void* field = static_cast<char*>(row) + column.offset;
    switch (column.kind) {
        case Column::Int:
            *static_cast<int*>(field) = CSVHelper::ToInt(cell);
            break;
        case Column::Text:
            *static_cast<std::string*>(field) = cell;
            break;
        case Column::IntList:
            eachPiece(cell, [&](std::string_view one) {
                static_cast<std::vector<int>*>(field)->push_back(CSVHelper::ToInt(one));
            });
            break;
        case Column::TextList:
            eachPiece(cell,
                      [&](std::string_view one) { static_cast<std::vector<std::string>*>(field)->emplace_back(one); });
            break;
    }
}

void readRows(const std::string& text, std::span<const Column> columns, const std::function<void*()>& add) {
    engine::CsvReader reader(text);
    if (!reader.next()) return;
    const std::vector<std::string> headers(reader.cells().begin(), reader.cells().end());
    // Where each column stands in the file, or -1.
    std::vector<int> places;
    for (const Column& column : columns) {
        const auto found = std::find(headers.begin(), headers.end(), column.header);
        places.push_back(found == headers.end() ? -1 : static_cast<int>(found - headers.begin()));
    }
    // The second row describes the columns for the designers.
    if (!reader.next()) return;
    while (reader.next()) {
        void* row = add();
        for (size_t i = 0; i < columns.size(); ++i) {
            if (places[i] < 0) continue;
            try {
                fill(columns[i], row, reader.cells()[static_cast<size_t>(places[i])]);
            } catch (const std::runtime_error& error) {
                throw std::runtime_error("line " + std::to_string(reader.line()) + ", column " + columns[i].header +
                                         ": " + error.what());
            }
        }
    }
}

RowTable::Rows RowTable::read(const std::string& text) const {
    Rows rows;
    readRows(text, m_kind.columns, [&] { return rows.all.emplace_back(m_kind.make(), m_kind.free).get(); });
    rows.inOrder.reserve(rows.all.size());
    rows.byKey.reserve(rows.all.size());
    for (const OwnedRow& row : rows.all) {
        const int key = *reinterpret_cast<const int*>(static_cast<const char*>(row.get()) + m_kind.columns[0].offset);
        if (key < 1) continue;
        if (!rows.byKey.emplace(key, row.get()).second)
            throw std::runtime_error("key " + std::to_string(key) + " stands twice");
        rows.inOrder.push_back(row.get());
    }
    return rows;
}

void RowTable::ReadText(const std::string& text) {
    Rows rows = read(text);
    m_old.push_back(std::move(m_rows.all));
    m_rows = std::move(rows);
    take(m_rows.inOrder);
    Loaded();
}

bool RowTable::CheckText(const std::string& text, std::string& fault) const {
    try {
        read(text);
        return true;
    } catch (const std::exception& error) {
        fault = error.what();
        return false;
    }
}

const void* RowTable::find(int key) const {
    const auto found = m_rows.byKey.find(key);
    return found == m_rows.byKey.end() ? nullptr : found->second;
}

void CsvConfigManagerBase::InitCSVConfig() {
    const std::string name = TableName(), saved = CSVHelper::SavedPath(name);
    if (const auto text = FileUtils::loadTxtFile(saved)) {
        try {
            ReadText(*text);
            md5 = FileUtils::GetStringMD5(*text);
            return;
        } catch (const std::exception& error) {
            Log::warning("table " + name + ": the saved copy is set aside: " + error.what());
            Files::rename(saved, saved + ".bad");
        }
    }
    const auto text = engine::loadTextAsset("Config/" + name);
    if (!text) return Log::error("table " + name + " : " + name + "not found!!");
    try {
        ReadText(*text);
        md5 = FileUtils::GetStringMD5(*text);
    } catch (const std::exception& error) {
        Log::error("table " + name + ": " + error.what());
    }
}

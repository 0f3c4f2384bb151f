#include "client/config/csv_helper.h"

#include <algorithm>
#include <charconv>
#include <stdexcept>

#include "client/config/config_manager.h"
#include "client/core/file_utils.h"
#include "engine/base/csv.h"
#include "engine/base/format.h"
#include "engine/base/log.h"
#include "engine/files/files.h"

using engine::Files;
using engine::Log;

std::string CSVHelper::NewConfigPath() {
    return Files::persistentFolder() + "/gamedata/config/";
}

static int toInt(std::string_view text) {
    const size_t first = text.find_first_not_of(" \t\r\n"), last = text.find_last_not_of(" \t\r\n");
    if (first == std::string_view::npos) throw std::runtime_error("no number: \"" + std::string(text) + "\"");
    std::string_view digits = text.substr(first, last - first + 1);
    if (digits.size() > 1 && digits[0] == '+') digits.remove_prefix(1);
    int number = 0;
    const auto [rest, error] = std::from_chars(digits.data(), digits.data() + digits.size(), number);
    if (error != std::errc() || rest != digits.data() + digits.size())
        throw std::runtime_error("no number: \"" + std::string(text) + "\"");
    return number;
}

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
            *static_cast<int*>(field) = toInt(cell);
            break;
        case Column::Text:
            *static_cast<std::string*>(field) = cell;
            break;
        case Column::IntList:
            eachPiece(cell,
                      [&](std::string_view one) { static_cast<std::vector<int>*>(field)->push_back(toInt(one)); });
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

std::vector<std::string> CSVHelper::ConvertToArrayData(std::string_view text) {
    if (text.empty()) {
        Log::warning("CSV Array Data is null!");
        return {};
    }
    const auto opened = std::count(text.begin(), text.end(), '{'), closed = std::count(text.begin(), text.end(), '}');
    if (opened == 0 || closed == 0) return {};
    if (text.front() != '{' || text.back() != '}')
        throw std::runtime_error("Array Data Format Error!" + std::string(text));
    if (opened != closed)
        throw std::runtime_error("The '{''s count is not match the '}''s count.Please check Array Data :  " +
                                 std::string(text));
    const std::string_view inner = text.substr(1, text.size() - 2);
    if (inner.starts_with(';')) throw std::runtime_error("Fomat error at Index : 0");

    std::vector<std::string> elements;
    size_t place = 0;
    while (place < inner.size()) {
        const size_t group = inner.find('{', place), end = inner.find(';', place);
        if (group == std::string_view::npos) {
            // After the last group every piece counts, empty ones too.
            elements.emplace_back(inner.substr(place, end == std::string_view::npos ? end : end - place));
            if (end == std::string_view::npos) break;
            place = end + 1;
            if (place == inner.size()) elements.emplace_back();
            continue;
        }
        if (end < group) {
            if (end > place) elements.emplace_back(inner.substr(place, end - place));
            place = end + 1;
            continue;
        }
        size_t last = group;
        for (int depth = 0; last < inner.size(); ++last) {
            if (inner[last] == '{') ++depth;
            if (inner[last] == '}' && --depth == 0) break;
        }
        if (group != place || last == inner.size())
            throw std::runtime_error("Fomat error at Index : " + std::string(inner));
        elements.emplace_back(inner.substr(place, last - place + 1));
        place = last + 2;
    }
    return elements;
}

std::vector<int> CSVHelper::ArrayDataConvertToInt(const std::vector<std::string>& elements) {
    std::vector<int> numbers;
    for (size_t i = 0; i < elements.size(); ++i) {
        try {
            numbers.push_back(toInt(elements[i]));
        } catch (const std::runtime_error&) {
            throw std::runtime_error(engine::format("Index of {0} can't convert to integer, and data is {1}",
                                                    static_cast<int>(i), elements[i]));
        }
    }
    return numbers;
}

std::vector<float> CSVHelper::ArrayDataConvertToFloat(const std::vector<std::string>& elements) {
    std::vector<float> numbers;
    for (size_t i = 0; i < elements.size(); ++i) {
        float number = 0;
        const char* end = elements[i].data() + elements[i].size();
        const auto [rest, error] = std::from_chars(elements[i].data(), end, number);
        if (error != std::errc() || rest != end)
            throw std::runtime_error(engine::format("Index of {0} can't convert to float, and data is {1}",
                                                    static_cast<int>(i), elements[i]));
        numbers.push_back(number);
    }
    return numbers;
}

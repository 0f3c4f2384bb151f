/*
 * Fills row objects from the CSV text of a table, guided by a list of columns that gives each
 * field's header, kind and offset. readRows matches the headers once, then has readCell write each
 * cell straight into the object's memory. makeRowType turns the same column list into a field
 * description that stays valid until the program ends.
 */
#include "common/tables/column.h"

#include <algorithm>
#include <charconv>
#include <deque>
#include <stdexcept>

#include "engine/base/csv.h"

int cellNumber(std::string_view text) {
    const size_t first = text.find_first_not_of(" \t\r\n"), last = text.find_last_not_of(" \t\r\n");
    if (first == std::string_view::npos) throw std::runtime_error("\"" + std::string(text) + "\" is not a number");
    std::string_view digits = text.substr(first, last - first + 1);
    // from_chars doesn't accept a plus sign, so it is removed first. A lone "+" stays and fails
    // below.
    if (digits.size() > 1 && digits[0] == '+') digits.remove_prefix(1);
    int number = 0;
    const auto [rest, error] = std::from_chars(digits.data(), digits.data() + digits.size(), number);
    // Catches numbers too large for an int as well as leftovers, such as the ".5" in "1.5".
    if (error != std::errc() || rest != digits.data() + digits.size())
        throw std::runtime_error("\"" + std::string(text) + "\" is not a number");
    return number;
}

template <class Add>
static void forEachListItem(std::string_view cell, Add add) {
    // Passes on empty items too: "1::2" gives "1", "" and "2". In a list of numbers the empty one
    // makes cellNumber throw.
    for (;;) {
        const size_t end = cell.find(':');
        add(cell.substr(0, end));
        if (end == std::string_view::npos) return;
        cell.remove_prefix(end + 1);
    }
}

static void readCell(const Column& column, void* row, std::string_view cell) {
    // Without this, an empty cell would add one empty item to a text list and throw for numbers.
    if (cell.empty()) return;
    void* field = static_cast<char*>(row) + column.offset;
    switch (column.kind) {
        case Column::Int:
            *static_cast<int*>(field) = cellNumber(cell);
            break;
        case Column::Text:
            *static_cast<std::string*>(field) = cell;
            break;
        case Column::IntList:
            forEachListItem(
                cell, [&](std::string_view one) { static_cast<std::vector<int>*>(field)->push_back(cellNumber(one)); });
            break;
        case Column::TextList:
            forEachListItem(
                cell, [&](std::string_view one) { static_cast<std::vector<std::string>*>(field)->emplace_back(one); });
            break;
    }
}

void readRows(const std::string& text, std::span<const Column> columns, const std::function<void*()>& add) {
    engine::CsvReader reader(text);
    std::vector<std::string> headers;
    if (reader.next()) headers.assign(reader.cells().begin(), reader.cells().end());
    // The position of each column in the file, or -1 if the file doesn't have it.
    std::vector<int> places;
    for (const Column& column : columns) {
        const auto found = std::find(headers.begin(), headers.end(), column.header);
        places.push_back(found == headers.end() ? -1 : static_cast<int>(found - headers.begin()));
    }
    // An empty file ends here too, since it has no headers. `columns` must have at least one
    // entry.
    if (places[0] < 0) throw std::runtime_error("there is no column " + std::string(columns[0].header));
    // Skip the second row: it describes the columns for the designers.
    if (!reader.next()) return;
    while (reader.next()) {
        // The object is added before its cells are read, so a bad cell leaves a partly filled last
        // row behind when the exception ends the reading.
        void* row = add();
        for (size_t i = 0; i < columns.size(); ++i) {
            if (places[i] < 0) continue;
            try {
                readCell(columns[i], row, reader.cells()[static_cast<size_t>(places[i])]);
            } catch (const std::runtime_error& error) {
                throw std::runtime_error("line " + std::to_string(reader.line()) + ", column " + columns[i].header +
                                         ": " + error.what());
            }
        }
    }
}

const engine::RecordType& makeRowType(const char* name, std::span<const Column> columns) {
    // A deque doesn't move its elements when it grows at the end, so references and field pointers
    // handed out earlier stay valid.
    static std::deque<std::vector<engine::Field>> kept;
    static std::deque<engine::RecordType> types;
    std::vector<engine::Field>& fields = kept.emplace_back();
    for (const Column& column : columns) {
        // Must come before the lookup in `kinds`, which has no entry for TextList.
        if (column.kind == Column::TextList) continue;
        const engine::Field::Kind kinds[] = {engine::Field::Int, engine::Field::Text, engine::Field::IntList};
        fields.push_back({column.field, kinds[column.kind], column.offset});
    }
    // The entry without a name marks the end for loops over the fields. It must be added before
    // data() is taken, as push_back can move the array.
    fields.push_back({});
    return types.emplace_back(engine::RecordType{name, fields.data()});
}

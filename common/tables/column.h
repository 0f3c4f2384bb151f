#pragma once

#include <cstddef>
#include <functional>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>
#include <utility>
#include <vector>

#include "engine/base/fields.h"

// A column of a design table, and the field that its cells are read into. Numbers are decimal, and ':' separates the
// items of a list. An empty or missing cell leaves the field unchanged.
struct Column {
    enum Kind { Int, Text, IntList, TextList };

    const char* header;
    Kind kind;
    size_t offset;
    const char* field;
};

template <class T>
constexpr Column::Kind columnKind() {
    if constexpr (std::is_same_v<T, std::string>) return Column::Text;
    if constexpr (std::is_same_v<T, std::vector<int>>) return Column::IntList;
    if constexpr (std::is_same_v<T, std::vector<std::string>>) return Column::TextList;
    static_assert(sizeof(T) == sizeof(int) || !std::is_integral_v<T>);
    return Column::Int;
}

// Describes the fields of a row class for scripts, which access them by name.
const engine::RecordType& makeRowType(const char* name, std::span<const Column> columns);

// Lists the columns of a row class, with the exact header texts of the table. The first one is the key:
//
//     COLUMNS(tipsconfig, COLUMN("ID(k:u)", ID), COLUMN("tips(v:s)", tips))
#define COLUMNS(Type, ...)                                                     \
    using Row = Type;                                                          \
    using Self = Type;                                                         \
    static std::span<const Column> columns() {                                 \
        static constexpr Column all[] = {__VA_ARGS__};                         \
        return all;                                                            \
    }                                                                          \
    static const engine::RecordType& recordType() {                            \
        static const engine::RecordType& type = makeRowType(#Type, columns()); \
        return type;                                                           \
    }
#define COLUMN(header, field)                                                                                        \
    {                                                                                                                \
        header, columnKind<std::remove_reference_t<decltype((std::declval<Row&>().field))>>(), offsetof(Row, field), \
            #field                                                                                                   \
    }

// Reads a table's text. For each row, `add` returns the object to fill. Throws std::runtime_error if the column of the
// key is missing, or if a cell of a number contains anything else.
void readRows(const std::string& text, std::span<const Column> columns, const std::function<void*()>& add);
template <class Row>
std::vector<Row> readRows(const std::string& text) {
    std::vector<std::unique_ptr<Row>> rows;
    readRows(text, Row::columns(), [&] { return rows.emplace_back(std::make_unique<Row>()).get(); });
    std::vector<Row> all;
    all.reserve(rows.size());
    for (const auto& row : rows) all.push_back(std::move(*row));
    return all;
}

// Returns the number in a cell. Allows blanks around it and a plus sign. Throws std::runtime_error for anything else.
int cellNumber(std::string_view text);

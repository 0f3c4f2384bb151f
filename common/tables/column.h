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

// How a cell becomes a field. Numbers are decimal integers, lists are split at ':'. An empty or missing cell leaves the
// field as it is.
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

// The same for scripts, which read a row's fields by their names.
const engine::RecordType& makeRowType(const char* name, std::span<const Column> columns);

// Inside a row: its columns by their exact header texts, the key first.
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

// Fills one row object after another from a table's text; `add` makes the object to fill. Throws std::runtime_error for
// a text that is no such table: one without the key's column, or with something else than a number where one belongs.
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

// A number in a cell: decimal, blanks around it and a plus sign allowed. Throws std::runtime_error for anything else.
int cellNumber(std::string_view text);

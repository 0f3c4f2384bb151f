#pragma once

#include <memory>
#include <span>
#include <string>
#include <type_traits>
#include <utility>
#include <vector>

#include "engine/base/math.h"

namespace engine {
struct Picture;
}

// Reads one field from the files in content/info/, which designers write (docs/content.md):
//
//     ; what follows is a note
//     lineFx    line_mark
//     heroes:   heroID  BulletPrefab
//               20001   shot_wave
//
// A line has a field and its values, or it begins a list of records: first the names of their fields, then a row for
// each record. `-` keeps a field's default value.
struct FieldReader {
    const char* name;
    void (*read)(void* owner, const std::vector<std::string>& words);  // throws std::runtime_error
    // Set only for lists of records: `record` returns the fields of a record, `add` appends a record and returns it.
    std::span<const FieldReader> (*record)() = nullptr;
    void* (*add)(void* owner) = nullptr;
};

namespace info {

using Words = std::vector<std::string>;

int wordIndex(const Words& words, std::span<const char* const> names);
void readValue(const Words& words, int& field);
void readValue(const Words& words, float& field);
void readValue(const Words& words, std::string& field);
void readValue(const Words& words, engine::Vec3& field);                            // 0,1.5,-1
void readValue(const Words& words, std::shared_ptr<const engine::Picture>& field);  // package/name
template <class T>
requires std::is_enum_v<T>
void readValue(const Words& words, T& field) {
    int number = 0;
    // Enums are written as words if their header has enumWords(), else as numbers.
    if constexpr (requires { enumWords(field); })
        number = wordIndex(words, enumWords(field));
    else
        readValue(words, number);
    field = static_cast<T>(number);
}
template <class T>
void readValue(const Words& words, std::vector<T>& field) {
    for (const std::string& word : words) readValue({word}, field.emplace_back());
}

template <class T>
constexpr bool isRecords = false;
template <class T>
requires requires {
    T::infoFields();
}
constexpr bool isRecords<std::vector<T>> = true;

template <class Owner, auto member>
constexpr FieldReader fieldReader(const char* name) {
    using Type = std::remove_cvref_t<decltype(std::declval<Owner&>().*member)>;
    if constexpr (isRecords<Type>)
        return {name, nullptr, &Type::value_type::infoFields,
                [](void* owner) -> void* { return &(static_cast<Owner*>(owner)->*member).emplace_back(); }};
    else
        return {name, [](void* owner, const Words& words) { readValue(words, static_cast<Owner*>(owner)->*member); }};
}

// Skips lines that can't be read, and returns an error message for each.
std::vector<std::string> read(const std::string& text, std::span<const FieldReader> fields, void* owner);
// Reads content/info/<name>.txt, and logs the errors.
void load(const std::string& name, std::span<const FieldReader> fields, void* owner);

}  // namespace info

// Lists the members that are read from a file in content/info/. They have the same names there.
#define INFO_FIELDS(Type, ...)                              \
    using Info = Type;                                      \
    static std::span<const FieldReader> infoFields() {      \
        static constexpr FieldReader all[] = {__VA_ARGS__}; \
        return all;                                         \
    }
#define INFO_FIELD(name) info::fieldReader<Info, &Info::name>(#name)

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

// What designers write in content/info/<class>.txt, and how it becomes an object (docs/content.md):
//
//     ; what follows is a note
//     lineFx    line_mark
//     heroes:   heroID  BulletPrefab
//               20001   shot_wave
//
// A field and its values, or a list of records: first their fields, then a row for each. `-` leaves a field as it is.
struct InfoField {
    const char* name;
    void (*read)(void* owner, const std::vector<std::string>& words);  // throws std::runtime_error
    // Of a list of records.
    std::span<const InfoField> (*record)() = nullptr;
    void* (*add)(void* owner) = nullptr;
};

namespace info {

using Words = std::vector<std::string>;

// Which of the names it is.
int choice(const Words& words, std::span<const char* const> names);
void value(const Words& words, int& field);
void value(const Words& words, float& field);
void value(const Words& words, std::string& field);
void value(const Words& words, engine::Vec3& field);                            // 0,1.5,-1
void value(const Words& words, std::shared_ptr<const engine::Picture>& field);  // package/name
template <class T>
requires std::is_enum_v<T>
void value(const Words& words, T& field) {
    int number = 0;
    // An enum whose header has wordsOf() for it is written in these words, the others as numbers.
    if constexpr (requires { wordsOf(field); })
        number = choice(words, wordsOf(field));
    else
        value(words, number);
    field = static_cast<T>(number);
}
template <class T>
void value(const Words& words, std::vector<T>& field) {
    for (const std::string& word : words) value({word}, field.emplace_back());
}

template <class T>
constexpr bool isRecords = false;
template <class T>
requires requires {
    T::infoFields();
}
constexpr bool isRecords<std::vector<T>> = true;

template <class Owner, auto member>
constexpr InfoField field(const char* name) {
    using Type = std::remove_cvref_t<decltype(std::declval<Owner&>().*member)>;
    if constexpr (isRecords<Type>)
        return {name, nullptr, &Type::value_type::infoFields,
                [](void* owner) -> void* { return &(static_cast<Owner*>(owner)->*member).emplace_back(); }};
    else
        return {name, [](void* owner, const Words& words) { value(words, static_cast<Owner*>(owner)->*member); }};
}

// Gives the lines that can't be read and were left out, each with its fault.
std::vector<std::string> read(const std::string& text, std::span<const InfoField> fields, void* owner);
// From content/info/<name>.txt; its faults stand in the log.
void load(const std::string& name, std::span<const InfoField> fields, void* owner);

}  // namespace info

// Inside a class, with its fields as designers know them.
#define INFO_FIELDS(Type, ...)                            \
    using Info = Type;                                    \
    static std::span<const InfoField> infoFields() {      \
        static constexpr InfoField all[] = {__VA_ARGS__}; \
        return all;                                       \
    }
#define INFO_FIELD(name) info::field<Info, &Info::name>(#name)

#pragma once

#include <cstddef>
#include <cstring>
#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

// A record is a struct that lists its fields in FIELDS, in the order in which messages hold them:
//
//     struct OneItem {
//         int itemId = 0;
//         int count = 0;
//         FIELDS(OneItem, itemId, count)
//     };
//
// FIELDS makes a constant table of the fields, so codecs, scripts and tests can handle any record without knowing its
// class. A field is an int, an enum, a std::string, another record, or a std::vector of ints, strings or records.

namespace engine {

struct RecordType;

constexpr int maxFields = 64;
// Counts the fields in the argument list of FIELDS.
constexpr int countFields(std::string_view names) {
    int count = names.empty() ? 0 : 1;
    for (const char letter : names) count += letter == ',' ? 1 : 0;
    return count;
}

// Functions that access a std::vector of records whose class the caller doesn't know.
struct RecordListFunctions {
    void (*reserve)(void* list, size_t count);
    void* (*append)(void* list);  // returns the new record
    size_t (*count)(const void* list);
    const void* (*at)(const void* list, size_t index);
};

struct Field {
    enum Kind : unsigned char { Int, Text, IntList, TextList, Record, RecordList };

    const char* name = nullptr;  // null marks the end of the table
    Kind kind = Int;
    size_t offset = 0;
    const RecordType& (*record)() = nullptr;    // only for Record and RecordList
    const RecordListFunctions* list = nullptr;  // only for RecordList

    // Returns the value of an Int field. Copies the bytes, because an enum mustn't be accessed through an int&.
    int number(const void* object) const {
        int value = 0;
        std::memcpy(&value, static_cast<const char*>(object) + offset, sizeof value);
        return value;
    }
    void setNumber(void* object, int value) const {
        std::memcpy(static_cast<char*>(object) + offset, &value, sizeof value);
    }
    // Returns a reference to the value of a field that isn't an Int. T must be the field's type.
    template <class T>
    T& valueIn(void* object) const {
        static_assert(!std::is_same_v<T, int>, "use number() for an int field");
        return *reinterpret_cast<T*>(static_cast<char*>(object) + offset);
    }
    template <class T>
    const T& valueIn(const void* object) const {
        static_assert(!std::is_same_v<T, int>, "use number() for an int field");
        return *reinterpret_cast<const T*>(static_cast<const char*>(object) + offset);
    }
};

struct RecordType {
    const char* name;
    const Field* fields;
};

template <class T>
struct RecordList {
    static void reserve(void* list, size_t count) { static_cast<std::vector<T>*>(list)->reserve(count); }
    static void* append(void* list) { return &static_cast<std::vector<T>*>(list)->emplace_back(); }
    static size_t count(const void* list) { return static_cast<const std::vector<T>*>(list)->size(); }
    static const void* at(const void* list, size_t index) {
        return &(*static_cast<const std::vector<T>*>(list))[index];
    }
    static constexpr RecordListFunctions type{&reserve, &append, &count, &at};
};

template <class T>
concept IsRecord = requires {
    T::recordType();
};

template <class T>
struct FieldOf {
    static constexpr Field makeField(const char* name, size_t offset) {
        static_assert(!std::is_enum_v<T> || sizeof(T) == sizeof(int),
                      "an enum in a record must have the size of an int");
        if constexpr (std::is_same_v<T, int> || std::is_enum_v<T>)
            return {name, Field::Int, offset, nullptr};
        else if constexpr (std::is_same_v<T, std::string>)
            return {name, Field::Text, offset, nullptr};
        else {
            static_assert(
                IsRecord<T>,
                "a field must be an int, an enum, a text, a record, or a std::vector of ints, texts or records");
            return {name, Field::Record, offset, &T::recordType};
        }
    }
};
template <>
struct FieldOf<std::vector<int>> {
    static constexpr Field makeField(const char* name, size_t offset) {
        return {name, Field::IntList, offset, nullptr};
    }
};
template <>
struct FieldOf<std::vector<std::string>> {
    static constexpr Field makeField(const char* name, size_t offset) {
        return {name, Field::TextList, offset, nullptr};
    }
};
template <class T>
struct FieldOf<std::vector<T>> {
    static constexpr Field makeField(const char* name, size_t offset) {
        static_assert(IsRecord<T>, "a list in a record must hold ints, texts or records");
        return {name, Field::RecordList, offset, &T::recordType, &RecordList<T>::type};
    }
};

// Lets the codec find a message class by its command id. REGISTER_MESSAGE(Type) registers the class before main(). Use
// it only in source files, because each file that includes a header would register the class again.
struct MessageType {
    MessageType(int command, const RecordType& (*type)(), void* (*make)(), void (*free)(void*));
    const RecordType& (*type)();
    void* (*make)();
    void (*free)(void*);

    // Returns null if no class has this command id.
    static const MessageType* find(int command);
    static std::vector<int> commands();
};

}  // namespace engine

#define REGISTER_MESSAGE(Type)                                                            \
    static const engine::MessageType registered##Type{Type::wCmd, &Type::recordType,      \
                                                      []() -> void* { return new Type; }, \
                                                      [](void* record) { delete static_cast<Type*>(record); }};

#define FIELDS(Type, ...)                                                                                 \
    using Self = Type;                                                                                    \
    static_assert(engine::countFields(#__VA_ARGS__) <= engine::maxFields,                                 \
                  #Type " has more than 64 fields: move some of them into a nested record");              \
    static const engine::RecordType& recordType() {                                                       \
        static constexpr engine::Field fields[] = {__VA_OPT__(FIELDS_EACH(__VA_ARGS__)) engine::Field{}}; \
        static constexpr engine::RecordType type{#Type, fields};                                          \
        return type;                                                                                      \
    }

#define FIELDS_ONE(field) engine::FieldOf<decltype(Self::field)>::makeField(#field, offsetof(Self, field)),
// FIELDS_EACH(a, b) expands to FIELDS_ONE(a) FIELDS_ONE(b). A macro can't call itself, so FIELDS_STEP handles one field
// and leaves the others to the next expansion. FIELDS_EACH causes 64 expansions, enough for 64 fields.
#define FIELDS_AGAIN() FIELDS_STEP
#define FIELDS_NONE
#define FIELDS_STEP(first, ...) FIELDS_ONE(first) __VA_OPT__(FIELDS_AGAIN FIELDS_NONE()(__VA_ARGS__))
#define FIELDS_X1(...) __VA_ARGS__
#define FIELDS_X4(...) FIELDS_X1(FIELDS_X1(FIELDS_X1(FIELDS_X1(__VA_ARGS__))))
#define FIELDS_X16(...) FIELDS_X4(FIELDS_X4(FIELDS_X4(FIELDS_X4(__VA_ARGS__))))
#define FIELDS_EACH(...) FIELDS_X16(FIELDS_X16(FIELDS_X16(FIELDS_STEP(__VA_ARGS__))))

#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace engine {

// A JSON value. Numbers are stored as they were written, so text() returns "5" for the number 5 and for the string "5".
// Objects keep the order of their keys.
class Json {
  public:
    enum class Kind : unsigned char { Null, Bool, Number, Text, Array, Object };
    using Member = std::pair<std::string, Json>;

    Json() = default;
    Json(bool value) : m_kind(Kind::Bool), m_text(value ? "true" : "false") {}
    Json(int value) : m_kind(Kind::Number), m_text(std::to_string(value)) {}
    Json(unsigned value) : m_kind(Kind::Number), m_text(std::to_string(value)) {}
    Json(long value) : m_kind(Kind::Number), m_text(std::to_string(value)) {}
    Json(double value);
    Json(std::string value) : m_kind(Kind::Text), m_text(std::move(value)) {}
    Json(std::string_view value) : m_kind(Kind::Text), m_text(value) {}
    Json(const char* value) : m_kind(Kind::Text), m_text(value) {}
    static Json array();
    static Json object();

    // Parses a JSON text. If it isn't valid, returns a null value and stores the error and its position in `fault`.
    static Json parse(std::string_view text, std::string& fault);
    std::string dump() const;

    Kind kind() const { return m_kind; }
    bool isNull() const { return m_kind == Kind::Null; }
    bool isText() const { return m_kind == Kind::Text; }
    bool isArray() const { return m_kind == Kind::Array; }
    bool isObject() const { return m_kind == Kind::Object; }

    // Returns the text of a string, number or boolean. Empty for other kinds.
    const std::string& text() const { return m_text; }
    // Returns the value of a number, or of a string such as "5". Returns std::nullopt if it isn't a 32-bit integer.
    std::optional<int> toInt() const;

    const std::vector<Json>& items() const { return m_items; }
    const std::vector<Member>& members() const { return m_members; }
    const Json* find(std::string_view key) const;  // null if there is no such key
    void push(Json item) { m_items.push_back(std::move(item)); }
    // Appends a member. Doesn't replace one with the same key, so set each key only once.
    void set(std::string_view key, Json value) { m_members.emplace_back(std::string(key), std::move(value)); }

  private:
    friend class JsonReader;
    void write(std::string& out) const;

    Kind m_kind = Kind::Null;
    std::string m_text;
    std::vector<Json> m_items;
    std::vector<Member> m_members;
};

// Appends a text as a JSON string, quoted and escaped.
void appendJsonString(std::string& out, std::string_view text);

}  // namespace engine

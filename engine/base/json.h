#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace engine {

// A JSON value. Numbers keep the text they were written with, so any scalar reads as text: 5 and "5" alike. Objects
// keep the order of their keys.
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

    // Null, with the place in `fault`, when the text is no JSON.
    static Json parse(std::string_view text, std::string& fault);
    std::string dump() const;

    Kind kind() const { return m_kind; }
    bool isNull() const { return m_kind == Kind::Null; }
    bool isText() const { return m_kind == Kind::Text; }
    bool isArray() const { return m_kind == Kind::Array; }
    bool isObject() const { return m_kind == Kind::Object; }

    // Of a scalar; empty for anything else.
    const std::string& text() const { return m_text; }
    // A whole number of 32 bits, written as a number or as a text; none for anything else.
    std::optional<int> toInt() const;

    const std::vector<Json>& items() const { return m_items; }
    const std::vector<Member>& members() const { return m_members; }
    const Json* find(std::string_view key) const;  // null without such a key
    void push(Json item) { m_items.push_back(std::move(item)); }
    // Behind the others; a key is set once.
    void set(std::string_view key, Json value) { m_members.emplace_back(std::string(key), std::move(value)); }

  private:
    friend class JsonReader;
    void write(std::string& out) const;

    Kind m_kind = Kind::Null;
    std::string m_text;
    std::vector<Json> m_items;
    std::vector<Member> m_members;
};

// Writes a text between quotes, with what JSON wants escaped.
void writeJsonText(std::string& out, std::string_view text);

}  // namespace engine

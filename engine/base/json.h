#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace engine {

// A JSON value. Numbers keep their original spelling, so text() gives the same for 5 and "5". Objects keep the order of
// their keys.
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

    // Returns null if the text isn't valid JSON, with the error and its position in `fault`.
    static Json parse(std::string_view text, std::string& fault);
    std::string dump() const;

    Kind kind() const { return m_kind; }
    bool isNull() const { return m_kind == Kind::Null; }
    bool isText() const { return m_kind == Kind::Text; }
    bool isArray() const { return m_kind == Kind::Array; }
    bool isObject() const { return m_kind == Kind::Object; }

    // The text of a string, number or boolean; empty for anything else.
    const std::string& text() const { return m_text; }
    // The value of a number or of a text such as "5", if it is a 32-bit integer.
    std::optional<int> toInt() const;

    const std::vector<Json>& items() const { return m_items; }
    const std::vector<Member>& members() const { return m_members; }
    const Json* find(std::string_view key) const;  // null without such a key
    void push(Json item) { m_items.push_back(std::move(item)); }
    // Appends a member without looking for the same key, so set each key only once.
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
void writeJsonText(std::string& out, std::string_view text);

}  // namespace engine

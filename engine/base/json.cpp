/*
 * Parses, searches and writes JSON values. Json::parse runs a JsonReader, a recursive parser that
 * moves one pointer through the text and fills in the values in place. Its methods return false at
 * the first problem, and their callers pass that straight up. Numbers stay text until toInt
 * converts them, so dump() writes them as they were read. Writing is recursive too and appends
 * everything to a single string.
 */
#include "engine/base/json.h"

#include <charconv>
#include <cstring>

#include "engine/base/utf.h"

namespace engine {

Json::Json(double value) : m_kind(Kind::Number) {
    char buffer[64];
    m_text.assign(buffer, std::to_chars(buffer, buffer + sizeof buffer, value).ptr);
}

Json Json::array() {
    Json value;
    value.m_kind = Kind::Array;
    return value;
}

Json Json::object() {
    Json value;
    value.m_kind = Kind::Object;
    return value;
}

// Searches from the front, so the first of several equal keys wins. Values that aren't objects
// have no members and give null. The pointer leads into m_members, so a later set() may invalidate
// it.
const Json* Json::find(std::string_view key) const {
    for (const Member& member : m_members)
        if (member.first == key) return &member.second;
    return nullptr;
}

std::optional<int> Json::toInt() const {
    if (m_kind != Kind::Number && m_kind != Kind::Text) return std::nullopt;
    const char* begin = m_text.data();
    const char* end = begin + m_text.size();
    const auto isSpace = [](char c) { return c == ' ' || c == '\t' || c == '\n' || c == '\r'; };
    while (begin < end && isSpace(*begin)) ++begin;
    while (begin < end && isSpace(end[-1])) --end;
    // from_chars accepts '-' but not '+', so a plus is skipped here. "+-5" keeps its plus and is
    // therefore refused.
    if (end - begin > 1 && *begin == '+' && begin[1] != '-') ++begin;
    int number = 0;
    const auto [rest, error] = std::from_chars(begin, end, number);
    // The whole text must be used up, so "5.0" and "1e3" give no integer. Neither does 5000000000,
    // which overflows an int.
    if (error != std::errc() || rest != end) return std::nullopt;
    return number;
}

// Reads one JSON text. It holds only pointers into the text, which must outlive it. Methods that
// read a bracket, quote or number expect m_at to be on its first character.
class JsonReader {
  public:
    explicit JsonReader(std::string_view text)
        : m_begin(text.data()), m_at(text.data()), m_end(text.data() + text.size()) {}

    bool readDocument(Json& value) {
        if (!readValue(value, 0)) return false;
        skipSpaces();
        // In "1 2", the second number is an error at position 2.
        return m_at == m_end || fail("there is more text after the value");
    }

    std::string fault;

  private:
    // Bounds the recursion, so that deeply nested input can't exhaust the stack. The outermost
    // value has depth 0.
    static constexpr int maxDepth = 128;

    // Returns false so that callers can write `return fail(...)`. Keeps the first problem only.
    // The position is a byte offset that starts at 0.
    bool fail(const char* problem) {
        if (fault.empty()) fault = std::string(problem) + " at " + std::to_string(m_at - m_begin);
        return false;
    }
    void skipSpaces() {
        while (m_at < m_end && (*m_at == ' ' || *m_at == '\n' || *m_at == '\r' || *m_at == '\t')) ++m_at;
    }
    // Compares only the length of the literal. In "truex", the "x" is left for the caller, which
    // refuses it.
    bool readLiteral(const char* text) {
        const size_t length = std::strlen(text);
        if (static_cast<size_t>(m_end - m_at) < length || std::memcmp(m_at, text, length) != 0)
            return fail("a value is missing or misspelled");
        m_at += length;
        return true;
    }

    bool readValue(Json& value, int depth) {
        if (depth > maxDepth) return fail("lists or objects are nested too deeply");
        skipSpaces();
        if (m_at == m_end) return fail("the JSON ends before the value");
        switch (*m_at) {
            case '{':
                return readObject(value, depth);
            case '[':
                return readArray(value, depth);
            case '"':
                value.m_kind = Json::Kind::Text;
                return readString(value.m_text);
            case 't':
                value = Json(true);
                return readLiteral("true");
            case 'f':
                value = Json(false);
                return readLiteral("false");
            case 'n':
                // Doesn't touch the value, which is already null because callers pass a newly made
                // one.
                return readLiteral("null");
            default:
                // Anything else ends up here too. A stray letter fails because a digit is missing.
                return readNumber(value);
        }
    }

    bool skipDigits() {
        const char* begin = m_at;
        while (m_at < m_end && *m_at >= '0' && *m_at <= '9') ++m_at;
        return m_at > begin || fail("a digit is missing");
    }

    // Checks the form of the number but doesn't convert it, so neither size nor precision is lost.
    bool readNumber(Json& value) {
        const char* begin = m_at;
        if (*m_at == '-') ++m_at;
        // A leading 0 must stand alone. In "012", reading stops after the 0, and the caller
        // refuses the "1".
        if (m_at < m_end && *m_at == '0')
            ++m_at;
        else if (!skipDigits())
            return false;
        if (m_at < m_end && *m_at == '.') {
            ++m_at;
            if (!skipDigits()) return false;
        }
        if (m_at < m_end && (*m_at == 'e' || *m_at == 'E')) {
            ++m_at;
            if (m_at < m_end && (*m_at == '+' || *m_at == '-')) ++m_at;
            if (!skipDigits()) return false;
        }
        value.m_kind = Json::Kind::Number;
        value.m_text.assign(begin, m_at);
        return true;
    }

    bool readHexCode(char32_t& code) {
        if (m_end - m_at < 4) return fail("a \\u escape needs four hexadecimal digits");
        uint32_t number = 0;
        const auto [rest, error] = std::from_chars(m_at, m_at + 4, number, 16);
        // from_chars stops at the first character that isn't a hex digit, as in "12G4", so the end
        // has to be checked as well.
        if (error != std::errc() || rest != m_at + 4) return fail("a \\u escape needs four hexadecimal digits");
        m_at += 4;
        code = number;
        return true;
    }

    // Reads a text or a key and appends it to `out`. Stretches without escapes are copied in one
    // go. The unsigned cast lets the bytes of UTF-8 characters through; as negative chars they
    // would count as control characters.
    bool readString(std::string& out) {
        ++m_at;
        for (;;) {
            const char* begin = m_at;
            while (m_at < m_end && *m_at != '"' && *m_at != '\\' && static_cast<unsigned char>(*m_at) >= 0x20) ++m_at;
            out.append(begin, m_at);
            if (m_at == m_end) return fail("a text has no closing quote");
            if (*m_at == '"') {
                ++m_at;
                return true;
            }
            if (*m_at != '\\') return fail("a control character in a text isn't escaped");
            if (++m_at == m_end) return fail("a text has no closing quote");
            const char c = *m_at++;
            switch (c) {
                case '"':
                case '\\':
                case '/':
                    out += c;
                    break;
                case 'b':
                    out += '\b';
                    break;
                case 'f':
                    out += '\f';
                    break;
                case 'n':
                    out += '\n';
                    break;
                case 'r':
                    out += '\r';
                    break;
                case 't':
                    out += '\t';
                    break;
                case 'u': {
                    char32_t code = 0, low = 0;
                    if (!readHexCode(code)) return false;
                    if (code >= 0xD800 && code < 0xDC00 && m_end - m_at >= 6 && m_at[0] == '\\' && m_at[1] == 'u') {
                        m_at += 2;
                        if (!readHexCode(low)) return false;
                        if (low < 0xDC00 || low > 0xDFFF) return fail("a \\u escape is half of a surrogate pair");
                        code = 0x10000 + ((code - 0xD800) << 10) + (low - 0xDC00);
                    }
                    // A surrogate without a partner becomes the replacement character U+FFFD, so
                    // the rest of the text can still be read.
                    if (code >= 0xD800 && code < 0xE000) code = 0xFFFD;
                    appendCharacter(out, code);
                    break;
                }
                default:
                    return fail("there is an unknown escape sequence");
            }
        }
    }

    bool readArray(Json& value, int depth) {
        value.m_kind = Json::Kind::Array;
        ++m_at;
        skipSpaces();
        // An empty list is handled first because the loop expects a value after the bracket and
        // after each comma. That is also why "[1,]" is refused.
        if (m_at < m_end && *m_at == ']') {
            ++m_at;
            return true;
        }
        for (;;) {
            // Reads straight into the new item. The reference stays valid because the nested call
            // adds only to the item's own lists.
            if (!readValue(value.m_items.emplace_back(), depth + 1)) return false;
            skipSpaces();
            if (m_at == m_end) return fail("a list has no closing bracket");
            const char c = *m_at++;
            if (c == ']') return true;
            if (c != ',') return fail("a comma is missing");
        }
    }

    bool readObject(Json& value, int depth) {
        value.m_kind = Json::Kind::Object;
        ++m_at;
        skipSpaces();
        if (m_at < m_end && *m_at == '}') {
            ++m_at;
            return true;
        }
        for (;;) {
            skipSpaces();
            if (m_at == m_end || *m_at != '"') return fail("a key in quotes is missing");
            // Equal keys aren't merged: each becomes a member, in the order of the text.
            Json::Member& member = value.m_members.emplace_back();
            if (!readString(member.first)) return false;
            skipSpaces();
            if (m_at == m_end || *m_at++ != ':') return fail("a colon is missing after a key");
            if (!readValue(member.second, depth + 1)) return false;
            skipSpaces();
            if (m_at == m_end) return fail("an object has no closing brace");
            const char c = *m_at++;
            if (c == '}') return true;
            if (c != ',') return fail("a comma is missing");
        }
    }

    const char* m_begin;
    const char* m_at;
    const char* m_end;
};

// A failed parse and the JSON text "null" both return a null value. Only `fault` tells them apart:
// it is empty after success. Values read before an error are discarded.
Json Json::parse(std::string_view text, std::string& fault) {
    JsonReader reader(text);
    Json value;
    fault.clear();
    if (reader.readDocument(value)) return value;
    fault = reader.fault;
    return {};
}

void appendJsonString(std::string& out, std::string_view text) {
    out += '"';
    for (const char c : text) {
        switch (c) {
            case '"':
                out += "\\\"";
                break;
            case '\\':
                out += "\\\\";
                break;
            case '\n':
                out += "\\n";
                break;
            case '\r':
                out += "\\r";
                break;
            case '\t':
                out += "\\t";
                break;
            default:
                if (static_cast<unsigned char>(c) < 0x20) {
                    out += "\\u00";
                    out += "0123456789abcdef"[c >> 4];
                    out += "0123456789abcdef"[c & 15];
                } else {
                    out += c;
                }
        }
    }
    out += '"';
}

void Json::write(std::string& out) const {
    switch (m_kind) {
        case Kind::Null:
            out += "null";
            break;
        case Kind::Bool:
        case Kind::Number:
            // These kinds store their text in JSON form, so it needs no quotes or escapes.
            out += m_text;
            break;
        case Kind::Text:
            appendJsonString(out, m_text);
            break;
        case Kind::Array:
            out += '[';
            for (const Json& item : m_items) {
                // Comparing addresses finds the first item, which gets no comma before it.
                if (&item != &m_items.front()) out += ',';
                item.write(out);
            }
            out += ']';
            break;
        case Kind::Object:
            out += '{';
            for (const Member& member : m_members) {
                if (&member != &m_members.front()) out += ',';
                appendJsonString(out, member.first);
                out += ':';
                member.second.write(out);
            }
            out += '}';
            break;
    }
}

std::string Json::dump() const {
    std::string out;
    write(out);
    return out;
}

}  // namespace engine

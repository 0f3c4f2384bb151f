#pragma once

#include <initializer_list>
#include <string>
#include <string_view>
#include <type_traits>

namespace engine {

// An argument of format(): a text, an integer or a floating-point number.
class FormatValue {
  public:
    template <class T>
    requires std::is_integral_v<T> FormatValue(T value)
        : m_kind(Whole), m_bytes(sizeof(T)), m_whole(static_cast<long long>(value)) {}
    template <class T>
    requires std::is_floating_point_v<T> FormatValue(T value)
        : m_kind(Fraction), m_fraction(static_cast<double>(value)) {}
    FormatValue(std::string_view value) : m_kind(Text), m_text(value) {}
    FormatValue(const std::string& value) : m_kind(Text), m_text(value) {}
    FormatValue(const char* value) : m_kind(Text), m_text(value ? value : "") {}

    // Formats the value by a specifier: "D2" gives at least 2 digits, "F1" 1 decimal, "N0" grouped thousands, "P1" a
    // percentage, "X8" hex digits. Other specifiers are masks, such as "00", "0.00" or "+#;-#;0". An empty specifier
    // gives the plain value.
    std::string toText(std::string_view specifier) const;

  private:
    enum Kind { Text, Whole, Fraction } m_kind;
    size_t m_bytes = 8;  // size of the integer's type: in hex, -1 has 8 digits as an int, 16 as a long long
    std::string_view m_text;
    long long m_whole = 0;
    double m_fraction = 0;
};

std::string formatValues(std::string_view pattern, std::initializer_list<FormatValue> values);

// Fills in a pattern: format("{0:00}:{1:00}", 1, 5) returns "01:05". Write {{ and }} for literal braces. Patterns come
// from data tables, so a wrong placeholder isn't an error: it stays in the text. The result doesn't depend on the
// system's locale. Halves are rounded to even.
template <class... Args>
std::string format(std::string_view pattern, const Args&... args) {
    return formatValues(pattern, {FormatValue(args)...});
}

}  // namespace engine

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

    // Formats the value by a specifier such as "00", "D2", "N0", "F1", "0.00", "P1", "X8" or "+#;-#;0". An empty one
    // gives the plain value.
    std::string shown(std::string_view specifier) const;

  private:
    enum Kind { Text, Whole, Fraction } m_kind;
    size_t m_bytes = 8;  // size of the integer's type, which limits the hex digits of negative numbers
    std::string_view m_text;
    long long m_whole = 0;
    double m_fraction = 0;
};

std::string formatValues(std::string_view pattern, std::initializer_list<FormatValue> values);

// Fills in a pattern: format("{0:00}:{1:00}", 1, 5) is "01:05". Literal braces are doubled. Patterns come from tables,
// so a malformed placeholder, or one without a value, is no error but stays as it is. The result doesn't depend on the
// system's locale; halves are rounded to even.
template <class... Args>
std::string format(std::string_view pattern, const Args&... args) {
    return formatValues(pattern, {FormatValue(args)...});
}

// Parses a number with group separators, such as "12,000"; 0 for anything else.
long long parseGrouped(std::string_view text);

}  // namespace engine

#pragma once

#include <initializer_list>
#include <string>
#include <string_view>
#include <type_traits>

namespace engine {

// A value for format(): a text, a whole number or a fraction.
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

    // By a specifier such as "00", "D2", "N0", "F1", "0.00", "P1", "X8" or "+#;-#;0"; empty: the plain form.
    std::string shown(std::string_view specifier) const;

  private:
    enum Kind { Text, Whole, Fraction } m_kind;
    size_t m_bytes = 8;  // of a whole number, for its hexadecimal form
    std::string_view m_text;
    long long m_whole = 0;
    double m_fraction = 0;
};

std::string formatValues(std::string_view pattern, std::initializer_list<FormatValue> values);

// Fills a pattern: format("{0:00}:{1:00}", 1, 5) is "01:05". Braces are written twice. A place without a value, or a
// broken pattern, stays as it is: patterns come from tables. The system's locale plays no part; halves round to even.
template <class... Args>
std::string format(std::string_view pattern, const Args&... args) {
    return formatValues(pattern, {FormatValue(args)...});
}

// "12,000" as a number; 0 for anything else.
long long parseGrouped(std::string_view text);

}  // namespace engine

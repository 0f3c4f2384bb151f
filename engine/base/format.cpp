/*
 * Turns values into text by short specifiers and fills them into patterns. formatValues scans a
 * pattern, copies its literal text and hands the specifier of each valid placeholder to
 * FormatValue::toText. That tries the letter formats first and treats other specifiers as masks.
 * Fixed decimals come from toFixed in both cases, and commas, padding and the minus sign are added
 * afterwards to the finished digits.
 */
#include "engine/base/format.h"

#include <algorithm>
#include <cctype>
#include <charconv>
#include <cmath>
#include <cstdlib>

namespace engine {

// Adds the minus sign, unless all digits are 0. A small negative number may be rounded to "0", and "-0" looks wrong.
static std::string addMinus(bool negative, const std::string& digits) {
    return negative && digits.find_first_of("123456789") != std::string::npos ? "-" + digits : digits;
}

// Formats with a fixed number of decimals. Rounds the exact binary value, halves to even.
static std::string toFixed(double value, int decimals) {
    // The largest double has 309 digits before the point, so 99 decimals still fit. If a mask asks
    // for more than the buffer holds, to_chars reports an error and the result is "0".
    char buffer[500];
    // Converts without the sign, so that addMinus can judge the rounded digits: -0.04 with 1
    // decimal gives "0.0".
    const auto [end, error] =
        std::to_chars(buffer, buffer + sizeof buffer, std::abs(value), std::chars_format::fixed, decimals);
    return error == std::errc() ? addMinus(value < 0, std::string(buffer, end)) : "0";
}

static std::string groupThousands(std::string number) {
    const size_t begin = number.starts_with('-') ? 1 : 0;
    size_t end = std::min(number.find('.'), number.size());
    // Works from right to left, so an inserted comma doesn't shift the places still to come.
    // "-1234567.5" becomes "-1234,567.5", then "-1,234,567.5". The strict comparison keeps "123"
    // from getting a comma in front.
    while (end > begin + 3) {
        end -= 3;
        number.insert(end, 1, ',');
    }
    return number;
}

// Formats by a mask. '0' always shows a digit, '#' leaves out a needless 0, ',' groups thousands.
static std::string formatByMask(double value, std::string_view mask) {
    const size_t dot = mask.find('.');
    const std::string_view whole = mask.substr(0, dot);
    const std::string_view rest = dot == std::string_view::npos ? std::string_view() : mask.substr(dot + 1);
    const auto isDigit = [](char c) { return c == '0' || c == '#'; };
    const int maxDecimals = static_cast<int>(std::count_if(rest.begin(), rest.end(), isDigit));
    const int minDecimals = static_cast<int>(std::count(rest.begin(), rest.end(), '0'));
    // The sign is dropped here. toText adds it or chooses a mask that contains it.
    std::string digits = toFixed(std::abs(value), maxDecimals);
    // Only decimals marked '#' may go. With "0.0#", 1.5 is first "1.50", then "1.5". With "0.##",
    // 2 ends as "2.", and the next line removes the point.
    for (int spare = maxDecimals - minDecimals; spare > 0 && digits.ends_with('0'); --spare) digits.pop_back();
    if (digits.ends_with('.')) digits.pop_back();

    const size_t point = std::min(digits.find('.'), digits.size());
    std::string before = digits.substr(0, point);
    const size_t zeros = static_cast<size_t>(std::count(whole.begin(), whole.end(), '0'));
    // Without a '0' before the point, 0.5 in "#.##" gives ".5".
    if (before == "0" && zeros == 0) before.clear();
    // Padding comes before grouping, so that the added zeros are grouped too: 7 in "0,000" gives
    // "0007", then "0,007".
    if (before.size() < zeros) before.insert(0, zeros - before.size(), '0');
    if (whole.find(',') != std::string_view::npos) before = groupThousands(before);

    const size_t first = mask.find_first_of("0#"), last = mask.find_last_of("0#");
    // A mask without digit places is plain text and is returned as it is.
    if (first == std::string_view::npos) return std::string(mask);
    return std::string(mask.substr(0, first)) + before + digits.substr(point) + std::string(mask.substr(last + 1));
}

std::string FormatValue::toText(std::string_view specifier) const {
    if (m_kind == Text) return std::string(m_text);
    // A double holds integers exactly only up to 2^53, so the cases below use m_whole where they
    // can.
    const double value = m_kind == Whole ? static_cast<double>(m_whole) : m_fraction;
    if (specifier.empty()) {
        if (m_kind == Whole) return std::to_string(m_whole);
        char buffer[64];
        const auto [end, error] = std::to_chars(buffer, buffer + sizeof buffer, m_fraction);
        return std::string(buffer, end);
    }
    const char letter = static_cast<char>(std::toupper(static_cast<unsigned char>(specifier[0])));
    // from_chars leaves this at -1 if no number follows the letter. Then D and X don't pad, and F,
    // N and P use 2 decimals.
    int precision = -1;
    const char* digits = specifier.data() + 1;
    const auto [rest, error] = std::from_chars(digits, specifier.data() + specifier.size(), precision);
    // A letter counts as a format only if nothing but a number follows it. "F1" is one, "F1x" is a
    // mask.
    const bool standard =
        std::isalpha(static_cast<unsigned char>(specifier[0])) &&
        (specifier.size() == 1 || (error == std::errc() && rest == specifier.data() + specifier.size()));
    if (standard && precision <= 99) {
        switch (letter) {
            case 'D': {
                const long long whole = m_kind == Whole ? m_whole : std::llrint(value);
                std::string text = std::to_string(whole);
                // Takes off the minus so that the padding counts digits only: -5 with "D3" gives
                // "-005".
                if (whole < 0) text.erase(0, 1);
                if (static_cast<int>(text.size()) < precision)
                    text.insert(0, static_cast<size_t>(precision) - text.size(), '0');
                return addMinus(whole < 0, text);
            }
            case 'X': {
                char buffer[32];
                auto number = static_cast<unsigned long long>(m_kind == Whole ? m_whole : std::llrint(value));
                // Cuts the sign extension down to the integer's own size. Eight bytes are left out
                // because shifting by 64 bits is undefined.
                if (m_bytes < 8) number &= (1ULL << 8 * m_bytes) - 1;
                const auto [end, bad] = std::to_chars(buffer, buffer + sizeof buffer, number, 16);
                std::string text(buffer, end);
                if (specifier[0] == 'X')
                    std::transform(text.begin(), text.end(), text.begin(),
                                   [](unsigned char c) { return std::toupper(c); });
                if (static_cast<int>(text.size()) < precision)
                    text.insert(0, static_cast<size_t>(precision) - text.size(), '0');
                return text;
            }
            case 'F':
                return toFixed(value, precision < 0 ? 2 : precision);
            case 'N':
                // Integers without decimals skip the double, which would round large ones.
                return groupThousands(m_kind == Whole && precision == 0
                                          ? std::to_string(m_whole)
                                          : toFixed(value, precision < 0 ? 2 : precision));
            case 'P':
                return groupThousands(toFixed(value * 100, precision < 0 ? 2 : precision)) + "%";
            default:
                break;
        }
    }
    // The specifier is a mask. It may also hold two or three masks, separated by ';': the first for positive numbers,
    // the second for negative ones, the third for 0.
    const size_t first = specifier.find(';');
    if (first == std::string_view::npos) return addMinus(value < 0, formatByMask(value, specifier));
    const size_t second = specifier.find(';', first + 1);
    if (value == 0 && second != std::string_view::npos) return formatByMask(value, specifier.substr(second + 1));
    // With only two masks, `second` is npos and substr stops at the end of the specifier. With
    // "+#;-#;0", 5 gives "+5", -5 gives "-5" and 0 gives "0".
    return formatByMask(value,
                        value < 0 ? specifier.substr(first + 1, second - first - 1) : specifier.substr(0, first));
}

std::string formatValues(std::string_view pattern, std::initializer_list<FormatValue> values) {
    std::string result;
    result.reserve(pattern.size() + 16);
    for (size_t i = 0; i < pattern.size(); ++i) {
        const char c = pattern[i];
        // Must come before the search for placeholders, so that "{{0}}" gives "{0}".
        if ((c == '{' || c == '}') && i + 1 < pattern.size() && pattern[i + 1] == c) {
            result += c;
            ++i;
            continue;
        }
        const size_t end = c == '{' ? pattern.find('}', i) : std::string_view::npos;
        if (end == std::string_view::npos) {
            result += c;
            continue;
        }
        const std::string_view placeholder = pattern.substr(i + 1, end - i - 1);
        size_t index = 0;
        const auto [rest, error] = std::from_chars(placeholder.data(), placeholder.data() + placeholder.size(), index);
        const std::string_view specifier = placeholder.substr(static_cast<size_t>(rest - placeholder.data()));
        if (error != std::errc() || index >= values.size() || (!specifier.empty() && specifier[0] != ':')) {
            // Copies only the brace. The scan goes on right after it, so the rest of a wrong
            // placeholder appears unchanged.
            result += c;
            continue;
        }
        result += values.begin()[index].toText(specifier.empty() ? specifier : specifier.substr(1));
        // Continues after the closing brace. Inserted text isn't scanned again, so braces in a
        // value stay as they are.
        i = end;
    }
    return result;
}

}  // namespace engine

/*
 * Edits texts and writes numbers in buffers that the caller owns, without changing their length,
 * and parses lists of numbers. The number writers build on each other: the whole part goes through
 * long2Chars, which returns the positions it used, and writeFraction continues from there with the
 * point and the decimals. The second half offers these functions to scripts, with a UTF-16 string
 * as the buffer.
 */
#include "client/core/string_utils.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <utility>

#include "client/core/for_scripts.h"
#include "engine/base/utf.h"

void StringUtils::clearChars(Chars buffer) {
    std::ranges::fill(buffer, u'\0');
}

void StringUtils::copyChars(Chars buffer, std::u16string_view source) {
    if (buffer.size() == source.size()) std::ranges::copy(source, buffer.begin());
}

int StringUtils::getLength(Chars buffer) {
    return static_cast<int>(buffer.size()) - static_cast<int>(std::ranges::count(buffer, u'\0'));
}

// Tells whether `length` positions from startPos on lie inside the buffer. The length is compared
// before the subtraction, which could otherwise wrap. In a buffer of 8, a text of 3 may start at 0
// to 5.
static bool fits(StringUtils::Chars buffer, int startPos, size_t length) {
    return startPos >= 0 && length <= buffer.size() && static_cast<size_t>(startPos) <= buffer.size() - length;
}

void StringUtils::replaceChars(Chars buffer, std::u16string_view text, int startPos) {
    if (fits(buffer, startPos, text.size())) std::ranges::copy(text, buffer.begin() + startPos);
}

void StringUtils::moveChars(Chars buffer, int offset) {
    if (offset < 1) return;
    const auto step = static_cast<size_t>(offset);
    // Going from the end, each character lands on a position that has already been vacated. The
    // last character is also the first to hit the end, so either the whole text moves or nothing
    // does: in a buffer of 4, "12" can move by 2, but not by 3.
    for (size_t i = buffer.size(); i-- > 0;) {
        if (buffer[i] == 0) continue;
        if (i + step >= buffer.size()) return;
        buffer[i + step] = std::exchange(buffer[i], u'\0');
    }
}

bool StringUtils::compareChars(Chars buffer, std::u16string_view text) {
    // The whole buffer is compared, including its empty positions. A shorter text therefore never
    // matches, while a longer one only needs to begin with the buffer's content.
    return text.size() >= buffer.size() && std::ranges::equal(buffer, text.substr(0, buffer.size()));
}

void StringUtils::reverse(Chars buffer, int length) {
    int left = 0, right = std::min(length, static_cast<int>(buffer.size())) - 1;
    const auto at = [&](int place) -> char16_t& { return buffer[static_cast<size_t>(place)]; };
    // Empty positions are skipped from both sides, and only pairs of characters are swapped: 1,
    // empty, 2, 3 becomes 3, empty, 2, 1.
    while (left < right) {
        if (at(left) == 0)
            ++left;
        else if (at(right) == 0)
            --right;
        else
            std::swap(at(left++), at(right--));
    }
}

int StringUtils::long2Chars(int64_t value, int startPos, int length, Chars buffer) {
    const bool negative = value < 0;
    // Negating as an unsigned number also works for the lowest int64_t, whose positive counterpart
    // doesn't fit into the signed type.
    uint64_t rest = negative ? 0 - static_cast<uint64_t>(value) : static_cast<uint64_t>(value);
    if (length == 0)
        for (uint64_t left = rest; left > 0; left /= 10) ++length;
    // The minus sign takes a position of its own, in addition to the digits.
    const int places = length + negative;
    if (length < 1 || !fits(buffer, startPos, static_cast<size_t>(places))) return 0;
    if (negative) buffer[static_cast<size_t>(startPos)] = u'-';
    // Digits are written from the last one backwards, until `length` is used up. With length 4,
    // -42 becomes "-0042"; with length 3, 12345 becomes "345".
    for (int i = places - 1; i >= negative; --i, rest /= 10)
        buffer[static_cast<size_t>(startPos + i)] = static_cast<char16_t>(u'0' + rest % 10);
    return places;
}

int StringUtils::int2Chars(int value, int startPos, int length, Chars buffer) {
    return long2Chars(value, startPos, length, buffer);
}

// Writes the point at `at` and `keep` digits after it, at most 15. Passing `keep` as the length
// preserves leading zeros: 3.0625 with 3 decimals gives 62.5, cut to 62 and written as ".062".
static void writeFraction(double value, int keep, int at, StringUtils::Chars buffer) {
    constexpr int most = 15;
    keep = std::min(keep, most);
    if (keep < 1 || !fits(buffer, at, static_cast<size_t>(keep) + 1)) return;
    buffer[static_cast<size_t>(at)] = u'.';
    const double fraction = std::abs(value - std::trunc(value)) * std::pow(10, keep);
    StringUtils::long2Chars(static_cast<int64_t>(fraction), at + 1, keep, buffer);
}

void StringUtils::float2Chars(float value, int keep, Chars buffer) {
    // Converting a number outside the range of int would be undefined. Such numbers, infinities
    // and NaN leave the buffer as it was.
    if (!std::isfinite(value) || std::abs(value) >= 0x1p31f) return;
    const int whole = static_cast<int>(value);
    // A length of 0 would write nothing for a whole part of 0, so one digit is requested then:
    // 0.25 begins with "0".
    writeFraction(value, keep, int2Chars(whole, 0, whole == 0 ? 1 : 0, buffer), buffer);
}

void StringUtils::double2Chars(double value, int keep, Chars buffer) {
    if (!std::isfinite(value) || std::abs(value) >= 0x1p63) return;
    writeFraction(value, keep, long2Chars(static_cast<int64_t>(value), 0, 0, buffer), buffer);
}

// Takes the parts before and after the point as two whole numbers: 12 and 34 with 2 decimals give
// "12.34".
void StringUtils::int2CharsAsFloat(int left, int right, int keep, Chars buffer) {
    const int point = int2Chars(left, 0, 0, buffer);
    if (keep < 1 || !fits(buffer, point, 1)) return;
    buffer[static_cast<size_t>(point)] = u'.';
    while (right > std::pow(10, keep)) right /= 10;
    int2Chars(right, point + 1, 0, buffer);
}

template <class T>
static std::vector<T> parseNumbers(std::string_view text, std::string_view separator) {
    // Each separator starts another piece, even at the end of the text: "1#2#" gives 1, 2, 0, and
    // an empty text gives a single 0.
    std::vector<T> numbers;
    for (size_t at = 0; at <= text.size();) {
        const size_t end = separator.empty() ? text.size() : std::min(text.find(separator, at), text.size());
        const std::string_view piece = text.substr(at, end - at);
        T number{};
        const auto read = std::from_chars(piece.data(), piece.data() + piece.size(), number);
        // The number must fill the whole piece, so "12a" and " 5" both give 0.
        numbers.push_back(read.ec == std::errc() && read.ptr == piece.data() + piece.size() ? number : T{});
        // Moving on by at least 1 ends the loop when the separator is empty and the whole text is
        // one piece.
        at = end + std::max<size_t>(separator.size(), 1);
    }
    return numbers;
}

std::vector<int> StringUtils::ParseStringToIntArr(std::string_view text, std::string_view separator) {
    return parseNumbers<int>(text, separator);
}
std::vector<float> StringUtils::ParseStringToFloatArr(std::string_view text, std::string_view separator) {
    return parseNumbers<float>(text, separator);
}

// Buffers for scripts. They are created by newChars() and converted to texts by toText().
using Chars = std::u16string;

// An argument that may be a text or another buffer.
struct TextOrChars : Chars {};
template <>
struct engine::ScriptConverter<TextOrChars> {
    static void push(lua_State* state, const TextOrChars& value) { ScriptStack::pushText(state, fromUtf16(value)); }
    // Looks for a buffer first and otherwise reads a text. The result is a copy, so a script may
    // pass the same buffer as source and target.
    static TextOrChars* read(lua_State* state, int index, ScriptTemporaries& keep) {
        const Chars* buffer = ScriptConverter<Chars>::find(state, index);
        return keep.make<TextOrChars>(TextOrChars{buffer ? *buffer : toUtf16(ScriptStack::readText(state, index))});
    }
};

OFFER_AS("StringUtils::newChars", [](int length) {
    // Clamping turns a negative length into an empty buffer, instead of a huge unsigned size.
    constexpr int most = 1 << 16;
    return std::make_shared<Chars>(static_cast<size_t>(std::clamp(length, 0, most)), u'\0');
});
OFFER_AS("StringUtils::toText", [](const Chars& chars) {
    // Empty positions are removed from a copy, because the buffer itself must keep its length.
    Chars filled = chars;
    std::erase(filled, u'\0');
    return engine::fromUtf16(filled);
});
OFFER_AS("StringUtils::clearChars", [](Chars& chars) { StringUtils::clearChars(chars); });
OFFER_AS("StringUtils::getLength", [](Chars& chars) { return StringUtils::getLength(chars); });
OFFER_AS("StringUtils::copyChars",
         [](Chars& chars, const TextOrChars& source) { StringUtils::copyChars(chars, source); });
OFFER_AS("StringUtils::replaceChars", [](Chars& chars, const TextOrChars& letters, int startPos) {
    StringUtils::replaceChars(chars, letters, startPos);
});
OFFER_AS("StringUtils::compareChars",
         [](Chars& chars, const TextOrChars& letters) { return StringUtils::compareChars(chars, letters); });
OFFER_AS("StringUtils::moveChars", [](Chars& chars, int offset) { StringUtils::moveChars(chars, offset); });
OFFER_AS("StringUtils::reverse", [](Chars& chars, int length) { StringUtils::reverse(chars, length); });
// Writes into the script's own buffer. Adding the result to startPos gives the position for the
// next text.
OFFER_AS("StringUtils::int2Chars", [](int value, int startPos, int length, Chars& chars) {
    return StringUtils::int2Chars(value, startPos, length, chars);
});
OFFER_AS("StringUtils::long2Chars", [](int64_t value, int startPos, int length, Chars& chars) {
    return StringUtils::long2Chars(value, startPos, length, chars);
});
OFFER_AS("StringUtils::float2Chars",
         [](float value, int keep, Chars& chars) { StringUtils::float2Chars(value, keep, chars); });
OFFER_AS("StringUtils::double2Chars",
         [](double value, int keep, Chars& chars) { StringUtils::double2Chars(value, keep, chars); });
OFFER_AS("StringUtils::int2CharsAsFloat",
         [](int left, int right, int keep, Chars& chars) { StringUtils::int2CharsAsFloat(left, right, keep, chars); });
OFFER(StringUtils::ParseStringToIntArr);
OFFER(StringUtils::ParseStringToFloatArr);
OFFER_VALUE(StringUtils::SPLIT_PARAM);
OFFER_VALUE(StringUtils::SPLIT_HASH);
OFFER_VALUE(StringUtils::SPLIT_UNDER_DASH);

/*
 * Checks functions that write text into a character buffer of fixed size, and the lenient parsing
 * of number lists. The write cases share one table: a case gets a fresh buffer of eight nulls,
 * writes into it, and the whole buffer is compared, so stray characters are noticed too.
 */
#include "client/core/string_utils.h"

#include <functional>
#include <string>

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace {

using Chars = StringUtils::Chars;

struct WriteCase {
    const char* name;
    std::function<void(Chars)> write;
    std::string expected;  // "_" stands for a null character
    friend void PrintTo(const WriteCase& one, std::ostream* out) { *out << one.name; }
};

// Makes nulls visible as "_". The cast is enough only because the cases use plain ASCII.
std::string asText(const std::u16string& buffer) {
    std::string text;
    for (const char16_t one : buffer) text += one == 0 ? '_' : static_cast<char>(one);
    return text;
}

TEST(StringUtils, WritesNumbersOnlyIfTheyFit) {
    const auto set = [](std::u16string text) {
        // The text is captured by value, because the returned function runs after this call has
        // ended.
        return [text](Chars to) {
            std::ranges::transform(text, to.begin(), [](char16_t c) { return c == u'_' ? u'\0' : c; });
        };
    };
    // int2Chars() takes the number, the start and the count of digits. -42 with four digits needs
    // five places: from 3 it just fills the buffer, from 4 it would need a ninth, so nothing is
    // written. The count also cuts: the smallest int keeps its last five digits, 83648. Moving and
    // replacing follow the same rule of all or nothing. Decimals are cut, not rounded: 7.5 without
    // decimals gives 7, and 12 with 345 gives 12.34.
    const std::vector<WriteCase> cases = {
        {"nothing for 0", [](Chars to) { StringUtils::int2Chars(0, 0, 0, to); }, "________"},
        {"0 in two places", [](Chars to) { StringUtils::int2Chars(0, 0, 2, to); }, "00______"},
        {"negative", [](Chars to) { StringUtils::int2Chars(-42, 3, 0, to); }, "___-42__"},
        {"filled up", [](Chars to) { StringUtils::int2Chars(-42, 3, 4, to); }, "___-0042"},
        {"too long", [](Chars to) { StringUtils::int2Chars(-42, 4, 4, to); }, "________"},
        {"before the start", [](Chars to) { StringUtils::int2Chars(5, -1, 0, to); }, "________"},
        {"smallest", [](Chars to) { StringUtils::int2Chars(INT32_MIN, 0, 5, to); }, "-83648__"},
        {"float", [](Chars to) { StringUtils::float2Chars(3.14159f, 2, to); }, "3.14____"},
        {"negative float", [](Chars to) { StringUtils::float2Chars(-1.25f, 2, to); }, "-1.25___"},
        {"whole float", [](Chars to) { StringUtils::float2Chars(7.5f, 0, to); }, "7_______"},
        {"small double", [](Chars to) { StringUtils::double2Chars(0.25, 2, to); }, ".25_____"},
        {"no number", [](Chars to) { StringUtils::float2Chars(1e30f, 2, to); }, "________"},
        {"two parts", [](Chars to) { StringUtils::int2CharsAsFloat(12, 345, 2, to); }, "12.34___"},
        {"two parts, negative", [](Chars to) { StringUtils::int2CharsAsFloat(-3, 25, 2, to); }, "-3.25___"},
        {"reversed", [&](Chars to) { set(u"ab_c____")(to), StringUtils::reverse(to, 4); }, "cb_a____"},
        {"reversed beyond", [&](Chars to) { set(u"ab______")(to), StringUtils::reverse(to, 99); }, "ba______"},
        {"moved", [&](Chars to) { set(u"ab______")(to), StringUtils::moveChars(to, 6); }, "______ab"},
        {"not moved", [&](Chars to) { set(u"abc_____")(to), StringUtils::moveChars(to, 6); }, "abc_____"},
        {"replaced", [&](Chars to) { set(u"abcdefgh")(to), StringUtils::replaceChars(to, u"xyz", 5); }, "abcdexyz"},
        {"not replaced", [&](Chars to) { set(u"abcdefgh")(to), StringUtils::replaceChars(to, u"xyz", 6); }, "abcdefgh"},
    };
    for (const WriteCase& one : cases) {
        std::u16string buffer(8, u'\0');
        one.write(buffer);
        EXPECT_EQ(asText(buffer), one.expected) << one.name;
    }
}

TEST(StringUtils, ParsesListsOfNumbers) {
    // A part that is no number becomes 0 and keeps its place, while
    // Helper::StringParseToIntArray() throws for it.
    EXPECT_THAT(StringUtils::ParseStringToIntArr("1#x#3", StringUtils::SPLIT_HASH), testing::ElementsAre(1, 0, 3));
    EXPECT_THAT(StringUtils::ParseStringToIntArr("1#", "#"), testing::ElementsAre(1, 0));
    // The separator may be longer than one character.
    EXPECT_THAT(StringUtils::ParseStringToFloatArr("1.5__-2", "__"), testing::ElementsAre(1.5f, -2.f));
}

}  // namespace

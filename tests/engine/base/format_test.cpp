/*
 * Pins down the results of the text and number helpers: formatting, MD5, Base64, UTF-8 and random
 * numbers. The tests are independent of each other and mostly compare tables of inputs with exact
 * results. Only the random numbers depend on a state, which their test sets with seedRandom before
 * it compares.
 */
#include "engine/base/format.h"

#include <climits>

#include "engine/base/hash.h"
#include "engine/base/random.h"
#include "engine/base/utf.h"

#include <gtest/gtest.h>

using engine::format;

namespace {

TEST(Format, ReplacesPlaceholders) {
    // 9007199254740993 is 2^53 + 1, which a double can't hold, so whole numbers must not be
    // converted to one. LLONG_MIN has no positive counterpart, so negating it would overflow. A
    // negative value that is rounded to zero loses its sign.
    const struct {
        std::string shown, expected;
    } cases[] = {
        {format("{0:00}:{1:00}", 1, 65), "01:65"},
        {format("{1}{0}{1}", "a", std::string("b")), "bab"},
        {format("{0:D2} {0:D5} {1:D3}", 7, -7), "07 00007 -007"},
        {format("{0:N0} {1:N0} {2:N1} {3:N0}", 12000, -1234567, 1234.55, 999), "12,000 -1,234,567 1,234.5 999"},
        {format("{0:N0}", 9007199254740993LL), "9,007,199,254,740,993"},
        {format("{0:f2} {0:F0} {0:0.00} {1:0.##} {1:000.0}", 2.346, 1.5), "2.35 2 2.35 1.5 001.5"},
        {format("{0:0} {1:0} {2:0} {3:F0} {4:F2}", 0.5, 1.5, 2.5, -2.5, 0.125),
         "0 2 2 -2 0.12"},  // halves are rounded to the even digit
        {format("{0:P1} {1:P0}", 0.1234, 12), "12.3% 1,200%"},
        {format("{0:X8} {0:x} {1:X2} {2:X8}", 0xBEEF, 5, -1), "0000BEEF beef 05 FFFFFFFF"},
        {format("{0:+#;-#;0} {1:+#;-#;0} {2:+#;-#;0}", 5, -12, 0), "+5 -12 0"},
        {format("{0:0} {0:F1} {0:N0}", -0.04), "0 0.0 0"},
        {format("{0} {1} {2}", 0.5, 1e6, true), "0.5 1e+06 1"},
        {format("{0:D2}", LLONG_MIN), "-9223372036854775808"},
        {format("{{0}} {{{0}}}", 1), "{0} {1}"},
    };
    for (const auto& one : cases) EXPECT_EQ(one.shown, one.expected);
}

TEST(Format, LeavesInvalidPlaceholdersUnchanged) {
    // An index without a value, or too large for an integer, leaves the placeholder as it is.
    for (const char* text : {"{5}", "{", "}", "a {x} b", "{0", "{-1}", "{99999999999999999999}", "100%s %d"})
        EXPECT_EQ(format(text, "value"), text);
    EXPECT_EQ(format("{0} {1}", "{1}", "{0}"), "{1} {0}") << "placeholders in values must not be replaced";
}

TEST(Hash, ComputesMd5AndBase64) {
    EXPECT_EQ(engine::md5(""), "d41d8cd98f00b204e9800998ecf8427e");
    EXPECT_EQ(engine::md5("中文"), "a7bac2239fcdcb3a067903d8077c4a07");
    // The last pair contains a zero byte, so it needs an explicit length, and its text has both
    // special characters, '/' and '+'.
    const std::pair<std::string, const char*> pairs[] = {
        {"", ""}, {"f", "Zg=="}, {"fo", "Zm8="}, {"foo", "Zm9v"}, {std::string("\0\xff\xfe", 3), "AP/+"}};
    for (const auto& [bytes, text] : pairs) {
        EXPECT_EQ(engine::toBase64(bytes), text);
        EXPECT_EQ(engine::fromBase64(text), bytes);
    }
    // Padding must be complete and at the end, and blanks or line breaks aren't skipped.
    for (const char* broken : {"Z", "Zg=", "Z===", "====", "Zg==Zg==", "Z g=", "Zm9v\n"})
        EXPECT_FALSE(engine::fromBase64(broken)) << broken;
}

TEST(Utf, CountsUtf16UnitsAndDecodesCharacters) {
    // A character outside the basic plane counts as two units, and each invalid byte here as one.
    const std::pair<std::string, int> lengths[] = {{"abc", 3}, {"中文", 2}, {"😀a", 3}, {"\xE4\xB8", 2}, {"a\xFFz", 3}};
    for (const auto& [text, length] : lengths) EXPECT_EQ(engine::utf16Length(text), length) << text;
    std::string copy;
    const std::string text = "aß中😀";
    // nextCharacter moves the position on, so the loop has no step of its own.
    for (size_t at = 0; at < text.size();) engine::appendCharacter(copy, engine::nextCharacter(text, at));
    EXPECT_EQ(copy, text);
    // An overlong encoding, half of a surrogate pair, and a number above the last character.
    for (const std::string broken : {"\xE0\x80\xAF", "\xED\xA0\x80", "\xF4\x90\x80\x80"}) {
        size_t at = 0;
        // U+FFFD is the replacement character.
        EXPECT_EQ(engine::nextCharacter(broken, at), 0xFFFDu);
    }
}

TEST(Random, StaysInRangeAndRepeatsWithTheSameSeed) {
    engine::seedRandom(5);
    bool seen[3] = {};
    for (int i = 0; i < 100; ++i) {
        const int number = engine::randomInt(-1, 2);
        // The upper bound is excluded. This must stop the test, because the number becomes an
        // index below: -1 to 1 give 0 to 2.
        ASSERT_TRUE(number >= -1 && number < 2);
        seen[number + 1] = true;
        const float fraction = engine::randomFloat(2, 3);
        ASSERT_TRUE(fraction >= 2 && fraction < 3);
    }
    EXPECT_TRUE(seen[0] && seen[1] && seen[2]);
    // Equal bounds give that number, although the range is empty.
    EXPECT_EQ(engine::randomInt(4, 4), 4);
    engine::seedRandom(5);
    // The range is so large that two equal numbers can hardly be chance.
    const int first = engine::randomInt(0, 1 << 30);
    engine::seedRandom(5);
    EXPECT_EQ(engine::randomInt(0, 1 << 30), first);
}

}  // namespace

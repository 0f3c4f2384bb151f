/*
 * Checks the JSON reader and writer through both results of a parse: the value and the fault,
 * which stays empty on success. Tests of valid input go through parsedJson, which turns a fault
 * into a test failure; tests of broken input call Json::parse themselves to look at the fault.
 */
#include "engine/base/json.h"

#include <gtest/gtest.h>

using engine::Json;

// Returns the value even after a fault, since EXPECT_EQ doesn't end the test.
static Json parsedJson(std::string_view text) {
    std::string fault;
    Json value = Json::parse(text, fault);
    EXPECT_EQ(fault, "") << text;
    return value;
}

TEST(Json, KeepsTheOrderWhenWritingAgain) {
    for (const char* text : {R"({"z":1,"a":[],"m":{"b":null,"a":true}})", R"([1,-2.5e+3,"a\"\\\n\u0001",false,[[{}]]])",
                             "\"\xE5\x9B\xBE\"", "0"})
        EXPECT_EQ(parsedJson(text).dump(), text);
    EXPECT_EQ(parsedJson(" { \"a\" :\t[ 1 , 2 ]\n} ").dump(), R"({"a":[1,2]})");
    // A surrogate pair must become one character of four UTF-8 bytes, not two of three.
    EXPECT_EQ(parsedJson(R"("\u56fe \uD83D\uDE00 \/")").text(), "\xE5\x9B\xBE \xF0\x9F\x98\x80 /");
}

TEST(Json, ToIntAcceptsNumbersAndTextsOf32Bits) {
    // An empty optional means that toInt refuses the value instead of cutting it: 2147483647
    // passes, one more doesn't.
    const struct {
        const char* text;
        std::optional<int> number;
    } cases[] = {{"7", 7},
                 {R"("7")", 7},
                 {"-2147483648", -2147483647 - 1},
                 {"2147483648", {}},
                 {"1.5", {}},
                 {R"(" +7 ")", 7},
                 {R"("7 apples")", {}},
                 {R"("")", {}},
                 {"null", {}},
                 {"true", {}},
                 {"[7]", {}},
                 {R"("+-7")", {}},
                 {"-0", 0},
                 {R"("0x10")", {}},
                 {"2147483647", 2147483647}};
    for (const auto& one : cases) EXPECT_EQ(parsedJson(one.text).toInt(), one.number) << one.text;
}

TEST(Json, ErrorsNameTheirPosition) {
    // Positions count from 0. The unpaired surrogate is noticed after the second escape: a quote
    // and two escapes of six characters make 13.
    const struct {
        const char* text;
        const char* position;
    } cases[] = {{"", " at 0"},
                 {"{\"a\":1,}", " at 7"},
                 {"[1 2]", " at 4"},
                 {"[1,2", " at 4"},
                 {"{\"a\" 1}", " at 6"},
                 {"\"ab", " at 3"},
                 {"tru", " at 0"},
                 {"1 2", " at 2"},
                 {"\"a\nb\"", " at 2"},
                 {"\"\\x\"", " at 3"},
                 {"01", " at 1"},
                 {"-", " at 1"},
                 {R"("\uD83D\u0041")", " at 13"}};
    for (const auto& one : cases) {
        std::string fault;
        EXPECT_TRUE(Json::parse(one.text, fault).isNull());
        EXPECT_TRUE(fault.ends_with(one.position)) << one.text << ": " << fault;
    }
}

TEST(Json, RefusesNestingThatWouldOverflowTheStack) {
    std::string fault;
    Json::parse(std::string(1'000'000, '['), fault);
    EXPECT_NE(fault.find("nested too deeply"), std::string::npos) << fault;
    // The limit must leave room for a hundred levels.
    parsedJson(std::string(100, '[') + std::string(100, ']'));
}

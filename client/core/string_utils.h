#pragma once

#include <cstdint>
#include <span>
#include <string_view>
#include <vector>

// Functions for texts in buffers of a fixed length, for labels that change every frame. The character 0 marks an empty
// position. A text that doesn't fit into the buffer isn't written.
struct StringUtils {
    using Chars = std::span<char16_t>;

    static constexpr std::string_view SPLIT_PARAM = "#", SPLIT_HASH = "#", SPLIT_UNDER_DASH = "_";

    static void clearChars(Chars buffer);
    // Does nothing unless both have the same length.
    static void copyChars(Chars buffer, std::u16string_view source);
    static int getLength(Chars buffer);  // number of positions that aren't empty
    static void replaceChars(Chars buffer, std::u16string_view text, int startPos);
    // Moves the characters towards the end, beginning with the last one. Stops at the first one that would leave the
    // buffer.
    static void moveChars(Chars buffer, int offset);
    static bool compareChars(Chars buffer, std::u16string_view text);
    // Reverses the characters in the first `length` positions. Empty positions stay where they are.
    static void reverse(Chars buffer, int length);

    // Return the number of positions written. `length` is the number of digits: missing ones are filled up with "0",
    // and surplus ones are cut off at the front. A length of 0 writes all digits, but nothing for the number 0.
    static int int2Chars(int value, int startPos, int length, Chars buffer);
    static int long2Chars(int64_t value, int startPos, int length, Chars buffer);
    // Write a number with `keep` decimals. Further decimals are cut off.
    static void float2Chars(float value, int keep, Chars buffer);
    static void double2Chars(double value, int keep, Chars buffer);  // .25 for 0.25
    static void int2CharsAsFloat(int left, int right, int keep, Chars buffer);

    // A part that isn't a number gives 0.
    static std::vector<int> ParseStringToIntArr(std::string_view text, std::string_view separator);
    static std::vector<float> ParseStringToFloatArr(std::string_view text, std::string_view separator);
};

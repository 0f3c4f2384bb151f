#pragma once

#include <cstdint>
#include <span>
#include <string_view>
#include <vector>

// Texts in buffers of a fixed length, for labels that change every frame: a place with the character 0 is empty. What
// doesn't fit into the buffer isn't written.
struct StringUtils {
    using Chars = std::span<char16_t>;

    static constexpr std::string_view SPLIT_PARAM = "#", SPLIT_HASH = "#", SPLIT_UNDER_DASH = "_";

    static void clearChars(Chars buffer);
    // Only between equal lengths.
    static void copyChars(Chars buffer, std::u16string_view source);
    static int getLength(Chars buffer);  // of the places that aren't empty
    static void replaceChars(Chars buffer, std::u16string_view text, int startPos);
    // Towards the end, up to the first character that would fall out.
    static void moveChars(Chars buffer, int offset);
    static bool compareChars(Chars buffer, std::u16string_view text);
    // The characters among the first `length` places; empty places stay where they are.
    static void reverse(Chars buffer, int length);

    // They return the number of places written. A length of 0 takes what the number needs, and nothing for 0; a longer
    // one is filled up with "0", a shorter one keeps the last digits.
    static int int2Chars(int value, int startPos, int length, Chars buffer);
    static int long2Chars(int64_t value, int startPos, int length, Chars buffer);
    // With `keep` digits behind the point, cut off.
    static void float2Chars(float value, int keep, Chars buffer);
    static void double2Chars(double value, int keep, Chars buffer);  // .25 for 0.25
    static void int2CharsAsFloat(int left, int right, int keep, Chars buffer);

    // A piece that is no number gives 0.
    static std::vector<int> ParseStringToIntArr(std::string_view text, std::string_view separator);
    static std::vector<float> ParseStringToFloatArr(std::string_view text, std::string_view separator);
};

/*
 * Converts text between UTF-8 and UTF-16. Reading UTF-8 goes through nextCharacter() and writing
 * it through appendCharacter(), so the conversions and the length agree on how broken input is
 * replaced.
 */
#include "engine/base/utf.h"

namespace engine {

// `at` must be less than the size of the text, because the first byte is read without a check.
char32_t nextCharacter(std::string_view utf8, size_t& at) {
    constexpr char32_t broken = 0xFFFD;
    const auto first = static_cast<unsigned char>(utf8[at++]);
    if (first < 0x80) return first;
    // C0 and C1 could only start overlong encodings, so they count as broken, like a stray
    // continuation byte.
    const int continuationBytes = first >= 0xF0 && first < 0xF5   ? 3
                                  : first >= 0xE0 && first < 0xF0 ? 2
                                  : first >= 0xC2 && first < 0xE0 ? 1
                                                                  : 0;
    if (continuationBytes == 0) return broken;
    char32_t character = first & (0x3F >> continuationBytes);
    const size_t begin = at;
    for (int i = 0; i < continuationBytes; ++i) {
        if (at >= utf8.size() || (utf8[at] & 0xC0) != 0x80) {
            // Only the first byte is consumed, so valid text after it isn't lost: E2 82 41 gives
            // U+FFFD twice, then A.
            at = begin;
            return broken;
        }
        character = character << 6 | (static_cast<unsigned char>(utf8[at++]) & 0x3F);
    }
    // Reject overlong encodings, surrogates and values beyond U+10FFFF.
    constexpr char32_t least[] = {0, 0x80, 0x800, 0x10000};
    if (character >= least[continuationBytes] && character <= 0x10FFFF && (character < 0xD800 || character > 0xDFFF))
        return character;
    at = begin;
    return broken;
}

// `c` must not exceed U+10FFFF. For example, U+20AC becomes E2 82 AC.
void appendCharacter(std::string& utf8, char32_t c) {
    if (c < 0x80) {
        utf8 += static_cast<char>(c);
    } else if (c < 0x800) {
        utf8 += static_cast<char>(0xC0 | c >> 6);
        utf8 += static_cast<char>(0x80 | (c & 0x3F));
    } else if (c < 0x10000) {
        utf8 += static_cast<char>(0xE0 | c >> 12);
        utf8 += static_cast<char>(0x80 | (c >> 6 & 0x3F));
        utf8 += static_cast<char>(0x80 | (c & 0x3F));
    } else {
        utf8 += static_cast<char>(0xF0 | c >> 18);
        utf8 += static_cast<char>(0x80 | (c >> 12 & 0x3F));
        utf8 += static_cast<char>(0x80 | (c >> 6 & 0x3F));
        utf8 += static_cast<char>(0x80 | (c & 0x3F));
    }
}

std::u16string toUtf16(std::string_view utf8) {
    std::u16string units;
    for (size_t at = 0; at < utf8.size();) {
        const char32_t character = nextCharacter(utf8, at);
        if (character > 0xFFFF) {
            // 0xD7C0 is 0xD800 - (0x10000 >> 10), which subtracts the offset of the pair in one
            // step. U+1F600 becomes D83D DE00.
            units += static_cast<char16_t>(0xD7C0 + (character >> 10));
            units += static_cast<char16_t>(0xDC00 | (character & 0x3FF));
        } else {
            units += static_cast<char16_t>(character);
        }
    }
    return units;
}

std::string fromUtf16(std::u16string_view units) {
    std::string utf8;
    const auto isSurrogate = [&](size_t at, char16_t first) {
        return at < units.size() && (units[at] & 0xFC00) == first;
    };
    for (size_t at = 0; at < units.size(); ++at) {
        if (isSurrogate(at, 0xD800) && isSurrogate(at + 1, 0xDC00)) {
            appendCharacter(utf8, 0x10000u + ((units[at] & 0x3FFu) << 10) + (units[at + 1] & 0x3FFu));
            // The pair used two units, and the loop skips only one.
            ++at;
        } else {
            appendCharacter(utf8, (units[at] & 0xF800) == 0xD800 ? 0xFFFD : units[at]);
        }
    }
    return utf8;
}

int utf16Length(std::string_view utf8) {
    int length = 0;
    for (size_t at = 0; at < utf8.size();) length += nextCharacter(utf8, at) > 0xFFFF ? 2 : 1;
    return length;
}

}  // namespace engine

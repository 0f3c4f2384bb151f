/*
 * Checks which characters a name is made of and turns names into keys for searching. Both public
 * functions decode the text one character at a time, with nextCharacter() moving the index on, and
 * look the character up in fixed tables of ranges. They don't depend on each other: the key is
 * also made for names that the check would refuse.
 */
#include "server/names.h"

#include <algorithm>

#include "engine/base/utf.h"

namespace server {

namespace {
// Both ends belong to the range, so a single character has the same first and last.
struct CharacterRange {
    char32_t first, last;
};
// Characters that the game's fonts have in every language.
constexpr CharacterRange visibleCharacters[] = {
    {0x21, 0x7E},     {0xA1, 0xAC},     {0xAE, 0x17F},    {0x180, 0x24F},   {0x370, 0x377},   {0x37A, 0x37F},
    {0x384, 0x38A},   {0x38C, 0x38C},   {0x38E, 0x3A1},   {0x3A3, 0x3E1},   {0x3F0, 0x3FF},   {0x400, 0x482},
    {0x48A, 0x4FF},   {0x1E00, 0x1EFF}, {0x2010, 0x2027}, {0x2030, 0x205E}, {0x20A0, 0x20BF}, {0x2190, 0x2193},
    {0x25A0, 0x25CF}, {0x2605, 0x2606}, {0x2640, 0x2642}, {0x266A, 0x266A}, {0x3001, 0x3029}, {0x3041, 0x3096},
    {0x309B, 0x30FF}, {0x3400, 0x4DB5}, {0x4E00, 0x9FEF}, {0xAC00, 0xD7A3}, {0xFF01, 0xFF9F}, {0xFFE0, 0xFFE6},
};
// Blanks and combining accents: allowed, but invisible on their own.
constexpr CharacterRange invisibleCharacters[] = {{0x20, 0x20}, {0xA0, 0xA0}, {0x300, 0x36F}, {0x3000, 0x3000}};
}  // namespace

template <size_t Count>
static bool contains(const CharacterRange (&ranges)[Count], char32_t character) {
    return std::ranges::any_of(ranges,
                               [=](CharacterRange one) { return character >= one.first && character <= one.last; });
}

// Zero and nothing differ: an empty name or one of blanks gives 0, while a line break gives
// nothing. "a b" gives 2.
std::optional<int> visibleLengthIfAllowed(std::string_view name) {
    int shown = 0;
    for (size_t at = 0; at < name.size();) {
        const char32_t character = engine::nextCharacter(name, at);
        if (contains(visibleCharacters, character))
            ++shown;
        else if (!contains(invisibleCharacters, character))
            return {};
    }
    return shown;
}

static char32_t toLowerCase(char32_t letter) {
    const auto isIn = [=](char32_t first, char32_t last) { return letter >= first && letter <= last; };
    // 0xD7 is the multiplication sign in the middle of the accented capitals and has no small
    // form.
    if (isIn('A', 'Z') || (isIn(0xC0, 0xDE) && letter != 0xD7) || isIn(0x391, 0x3A9) || isIn(0x410, 0x42F) ||
        isIn(0xFF21, 0xFF3A))
        return letter + 0x20;
    if (isIn(0x400, 0x40F)) return letter + 0x50;
    // In these ranges each capital letter is followed by its small one.
    if (isIn(0x139, 0x148) || isIn(0x179, 0x17E)) return letter + letter % 2;
    // Capitals are even here, so setting the lowest bit turns 0x100 into 0x101 and leaves 0x101
    // alone.
    if (isIn(0x100, 0x137) || isIn(0x14A, 0x177) || isIn(0x460, 0x481) || isIn(0x48A, 0x4BF) || isIn(0x1E00, 0x1EFF))
        return letter | 1;
    return letter;
}

// Combining accents are dropped along with the blanks, but accented letters that are one character
// keep their accent. "A b" and "AB" both give "ab".
std::string nameSearchKey(std::string_view name) {
    std::string key;
    for (size_t at = 0; at < name.size();) {
        const char32_t character = engine::nextCharacter(name, at);
        if (!contains(invisibleCharacters, character)) engine::appendCharacter(key, toLowerCase(character));
    }
    return key;
}

}  // namespace server

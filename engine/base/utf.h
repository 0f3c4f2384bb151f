#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace engine {

// Length in UTF-16 units, as servers and other clients count it.
int utf16Length(std::string_view utf8);
// Decodes the character at byte `at` and moves `at` past it. Invalid bytes give U+FFFD.
char32_t nextCharacter(std::string_view utf8, size_t& at);
void appendCharacter(std::string& utf8, char32_t character);

std::u16string toUtf16(std::string_view utf8);
// A surrogate without its partner becomes U+FFFD.
std::string fromUtf16(std::u16string_view units);

}  // namespace engine

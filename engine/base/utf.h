#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace engine {

// Returns the length in UTF-16 units. Servers and other clients measure texts in these units.
int utf16Length(std::string_view utf8);
// Decodes the character at byte `at` and moves `at` past it. Returns U+FFFD for invalid bytes.
char32_t nextCharacter(std::string_view utf8, size_t& at);
void appendCharacter(std::string& utf8, char32_t character);

std::u16string toUtf16(std::string_view utf8);
// An unpaired surrogate becomes U+FFFD.
std::string fromUtf16(std::u16string_view units);

}  // namespace engine

#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace engine {

// Length in UTF-16 units, as servers and other players' clients count.
int utf16Length(std::string_view utf8);
// The character at `at`, which moves behind it; U+FFFD for broken bytes.
char32_t nextCharacter(std::string_view utf8, size_t& at);
void appendCharacter(std::string& utf8, char32_t character);

std::u16string toUtf16(std::string_view utf8);
// Half a pair becomes U+FFFD.
std::string fromUtf16(std::u16string_view units);

}  // namespace engine

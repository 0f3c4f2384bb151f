/*
 * Offers MD5 as hex text, and Base64 both ways; malformed Base64 decodes to std::nullopt.
 */
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace engine {

std::string md5(std::string_view bytes);  // 32 lower-case hex digits
std::string toBase64(std::string_view bytes);
std::optional<std::string> fromBase64(std::string_view text);

}  // namespace engine

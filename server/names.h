#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace server {

// Returns how many characters of a text are visible, or nothing if it contains one that the game's fonts don't have.
std::optional<int> visibleLengthIfAllowed(std::string_view name);
// Returns the name in lower case and without blanks.
std::string nameSearchKey(std::string_view name);

}  // namespace server

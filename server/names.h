#pragma once

#include <string>
#include <string_view>

namespace server {

// Returns how many characters of a name are visible, or -1 if it contains one that the game's fonts don't have.
int countVisibleCharacters(std::string_view name);
// Returns the name without capitals and blanks. Searches treat names with the same key as equal.
std::string nameSearchKey(std::string_view name);

}  // namespace server

#pragma once

#include <string>
#include <string_view>

namespace server {

// How many characters of a name show on the screen, or -1 when it holds one that no player's client can show.
int shownCharacters(std::string_view name);
// Without capitals and blanks: names that share it are the same to who looks for one.
std::string likeness(std::string_view name);

}  // namespace server

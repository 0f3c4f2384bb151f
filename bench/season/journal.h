#pragma once

#include <string>

// The server's journal records every change of a player's amounts, such as gold. The debug command "journal 1" compares
// the sums with what the player has, and sets this text to the differences, or to an empty text.
extern std::string journalFaults;

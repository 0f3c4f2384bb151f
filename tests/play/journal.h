#pragma once

#include <string>
#include <vector>

// The server's journal records every change of a player's amounts, such as gold, once this is true.
extern bool keepsJournal;

// The debug command "journal 1" compares the journal's sums with what the player has, and sets this text to the
// differences, or to an empty text.
extern std::string journalFaults;

// Returns by how much the player's own requests have changed their amounts since the last call: gold, gems, keys and
// guild coins. Payments are negative.
std::vector<int> takeOwnChanges();

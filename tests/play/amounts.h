#pragma once

#include <string>
#include <vector>

#include "tests/play/test_game.h"

// Waits until no request waits for its reply.
void waitForReplies(TestGame& game);

// Returns the differences between the amounts and items that the client shows and those that the player has, and
// between these and the sums of the server's journal (journal.h).
std::vector<std::string> findWrongAmounts(TestGame& game);

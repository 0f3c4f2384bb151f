#pragma once

#include <string>
#include <vector>

// What an eye misses in the picture of a window, from what shows now: letters that shrank, texts over each other or
// beyond the screen, and buttons that a finger doesn't reach.
std::vector<std::string> faultsOnScreen();

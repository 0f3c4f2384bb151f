#pragma once

#include <string>
#include <vector>

// Returns faults of the windows that are shown now: texts that were shrunk, overlap or leave the screen, and buttons
// that are too small or can't be tapped.
std::vector<std::string> faultsOnScreen();

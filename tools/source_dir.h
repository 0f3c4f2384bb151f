#pragma once

#include <string>

// Returns the checkout that this program was built from. The path is compiled into one small library only, so checkouts
// in different folders can share the compiler cache for all other files.
const std::string& sourceDir();

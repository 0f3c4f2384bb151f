#pragma once

#include <string>

// The checkout that this program was built from. It stands in one object alone, so that checkouts share what the
// compiler made of all others.
const std::string& sourceDir();
// What its scripts are signed with.
const std::string& keysDir();

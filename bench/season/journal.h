#pragma once

#include <string>

// The server's own account of a player: all that it gave and took, kept with the same request that did it. What he owns
// has to be the sum. Asked by the debug command "journal 1"; this is what was wrong then, or empty.
extern std::string wrongInJournal;

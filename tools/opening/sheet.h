#pragma once

#include <string>
#include <vector>

// Writes pictures of the same size into one JPEG file, in rows of this many columns. Returns false if a file can't be
// read or written.
bool writeSheet(const std::vector<std::string>& files, int columns, const std::string& out);

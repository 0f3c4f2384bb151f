#pragma once

#include <string>
#include <vector>

// Lays pictures of one size side by side, so many a row, into one JPEG file.
bool writeSheet(const std::vector<std::string>& files, int columns, const std::string& out);

#pragma once

#include <filesystem>

// Plays a recipe (docs/sounds.md) into a WAV file. Throws std::runtime_error with the line that can't be read;
// false when the file can't be written.
bool renderSound(const std::filesystem::path& recipe, const std::filesystem::path& wav);

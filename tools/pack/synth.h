#pragma once

#include <filesystem>

// Plays a recipe (docs/sounds.md) into a WAV file. Throws std::runtime_error with the line that can't be read.
void renderSound(const std::filesystem::path& recipe, const std::filesystem::path& wav);

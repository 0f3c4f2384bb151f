#pragma once

#include <filesystem>

// Renders a sound or music from its recipe (docs/sounds.md) to a WAV file. Throws std::runtime_error with the faulty
// line. Returns false if the file can't be written.
bool renderSound(const std::filesystem::path& recipe, const std::filesystem::path& wav);

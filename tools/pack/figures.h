#pragma once

#include <filesystem>

// Generates a hero's files from each drawing in content/figures: pictures of the body parts, the UI component that
// animates them, the card, the banner and the avatar. They are written to `made`, which has subfolders `ui` and
// `pictures` like the content folder. Throws an error that names the faulty file.
void makeFigures(const std::filesystem::path& content, const std::filesystem::path& made);

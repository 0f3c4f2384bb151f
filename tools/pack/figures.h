#pragma once

#include <filesystem>

// Makes, out of each drawing in content/figures, what the game shows of a hero: the pictures of its parts and the
// component that moves them, its card, banner and portrait. `made` becomes a content folder of its own, with `ui` and
// `pictures`; only what changed is written. Throws with the file that is at fault.
void makeFigures(const std::filesystem::path& content, const std::filesystem::path& made);

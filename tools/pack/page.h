#pragma once

#include <SDL.h>

#include <filesystem>

// Writes a page of an atlas in the game's own format (engine/render/page.h). Returns false if that fails.
bool savePage(SDL_Surface* rgba, const std::filesystem::path& file);

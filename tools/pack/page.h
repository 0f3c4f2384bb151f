#pragma once

#include <SDL.h>

#include <filesystem>

// Writes a page of an atlas the way that the game reads fastest (engine/render/page.h); false when it can't be written.
bool savePage(SDL_Surface* rgba, const std::filesystem::path& file);

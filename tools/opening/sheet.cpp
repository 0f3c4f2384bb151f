/*
 * Loads pictures one after another and copies them into a grid on a white sheet, which it saves as
 * a JPEG file. Surfaces free themselves, also on an early return.
 */
#include "tools/opening/sheet.h"

#include <SDL_image.h>

#include <memory>

using Surface = std::unique_ptr<SDL_Surface, decltype(&SDL_FreeSurface)>;

bool writeSheet(const std::vector<std::string>& files, int columns, const std::string& out) {
    constexpr int gap = 12;
    Surface sheet{nullptr, &SDL_FreeSurface};
    for (int i = 0; i < static_cast<int>(files.size()); ++i) {
        const Surface picture{IMG_Load(files[static_cast<size_t>(i)].c_str()), &SDL_FreeSurface};
        if (!picture) return false;
        const int width = picture->w + gap, height = picture->h + gap;
        // The first picture sets the size of the sheet and thus of all cells. An empty list never
        // creates a sheet, so the result is false.
        if (!sheet) {
            // Rounds up: 13 pictures in 6 columns need (13 + 5) / 6 = 3 rows.
            const int rows = (static_cast<int>(files.size()) + columns - 1) / columns;
            sheet.reset(SDL_CreateRGBSurfaceWithFormat(0, columns * width - gap, rows * height - gap, 24,
                                                       SDL_PIXELFORMAT_RGB24));
            if (!sheet) return false;
            SDL_FillRect(sheet.get(), nullptr, SDL_MapRGB(sheet->format, 255, 255, 255));
        }
        SDL_SetSurfaceBlendMode(picture.get(), SDL_BLENDMODE_NONE);
        SDL_Rect at{i % columns * width, i / columns * height, picture->w, picture->h};
        SDL_BlitSurface(picture.get(), nullptr, sheet.get(), &at);
    }
    constexpr int quality = 88;
    return sheet && IMG_SaveJPG(sheet.get(), out.c_str(), quality) == 0;
}

#pragma once

#include <cstdint>
#include <memory>
#include <string_view>
#include <vector>

#include "engine/base/math.h"

struct FT_FaceRec_;
struct hb_font_t;

namespace engine {

class Texture;

// A font file that is loaded. `face.number << 16 | glyph` identifies a glyph in the atlas.
struct FontFace {
    uint32_t number = 0;  // from 1
    hb_font_t* shaper = nullptr;
    FT_FaceRec_* rasterizer = nullptr;  // only for GlyphAtlas, which uses it on its own thread
    float unitsPerEm = 1000;
    bool has(char32_t character) const;
};

// Returns the faces of a font, in the order of preference. The list is empty only if no font is installed.
const std::vector<FontFace*>& facesWithFallbacks(std::string_view name);
// Returns null if there is no face with this number.
const FontFace* fontFace(uint32_t number);

// A texture with all glyphs that are in use. Instead of colours, it stores the distance of each pixel to the glyph's
// edge, so that one drawing serves all text sizes and outlines. A thread draws new glyphs, so their text
// appears some frames later.
class GlyphAtlas {
  public:
    static constexpr float emPixels = 56;  // font size of the glyphs in the atlas
    static constexpr float range = 13;     // width in atlas pixels over which the stored distance rises from 0 to 1
    static constexpr float outsideRange = 9.75;  // the part of `range` that lies outside the glyph's edge

    struct Slot {
        uint16_t x = 0, y = 0, width = 0, height = 0;
        int16_t left = 0, top = 0;  // offset from the pen position to the top left corner, with y pointing up
    };
    // Returns a glyph's position in the atlas, and reserves one for a new glyph. Returns null if the atlas is full. The
    // width is 0 for glyphs without ink, such as spaces.
    static const Slot* find(uint32_t atlasEntry);
    // Returns false while the glyph waits to be drawn, or for a position in the atlas.
    static bool isDrawn(uint32_t atlasEntry);
    static bool isNearlyFull();
    // Removes the glyphs that neither of the last two frames needed. The others move. Call it between frames.
    static void makeRoom();
    // Increases whenever glyphs move.
    static int revision();
    // Counts the frames, so that makeRoom() knows which glyphs are in use. Call it before the first text of each frame.
    static void beginFrame();
    // Copies finished glyphs into the atlas, and passes new ones to the thread.
    static void update();
    static bool isDrawing();
    static void finish();
    // Returns the texture with all finished glyphs, or null before the first glyph.
    static Texture* texture();
    static void onContextClosing();
};

}  // namespace engine

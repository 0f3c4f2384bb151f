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

// A font file that text can be set in. Its number and a glyph's make the number of an atlas entry.
struct FontFace {
    uint32_t number = 0;  // from 1
    hb_font_t* shaper = nullptr;
    FT_FaceRec_* drawer = nullptr;  // for the atlas alone, which uses it on its own thread
    float unitsPerEm = 1000;
    bool has(char32_t character) const;
};

// The faces that a font name stands for, in the order in which they are asked for a character. Never empty where any
// font is installed.
const std::vector<FontFace*>& fontChain(std::string_view name);
// Null when there is none.
const FontFace* fontFace(uint32_t number);

// Glyphs as distances to their edge, drawn once at one size for all sizes, outlines and shadows. A thread draws
// them: a new one has its place at once, and its text is seen some frames later.
class GlyphAtlas {
  public:
    static constexpr float emPixels = 56;   // size at which glyphs are kept
    static constexpr float range = 13;      // atlas pixels between distance 0 and 1
    static constexpr float outside = 9.75;  // of them, how many lie outside the edge

    struct Slot {
        uint16_t x = 0, y = 0, width = 0, height = 0;
        int16_t left = 0, top = 0;  // from the pen to the slot's top left corner, y up
    };
    // Null when there is no room left; then makeRoom() and ask again. A glyph without ink has width 0.
    static const Slot* find(uint32_t atlasEntry);
    // Whether it can be seen, or never will be.
    static bool isDrawn(uint32_t atlasEntry);
    // Throws out what the present frame and the last one don't show. The others move.
    static void makeRoom();
    // Once a frame: takes what is drawn, and has the new ones drawn.
    static void step();
    static bool isWaiting();
    // Until all of them are drawn.
    static void finish();
    // With all that was taken up to now; null before the first glyph.
    static Texture* texture();
    static void contextClosing();
};

}  // namespace engine

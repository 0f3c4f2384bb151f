#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/math.h"

namespace engine {

struct Picture;

struct TextStyle {
    std::string font;  // empty for the default font
    float size = 32;
    Color color{0, 0, 0, 1};
    bool italic = false;
    bool underline = false;
    float outline = 0;  // width in design units
    Color outlineColor{0, 0, 0, 1};
};

// A part of a text that has one style, or a picture within the text.
struct TextRun {
    std::string text;
    TextStyle style;
    std::string link;  // identifies the run when it is clicked
    // "package/name", "ui://package/name" or the path of a picture file. If empty, the picture's space stays blank.
    std::string picture;
    float pictureWidth = 0, pictureHeight = 0;  // the run is a picture if the width is above 0
};

enum class TextAlign { Left, Center, Right };

// A text that is broken into lines and can be drawn. All sizes are in design units. Characters that the chosen font
// lacks come from other fonts. Lines break at spaces, and between Chinese, Japanese and Korean characters.
class TextBlock {
  public:
    struct Glyph {
        uint32_t atlasEntry = 0;
        float x = 0, y = 0;  // pen position on the baseline
        int run = 0;
        int byte = 0;  // position of its character in the run's text
        float advance = 0;
    };
    struct Line {
        float y = 0, height = 0, baseline = 0, width = 0, x = 0;
        int firstGlyph = 0, glyphCount = 0;
    };

    // With `wrapWidth` 0, lines end only at line breaks.
    void set(std::vector<TextRun> runs, float wrapWidth, TextAlign align, float lineGap = 0);

    float width() const { return m_width; }
    float height() const { return m_height; }
    const std::vector<TextRun>& runs() const { return m_runs; }
    const std::vector<Glyph>& glyphs() const { return m_glyphs; }
    const std::vector<Line>& lines() const { return m_lines; }
    const Picture* pictureOf(int run) const { return m_pictures[static_cast<size_t>(run)].get(); }
    // Returns the index of the run at a point, or -1.
    int runAt(Vec2 point) const;
    // For texts with a single run, as in input fields: the caret's position before a byte, and the byte nearest to a
    // point.
    Vec2 caretAt(int byte) const;
    int byteAt(Vec2 point) const;
    // Returns the text to draw in this frame. This is the block itself once its glyphs are ready, or after a second.
    // Until then it is the text that was here before, and `topLeft` is set to its position. Returns null if there was
    // no text, or if the block has moved, because a list may use the same row for another item.
    const TextBlock* blockToDraw(uint32_t frame, const Affine& toPixels, Vec2& topLeft) const;

  private:
    struct Shown {
        uint32_t frame = 0;
        double since = 0;
        bool hasAllGlyphs = false;
        Vec2 origin;  // of the transform, in pixels
        Vec2 topLeft;
        std::shared_ptr<const TextBlock> previous;
    };
    std::vector<TextRun> m_runs;
    std::vector<std::shared_ptr<const Picture>> m_pictures;  // one for each run
    std::vector<Glyph> m_glyphs;
    std::vector<Line> m_lines;
    float m_width = 0, m_height = 0;
    mutable Shown m_shown;
};

class Fonts {
  public:
    // Sets the font of texts whose style names no font.
    static void setDefault(std::string name);
    // Defines a font by its files. Each file supplies the characters that the files before it lack.
    static void define(std::string name, std::vector<std::string> files);
    // Selects traditional or simplified Chinese characters, by a language code such as "zh-Hant".
    static void setLanguage(std::string_view bcp47);
};

}  // namespace engine

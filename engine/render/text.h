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
    std::string font;  // empty: the default font
    float size = 32;
    Color color{0, 0, 0, 1};
    bool italic = false;
    bool underline = false;
    float outline = 0;  // width in design units
    Color outlineColor{0, 0, 0, 1};
    Vec2 shadowOffset;
    Color shadowColor{0, 0, 0, 0};
};

// A stretch of text in one style, or a picture that stands in the line (width above 0). `link` marks what is touched.
struct TextRun {
    std::string text;
    TextStyle style;
    std::string link;
    std::string
        picture;  // "package/name", with or without "ui://", or the path of a picture file; empty: only its place
    float pictureWidth = 0, pictureHeight = 0;
};

enum class TextAlign { Left, Center, Right };

// Text set into lines, in design units, ready to be drawn. Shaping finds glyphs for every script that an installed font
// covers: what the chosen font lacks comes from the fallback fonts. Lines break at spaces, and between Chinese,
// Japanese and Korean characters.
class TextBlock {
  public:
    struct Glyph {
        uint32_t atlasEntry = 0;
        float x = 0, y = 0;  // pen position on the base line
        int run = 0;
        int byte = 0;  // where its character begins in the run's text
        float advance = 0;
    };
    struct Line {
        float y = 0, height = 0, baseline = 0, width = 0, x = 0;
        int firstGlyph = 0, glyphCount = 0;
    };

    // `wrapWidth` 0: lines end only at line breaks.
    void set(std::vector<TextRun> runs, float wrapWidth, TextAlign align, float lineGap = 0, float letterGap = 0);

    float width() const { return m_width; }
    float height() const { return m_height; }
    const std::vector<TextRun>& runs() const { return m_runs; }
    const std::vector<Glyph>& glyphs() const { return m_glyphs; }
    const std::vector<Line>& lines() const { return m_lines; }
    // The picture of a run, or null.
    const Picture* pictureOf(int run) const { return m_pictures[static_cast<size_t>(run)].get(); }
    // The run's index at a point, or -1.
    int runAt(Vec2 point) const;
    // For input fields, which have one run: caret place before a byte, and the byte nearest to a point.
    Vec2 caretAt(int byte) const;
    int byteAt(Vec2 point) const;
    // What stands for it on the screen in this frame: itself once all its letters are drawn; until then what it said
    // before, in the place of then, or null where it is new there. A row that a list uses for another item stands
    // elsewhere, and its old words say something else there.
    const TextBlock* shownIn(uint32_t frame, const Affine& toPixels, Vec2& topLeft) const;

  private:
    struct Shown {
        uint32_t frame = 0;
        double since = 0;
        bool isWhole = false;
        Vec2 origin;  // in pixels
        Vec2 topLeft;
        std::shared_ptr<const TextBlock> before;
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
    // The name that texts without one get, such as "_sans".
    static void setDefault(std::string name);
    // Gives a name to a font file of the system or of the content folder; several files make a fallback chain.
    static void define(std::string name, std::vector<std::string> files);
    // Traditional and simplified Chinese write some characters differently; the language picks the shapes.
    static void setLanguage(std::string_view bcp47);
};

}  // namespace engine

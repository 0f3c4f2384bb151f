/*
 * Turns styled runs into placed glyphs and answers where a point or a byte lies in them.
 * TextBlock::set() splits each run where the font face changes, shapes the pieces with HarfBuzz
 * into one flat list of letters, cuts that list into lines and then moves the glyphs to their
 * places. Lines refer to glyphs by index, so both must come from the same call. While glyphs are
 * missing, blockToDraw() chooses between this block and the text that it replaced. The letter list
 * and the HarfBuzz buffer are static, so two threads must not lay out text at once.
 */
#include "engine/render/text.h"

#include <hb.h>

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/base/clock.h"
#include "engine/base/utf.h"
#include "engine/render/glyphs.h"
#include "engine/render/picture.h"

namespace engine {

namespace {

// The line height above and below the baseline, in units of the font size. It is the same for all fonts, so that a
// window looks alike in every language.
constexpr float ascent = 1.0f, descent = 0.25f;

// A glyph during layout. The character decides where lines may break, and the ascent and descent
// set the line height. They are dropped once the glyphs are placed.
struct Letter {
    TextBlock::Glyph glyph;
    char32_t character = 0;
    float ascent = 0, descent = 0;
};

bool isCjk(char32_t c) {
    return (c >= 0x2e80 && c <= 0xa4cf) || (c >= 0xac00 && c <= 0xd7af) || (c >= 0xf900 && c <= 0xfaff) ||
           (c >= 0xfe30 && c <= 0xfe4f) || (c >= 0xff00 && c <= 0xffef) || (c >= 0x20000 && c <= 0x3ffff);
}

// Includes the wide space 0x3000 and the zero-width space 0x200b. The no-break space 0xa0 is left
// out, so it offers no break between two Latin words.
bool isSpace(char32_t c) {
    return c == ' ' || c == '\t' || c == 0x3000 || c == 0x200b;
}

bool isOneOf(const char32_t* list, char32_t c) {
    while (*list && *list != c) ++list;
    return *list != 0;
}

// Closing punctuation never begins a line, and opening punctuation never ends one.
bool canBreakBetween(char32_t before, char32_t after) {
    // This test comes first, so that the break falls after the last of several spaces. They then
    // hang at the end of a line and don't indent the next one.
    if (isSpace(after)) return false;
    if (isSpace(before)) return true;
    static const char32_t closing[] = U"、。，．！？；：）」』】〉》〕］｝…—’”·ー々%,.!?;:)]}";
    static const char32_t opening[] = U"（「『【〈《〔［｛‘“([{";
    if (isOneOf(closing, after) || isOneOf(opening, before)) return false;
    // Two Latin letters offer no break. 0xfffc stands for a picture in the text, which may be
    // parted from the letters on either side.
    return isCjk(before) || isCjk(after) || before == 0xfffc || after == 0xfffc;
}

// Returns whether a character needs the same font as the one before it, such as a combining accent.
bool joinsPrevious(char32_t c) {
    return (c >= 0x300 && c <= 0x36f) || (c >= 0xfe00 && c <= 0xfe0f) || c == 0x200d || c == 0x200c;
}

// Earlier faces win. If none has the character, the first face takes it, so null means that the
// chain is empty.
FontFace* faceFor(const std::vector<FontFace*>& chain, char32_t c) {
    for (FontFace* face : chain)
        if (face->has(c)) return face;
    return chain.empty() ? nullptr : chain.front();
}

std::shared_ptr<const Picture> findPicture(std::string_view address) {
    if (address.empty()) return nullptr;
    address = Pictures::resolveAddress(address);
    const bool inPackage = address.starts_with("ui://");
    std::string_view rest = inPackage ? address.substr(5) : address;
    const size_t slash = rest.rfind('/');
    if (slash != std::string_view::npos && slash > 0) {
        // The package is the last folder before the name: "art/icons/coin" gives the package
        // "icons" and the name "coin".
        const size_t before = rest.rfind('/', slash - 1);
        const std::string_view package =
            rest.substr(0, slash).substr(before == std::string_view::npos ? 0 : before + 1);
        if (inPackage || Pictures::has(package, rest.substr(slash + 1)))
            return Pictures::find(package, rest.substr(slash + 1));
    }
    return Pictures::fromFile(std::string(address));
}

// Adds the glyphs for a part of a run that uses a single font face.
void addGlyphs(const TextRun& run, int runIndex, size_t from, size_t to, const FontFace& face,
               std::vector<Letter>& letters) {
    // Clearing the reused buffer also drops the script and language of the last piece, which are
    // guessed anew below.
    static hb_buffer_t* buffer = hb_buffer_create();
    hb_buffer_clear_contents(buffer);
    // HarfBuzz gets the whole text and the range to shape, so clusters are byte positions in the
    // run's text and not in the piece. Line breaking and the caret rely on that.
    hb_buffer_add_utf8(buffer, run.text.data(), static_cast<int>(run.text.size()), static_cast<unsigned>(from),
                       static_cast<int>(to - from));
    hb_buffer_guess_segment_properties(buffer);
    // No font here has Arabic or Hebrew letters. If a player types them, they mustn't reverse the rest of the text.
    hb_buffer_set_direction(buffer, HB_DIRECTION_LTR);
    // Turn off ligatures, so that a caret can stand between any two letters.
    static const hb_feature_t noLigatures{HB_TAG('l', 'i', 'g', 'a'), 0, 0, static_cast<unsigned>(-1)};
    hb_shape(face.shaper, buffer, &noLigatures, 1);
    unsigned count = 0;
    const hb_glyph_info_t* infos = hb_buffer_get_glyph_infos(buffer, &count);
    const hb_glyph_position_t* positions = hb_buffer_get_glyph_positions(buffer, &count);
    const float scale = run.style.size / face.unitsPerEm;
    for (unsigned i = 0; i < count; ++i) {
        Letter letter;
        // After shaping, `codepoint` holds a glyph index and no longer a character. Face 2 with
        // glyph 5 gives 0x20005.
        letter.glyph.atlasEntry = face.number << 16 | (infos[i].codepoint & 0xffff);
        letter.glyph.x = static_cast<float>(positions[i].x_offset) * scale;
        // HarfBuzz counts y upwards, but the layout counts it downwards.
        letter.glyph.y = -static_cast<float>(positions[i].y_offset) * scale;
        letter.glyph.advance = static_cast<float>(positions[i].x_advance) * scale;
        letter.glyph.run = runIndex;
        letter.glyph.byte = static_cast<int>(infos[i].cluster);
        size_t at = infos[i].cluster;
        letter.character = nextCharacter(run.text, at);
        letter.ascent = ascent * run.style.size;
        letter.descent = descent * run.style.size;
        letters.push_back(letter);
    }
}

// Cuts the run into pieces that share a face, and shapes a piece when the next one begins or the
// text ends. A picture becomes a single letter, and the run's text is then ignored.
void addGlyphsOfRun(const TextRun& run, int index, std::vector<Letter>& letters) {
    if (run.pictureWidth > 0) {
        Letter letter;
        letter.glyph.run = index;
        letter.glyph.advance = run.pictureWidth;
        letter.character = 0xfffc;
        // Centre the picture on the height of the letters.
        letter.descent = std::max(0.f, run.pictureHeight / 2 - 0.35f * run.style.size);
        // With size 32, a picture 40 high gets the descent 20 - 11.2 = 8.8 and the ascent 31.2.
        // For one 16 high the descent would be negative, so it stands on the baseline instead.
        letter.ascent = run.pictureHeight - letter.descent;
        letter.glyph.y = letter.descent;
        letters.push_back(letter);
        return;
    }
    const std::vector<FontFace*>& chain = facesWithFallbacks(run.style.font);
    if (chain.empty()) return;
    FontFace* face = nullptr;
    size_t from = 0;
    for (size_t at = 0; at < run.text.size();) {
        const size_t start = at;
        const char32_t character = nextCharacter(run.text, at);
        const bool lineEnd = character == '\n' || character == '\r';
        // Accents and spaces stay with the current face, even if an earlier font has them too. A
        // new piece would keep HarfBuzz from placing an accent on its letter.
        FontFace* wanted = lineEnd                                                    ? nullptr
                           : face && (joinsPrevious(character) || isSpace(character)) ? face
                                                                                      : faceFor(chain, character);
        if (wanted != face || lineEnd) {
            if (face && start > from) addGlyphs(run, index, from, start, *face, letters);
            face = wanted;
            from = start;
        }
        // A '\r' ends the piece but adds no letter, so "\r\n" makes one line break.
        if (character == '\n') {
            Letter letter;
            letter.glyph.run = index;
            letter.glyph.byte = static_cast<int>(start);
            letter.character = '\n';
            letter.ascent = ascent * run.style.size;
            letter.descent = descent * run.style.size;
            letters.push_back(letter);
        }
    }
    if (face && from < run.text.size()) addGlyphs(run, index, from, run.text.size(), *face, letters);
}

}  // namespace

void TextBlock::set(std::vector<TextRun> runs, float wrapWidth, TextAlign align, float lineGap) {
    // Keep the old text only if it has been shown. Otherwise `previous` and `since` stay, so a
    // text that changes in each frame doesn't restart the wait each time. blockToDraw() has
    // cleared the old block's own `previous`, so the blocks don't form a growing chain.
    if (m_shown.hasAllGlyphs) {
        auto before = std::make_shared<const TextBlock>(std::move(*this));
        m_shown = {before->m_shown.frame, Clock::sinceStart(), false, before->m_shown.origin, {}, before};
    }
    m_runs = std::move(runs);
    m_pictures.assign(m_runs.size(), nullptr);
    m_glyphs.clear();
    m_lines.clear();
    m_width = m_height = 0;
    if (m_runs.empty()) return;

    static std::vector<Letter> letters;
    letters.clear();
    for (size_t i = 0; i < m_runs.size(); ++i) {
        if (m_runs[i].pictureWidth > 0) m_pictures[i] = findPicture(m_runs[i].picture);
        addGlyphsOfRun(m_runs[i], static_cast<int>(i), letters);
    }

    // A line without letters, such as the one after a final line break, takes its height from the
    // last run: 32 + 8 = 40 for size 32.
    const float emptyAscent = ascent * m_runs.back().style.size, emptyDescent = descent * m_runs.back().style.size;
    size_t first = 0;
    for (bool more = true; more;) {
        // Find the end of the line: a line break, or the last possible break before the line gets too wide.
        size_t end = first, lastBreak = 0;
        float width = 0;
        bool broken = false;
        for (; end < letters.size() && !broken; ++end) {
            const Letter& letter = letters[end];
            // The line break belongs to the line that it ends, because `continue` still moves
            // `end` past it.
            if (letter.character == '\n') {
                broken = true;
                continue;
            }
            // One character can give several glyphs, which share a byte and a run. They must stay
            // on the same line.
            const bool sameCharacter = end > first && letters[end - 1].glyph.byte == letter.glyph.byte &&
                                       letters[end - 1].glyph.run == letter.glyph.run;
            if (end > first && !sameCharacter && canBreakBetween(letters[end - 1].character, letter.character))
                lastBreak = end;
            // `end > first` accepts the first letter however wide it is. Without it, a letter
            // wider than the wrap width would leave `end` at `first`, and the outer loop would
            // never finish.
            if (wrapWidth > 0 && end > first && !sameCharacter && !isSpace(letter.character) &&
                width + letter.glyph.advance > wrapWidth + 0.01f) {
                // Without an earlier break, the word is split here. With wrap width 100 and
                // advances of 30, "ab cd" reaches 90 after the space, and "c" would make it 120,
                // so the line ends before "c".
                if (lastBreak > first) end = lastBreak;
                break;
            }
            width += letter.glyph.advance;
        }
        more = broken || end < letters.size();

        Line line;
        line.firstGlyph = static_cast<int>(first);
        line.glyphCount = static_cast<int>(end - first);
        float up = 0, down = 0, pen = 0;
        for (size_t i = first; i < end; ++i) {
            up = std::max(up, letters[i].ascent);
            down = std::max(down, letters[i].descent);
            pen += letters[i].glyph.advance;
            // `pen` counts spaces at the end of the line, but the width stops at the last visible
            // letter. Otherwise they would shift centred and right-aligned lines.
            if (!isSpace(letters[i].character) && letters[i].character != '\n') line.width = pen;
        }
        if (end == first) {
            up = emptyAscent;
            down = emptyDescent;
        }
        // The gap goes only between lines, so m_height includes none below the last one.
        line.y = m_lines.empty() ? 0 : m_height + lineGap;
        line.height = up + down;
        line.baseline = line.y + up;
        m_height = line.y + line.height;
        m_width = std::max(m_width, line.width);
        m_lines.push_back(line);
        first = end;
    }

    // Without wrapping, lines are aligned within the widest one.
    const float room = wrapWidth > 0 ? wrapWidth : m_width;
    for (Line& line : m_lines) {
        line.x = align == TextAlign::Left ? 0 : (room - line.width) * (align == TextAlign::Center ? 0.5f : 1.f);
        float pen = line.x;
        for (int i = line.firstGlyph; i < line.firstGlyph + line.glyphCount; ++i) {
            // The lines cover the letters in order and without gaps, so each glyph keeps its index
            // and `firstGlyph` fits m_glyphs too.
            Glyph glyph = letters[static_cast<size_t>(i)].glyph;
            glyph.x += pen;
            glyph.y += line.baseline;
            pen += glyph.advance;
            m_glyphs.push_back(glyph);
        }
    }
}

const TextBlock* TextBlock::blockToDraw(uint32_t frame, const Affine& toPixels, Vec2& topLeft) const {
    constexpr double longest = 1;  // in seconds; after that, the text appears even if glyphs are missing
    const double now = Clock::sinceStart();
    // If the block wasn't drawn in the frame before, forget the old text and restart the wait. The
    // unsigned difference stays right when the frame number wraps around, and is 0 for a second
    // call in the same frame.
    if (frame - std::exchange(m_shown.frame, frame) > 1) m_shown = {.frame = frame, .since = now};
    const Vec2 origin = toPixels * Vec2{}, moved = origin - std::exchange(m_shown.origin, origin);
    // The block's height in pixels, as a vector, so that the limit for a jump follows the scale
    // and rotation of the transform.
    const Vec2 line = toPixels * Vec2{0, m_height} - origin;
    if (std::hypot(moved.x, moved.y) > std::hypot(line.x, line.y)) m_shown.previous = nullptr;
    const auto isDrawn = [](const Glyph& glyph) { return GlyphAtlas::isDrawn(glyph.atlasEntry); };
    if (!m_shown.hasAllGlyphs && now - m_shown.since < longest && !std::ranges::all_of(m_glyphs, isDrawn)) {
        if (m_shown.previous) topLeft = m_shown.previous->m_shown.topLeft;
        return m_shown.previous.get();
    }
    m_shown.hasAllGlyphs = true;
    // Remember the position, because this block may become the `previous` of a later text and must
    // then stay where it was.
    m_shown.topLeft = topLeft;
    m_shown.previous = nullptr;
    return this;
}

// Left and top edges count as inside, right and bottom edges don't, so neighbours never share a
// point. Points in the gap between lines hit nothing.
int TextBlock::runAt(Vec2 point) const {
    for (const Line& line : m_lines) {
        if (point.y < line.y || point.y >= line.y + line.height) continue;
        float pen = line.x;
        for (int i = line.firstGlyph; i < line.firstGlyph + line.glyphCount; ++i) {
            const Glyph& glyph = m_glyphs[static_cast<size_t>(i)];
            if (point.x >= pen && point.x < pen + glyph.advance) return glyph.run;
            pen += glyph.advance;
        }
    }
    return -1;
}

// Stops before the first glyph at or after the byte. In "ab\ncd", byte 2 is the end of the first
// line and byte 3 the start of the second. A byte past the text gives the end of the last line.
Vec2 TextBlock::caretAt(int byte) const {
    Vec2 place;
    for (const Line& line : m_lines) {
        place = {line.x, line.y};
        const int end = line.firstGlyph + line.glyphCount;
        for (int i = line.firstGlyph; i < end; ++i) {
            const Glyph& glyph = m_glyphs[static_cast<size_t>(i)];
            if (glyph.byte >= byte) return place;
            place.x += glyph.advance;
        }
    }
    return place;
}

int TextBlock::byteAt(Vec2 point) const {
    const int textEnd = m_runs.empty() ? 0 : static_cast<int>(m_runs[0].text.size());
    for (size_t number = 0; number < m_lines.size(); ++number) {
        const Line& line = m_lines[number];
        const bool last = number + 1 == m_lines.size();
        // The height alone picks the line. Points above the text use the first line, points below
        // it the last, and a gap belongs to the line above it.
        if (!last && point.y >= m_lines[number + 1].y) continue;
        float pen = line.x;
        const int end = line.firstGlyph + line.glyphCount;
        for (int i = line.firstGlyph; i < end; ++i) {
            const Glyph& glyph = m_glyphs[static_cast<size_t>(i)];
            // In a line that continues below, the caret stays before the line break or the last space.
            if (point.x < pen + glyph.advance / 2 || (!last && i + 1 == end)) return glyph.byte;
            pen += glyph.advance;
        }
        // Right of the last glyph's middle in the last line, the caret goes to the end of the
        // text.
        break;
    }
    return textEnd;
}

}  // namespace engine

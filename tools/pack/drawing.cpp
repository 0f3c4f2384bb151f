/*
 * Turns a text file that describes a drawn figure into a Figure with parts, shapes and colours.
 * read() gives the lines to one Parser in order and then calls finish(), which adds the eyes and
 * checks names that may refer to later lines. The parser keeps state between lines: a shape joins
 * the latest part, and a tint or bend affects only what follows it. Lines from the first clip on
 * are kept as text. Each error is an exception, and read() adds the line's number where one line
 * is to blame.
 */
#include "tools/pack/drawing.h"

#include <algorithm>
#include <cmath>
#include <fstream>
#include <map>
#include <numbers>
#include <sstream>
#include <stdexcept>

namespace drawing {

namespace {

const char* const ink = "#3b2b52";

// Colours that a file can name without a `tint` line, each as face, dark and light tone. The
// parser starts with its own copy, so a file can redefine a name. The eyes use "ink" and "light",
// so these two must stay, and redefining them changes the eyes, too.
std::map<std::string, Tone> palette() {
    return {{"red", {"#f26a50", "#bd402f", "#ff9580"}},    {"blue", {"#4a8fe0", "#2a5fae", "#79b5f5"}},
            {"green", {"#6cc949", "#3d9130", "#97e077"}},  {"yellow", {"#ffb62b", "#e08a12", "#ffd75e"}},
            {"purple", {"#9a74e0", "#6744ab", "#bfa0f5"}}, {"white", {"#fffdf6", "#dcd0e2", ""}},
            {"cream", {"#fff6e2", "#e3cfc4", ""}},         {"gold", {"#ffd75e", "#e59a25", "#fff0b5"}},
            {"wood", {"#d9935a", "#9c5a41", "#f2b67e"}},   {"steel", {"#b3c3ea", "#7386bd", "#dce6fb"}},
            {"iron", {"#6f7399", "#4a4a75", "#9aa0c4"}},   {"skin", {"#ffd3a8", "#eba27e", ""}},
            {"tan", {"#e8b083", "#c27f62", ""}},           {"brown", {"#a86f47", "#774638", ""}},
            {"boot", {"#7d4f45", "#573649", ""}},          {"slate", {"#6d6aa8", "#4b4783", ""}},
            {"blush", {"#f29a82", "#d87a6c", ""}},         {"ink", {ink, ink, ""}},
            {"light", {"#ffffff", "#ffffff", ""}},         {"none", {"none", "none", ""}}};
}

// Derives a shadow by scaling the channels and cutting off fractions: #ff8040 becomes #cc5830.
// Green loses most, so shadows lean towards purple. The text must have passed isColour(), since
// its digits are read by position.
std::string darkerColour(const std::string& colour) {
    const auto channel = [&](size_t at, float share) {
        return static_cast<int>(static_cast<float>(std::stoi(colour.substr(at, 2), nullptr, 16)) * share);
    };
    char text[8];
    std::snprintf(text, sizeof text, "#%02x%02x%02x", channel(1, 0.80F), channel(3, 0.69F), channel(5, 0.76F));
    return text;
}

// Only '#' and six hex digits count. A short form such as #abc is no colour, so parseLine() takes
// it for a comment.
bool isColour(const std::string& word) {
    return word.size() == 7 && word[0] == '#' &&
           word.find_first_not_of("0123456789abcdefABCDEF", 1) == std::string::npos;
}

[[noreturn]] void fail(const std::string& text) {
    throw std::runtime_error(text);
}

float parseNumber(const std::string& word) {
    size_t used = 0;
    float value = 0;
    try {
        value = std::stof(word, &used);
    } catch (const std::exception&) {
        used = 0;
    }
    // std::stof() accepts "12abc" and stops after 12, so the whole word must have been used. A
    // word without any number arrives here with 0.
    if (used == 0 || used != word.size()) fail("\"" + word + "\" is not a number");
    return value;
}

// Parses "12,34".
std::vector<float> parseNumbers(const std::string& word) {
    // An empty place between commas, as in "12,,34", fails in parseNumber(). Callers check how
    // many numbers came back.
    std::vector<float> all;
    std::istringstream parts(word);
    for (std::string one; std::getline(parts, one, ',');) all.push_back(parseNumber(one));
    return all;
}

class Parser {
  public:
    Figure figure;

    void parseLine(const std::string& text) {
        std::istringstream stream(text);
        m_words.clear();
        // Words that begin with '#' start a comment, unless they are colours such as #ff0000.
        for (std::string word; stream >> word && (word[0] != '#' || isColour(word));) m_words.push_back(word);
        m_next = 0;
        // Empty lines and pure comments end here, so they never become clips. A clip line is
        // stored as it was written, with any comment at its end.
        if (m_words.empty()) return;
        // All lines from the first clip on define animations: see rig.cpp.
        if (m_words[0] == "clip" || !figure.clips.empty())
            figure.clips.push_back(text);
        else
            parseStatement();
    }

    void finish() {
        // The eyes join only now, because shapes are added to the last part while lines are read.
        // Each goes right behind its face. The face is searched anew for each, since inserting
        // moves the other parts.
        for (Part& eyes : m_eyes) {
            const auto face = std::ranges::find(figure.parts, eyes.parent, &Part::name);
            figure.parts.insert(face + 1, std::move(eyes));
        }
        if (figure.rig.empty()) fail("a line such as \"rig stand\" is missing");
        // Checked at the end, so that a part can name a parent that is described further down.
        for (const Part& part : figure.parts)
            if (!part.parent.empty() && !figure.part(part.parent)) fail(part.name + " has an unknown parent");
        if (figure.back.empty()) fail("a line such as \"back body head\" with the parts of the back view is missing");
        // visibleParts() relies on this check: it uses the parts of the back without testing for
        // null.
        for (const std::string& name : figure.back)
            if (!figure.part(name)) fail("the back has an unknown part " + name);
    }

  private:
    std::string nextWord() {
        if (m_next >= m_words.size()) fail("the line is incomplete");
        return m_words[m_next++];
    }
    bool hasMore() const { return m_next < m_words.size(); }
    // Looks only at the characters. A point such as 120,80 contains a comma and isn't taken for a
    // number, so an optional width can stand before the points.
    bool nextIsNumber() const {
        return hasMore() && m_words[m_next].find_first_not_of("-.0123456789") == std::string::npos;
    }

    std::vector<float> parsePoint() {
        const std::vector<float> all = parseNumbers(nextWord());
        if (all.size() != 2) fail("a position is written like 120,80");
        return all;
    }

    void parseStatement() {
        const std::string first = nextWord();
        if (first == "rig") {
            figure.rig = nextWord();
        } else if (first == "tint") {
            const std::string name = nextWord();
            Tone tone = parseTone(nextWord());
            // Without a second colour, the dark tone is that of the first. The light tone is set
            // only by a third colour: "tint sea blue" takes blue's face and dark tones but drops
            // its light one.
            if (hasMore()) tone.dark = parseTone(nextWord()).face;
            tone.light = hasMore() ? parseTone(nextWord()).face : "";
            m_tones[name] = tone;
        } else if (first == "bend") {
            // The values are read from left to right: how far, from which height, to which height.
            // Points that were parsed before this line stay as they are.
            m_bend = {parseNumber(nextWord()), parseNumber(nextWord()), parseNumber(nextWord())};
        } else if (first == "portrait") {
            // The portrait's middle isn't bent, unlike the points of parts and shapes, so it must
            // be given where the face ends up.
            const std::vector<float> middle = parsePoint();
            figure.faceX = middle[0];
            figure.faceY = middle[1];
            figure.faceSize = parseNumber(nextWord());
        } else if (first == "back" && hasMore() && !isShape(m_words[m_next])) {
            while (hasMore()) figure.back.push_back(nextWord());
        } else if (first == "part") {
            parsePart();
        } else {
            parseShape(first);
        }
    }

    // Also tells apart the two uses of "back": "back body head" lists the parts of the back view,
    // while "back fill ..." draws a shape for the back only.
    static bool isShape(const std::string& word) {
        for (const char* one : {"fill", "line", "rod", "spot", "stripe", "patch", "eye"})
            if (word == one) return true;
        return false;
    }

    void parsePart() {
        Part one;
        one.name = nextWord();
        if (figure.part(one.name)) fail("there are two parts " + one.name);
        if (nextWord() != "on") fail("a part is written like: part head on body 150,160");
        one.parent = nextWord();
        // An empty parent marks a part that hangs on no other, and finish() accepts it.
        if (one.parent == "ground") one.parent.clear();
        const std::vector<float> turns = parsePoint();
        // The point around which the part turns is bent like the shapes, so that the joint stays
        // in its place within the drawing.
        const Point bent = bend({turns[0], turns[1]});
        one.x = bent.x;
        one.y = bent.y;
        figure.parts.push_back(one);
    }

    void parseShape(std::string kind) {
        Shape one;
        if (kind == "front" || kind == "back") {
            one.back = kind == "back";
            one.front = kind == "front";
            kind = nextWord();
        }
        if (!isShape(kind)) fail("\"" + kind + "\" is unknown");
        if (figure.parts.empty()) fail("a shape must follow a `part` line");
        std::vector<Shape>& shapes = figure.parts.back().shapes;
        // An eye has its own syntax without a colour, so it must branch off before the tone is
        // parsed.
        if (kind == "eye") return parseEye();
        one.tone = parseTone(nextWord());
        if (nextIsNumber()) one.line = parseNumber(nextWord());
        one.kind = kind == "line" || kind == "stripe"  ? Shape::Line
                   : kind == "rod"                     ? Shape::Rod
                   : kind == "spot" || kind == "patch" ? Shape::Spot
                                                       : Shape::Fill;
        // The width is optional for filled shapes. It stays negative if none was given, which a
        // line or rod can't use.
        if ((one.kind == Shape::Line || one.kind == Shape::Rod) && one.line < 0) fail("a line needs a width");
        // Fills and spots are closed from the start, lines and rods only if the word `close`
        // follows.
        one.outline = parseOutline(one.kind == Shape::Fill || one.kind == Shape::Spot);
        if (kind == "stripe" || kind == "patch") {
            if (shapes.empty() || shapes.back().kind != Shape::Fill)
                fail("a `" + kind + "` line must follow a `fill` line");
            // Stripes and patches belong to the fill before them and don't enter the part's own
            // list. So several can follow one fill, but none can come after a line or a spot.
            shapes.back().inside.push_back(one);
        } else {
            shapes.push_back(one);
        }
    }

    // Returns the part that holds a face's eyes. They are a part of their own, above the face, so that they can blink.
    Part& eyesOf(const std::string& face) {
        const auto known = std::ranges::find(m_eyes, face, &Part::parent);
        if (known != m_eyes.end()) return *known;
        // The eyes of "face" are named "eyes", those of "head" are "head_eyes". The returned
        // reference holds only until another face adds its eyes here.
        m_eyes.push_back({face == "face" ? "eyes" : face + "_eyes", face, 0, 0, {}});
        return m_eyes.back();
    }

    void addSpot(std::vector<Shape>& shapes, const char* tone, Outline outline) {
        Shape one;
        one.kind = Shape::Spot;
        // Eyes don't show in the back view.
        one.back = false;
        one.tone = m_tones[tone];
        one.outline = std::move(outline);
        shapes.push_back(one);
    }

    // Parses "eye 110,120 10,13 0.5 2": centre, radii, and optionally how far the lid is shut (0 to 1) and tilted.
    // Draws a dark oval with a highlight.
    void parseEye() {
        const std::vector<float> place = parsePoint(), size = parsePoint();
        const float lid = hasMore() ? parseNumber(nextWord()) : 0, tilt = hasMore() ? parseNumber(nextWord()) : 0;
        const Point middle = bend({place[0], place[1]});
        Part& eyes = eyesOf(figure.parts.back().name);
        // The eyes turn about the middle between them: centres at 110 and 150 give 130. This must
        // run before the shapes are added, because an empty list marks the first eye.
        eyes.x = eyes.shapes.empty() ? middle.x : (eyes.x + middle.x) / 2;
        eyes.y = eyes.shapes.empty() ? middle.y : (eyes.y + middle.y) / 2;
        const float x = middle.x, y = middle.y, rx = size[0], ry = size[1];
        // The lid's edge moves from the top of the eye to its bottom. For a centre at 120 and a
        // radius of 13, it lies at 107 for 0, at 120 for 0.5 and at 133 for 1.
        if (lid > 0)
            addHalfShutEye(eyes.shapes, x, y, rx, ry, y - ry + 2 * ry * lid, tilt);
        else
            addSpot(eyes.shapes, "ink", makeOval(x, y, rx, ry, 0));
        // The highlight sits up and to the left, and sinks with the lid so that it isn't left
        // above the edge. In the same example with 0.5, its centre is at 123.25.
        addSpot(eyes.shapes, "light",
                makeOval(x - rx * 0.33F, y - ry * 0.3F + ry * 1.1F * lid, rx * 0.36F, ry * 0.33F, 0));
    }

    void addHalfShutEye(std::vector<Shape>& shapes, float x, float y, float rx, float ry, float top, float tilt) {
        Outline ball, lid;
        // The eyeball is cut off straight at the lid: two corners at the top, three smooth points
        // below. A positive tilt raises the left end and lowers the right one.
        ball.points = {{x - rx, top - tilt, Point::Corner},
                       {x - rx * 0.86F, y + ry * 0.55F},
                       {x, y + ry},
                       {x + rx * 0.86F, y + ry * 0.55F},
                       {x + rx, top + tilt, Point::Corner}};
        addSpot(shapes, "ink", ball);
        lid.closed = false;
        // The lid reaches 4 units beyond the eye on both sides and tilts a little more than the
        // cut beneath it.
        lid.points = {{x - rx - 4, top - tilt * 1.4F}, {x + rx + 4, top + tilt * 1.4F}};
        addSpot(shapes, "ink", lid);
        // addSpot() has made a spot, so the shape just added is turned into a line.
        shapes.back().kind = Shape::Line;
        shapes.back().line = 6.5F;
    }

    // A name must be in the palette or have been defined by a `tint` line further up.
    Tone parseTone(const std::string& word) {
        if (isColour(word)) return {word, darkerColour(word), ""};
        const auto found = m_tones.find(word);
        if (found == m_tones.end()) fail("there is no colour " + word);
        return found->second;
    }

    static Outline makeOval(float x, float y, float rx, float ry, float turn) {
        Outline one;
        one.isOval = true;
        one.oval[0] = x, one.oval[1] = y, one.oval[2] = rx, one.oval[3] = ry, one.oval[4] = turn;
        return one;
    }

    Outline parseOutline(bool closed) {
        if (hasMore() && m_words[m_next] == "oval") {
            ++m_next;
            const std::vector<float> middle = parsePoint(), radii = parsePoint();
            const Point bent = bend({middle[0], middle[1]});
            // Only the centre is bent. The radii stay, so an oval moves sideways but keeps its
            // shape.
            return makeOval(bent.x, bent.y, radii[0], radii[1], hasMore() ? parseNumber(nextWord()) : 0);
        }
        Outline one;
        one.closed = closed;
        while (hasMore()) {
            std::string text = nextWord();
            // The word may stand anywhere among the points, since it only sets a flag.
            if (text == "close") {
                one.closed = true;
                continue;
            }
            Point point;
            // A mark at the end chooses the point's kind: "120,80*" is a corner, "120,80^" a
            // thorn, and without a mark it is smooth. The mark must go before the numbers are
            // parsed.
            if (text.back() == '*') point.kind = Point::Corner;
            if (text.back() == '^') point.kind = Point::Thorn;
            if (point.kind != Point::Smooth) text.pop_back();
            const std::vector<float> place = parseNumbers(text);
            if (place.size() != 2) fail("\"" + text + "\" is not a point such as 120,80");
            point.x = place[0];
            point.y = place[1];
            one.points.push_back(bend(point));
        }
        if (one.points.size() < 2) fail("a shape needs at least two points");
        return one;
    }

    // Bends the whole figure sideways between two heights, as the statement "bend" says.
    Point bend(Point point) const {
        // The shift follows half a sine wave. "bend 10 100 200" moves a point at height 150 by 10
        // to the left and one at 125 by about 7. Clamping keeps points beyond both heights in
        // place.
        const float share = std::clamp((point.y - m_bend.from) / (m_bend.to - m_bend.from), 0.F, 1.F);
        point.x -= m_bend.by * std::sin(std::numbers::pi_v<float> * share);
        return point;
    }

    std::vector<std::string> m_words;
    size_t m_next = 0;
    std::map<std::string, Tone> m_tones = palette();
    std::vector<Part> m_eyes;
    // Without a `bend` line, `by` is 0 and nothing moves. `to` differs from `from`, so that the
    // division in bend() is defined even then.
    struct {
        float by = 0, from = 0, to = 1;
    } m_bend;
};

}  // namespace

// Returns null for an unknown name. The pointer leads into `parts` and is valid only until that
// list changes.
const Part* Figure::part(std::string_view name) const {
    const auto found = std::ranges::find(parts, name, &Part::name);
    return found == parts.end() ? nullptr : &*found;
}

// The front keeps the order of the file, the back that of its own list. Parts that show nothing on
// this side are left out.
std::vector<const Part*> Figure::visibleParts(Side side) const {
    std::vector<const Part*> all;
    if (side == Side::Front)
        for (const Part& one : parts) all.push_back(&one);
    else
        for (const std::string& name : back) all.push_back(part(name));
    std::erase_if(all, [&](const Part* one) { return bounds(*one, side).empty(); });
    return all;
}

Figure read(const std::filesystem::path& file) {
    // A file that can't be opened yields no lines, so finish() throws because the `rig` line is
    // missing.
    std::ifstream stream(file);
    Parser parser;
    int number = 0;
    for (std::string line; std::getline(stream, line);) {
        ++number;
        try {
            parser.parseLine(line);
        } catch (const std::exception& error) {
            throw std::runtime_error("line " + std::to_string(number) + ": " + error.what());
        }
    }
    // Errors from here concern the whole figure, so they carry no line number.
    parser.finish();
    // A member isn't moved out by itself on return. The parser ends here, so nothing uses its
    // emptied figure.
    return std::move(parser.figure);
}

}  // namespace drawing

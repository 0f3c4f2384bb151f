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

std::string darker(const std::string& colour) {
    const auto channel = [&](size_t at, float share) {
        return static_cast<int>(static_cast<float>(std::stoi(colour.substr(at, 2), nullptr, 16)) * share);
    };
    char text[8];
    std::snprintf(text, sizeof text, "#%02x%02x%02x", channel(1, 0.80F), channel(3, 0.69F), channel(5, 0.76F));
    return text;
}

bool isColour(const std::string& word) {
    return word.size() == 7 && word[0] == '#' &&
           word.find_first_not_of("0123456789abcdefABCDEF", 1) == std::string::npos;
}

[[noreturn]] void refuse(const std::string& text) {
    throw std::runtime_error(text);
}

float number(const std::string& word) {
    size_t used = 0;
    float value = 0;
    try {
        value = std::stof(word, &used);
    } catch (const std::exception&) {
        used = 0;
    }
    if (used == 0 || used != word.size()) refuse("\"" + word + "\" is no number");
    return value;
}

// "12,34" and so on.
std::vector<float> numbers(const std::string& word) {
    std::vector<float> all;
    std::istringstream parts(word);
    for (std::string one; std::getline(parts, one, ',');) all.push_back(number(one));
    return all;
}

class Reader {
  public:
    Figure figure;

    void line(const std::string& text) {
        std::istringstream stream(text);
        m_words.clear();
        // A note begins with '#', as colours do.
        for (std::string word; stream >> word && (word[0] != '#' || isColour(word));) m_words.push_back(word);
        m_next = 0;
        if (m_words.empty()) return;
        // From the first clip on the file tells how the hero moves.
        if (m_words[0] == "clip" || !figure.clips.empty())
            figure.clips.push_back(text);
        else
            statement();
    }

    void finish() {
        for (Part& eyes : m_eyes) {
            const auto face = std::ranges::find(figure.parts, eyes.parent, &Part::name);
            figure.parts.insert(face + 1, std::move(eyes));
        }
        if (figure.rig.empty()) refuse("names no rig");
        for (const Part& part : figure.parts)
            if (!part.parent.empty() && !figure.part(part.parent)) refuse(part.name + " hangs on nothing");
        if (figure.back.empty()) refuse("doesn't say how the back is drawn");
        for (const std::string& name : figure.back)
            if (!figure.part(name)) refuse("the back has an unknown part " + name);
    }

  private:
    std::string word() {
        if (m_next >= m_words.size()) refuse("something is missing at the end");
        return m_words[m_next++];
    }
    bool more() const { return m_next < m_words.size(); }
    bool nextIsNumber() const {
        return more() && m_words[m_next].find_first_not_of("-.0123456789") == std::string::npos;
    }

    std::vector<float> pair() {
        const std::vector<float> all = numbers(word());
        if (all.size() != 2) refuse("a place reads like 120,80");
        return all;
    }

    void statement() {
        const std::string first = word();
        if (first == "rig") {
            figure.rig = word();
        } else if (first == "tint") {
            const std::string name = word();
            Tone tone = colour(word());
            if (more()) tone.dark = colour(word()).face;
            tone.light = more() ? colour(word()).face : "";
            m_tones[name] = tone;
        } else if (first == "bend") {
            m_bend = {number(word()), number(word()), number(word())};
        } else if (first == "portrait") {
            const std::vector<float> middle = pair();
            figure.faceX = middle[0];
            figure.faceY = middle[1];
            figure.faceSize = number(word());
        } else if (first == "back" && more() && !isShape(m_words[m_next])) {
            while (more()) figure.back.push_back(word());
        } else if (first == "part") {
            part();
        } else {
            shape(first);
        }
    }

    static bool isShape(const std::string& word) {
        for (const char* one : {"fill", "line", "rod", "spot", "stripe", "patch", "eye"})
            if (word == one) return true;
        return false;
    }

    void part() {
        Part one;
        one.name = word();
        if (figure.part(one.name)) refuse("there are two parts " + one.name);
        if (word() != "on") refuse("a part reads like: part head on body 150,160");
        one.parent = word();
        if (one.parent == "ground") one.parent.clear();
        const std::vector<float> turns = pair();
        const Point bent = bend({turns[0], turns[1]});
        one.x = bent.x;
        one.y = bent.y;
        figure.parts.push_back(one);
    }

    void shape(std::string kind) {
        Shape one;
        if (kind == "front" || kind == "back") {
            one.back = kind == "back";
            one.front = kind == "front";
            kind = word();
        }
        if (!isShape(kind)) refuse("\"" + kind + "\" is unknown");
        if (figure.parts.empty()) refuse("a shape belongs below a part");
        std::vector<Shape>& shapes = figure.parts.back().shapes;
        if (kind == "eye") return eye();
        one.tone = colour(word());
        if (nextIsNumber()) one.line = number(word());
        one.kind = kind == "line" || kind == "stripe"  ? Shape::Line
                   : kind == "rod"                     ? Shape::Rod
                   : kind == "spot" || kind == "patch" ? Shape::Spot
                                                       : Shape::Fill;
        if ((one.kind == Shape::Line || one.kind == Shape::Rod) && one.line < 0) refuse("a line needs a width");
        one.outline = outline(one.kind == Shape::Fill || one.kind == Shape::Spot);
        if (kind == "stripe" || kind == "patch") {
            if (shapes.empty() || shapes.back().kind != Shape::Fill) refuse("a " + kind + " lies on a fill");
            shapes.back().inside.push_back(one);
        } else {
            shapes.push_back(one);
        }
    }

    // Eyes are a part of their own above the one that they are in, so that they can shut.
    Part& eyesOf(const std::string& face) {
        const auto known = std::ranges::find(m_eyes, face, &Part::parent);
        if (known != m_eyes.end()) return *known;
        m_eyes.push_back({face == "face" ? "eyes" : face + "_eyes", face, 0, 0, {}});
        return m_eyes.back();
    }

    void addSpot(std::vector<Shape>& shapes, const char* tone, Outline outline) {
        Shape one;
        one.kind = Shape::Spot;
        one.back = false;
        one.tone = m_tones[tone];
        one.outline = std::move(outline);
        shapes.push_back(one);
    }

    // eye 110,120 10,13 [how far the lid is shut, how it tilts]: a dark oval with a light in it.
    void eye() {
        const std::vector<float> place = pair(), size = pair();
        const float lid = more() ? number(word()) : 0, tilt = more() ? number(word()) : 0;
        const Point middle = bend({place[0], place[1]});
        Part& eyes = eyesOf(figure.parts.back().name);
        eyes.x = eyes.shapes.empty() ? middle.x : (eyes.x + middle.x) / 2;
        eyes.y = eyes.shapes.empty() ? middle.y : (eyes.y + middle.y) / 2;
        const float x = middle.x, y = middle.y, rx = size[0], ry = size[1];
        if (lid > 0)
            addHalfShut(eyes.shapes, x, y, rx, ry, y - ry + 2 * ry * lid, tilt);
        else
            addSpot(eyes.shapes, "ink", oval(x, y, rx, ry, 0));
        addSpot(eyes.shapes, "light", oval(x - rx * 0.33F, y - ry * 0.3F + ry * 1.1F * lid, rx * 0.36F, ry * 0.33F, 0));
    }

    void addHalfShut(std::vector<Shape>& shapes, float x, float y, float rx, float ry, float top, float tilt) {
        Outline ball, lid;
        ball.points = {{x - rx, top - tilt, Point::Corner},
                       {x - rx * 0.86F, y + ry * 0.55F},
                       {x, y + ry},
                       {x + rx * 0.86F, y + ry * 0.55F},
                       {x + rx, top + tilt, Point::Corner}};
        addSpot(shapes, "ink", ball);
        lid.closed = false;
        lid.points = {{x - rx - 4, top - tilt * 1.4F}, {x + rx + 4, top + tilt * 1.4F}};
        addSpot(shapes, "ink", lid);
        shapes.back().kind = Shape::Line;
        shapes.back().line = 6.5F;
    }

    Tone colour(const std::string& word) {
        if (isColour(word)) return {word, darker(word), ""};
        const auto found = m_tones.find(word);
        if (found == m_tones.end()) refuse("there is no colour " + word);
        return found->second;
    }

    static Outline oval(float x, float y, float rx, float ry, float turn) {
        Outline one;
        one.isOval = true;
        one.oval[0] = x, one.oval[1] = y, one.oval[2] = rx, one.oval[3] = ry, one.oval[4] = turn;
        return one;
    }

    Outline outline(bool closed) {
        if (more() && m_words[m_next] == "oval") {
            ++m_next;
            const std::vector<float> middle = pair(), radii = pair();
            const Point bent = bend({middle[0], middle[1]});
            return oval(bent.x, bent.y, radii[0], radii[1], more() ? number(word()) : 0);
        }
        Outline one;
        one.closed = closed;
        while (more()) {
            std::string text = word();
            if (text == "close") {
                one.closed = true;
                continue;
            }
            Point point;
            if (text.back() == '*') point.kind = Point::Corner;
            if (text.back() == '^') point.kind = Point::Thorn;
            if (point.kind != Point::Smooth) text.pop_back();
            const std::vector<float> place = numbers(text);
            if (place.size() != 2) refuse("\"" + text + "\" is no point");
            point.x = place[0];
            point.y = place[1];
            one.points.push_back(bend(point));
        }
        if (one.points.size() < 2) refuse("a shape needs points");
        return one;
    }

    // The line of action: everything between two heights moves aside along a bow.
    Point bend(Point point) const {
        const float share = std::clamp((point.y - m_bend.from) / (m_bend.to - m_bend.from), 0.F, 1.F);
        point.x -= m_bend.by * std::sin(std::numbers::pi_v<float> * share);
        return point;
    }

    std::vector<std::string> m_words;
    size_t m_next = 0;
    std::map<std::string, Tone> m_tones = palette();
    std::vector<Part> m_eyes;
    struct {
        float by = 0, from = 0, to = 1;
    } m_bend;
};

}  // namespace

const Part* Figure::part(std::string_view name) const {
    const auto found = std::ranges::find(parts, name, &Part::name);
    return found == parts.end() ? nullptr : &*found;
}

std::vector<const Part*> Figure::seenFrom(Side side) const {
    std::vector<const Part*> all;
    if (side == Side::Front)
        for (const Part& one : parts) all.push_back(&one);
    else
        for (const std::string& name : back) all.push_back(part(name));
    std::erase_if(all, [&](const Part* one) { return bounds(*one, side).empty(); });
    return all;
}

Figure read(const std::filesystem::path& file) {
    std::ifstream stream(file);
    Reader reader;
    int number = 0;
    for (std::string line; std::getline(stream, line);) {
        ++number;
        try {
            reader.line(line);
        } catch (const std::exception& error) {
            throw std::runtime_error("line " + std::to_string(number) + ": " + error.what());
        }
    }
    reader.finish();
    return std::move(reader.figure);
}

}  // namespace drawing

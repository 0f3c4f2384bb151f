/*
 * Parses the text files of particle effects and evaluates their curves. Each line holds a key and
 * its values. Some keys concern the whole effect, `emitter` opens a new emitter, and the remaining
 * keys set properties of the emitter opened last, so the order of lines matters. The helpers throw
 * BadLine for unusable values, and the line loop catches it, logs the line and goes on with the
 * next. `like` reads another file recursively and adds its emitters to this effect.
 */
#include "engine/scene/effect_file.h"

#include <algorithm>
#include <cstdlib>
#include <sstream>

#include "engine/base/log.h"
#include "engine/files/assets.h"
#include "engine/files/files.h"
#include "engine/render/picture.h"

namespace engine {

float Curve::operator()(float at) const {
    // An empty curve is 1 everywhere. Before the first point and after the last, the curve keeps
    // that point's value.
    if (points.empty()) return 1;
    if (at <= points.front().at) return points.front().value;
    for (size_t i = 1; i < points.size(); ++i) {
        const Point &a = points[i - 1], &b = points[i];
        // Here a.at <= at < b.at, so the divisor can't be zero. With the points 0:0 and 0.2:1, an
        // age of 0.1 gives 0.5.
        if (at < b.at) return a.value + (b.value - a.value) * (at - a.at) / (b.at - a.at);
    }
    return points.back().value;
}

namespace {

struct BadLine {};

float parseNumber(const std::string& text) {
    char* end = nullptr;
    const float value = std::strtof(text.c_str(), &end);
    // The whole word must be a number, so "12px" fails at the "p". The negated comparison also
    // rejects NaN, for which every comparison is false.
    if (text.empty() || *end || !(std::abs(value) < 1e6f)) throw BadLine{};
    return value;
}

// Parses a colour: #rrggbb or #rrggbbaa.
Color parseColor(const std::string& text) {
    if ((text.size() != 7 && text.size() != 9) || text[0] != '#') throw BadLine{};
    char* end = nullptr;
    const unsigned long value = std::strtoul(text.c_str() + 1, &end, 16);
    if (*end) throw BadLine{};
    // With nine characters the last byte is the opacity: #ff800080 gives the colour ff8000 and 128
    // / 255, about 0.5.
    return text.size() == 7 ? Color::rgb(static_cast<uint32_t>(value))
                            : Color::rgb(static_cast<uint32_t>(value >> 8), static_cast<float>(value & 255) / 255);
}

// The words of a line after its key. Reading a word that the line doesn't have throws BadLine, so
// readProperty() needs no checks for missing values.
struct LineValues {
    std::vector<std::string> all;
    const std::string& word(size_t i) const {
        if (i >= all.size()) throw BadLine{};
        return all[i];
    }
    float at(size_t i) const { return parseNumber(word(i)); }
    // Reads the start and the end of a range. A single value is both.
    Range range() const { return {at(0), all.size() > 1 ? at(1) : at(0)}; }
    // Any word other than "yes" means false, but a missing word is an error.
    bool flag() const { return word(0) == "yes"; }
    // Reads words such as "0:1 0.5:0", each an age and a value. Without any words the curve stays
    // empty and so evaluates to 1.
    Curve curve() const {
        Curve result;
        for (const std::string& one : all) {
            const size_t colon = one.find(':');
            if (colon == std::string::npos) throw BadLine{};
            result.points.push_back({parseNumber(one.substr(0, colon)), parseNumber(one.substr(colon + 1))});
            const size_t count = result.points.size();
            // Ages must strictly increase, because Curve searches its points from front to back.
            if (count > 1 && result.points[count - 1].at <= result.points[count - 2].at) throw BadLine{};
        }
        return result;
    }
    std::vector<Color> colors() const {
        std::vector<Color> result;
        for (const std::string& one : all) result.push_back(parseColor(one));
        if (result.empty()) throw BadLine{};
        return result;
    }
};

void readProperty(EmitterSettings& settings, const std::string& key, const LineValues& values) {
    if (key == "picture") {
        const std::string& name = values.word(0);
        // "folder/name" is looked up among the pictures, while a name without a slash means a
        // built-in shape. Only an unknown built-in shape makes the line unreadable.
        const size_t slash = name.find('/');
        settings.picture = slash == std::string::npos ? effectShape(name)
                                                      : Pictures::find(name.substr(0, slash), name.substr(slash + 1));
        if (!settings.picture && slash == std::string::npos) throw BadLine{};
    } else if (key == "glow") {
        settings.glow = std::clamp(values.at(0), 0.f, 1.f);
    } else if (key == "duration") {
        settings.duration = std::max(values.at(0), 0.01f);
    } else if (key == "delay") {
        settings.delay = values.at(0);
    } else if (key == "loop") {
        settings.looping = values.flag();
    } else if (key == "rate") {
        settings.rate = values.at(0);
    } else if (key == "trail") {
        settings.trail = values.at(0);
    } else if (key == "burst") {
        // Each `burst` line adds one more burst, a time and a count, where other keys replace the
        // earlier value. Fractions of the count are cut off.
        settings.bursts.push_back({values.at(0), static_cast<int>(values.at(1))});
    } else if (key == "most") {
        // Clamped before the cast, since converting a negative float to size_t is undefined.
        settings.maxParticles = static_cast<size_t>(std::clamp(values.at(0), 1.f, 5000.f));
    } else if (key == "from") {
        const std::string& shape = values.word(0);
        settings.shape = shape == "point"    ? EmitterSettings::Point
                         : shape == "circle" ? EmitterSettings::Circle
                         : shape == "ring"   ? EmitterSettings::Ring
                         : shape == "box"    ? EmitterSettings::Box
                         : shape == "frame"  ? EmitterSettings::Frame
                                             : throw BadLine{};
        // One size serves for both directions: "from circle 50" gives an extent of 50 by 50. A
        // point needs no size.
        if (settings.shape != EmitterSettings::Point)
            settings.extent = {values.at(1), values.all.size() > 2 ? values.at(2) : values.at(1)};
    } else if (key == "at") {
        settings.position = {values.at(0), values.at(1)};
    } else if (key == "direction") {
        // Either the word "outward" or angles in degrees. Angles in a later line switch `outward`
        // off again.
        settings.outward = values.word(0) == "outward";
        if (!settings.outward) settings.direction = values.range();
    } else if (key == "speed") {
        settings.speed = values.range();
    } else if (key == "gravity") {
        settings.gravity = {values.at(0), values.at(1)};
    } else if (key == "drag") {
        settings.drag = values.at(0);
    } else if (key == "life") {
        // Checked in a local variable first, so that a bad line leaves the earlier life unchanged.
        const Range life = values.range();
        if (life.from <= 0 || life.to <= 0) throw BadLine{};
        settings.life = life;
    } else if (key == "size") {
        settings.size = values.range();
    } else if (key == "sizes") {
        settings.sizeByAge = values.curve();
    } else if (key == "alpha") {
        settings.alphaByAge = values.curve();
    } else if (key == "aspect") {
        settings.aspect = values.at(0);
    } else if (key == "angle") {
        settings.angle = values.range();
    } else if (key == "spin") {
        settings.spin = values.range();
    } else if (key == "flip") {
        settings.flip = values.range();
    } else if (key == "aligned") {
        settings.alignsToFlight = values.flag();
    } else if (key == "even") {
        settings.spreadsEvenly = values.flag();
    } else if (key == "stay") {
        settings.staysBehind = values.flag();
    } else if (key == "colour") {
        settings.colors = values.colors();
    } else {
        throw BadLine{};
    }
}

std::shared_ptr<const EffectSettings> readEffectFile(std::string_view name, int depth) {
    const std::string path = "effects/" + std::string(name) + ".txt";
    // The name becomes part of a path, so it is checked before anything is read. A refused name is
    // reported like a missing file.
    const std::optional<std::string> text = Files::isSafeName(name) ? Assets::read(path) : std::nullopt;
    if (!text) {
        Log::warningOnce("There is no effect " + std::string(name));
        return nullptr;
    }
    auto effect = std::make_shared<EffectSettings>();
    // The effect holds its emitters as const. This second pointer to the newest one lets the
    // following lines still change it.
    std::shared_ptr<EmitterSettings> emitter;
    std::istringstream lines(*text);
    int lineNumber = 0;
    for (std::string line; std::getline(lines, line);) {
        ++lineNumber;
        std::istringstream cells(line);
        std::string key;
        // Blank lines and comments starting with ';' are skipped but counted, so that logged line
        // numbers match the file.
        if (!(cells >> key) || key[0] == ';') continue;
        LineValues values;
        for (std::string word; cells >> word;) values.all.push_back(word);
        try {
            if (key == "unit") {
                const float unit = values.at(0);
                if (unit <= 0) throw BadLine{};
                effect->unit = unit;
            } else if (key == "heading") {
                effect->heading = values.flag();
            } else if (key == "like") {
                // The depth limit ends the recursion if files name each other. Depths 0 to 4 are
                // read, so a chain has at most five files.
                const auto other = depth < 4 ? readEffectFile(values.word(0), depth + 1) : nullptr;
                if (!other) throw BadLine{};
                // Replaces a unit set further up, but a `unit` line further down wins. `heading`
                // stays true if either file sets it.
                effect->unit = other->unit;
                effect->heading = effect->heading || other->heading;
                effect->emitters.insert(effect->emitters.end(), other->emitters.begin(), other->emitters.end());
            } else if (key == "recolour") {
                // Parsed before the loop, so a bad colour changes no emitter.
                const std::vector<Color> colors = values.colors();
                for (std::shared_ptr<const EmitterSettings>& one : effect->emitters) {
                    // The listed emitters are const, so each is replaced by a changed copy.
                    // Emitters that are added further down keep their own colours.
                    auto changed = std::make_shared<EmitterSettings>(*one);
                    changed->colors = colors;
                    one = changed;
                }
            } else if (key == "emitter") {
                emitter = std::make_shared<EmitterSettings>();
                emitter->name = values.word(0);
                emitter->picture = effectShape("dot");
                effect->emitters.push_back(emitter);
            } else {
                // A property above the first `emitter` line has nothing to apply to.
                if (!emitter) throw BadLine{};
                readProperty(*emitter, key, values);
            }
        } catch (const BadLine&) {
            Log::warningOnce("Effect " + std::string(name) + ", line " + std::to_string(lineNumber) +
                             " can't be read: " + line);
        }
    }
    return effect;
}

}  // namespace

std::shared_ptr<const EffectSettings> readEffect(std::string_view name) {
    return readEffectFile(name, 0);
}

}  // namespace engine

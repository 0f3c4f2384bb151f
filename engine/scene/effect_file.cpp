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
    if (points.empty()) return 1;
    if (at <= points.front().at) return points.front().value;
    for (size_t i = 1; i < points.size(); ++i) {
        const Point &a = points[i - 1], &b = points[i];
        if (at < b.at) return a.value + (b.value - a.value) * (at - a.at) / (b.at - a.at);
    }
    return points.back().value;
}

namespace {

struct BadLine {};

float number(const std::string& text) {
    char* end = nullptr;
    const float value = std::strtof(text.c_str(), &end);
    if (text.empty() || *end || !(std::abs(value) < 1e6f)) throw BadLine{};
    return value;
}

struct Words {
    std::vector<std::string> all;
    const std::string& word(size_t i) const {
        if (i >= all.size()) throw BadLine{};
        return all[i];
    }
    float at(size_t i) const { return number(word(i)); }
    // Reads the start and the end of a range. A single value is both.
    Range range() const { return {at(0), all.size() > 1 ? at(1) : at(0)}; }
    bool yes() const { return word(0) == "yes"; }
    Curve curve() const {
        Curve result;
        for (const std::string& one : all) {
            const size_t colon = one.find(':');
            if (colon == std::string::npos) throw BadLine{};
            result.points.push_back({number(one.substr(0, colon)), number(one.substr(colon + 1))});
            const size_t count = result.points.size();
            if (count > 1 && result.points[count - 1].at <= result.points[count - 2].at) throw BadLine{};
        }
        return result;
    }
};

// Parses a colour: #rrggbb or #rrggbbaa.
Color color(const std::string& text) {
    if ((text.size() != 7 && text.size() != 9) || text[0] != '#') throw BadLine{};
    char* end = nullptr;
    const unsigned long value = std::strtoul(text.c_str() + 1, &end, 16);
    if (*end) throw BadLine{};
    return text.size() == 7 ? Color::rgb(static_cast<uint32_t>(value))
                            : Color::rgb(static_cast<uint32_t>(value >> 8), static_cast<float>(value & 255) / 255);
}

void readProperty(EmitterPlan& plan, const std::string& key, const Words& words) {
    if (key == "picture") {
        const std::string& name = words.word(0);
        const size_t slash = name.find('/');
        plan.picture = slash == std::string::npos ? effectShape(name)
                                                  : Pictures::find(name.substr(0, slash), name.substr(slash + 1));
        if (!plan.picture && slash == std::string::npos) throw BadLine{};
    } else if (key == "glow") {
        plan.glow = std::clamp(words.at(0), 0.f, 1.f);
    } else if (key == "duration") {
        plan.duration = std::max(words.at(0), 0.01f);
    } else if (key == "delay") {
        plan.delay = words.at(0);
    } else if (key == "loop") {
        plan.looping = words.yes();
    } else if (key == "rate") {
        plan.rate = words.at(0);
    } else if (key == "trail") {
        plan.trail = words.at(0);
    } else if (key == "burst") {
        plan.bursts.push_back({words.at(0), static_cast<int>(words.at(1))});
    } else if (key == "most") {
        plan.most = static_cast<size_t>(std::clamp(words.at(0), 1.f, 5000.f));
    } else if (key == "from") {
        const std::string& shape = words.word(0);
        plan.shape = shape == "point"    ? EmitterPlan::Point
                     : shape == "circle" ? EmitterPlan::Circle
                     : shape == "ring"   ? EmitterPlan::Ring
                     : shape == "box"    ? EmitterPlan::Box
                     : shape == "frame"  ? EmitterPlan::Frame
                                         : throw BadLine{};
        if (plan.shape != EmitterPlan::Point)
            plan.extent = {words.at(1), words.all.size() > 2 ? words.at(2) : words.at(1)};
    } else if (key == "at") {
        plan.at = {words.at(0), words.at(1)};
    } else if (key == "direction") {
        plan.outward = words.word(0) == "outward";
        if (!plan.outward) plan.direction = words.range();
    } else if (key == "speed") {
        plan.speed = words.range();
    } else if (key == "gravity") {
        plan.gravity = {words.at(0), words.at(1)};
    } else if (key == "drag") {
        plan.drag = words.at(0);
    } else if (key == "life") {
        const Range life = words.range();
        if (life.from <= 0 || life.to <= 0) throw BadLine{};
        plan.life = life;
    } else if (key == "size") {
        plan.size = words.range();
    } else if (key == "sizes") {
        plan.sizes = words.curve();
    } else if (key == "alpha") {
        plan.alpha = words.curve();
    } else if (key == "aspect") {
        plan.aspect = words.at(0);
    } else if (key == "angle") {
        plan.angle = words.range();
    } else if (key == "spin") {
        plan.spin = words.range();
    } else if (key == "flip") {
        plan.flip = words.range();
    } else if (key == "aligned") {
        plan.aligned = words.yes();
    } else if (key == "even") {
        plan.even = words.yes();
    } else if (key == "stay") {
        plan.staying = words.yes();
    } else if (key == "colour") {
        std::vector<Color> colors;
        for (const std::string& one : words.all) colors.push_back(color(one));
        if (colors.empty()) throw BadLine{};
        plan.colors = colors;
    } else {
        throw BadLine{};
    }
}

std::shared_ptr<const EffectPlan> read(std::string_view name, int depth) {
    const std::string path = "effects/" + std::string(name) + ".txt";
    const std::optional<std::string> text = Files::isSafeName(name) ? Assets::read(path) : std::nullopt;
    if (!text) {
        Log::warningOnce("No effect " + std::string(name));
        return nullptr;
    }
    auto effect = std::make_shared<EffectPlan>();
    std::shared_ptr<EmitterPlan> emitter;
    std::istringstream lines(*text);
    int lineNumber = 0;
    for (std::string line; std::getline(lines, line);) {
        ++lineNumber;
        std::istringstream cells(line);
        std::string key;
        if (!(cells >> key) || key[0] == ';') continue;
        Words words;
        for (std::string word; cells >> word;) words.all.push_back(word);
        try {
            if (key == "unit") {
                const float unit = words.at(0);
                if (unit <= 0) throw BadLine{};
                effect->unit = unit;
            } else if (key == "heading") {
                effect->heading = words.yes();
            } else if (key == "like") {
                const auto other = depth < 4 ? read(words.word(0), depth + 1) : nullptr;
                if (!other) throw BadLine{};
                effect->unit = other->unit;
                effect->heading = effect->heading || other->heading;
                effect->emitters.insert(effect->emitters.end(), other->emitters.begin(), other->emitters.end());
            } else if (key == "recolour") {
                std::vector<Color> colors;
                for (const std::string& one : words.all) colors.push_back(color(one));
                if (colors.empty()) throw BadLine{};
                for (std::shared_ptr<const EmitterPlan>& one : effect->emitters) {
                    auto changed = std::make_shared<EmitterPlan>(*one);
                    changed->colors = colors;
                    one = changed;
                }
            } else if (key == "emitter") {
                emitter = std::make_shared<EmitterPlan>();
                emitter->name = words.word(0);
                emitter->picture = effectShape("dot");
                effect->emitters.push_back(emitter);
            } else {
                if (!emitter) throw BadLine{};
                readProperty(*emitter, key, words);
            }
        } catch (const BadLine&) {
            Log::warningOnce("Effect " + std::string(name) + ", line " + std::to_string(lineNumber) +
                             " can't be read: " + line);
        }
    }
    return effect;
}

}  // namespace

std::shared_ptr<const EffectPlan> readEffect(std::string_view name) {
    return read(name, 0);
}

}  // namespace engine

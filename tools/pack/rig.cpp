/*
 * Turns rig text into clips, and clips with a figure into the XML of a component. read() passes
 * lines to parseStatement(), which remembers the current clip from line to line. layout()
 * completes the keys of a copy of each clip, and writeTransition() has an Animator compute where
 * each visible part is at evenly spaced moments. Those samples are thinned out and written as
 * tweens. Everything is computed in the front view's drawing units; scaling and mirroring for the
 * back view happen only on output.
 */
#include "tools/pack/rig.h"

#include <algorithm>
#include <cmath>
#include <fstream>
#include <numbers>
#include <sstream>
#include <stdexcept>

namespace rig {

namespace {

using drawing::Side;

// Loose parts, such as hair, follow their parent after `lag` seconds, and are turned back by `drag` times its movement.
constexpr float lag = 0.07F, drag = 0.5F;
constexpr float sampleInterval = 1 / 40.F;
constexpr float blink = 0.07F;  // seconds from open to shut

[[noreturn]] void fail(const std::string& text) {
    throw std::runtime_error(text);
}

// Numbers may be left out from the end: "-10" sets only the turn, and the other fields keep their
// neutral values.
Pose parsePose(std::istringstream& numbers) {
    Pose one;
    for (float* value : {&one.turn, &one.x, &one.y, &one.wide, &one.high})
        if (!(numbers >> *value)) break;
    // Running out of numbers leaves the stream in a failed state. Without clearing it, the next
    // read would fail too, and a mistyped number would go unnoticed. A sixth number is also
    // reported here.
    numbers.clear();
    std::string rest;
    if (numbers >> rest) fail("\"" + rest + "\" is not a number");
    return one;
}

// Parses a key pose: "0.16 body 12 2 8 1.06 .92, head -10" gives the time, and then turn, x, y, width and height of
// each part.
Key parseKey(const std::string& line) {
    std::istringstream parts(line);
    Key one;
    parts >> one.time;
    for (std::string part; std::getline(parts, part, ',');) {
        std::istringstream words(part);
        std::string name;
        // Skips empty pieces, such as the one after a trailing comma.
        if (!(words >> name)) continue;
        one.parts[name] = parsePose(words);
    }
    return one;
}

// `clip` is a reference to the caller's pointer: a `clip` line redirects it, and the lines after
// it add to that clip. The pointer stays valid while other clips are added, because a std::map
// doesn't move its elements.
void parseStatement(const std::string& line, Clips& clips, Clip*& clip, const std::filesystem::path& folder) {
    std::istringstream words(line);
    std::string first;
    if (!(words >> first) || first[0] == '#') return;
    if (first == "like") {
        std::string name;
        words >> name;
        // The other rig fills the same map but tracks its own current clip, so `clip` here still
        // points to the same place afterwards.
        return read(folder / (name + ".txt"), clips);
    }
    if (first == "clip") {
        std::string name, option;
        float length = 0;
        if (!(words >> name >> length) || length <= 0) fail("a clip is written like: clip attack 0.6");
        // Empties a clip that already exists, so a rig can replace one it got through `like`; the
        // old keys and hooks aren't merged.
        clip = &(clips[name] = {});
        clip->length = length;
        while (words >> option) {
            if (option != "loops" && option != "holds")
                fail("unknown word \"" + option + "\": a clip can only be `loops` or `holds`");
            (option == "loops" ? clip->loops : clip->holds) = true;
        }
        return;
    }
    if (!clip) fail("\"" + first + "\" must follow a `clip` line");
    if (first == "hook") {
        float time = 0;
        std::string name;
        if (!(words >> time >> name)) fail("a hook is written like: hook 0.24 hit");
        clip->hooks.emplace_back(time, name);
    } else if (first == "blink") {
        for (float time = 0; words >> time;) clip->blinks.push_back(time);
    } else if (first == "behind") {
        if (!(words >> clip->behindFrom >> clip->behindTo)) fail("`behind` needs two times, such as: behind 0.1 0.4");
    } else {
        // Any other line is a key pose that starts with its time. Keys stay in the order of the
        // file, and poseAt() needs them in ascending time.
        clip->keys.push_back(parseKey(line));
    }
}

// An affine transform of points of the drawing.
struct Matrix {
    float a = 1, b = 0, c = 0, d = 1, x = 0, y = 0;  // columns (a, b) and (c, d)

    // The product applies `o` first and then this matrix.
    Matrix operator*(const Matrix& o) const {
        return {a * o.a + c * o.b, b * o.a + d * o.b,     a * o.c + c * o.d,
                b * o.c + d * o.d, a * o.x + c * o.y + x, b * o.x + d * o.y + y};
    }
};

// Moves the pivot to the origin, scales along the part's own axes, turns, and moves back with the
// pose's offset. The pivot itself therefore lands at pivot + (x, y), whatever the turn and scale
// are.
Matrix transformOf(const Pose& pose, float pivotX, float pivotY) {
    const float angle = pose.turn * std::numbers::pi_v<float> / 180, s = std::sin(angle), c = std::cos(angle);
    const Matrix turnAndScale{c * pose.wide, s * pose.wide,   -s * pose.high,
                              c * pose.high, pivotX + pose.x, pivotY + pose.y};
    return turnAndScale * Matrix{1, 0, 0, 1, -pivotX, -pivotY};
}

// Position of a part's pivot, its turn in degrees and its scale at some moment.
struct Placement {
    float x = 0, y = 0, turn = 0, wide = 1, high = 1;
};

// Computes the pose of parts at any moment of one clip. It keeps references to the figure and the
// clip, so both must outlive it, and the clip must have at least one key.
class Animator {
  public:
    Animator(const drawing::Figure& figure, const Clip& clip) : m_figure(figure), m_clip(clip) {
        const drawing::Part* tool = figure.part("tool");
        // Rigs say `hand` for the arm that holds the tool and `free` for the other one, so that
        // one clip fits figures with the tool on either side. Without a tool on an arm, `arm_near`
        // is the hand.
        m_toolArm = tool && tool->parent.starts_with("arm") ? tool->parent : "arm_near";
        m_freeArm = m_toolArm == "arm_near" ? "arm_far" : "arm_near";
    }
    const std::string& toolArm() const { return m_toolArm; }

    Placement placement(const drawing::Part& part, float time) const {
        const Matrix all = worldMatrix(&part, time);
        // With a turn t and scales w and h, b - c is (w + h) sin t and a + d is (w + h) cos t, so
        // the scales cancel out. The result lies between -180 and 180; writeMovement() joins the
        // rounds.
        const float turn = std::atan2(all.b - all.c, all.a + all.d) * 180 / std::numbers::pi_v<float>;
        return {all.a * part.x + all.c * part.y + all.x, all.b * part.x + all.d * part.y + all.y, turn,
                std::hypot(all.a, all.b), std::hypot(all.c, all.d)};
    }

  private:
    Matrix worldMatrix(const drawing::Part* part, float time) const {
        Matrix all;
        // Goes from the part up to its topmost parent. Each parent is multiplied on the left, so
        // it moves everything that its children have already done. The root pose comes last and
        // turns the whole figure about its feet.
        for (; part; part = m_figure.part(part->parent))
            all = transformOf(localPose(*part, time), part->x, part->y) * all;
        return transformOf(poseAt("root", time), drawing::footX, drawing::footY) * all;
    }

    Pose localPose(const drawing::Part& part, float time) const {
        if (part.name.ends_with("eyes")) return eyes(time);
        const std::string name = part.name == m_toolArm ? "hand" : part.name == m_freeArm ? "free" : part.name;
        if (!part.name.starts_with("extra")) {
            Pose pose = poseAt(name, time);
            if (name == part.name) return pose;
            // An arm can be moved under both names at once: `hand` 30 and `arm_near` 5 make 35
            // degrees. Scales are multiplied, because their neutral value is 1.
            const Pose other = poseAt(part.name, time);
            return {pose.turn + other.turn, pose.x + other.x, pose.y + other.y, pose.wide * other.wide,
                    pose.high * other.high};
        }
        // Before the first key, the delayed time gives the first pose, or in a looping clip the
        // end of the previous round.
        Pose pose = poseAt(part.name, time - lag);
        // Let the delay fade out at the end, so that the part ends at rest.
        const float remaining = m_clip.loops ? 1 : std::clamp((m_clip.length - time) / (2 * lag), 0.F, 1.F);
        // If the parent turned from 10 to 30 degrees during the lag, the part is turned back by
        // 0.5 * 20 = 10. The limit of 50 keeps fast swings from turning it back by more than 25.
        // The factor `remaining` is 1 until 0.14 s before the end, 0.5 at 0.07 s and 0 at the end.
        pose.turn +=
            remaining * drag * std::clamp(turnOf(part.parent, time - lag) - turnOf(part.parent, time), -50.F, 50.F);
        return pose;
    }

    Pose eyes(float time) const {
        Pose pose = poseAt("eyes", time);
        // At the moment of a blink the eyes have 0.18 of their height, 0.035 s away from it half,
        // and from 0.07 s on all of it.
        for (const float one : m_clip.blinks) pose.high *= std::clamp(std::abs(time - one) / blink, 0.18F, 1.F);
        return pose;
    }

    // Adds up the turns of the root, the part and its parents. It takes them straight from the
    // keys, without the delay of loose parents, so it needs no recursion through localPose().
    float turnOf(const std::string& name, float time) const {
        float turn = poseAt("root", time).turn;
        for (const drawing::Part* part = m_figure.part(name); part; part = m_figure.part(part->parent))
            turn += poseAt(part->name == m_toolArm ? "hand" : part->name == m_freeArm ? "free" : part->name, time).turn;
        return turn;
    }

    // Interpolates smoothly between the key poses, without overshooting them.
    Pose poseAt(const std::string& name, float time) const {
        // Adds a length first, because std::fmod() keeps the sign: in a clip of 0.6 s, -0.07
        // becomes 0.53. The end itself becomes 0, so that the last sample equals the first.
        if (m_clip.loops) time = std::fmod(time + m_clip.length, m_clip.length);
        const std::vector<Key>& keys = m_clip.keys;
        // These two checks also ensure that the search below stops before the last key and finds a
        // span longer than 0.
        if (time <= keys.front().time) return poseOf(keys.front(), name);
        if (time >= keys.back().time) return poseOf(keys.back(), name);
        size_t i = 0;
        while (keys[i + 1].time < time) ++i;
        const Pose before = poseOf(keys[i], name), after = poseOf(keys[i + 1], name);
        // At the first and last key there is no neighbour. Repeating the pose gives a slope of 0,
        // so the movement starts and ends gently.
        const Pose first = i > 0 ? poseOf(keys[i - 1], name) : before;
        const Pose last = i + 2 < keys.size() ? poseOf(keys[i + 2], name) : after;
        const float span = keys[i + 1].time - keys[i].time, share = (time - keys[i].time) / span;
        const float spanBefore = i > 0 ? keys[i].time - keys[i - 1].time : span;
        const float spanAfter = i + 2 < keys.size() ? keys[i + 2].time - keys[i + 1].time : span;
        Pose result;
        for (float Pose::*part : {&Pose::turn, &Pose::x, &Pose::y, &Pose::wide, &Pose::high}) {
            const float slopeHere = (after.*part - before.*part) / span;
            // Slopes are per second; multiplying by the span converts them for `share`, which runs
            // from 0 to 1.
            const float in = limitedSlope((before.*part - first.*part) / spanBefore, slopeHere) * span;
            const float out = limitedSlope(slopeHere, (last.*part - after.*part) / spanAfter) * span;
            const float t = share, t2 = t * t, t3 = t2 * t;
            // A cubic Hermite curve: it gives `before` at 0 and `after` at 1. With flat ends, a
            // move from 0 to 10 has reached 1.5625 after a quarter of the time and 5 after half.
            result.*part = (2 * t3 - 3 * t2 + 1) * before.*part + (t3 - 2 * t2 + t) * in +
                           (3 * t2 - 2 * t3) * after.*part + (t3 - t2) * out;
        }
        return result;
    }

    // A part that this key doesn't list is at rest at that time; it doesn't keep its pose from an
    // earlier key.
    static Pose poseOf(const Key& key, const std::string& name) {
        const auto found = key.parts.find(name);
        return found == key.parts.end() ? Pose() : found->second;
    }
    // The harmonic mean stays near the smaller slope: 10 and 30 give 15. Where the direction
    // changes or one side is flat, the slope is 0, so the curve doesn't swing past the key. This
    // case also avoids a division by zero.
    static float limitedSlope(float before, float after) {
        return before * after <= 0 ? 0 : 2 * before * after / (before + after);
    }

    const drawing::Figure& m_figure;
    const Clip& m_clip;
    std::string m_toolArm, m_freeArm;
};

// One moment of a tween. Turns use only `x` and leave `y` at 0.
struct Sample {
    float time, x, y;
};

// Drops samples that linear interpolation between their neighbours reproduces, up to this error.
void simplify(const std::vector<Sample>& all, size_t from, size_t to, float tolerance, std::vector<Sample>& kept) {
    // Finds the sample that is farthest from the straight line between both ends, compared at the
    // same time, so that changes of speed count too. If it is too far off, the range is split
    // there. Only the end of a range is added, so the caller must add the very first sample;
    // taking the left half first keeps the times in order.
    float worst = 0;
    size_t where = from;
    for (size_t i = from + 1; i < to; ++i) {
        const float share = (all[i].time - all[from].time) / (all[to].time - all[from].time);
        const float off = std::hypot(all[from].x + (all[to].x - all[from].x) * share - all[i].x,
                                     all[from].y + (all[to].y - all[from].y) * share - all[i].y);
        if (off > worst) worst = off, where = i;
    }
    if (worst <= tolerance) {
        kept.push_back(all[to]);
        return;
    }
    simplify(all, from, where, tolerance, kept);
    simplify(all, where, to, tolerance, kept);
}

std::string formatNumber(float value) {
    char buffer[24];
    // Prints at most three decimals and five significant digits, without trailing zeros: 12.3456
    // gives 12.346, and 0.5 stays 0.5.
    std::snprintf(buffer, sizeof buffer, "%.5g", static_cast<double>(std::round(value * 1000) / 1000));
    return buffer;
}

std::string formatPair(float x, float y) {
    return formatNumber(x) + "," + formatNumber(y);
}

void writeTween(std::ostream& out, const std::string& target, const char* what, const std::vector<Sample>& all,
                float restX, float restY, float tolerance) {
    const auto moves = [&](const Sample& one) { return std::hypot(one.x - restX, one.y - restY) > tolerance / 2; };
    // A part that stays within half the tolerance of its rest position gets no tween at all.
    if (std::ranges::none_of(all, moves)) return;
    std::vector<Sample> kept = {all[0]};
    simplify(all, 0, all.size() - 1, tolerance, kept);
    const bool single = std::string_view(what) == "turn";
    // Reduce the final angle by full rounds, so that the next clip doesn't turn the part back.
    if (const float rounds = std::round(kept.back().x / 360); single && rounds != 0)
        kept.push_back({kept.back().time, kept.back().x - 360 * rounds, 0});
    // Round to what can be seen, to keep the layout short.
    const float unit = tolerance > 0.1F ? 10 : 1000;
    const auto value = [&](const Sample& one) {
        const float x = std::round(one.x * unit) / unit, y = std::round(one.y * unit) / unit;
        return single ? formatNumber(x) : formatPair(x, y);
    };
    out << "    <tween target=\"" << target << "\" what=\"" << what << "\" keys=\"";
    // The first sample is at time 0 and gets no separator, which gives keys such as "0: 0; 0.3:
    // 12.5; 0.6: 0".
    for (const Sample& one : kept) out << (one.time > 0 ? "; " : "") << formatNumber(one.time) << ": " << value(one);
    out << "\"/>\n";
}

// Images and tweens both take their names from here, so that the targets match.
std::string nameOf(const drawing::Part& part, Side side) {
    return (side == Side::Front ? "front_" : "back_") + part.name;
}

void writeMovement(std::ostream& out, const Animator& animator, const Clip& clip, const drawing::Part& part, Side side,
                   float scale) {
    // The back view is a mirror image: x is measured from the other edge, and turns change their
    // sign.
    const float mirror = side == Side::Front ? 1 : -1;
    std::vector<Sample> places, turns, sizes;
    float last = 0;
    // A clip of 1 s gets 40 intervals and 41 samples, with one exactly at each end. Very short
    // clips still get two intervals.
    const int count = std::max(2, static_cast<int>(std::ceil(clip.length / sampleInterval)));
    for (int i = 0; i <= count; ++i) {
        const float time = clip.length * static_cast<float>(i) / static_cast<float>(count);
        // Add or subtract full rounds, so that angles never jump between two samples.
        Placement one = animator.placement(part, time);
        while (one.turn - last > 180) one.turn -= 360;
        while (one.turn - last < -180) one.turn += 360;
        // Keeps the angle with its added rounds: after 175, a sample of -170 becomes 190, and the
        // next one is compared with 190.
        last = one.turn;
        const float x = side == Side::Front ? one.x : drawing::width - one.x;
        places.push_back({time, x * scale, one.y * scale});
        turns.push_back({time, one.turn * mirror, 0});
        sizes.push_back({time, one.wide, one.high});
    }
    const float x = side == Side::Front ? part.x : drawing::width - part.x;
    const std::string name = nameOf(part, side);
    writeTween(out, name, "at", places, x * scale, part.y * scale, 0.9F);
    writeTween(out, name, "turn", turns, 0, 0, 0.9F);
    writeTween(out, name, "scale", sizes, 1, 1, 0.012F);
}

// The part itself counts too, so the arm is moved behind the body together with what it holds.
bool isBelow(const drawing::Figure& figure, const drawing::Part* part, const std::string& name) {
    for (; part; part = figure.part(part->parent))
        if (part->name == name) return true;
    return false;
}

void writeTransition(std::ostream& out, const drawing::Figure& figure, const std::string& name, const Clip& clip,
                     float scale) {
    const Animator animator(figure, clip);
    out << "  <transition name=\"" << name << "\">\n";
    for (const Side side : {Side::Back, Side::Front})
        for (const drawing::Part* part : figure.visibleParts(side)) {
            writeMovement(out, animator, clip, *part, side, scale);
            // Only the back view changes the order, and only if the clip has a `behind` line;
            // without one, behindFrom is -1.
            if (side == Side::Front || clip.behindFrom < 0 || !isBelow(figure, part, animator.toolArm())) continue;
            out << "    <set target=\"" << nameOf(*part, side) << "\" time=\"" << formatNumber(clip.behindFrom)
                << "\" order=\"-1\"/>\n    <set target=\"" << nameOf(*part, side) << "\" time=\""
                << formatNumber(clip.behindTo) << "\" order=\"0\"/>\n";
        }
    for (const auto& [time, hook] : clip.hooks)
        out << "    <hook label=\"" << hook << "\" time=\"" << formatNumber(time) << "\"/>\n";
    // This hook keeps the transition running for the whole length, even if nothing moves at the end.
    out << "    <hook label=\"end\" time=\"" << formatNumber(clip.length) << "\"/>\n  </transition>\n";
}

}  // namespace

void read(const std::filesystem::path& file, Clips& clips) {
    std::ifstream stream(file);
    if (!stream) fail("there is no rig " + file.stem().string());
    // Each file starts without a clip, so a rig read through `like` needs its own `clip` line
    // before any keys.
    Clip* clip = nullptr;
    int number = 0;
    for (std::string line; std::getline(stream, line);) {
        ++number;
        try {
            parseStatement(line, clips, clip, file.parent_path());
        } catch (const std::exception& error) {
            // Errors from a rig read through `like` pass through here once for each file, so the
            // message names the whole chain of rigs and lines.
            fail("rig " + file.stem().string() + ", line " + std::to_string(number) + ": " + error.what());
        }
    }
}

void read(const std::vector<std::string>& lines, Clips& clips) {
    Clip* clip = nullptr;
    // The folder is empty, so `like` looks in the current directory. Errors get no line number
    // here.
    for (const std::string& line : lines) parseStatement(line, clips, clip, {});
}

std::string layout(const drawing::Figure& figure, const Clips& clips, const std::string& id, float scale) {
    std::ostringstream out;
    out << "<component id=\"" << id << "\" size=\"" << formatPair(drawing::width * scale, drawing::height * scale)
        << "\" pivot=\"" << formatPair(drawing::footX / drawing::width, drawing::footY / drawing::height)
        << "\">\n  <controller name=\"side\" pages=\"back,front\"/>\n";
    for (const Side side : {Side::Back, Side::Front})
        for (const drawing::Part* part : figure.visibleParts(side)) {
            const drawing::Box box = drawing::bounds(*part, side);
            const float wide = box.right - box.left, high = box.bottom - box.top;
            const float x = side == Side::Front ? part->x : drawing::width - part->x;
            // Pivots are fractions of the picture: a part at x 30 in a box from 20 to 60 gets
            // 0.25. The pages of `side` are "back,front", so the front is page 1.
            out << "  <image name=\"" << nameOf(*part, side) << "\" at=\"" << formatPair(x * scale, part->y * scale)
                << "\" size=\"" << formatPair(wide * scale, high * scale) << "\" pivot=\""
                << formatPair((x - box.left) / wide, (part->y - box.top) / high)
                << "\" anchor=\"yes\" picture=\"heroes/" << id << "_" << nameOf(*part, side)
                << "\" on=\"side: " << (side == Side::Front ? 1 : 0) << "\"/>\n";
        }
    for (const auto& [name, clip] : clips) {
        Clip whole = clip;
        // Makes the clip start at rest if its first key comes later. This also guarantees the key
        // that poseAt() needs.
        if (whole.keys.empty() || whole.keys.front().time > 0) whole.keys.insert(whole.keys.begin(), Key{});
        if (whole.keys.back().time < whole.length) {
            // Keys at 0.1 and 0.4 in a clip of 0.6 s become 0, 0.1, 0.4 and 0.6. The added key
            // repeats the last pose for `holds`, which wins over `loops`, or the first pose for
            // `loops`; otherwise it is at rest. Its copied time is corrected below.
            whole.keys.push_back(whole.holds ? whole.keys.back() : whole.loops ? whole.keys.front() : Key{});
            whole.keys.back().time = whole.length;
        }
        writeTransition(out, figure, name, whole, scale);
    }
    out << "</component>\n";
    return out.str();
}

}  // namespace rig

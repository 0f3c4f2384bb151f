#pragma once

#include <filesystem>
#include <map>
#include <string>
#include <vector>

#include "tools/pack/drawing.h"

// How figures move: clips of key poses, shared by all figures of a rig (content/figures/rigs, docs/heroes.md).
namespace rig {

// How a part stands beside its place in the drawing; what hangs on it comes along. Turns are degrees, clockwise as seen
// from the front.
struct Pose {
    float turn = 0, x = 0, y = 0, wide = 1, high = 1;
};

struct Key {
    float time = 0;
    std::map<std::string, Pose> parts;  // those that aren't named stand as drawn
};

struct Clip {
    float length = 0;
    bool loops = false, holds = false;  // begins anew, or keeps its last pose
    std::vector<Key> keys;
    std::vector<std::pair<float, std::string>> hooks;
    std::vector<float> blinks;
    float behindFrom = -1, behindTo = -1;  // when the back draws the tool and its arm behind the body
};

using Clips = std::map<std::string, Clip>;

// Adds or replaces clips; "like NAME" takes those of another rig in the same folder first.
void read(const std::filesystem::path& file, Clips& clips);
void read(const std::vector<std::string>& lines, Clips& clips);

// The component: a picture for each part and side, and the clips as transitions. Units are `scale` of the drawing's.
std::string layout(const drawing::Figure& figure, const Clips& clips, const std::string& id, float scale);

}  // namespace rig

#pragma once

#include <filesystem>
#include <map>
#include <string>
#include <vector>

#include "tools/pack/drawing.h"

// Animations of figures. A rig is a set of clips, shared by similar figures; a clip is an animation, made of key poses
// (content/figures/rigs, docs/heroes.md).
namespace rig {

// Offset of a part from its place in the drawing. Its child parts move with it. Turns are degrees, clockwise in the
// front view.
struct Pose {
    float turn = 0, x = 0, y = 0, wide = 1, high = 1;
};

struct Key {
    float time = 0;
    std::map<std::string, Pose> parts;  // parts that aren't listed stay as drawn
};

struct Clip {
    float length = 0;
    bool loops = false,
         holds = false;  // loops: starts again at its end; holds: keeps its last pose, instead of returning to rest
    std::vector<Key> keys;
    std::vector<std::pair<float, std::string>> hooks;
    std::vector<float> blinks;
    float behindFrom = -1,
          behindTo = -1;  // seconds during which the back view draws the tool and its arm behind the body
};

using Clips = std::map<std::string, Clip>;

// Adds or replaces clips. A line "like NAME" in the file first reads the rig of this name from the same folder.
void read(const std::filesystem::path& file, Clips& clips);
void read(const std::vector<std::string>& lines, Clips& clips);

// Returns the layout of a UI component: a picture for each part and side, and a transition for each clip. `scale`
// converts the drawing's units to design units.
std::string layout(const drawing::Figure& figure, const Clips& clips, const std::string& id, float scale);

}  // namespace rig

#pragma once

#include <filesystem>
#include <string>
#include <vector>

// A figure in the drawing language of content/figures (docs/heroes.md): parts made of shapes, drawn once, shown from
// both sides. Shades, lines and the mirrored back follow from it.
namespace drawing {

// The paper that a figure is drawn on, and the point of the ground that it stands on.
constexpr float width = 300, height = 340, footX = 150, footY = 318;

enum class Side { Front, Back };

struct Point {
    float x = 0, y = 0;
    enum { Smooth, Corner, Thorn } kind = Smooth;
};

struct Tone {
    std::string face, dark, light;  // light is empty where nothing shines
};

struct Outline {
    std::vector<Point> points;
    bool closed = true;
    float oval[5] = {};  // middle, radii and turn, in place of points
    bool isOval = false;
};

struct Shape {
    enum Kind { Fill, Line, Rod, Spot } kind = Fill;
    bool front = true, back = true;
    Tone tone;
    float line = -1;  // its width; -1 follows from the size
    Outline outline;
    std::vector<Shape> inside;  // stripes and patches, cut off at its edge and shaded with it
};

struct Part {
    std::string name, parent;  // the parent is empty for what stands on the ground
    float x = 0, y = 0;        // where it turns
    std::vector<Shape> shapes;
};

struct Figure {
    std::string rig;
    std::vector<Part> parts;                         // as the front draws them
    std::vector<std::string> back;                   // names as the back draws them
    std::vector<std::string> clips;                  // lines of its own clips (rig.h)
    float faceX = 150, faceY = 120, faceSize = 190;  // what the portrait shows: middle and width

    const Part* part(std::string_view name) const;
    std::vector<const Part*> seenFrom(Side side) const;
};

struct Box {
    float left = 1e9F, top = 1e9F, right = -1e9F, bottom = -1e9F;
    bool empty() const { return right < left; }
    void add(float x, float y);
};

// Throws with the line that can't be read.
Figure read(const std::filesystem::path& file);

// Where the part has anything on it, lines included; already mirrored for the back.
Box bounds(const Part& part, Side side);
// SVG elements, in the paper's units. `id` keeps the names inside apart from those of other parts.
std::string svg(const Part& part, Side side, const std::string& id);
// All parts.
std::string svg(const Figure& figure, Side side, const std::string& id);

}  // namespace drawing

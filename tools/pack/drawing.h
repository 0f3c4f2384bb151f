#pragma once

#include <filesystem>
#include <string>
#include <vector>

// Reads the drawing language of content/figures (docs/heroes.md) and turns it into SVG. A figure consists of parts, and
// a part of shapes. Shades, outlines and the mirrored back view are computed.
namespace drawing {

// Size of a drawing, and the point where the figure's feet touch the ground.
constexpr float width = 300, height = 340, footX = 150, footY = 318;

enum class Side { Front, Back };

struct Point {
    float x = 0, y = 0;
    enum { Smooth, Corner, Thorn } kind = Smooth;
};

struct Tone {
    std::string face, dark, light;  // light: colour of the highlight, or empty
};

struct Outline {
    std::vector<Point> points;
    bool closed = true;
    float oval[5] = {};  // centre x and y, two radii, rotation in degrees; used in place of points
    bool isOval = false;
};

struct Shape {
    enum Kind { Fill, Line, Rod, Spot } kind = Fill;
    bool front = true, back = true;
    Tone tone;
    float line = -1;  // width of the line; -1: computed from the size of the shape
    Outline outline;
    std::vector<Shape> inside;  // stripes and patches, clipped to this shape and shaded with it
};

struct Part {
    std::string name, parent;  // parent: "" if the part stands on the ground
    float x = 0, y = 0;        // point around which the part turns
    std::vector<Shape> shapes;
};

struct Figure {
    std::string rig;
    std::vector<Part> parts;                         // in the front view's drawing order
    std::vector<std::string> back;                   // names of parts, in the back view's drawing order
    std::vector<std::string> clips;                  // lines that define this hero's own animations (rig.h)
    float faceX = 150, faceY = 120, faceSize = 190;  // centre and width of the avatar's section

    const Part* part(std::string_view name) const;
    std::vector<const Part*> visibleParts(Side side) const;
};

struct Box {
    float left = 1e9F, top = 1e9F, right = -1e9F, bottom = -1e9F;
    bool empty() const { return right < left; }
    void add(float x, float y);
};

// Throws an error that names the faulty line.
Figure read(const std::filesystem::path& file);

// Returns the area that the part covers, with its outlines. For the back view it is mirrored.
Box bounds(const Part& part, Side side);
// Returns SVG elements in the drawing's units. `id` is a prefix that keeps their ids unique.
std::string svg(const Part& part, Side side, const std::string& id);
// Returns all parts that are visible from this side.
std::string svg(const Figure& figure, Side side, const std::string& id);

}  // namespace drawing

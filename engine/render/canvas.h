#pragma once

#include <span>
#include <string>
#include <vector>

#include "engine/base/math.h"
#include "engine/render/picture.h"

namespace engine {

class RenderTexture;
class TextBlock;

enum class Blend : uint8_t { Normal, Add, Multiply, Screen };

// How the next things are drawn. One shader serves all of it, so changing these doesn't break a batch; only another
// blend mode does.
struct Material {
    Color tint;
    float grey = 0;           // 0 as it is, 1 without colour
    float brightness = 0;     // -1 black to 1 white
    float dissolve = 0;       // 0 whole to 1 gone, eaten away in patches with a bright edge
    Color flash{1, 1, 1, 0};  // laid over by its alpha, within the picture's own shape
    Blend blend = Blend::Normal;
};

struct Vertex {
    float x = 0, y = 0;
    float u = 0, v = 0;  // 0 to 1 in the texture
    Color color;
};

// Draws a frame: what is drawn later lies above. Everything is given in the current transform's units, y down; the
// canvas collects it into as few draw calls as it can. Transform, clip and material are set, pushed and popped by the
// caller. The graphics card works only when a frame is shown, saved or read, so practice runs that look at few frames
// pay for few. Without a drawing context nothing happens.
class Canvas {
  public:
    static Canvas& inst();

    // Pixels of the target. Between begin() and end() drawing is allowed.
    void begin(int width, int height, Color background);
    void end();
    // What is drawn between these two goes into the texture, in its pixels. They may stand within a frame and within
    // each other. Where a texture would show itself, it shows nothing.
    void beginTexture(const std::shared_ptr<RenderTexture>& texture, Color background = {0, 0, 0, 0});
    void endTexture();
    int width() const;
    int height() const;

    void setTransform(const Affine& toPixels);
    const Affine& transform() const;

    // Cuts to a rectangle of the current transform (its bounds where it is turned), within the clips already pushed.
    void pushClip(const Rect& area);
    void popClip();
    // Cuts to a picture's shape: what is drawn between pushMask and popMask shows only where it is opaque (or,
    // inverted, where it is not). Used by components with a mask child.
    void pushMask(const Picture* picture, const Rect& place, bool inverted);
    void popMask();

    void setMaterial(const Material& material);
    const Material& material() const;

    // Stretched to the place, with borders where the picture has them; `tiled` repeats the middle instead. `part` cuts
    // the place (0 to 1 each way), for bars that fill a picture.
    void picture(const Picture& picture, const Rect& place, bool tiled = false, const Rect& part = {0, 0, 1, 1});
    // Filled shapes with smooth edges.
    void rectangle(const Rect& place, Color fill, float radius = 0, float line = 0, Color lineColor = {});
    void ellipse(const Rect& place, Color fill, float line = 0, Color lineColor = {});
    void polygon(std::span<const Vec2> points, Color fill);
    // A ring segment, for round cool-downs: from the top clockwise, `part` of the whole turn.
    void pie(const Rect& place, float part, Color fill, const Picture* picture = nullptr);
    // In frames that are shown one after the other, a text is seen, or changes, once all its letters are drawn.
    void text(const TextBlock& wanted, Vec2 topLeft);
    // A line of so many of the texture's pixels around what a picture shows, in the material's tint, beside the shape.
    void outline(const Picture& picture, const Rect& place, float width);
    // A whole picture over the square from -0.5 to 0.5, y down, that `place` puts into the current transform: for the
    // many small things of an effect. `glow` 1 adds light to what lies below instead of covering it, less does some of
    // both.
    void sprite(const Picture& picture, const Affine& place, Color color, float glow = 0);
    // Anything else, as triangles: particles, lines, turned pictures. Vertices are in the current transform.
    void triangles(Texture* texture, std::span<const Vertex> vertices, std::span<const uint16_t> indices);

    // For a moment in which much comes into sight at once, such as a window: the screen keeps its picture for as long
    // as the next one lacks something, at most a fifth of a second.
    void keepPicture();
    // Whether pictures or letters are on their way. Where frames go faster than time, they need a rest now.
    bool isWaiting() const;

    // Of the last finished frame.
    int drawCalls() const;
    // Puts the last finished frame into the window, without what is still on its way to the graphics card. One that
    // equals what the window shows is left out, unless it must be drawn `anew`; false then.
    bool show(int windowWidth, int windowHeight, bool anew = false);
    // Writes the last finished frame as PNG, with all that belongs to it.
    bool save(const std::string& path);
    // Its pixels, four bytes each, from the top left.
    std::vector<uint8_t> pixels();

  private:
    friend class Gpu;
    Canvas();
    struct State;
    State* m_state;
};

}  // namespace engine

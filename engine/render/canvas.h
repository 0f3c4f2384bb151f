#pragma once

#include <string>
#include <vector>

#include "engine/base/math.h"
#include "engine/render/picture.h"

namespace engine {

class RenderTexture;
class TextBlock;

enum class Blend : uint8_t { Normal, Add, Multiply, Screen };

// Colour effects and blend mode of what is drawn next. Changes don't start a new draw call, except to or from the modes
// Multiply and Screen.
struct Material {
    Color tint;
    float grey = 0;           // 0 unchanged, 1 without colour
    float brightness = 0;     // -1 black, 0 unchanged, 1 white
    float dissolve = 0;       // 0 complete, 1 invisible; in between, patches with a bright edge are missing
    Color flash{1, 1, 1, 0};  // covers the picture's own colours; its alpha is the strength
    Blend blend = Blend::Normal;
};

// Draws frames. Later drawing covers earlier drawing. Positions are in units of the current transform, with y pointing
// down. The canvas collects everything into few draw calls, and passes them to the graphics card only when a frame is
// shown, saved or read. Nothing is drawn without a drawing context.
class Canvas {
  public:
    static Canvas& inst();

    // Starts a frame of this size in pixels. Drawing works only between begin() and end().
    void begin(int width, int height, Color background);
    void end();
    // Everything drawn between beginTexture() and endTexture() goes into a texture, in units of its pixels. These calls
    // may be nested. A texture that is drawn into itself shows nothing there.
    void beginTexture(const std::shared_ptr<RenderTexture>& texture, Color background = {0, 0, 0, 0});
    void endTexture();
    int height() const;

    void setTransform(const Affine& toPixels);

    // Limits drawing to a rectangle, and to all clips that were pushed before. If the transform rotates the rectangle,
    // its bounding box is used.
    void pushClip(const Rect& area);
    void popClip();
    // Limits drawing to the opaque parts of a picture. Without a picture, the whole rectangle is opaque.
    void pushMask(const Picture* picture, const Rect& area);
    void popMask();

    void setMaterial(const Material& material);
    const Material& material() const;

    // Draws a picture, stretched to `area`. Its borders keep their size. `tiled` repeats the middle instead of
    // stretching it.
    void picture(const Picture& picture, const Rect& area, bool tiled = false);
    // The next two functions fill a shape with smooth edges. `line` is the width of a border inside the shape.
    void rectangle(const Rect& area, Color fill, float radius = 0, float line = 0, Color lineColor = {});
    void ellipse(const Rect& area, Color fill, float line = 0, Color lineColor = {});
    // Draws a text. If frames are shown continuously, a new or changed text appears only once all its glyphs are ready.
    void text(const TextBlock& block, Vec2 topLeft);
    // Draws a line around the opaque shape of a picture, in the material's tint. The width is in pixels of the texture.
    void outline(const Picture& picture, const Rect& area, float width);
    // Draws one of many small pictures, such as a particle. `toUnits` transforms the square from -0.5 to 0.5 into the
    // current units. `glow` 1 adds the picture's light to the background, 0 covers the background.
    void sprite(const Picture& picture, const Affine& toUnits, Color color, float glow = 0);

    // Call this when a lot appears at once, for example when a window opens. The screen then keeps the last frame until
    // everything in the next one is loaded, but for at most 0.2 s.
    void holdFrame();
    // Returns whether textures or glyphs are still loading. Loops that run faster than real time must then pause.
    bool isLoading() const;

    // Returns the number of draw calls in the last finished frame.
    int drawCalls() const;
    // Shows the last finished frame in the window, without textures and glyphs that are still loading. Returns false if
    // the window keeps its contents, because nothing has changed or because of holdFrame(). `force` always draws.
    bool show(bool force = false);
    // Saves the last finished frame as a PNG file, with all textures and glyphs.
    bool save(const std::string& path);
    // Returns the last finished frame as RGBA bytes, beginning at the top left.
    std::vector<uint8_t> pixels();

  private:
    friend class Gpu;
    Canvas();
    struct State;
    State* m_state;
};

}  // namespace engine

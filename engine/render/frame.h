#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <vector>

#include "engine/render/canvas.h"

namespace engine {

// What the canvas collects for the graphics card.

// One corner as the shader reads it. Places in the texture are in its pixels, so they hold while the glyph atlas grows.
struct Corner {
    float x, y;
    float u, v;
    uint32_t color, flash, effect;
    float edge, edgeFrom;  // cover = distance * edge + edgeFrom; of an outline, its width
    uint32_t texture;      // number among the draw call's textures; second byte: glowing

    friend bool operator==(const Corner&, const Corner&) = default;
};

struct Box {
    int left = 0, top = 0, right = 0, bottom = 0;
    friend bool operator==(const Box&, const Box&) = default;
};

// What a draw call does to the mask: nothing but obey it, or raise, lower or level the height that counts as inside.
enum class MaskStep : uint8_t { None, Raise, Lower, Level };

constexpr int maxTextures = 15;  // beside the glyph atlas: what every phone has

struct DrawCall {
    size_t firstIndex = 0, indexCount = 0;
    Box clip;
    Blend blend = Blend::Normal;
    MaskStep step = MaskStep::None;
    uint8_t maskLevel = 0;
    bool effects = false;
    bool outline = false;
    int textureCount = 0;
    std::array<std::shared_ptr<Texture>, maxTextures> textures;

    friend bool operator==(const DrawCall&, const DrawCall&) = default;
};

// All that decides how a picture comes out.
struct Frame {
    int width = 0, height = 0;
    Color background{0, 0, 0, 0};
    std::vector<Corner> corners;
    std::vector<uint32_t> indices;
    std::vector<DrawCall> calls;
    uint64_t drawnInto = 0;  // how often the textures that it shows were drawn anew
    int glyphs = 0;          // which filling of the glyph atlas it shows

    friend bool operator==(const Frame&, const Frame&) = default;
    void clear() {
        corners.clear();
        indices.clear();
        calls.clear();
    }
    bool usesMasks() const;
    void countChanges();  // sets `drawnInto`
    // Whether all its pictures can be drawn at once; the others are on their way now.
    bool arrived() const;
};

// A frame on its way to the graphics card.
struct Sheet : Frame {
    size_t done = 0;  // calls that the card has got
    bool cleared = false;
    bool isDone() const { return cleared && done == calls.size(); }
    void restart() {
        done = 0;
        cleared = false;
    }
};

}  // namespace engine

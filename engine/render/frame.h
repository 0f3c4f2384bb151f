#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <vector>

#include "engine/render/canvas.h"

namespace engine {

// A vertex as the shader reads it.
struct ShaderVertex {
    float x, y;  // position in pixels of the target
    float u, v;  // position in pixels of the texture
    uint32_t color, flash, effect;
    // The glyph atlas stores distances to the glyphs' edges. A glyph's opacity is distance * edgeScale + edgeOffset.
    // Plain shapes have edgeScale 0, so edgeOffset is their opacity. For Canvas::outline(), edgeScale is the line's
    // width.
    float edgeScale, edgeOffset;
    uint32_t texture;  // lowest byte: 0 for the glyph atlas, n for the draw call's nth texture; next byte: glow

    friend bool operator==(const ShaderVertex&, const ShaderVertex&) = default;
};

struct PixelRect {
    int left = 0, top = 0, right = 0, bottom = 0;
    friend bool operator==(const PixelRect&, const PixelRect&) = default;
};

// Masks can be nested. The stencil buffer counts for each pixel how many masks contain it, and a draw call affects only
// pixels inside all current masks. This is how a draw call changes the count:
enum class MaskStep : uint8_t {
    None,
    Raise,  // adds 1 inside the drawn shape
    Reset   // ends a mask: sets all higher levels back to the current one
};

constexpr int maxTextures = 15;  // besides the glyph atlas; every phone supports 16

struct DrawCall {
    size_t firstIndex = 0, indexCount = 0;
    PixelRect clip;
    Blend blend = Blend::Normal;
    MaskStep step = MaskStep::None;
    uint8_t maskLevel = 0;
    bool hasEffects = false;
    bool outline = false;
    int textureCount = 0;
    std::array<std::shared_ptr<Texture>, maxTextures> textures;

    friend bool operator==(const DrawCall&, const DrawCall&) = default;
};

// Everything that determines how a frame looks. Two equal frames look the same.
struct Frame {
    int width = 0, height = 0;
    Color background{0, 0, 0, 0};
    std::vector<ShaderVertex> vertices;
    std::vector<uint32_t> indices;
    std::vector<DrawCall> calls;
    uint64_t textureRevisions = 0;  // sum of the textures' revisions, so that the frame differs when one of them does
    int glyphRevision = 0;          // changes when glyphs move within the atlas

    friend bool operator==(const Frame&, const Frame&) = default;
    void clear() {
        vertices.clear();
        indices.clear();
        calls.clear();
    }
    bool usesMasks() const;
    void sumTextureRevisions();  // sets `textureRevisions`
    // Returns whether all textures can be drawn at once. Requests the missing ones.
    bool hasAllTextures() const;
};

}  // namespace engine

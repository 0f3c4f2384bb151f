#pragma once

namespace engine {

// A shader program for one kind of draw call. Features that the draw call doesn't need are compiled out, because they
// are slow on software renderers.
struct Shader {
    unsigned program = 0;  // 0 if the driver refuses the shader
    int toClipSpace = -1, sizes = -1;

    // Starts compiling a shader. `textures` is the number of textures besides the glyph atlas. `effects` adds grey,
    // brightness, dissolve and flash. `mask` discards pixels that are less than half opaque. `outline` draws a line
    // around the shape in texture 1.
    static Shader compile(int textures, bool effects, bool mask, bool outline);
    // Call link() and finish() before using the shader. The driver may compile in the background in between.
    void link();
    void finish();

  private:
    unsigned m_parts[2] = {};
    int m_textures = 0;
};

}  // namespace engine

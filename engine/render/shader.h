#pragma once

namespace engine {

// The one shader, in three strengths, so that software drawing doesn't pay for what a draw call doesn't use.
struct Shader {
    unsigned program = 0;  // 0 when the driver refuses it
    int toClip = -1, sizes = -1;

    // `textures` is the number of pictures textures beside the glyph atlas; `effects` adds grey, brightness, dissolve
    // and flash; `cut` leaves out what is less than half opaque, for masks; `outline` draws a line around texture 1's
    // shape.
    static Shader compile(int textures, bool effects, bool cut, bool outline);
    // The next steps before it can be used. A driver may work on its own between them; who asks too early waits.
    void link();
    void finish();

  private:
    unsigned m_parts[2] = {};
    int m_textures = 0;
};

}  // namespace engine

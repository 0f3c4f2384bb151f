#pragma once

#include <map>

#include "engine/render/frame.h"
#include "engine/render/shader.h"

namespace engine {

// A picture of its own on the graphics card, to be drawn into. It is lost with the drawing context.
class Surface {
  public:
    // Makes it as large as wanted, which empties it. False when there is no context, or when the card refuses.
    bool open(int width, int height, bool masks);
    void release();
    bool isOpen() const;
    unsigned framebuffer() const { return m_framebuffer; }
    unsigned texture() const { return m_texture; }

  private:
    unsigned m_framebuffer = 0, m_texture = 0, m_masks = 0;
    int m_width = 0, m_height = 0, m_context = 0;
    bool m_complete = false;
};

// The part of the canvas that speaks with the graphics card.
class Painter {
  public:
    static Painter& inst();

    int textureRoom = 15;  // what every phone has

    // Draws what the card hasn't got yet. Textures are kept with their first row first, the screen with its last.
    void paint(Sheet& sheet, unsigned framebuffer, bool intoTexture);
    void prepare();  // what every frame needs, so that no frame waits for it
    void release();

  private:
    struct Kind {
        int room;
        bool effects, cut, outline;
        friend auto operator<=>(const Kind&, const Kind&) = default;
    };
    const Shader& shaderFor(const Kind& kind);
    void openBuffers();
    void draw(const DrawCall& call, int width, int height, bool intoTexture);

    std::map<Kind, Shader> m_shaders;
    unsigned m_cornerBuffer = 0, m_indexBuffer = 0, m_cornerLayout = 0;
};

}  // namespace engine

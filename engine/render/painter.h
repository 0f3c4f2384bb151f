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
    size_t bytes() const { return 4 * static_cast<size_t>(m_width) * static_cast<size_t>(m_height); }
    unsigned m_framebuffer = 0, m_texture = 0, m_masks = 0;
    int m_width = 0, m_height = 0, m_context = 0;
    bool m_complete = false;
};

// The part of the canvas that speaks with the graphics card.
class Painter {
  public:
    static Painter& inst();

    int textureRoom = maxTextures;
    // Whether it waits for pictures and letters that are on their way, or leaves them out.
    bool waits = true;

    // Draws what the card hasn't got yet. Textures are kept with their first row first, the screen with its last.
    void paint(Sheet& sheet, unsigned framebuffer, bool intoTexture);
    // Goes a step on with the shaders that nobody has needed yet, so that no frame waits for them.
    void prepareNext();
    void release();

  private:
    struct Kind {
        int room;
        bool effects, cut, outline;
        friend auto operator<=>(const Kind&, const Kind&) = default;
    };
    enum class Step { None, Compiled, Linked, Ready };
    struct Making {
        Shader shader;
        Step step = Step::None;
    };
    void goOn(const Kind& kind);
    const Shader& shaderFor(const Kind& kind);
    Kind kindOf(const DrawCall& call) const;
    Texture& seen(const std::shared_ptr<Texture>& texture) const;
    void openBuffers();
    void draw(const DrawCall& call, int width, int height, bool intoTexture);

    std::map<Kind, Making> m_shaders;
    bool m_isPrepared = false;
    unsigned m_cornerBuffer = 0, m_indexBuffer = 0, m_cornerLayout = 0;
    size_t m_cornerRoom = 0, m_indexRoom = 0;
};

}  // namespace engine

#pragma once

#include <map>

#include "engine/render/frame.h"
#include "engine/render/shader.h"

namespace engine {

// A texture on the graphics card that can be drawn into. It is lost with the drawing context.
class Surface {
  public:
    // Creates the surface, or clears it if the size changes. `masks` adds a stencil buffer. Returns false on failure.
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

// Draws the frames that the canvas has collected, with OpenGL.
class Painter {
  public:
    static Painter& inst();

    int texturesPerCall = maxTextures;
    // Whether drawing waits for textures and glyphs that are still loading, or leaves them out.
    bool waitsForLoading = true;

    // `intoTexture` flips the frame, because textures begin with the top row.
    void paint(const Frame& frame, unsigned framebuffer, bool intoTexture);
    // Does one step of compiling the shaders that may be needed later, so that no frame has to wait for them.
    void buildNextShader();
    void release();

  private:
    struct ShaderKind {
        int textureSlots;
        bool hasEffects, isMask, outline;
        friend auto operator<=>(const ShaderKind&, const ShaderKind&) = default;
    };
    enum class BuildStep { None, Compiled, Linked, Ready };
    struct ShaderBuild {
        Shader shader;
        BuildStep step = BuildStep::None;
    };
    void continueBuilding(const ShaderKind& kind);
    const Shader& shaderFor(const ShaderKind& kind);
    ShaderKind shaderKindOf(const DrawCall& call) const;
    Texture& readyTexture(const std::shared_ptr<Texture>& texture) const;
    void createBuffers();
    void draw(const DrawCall& call, int width, int height, bool intoTexture);

    std::map<ShaderKind, ShaderBuild> m_shaders;
    unsigned m_vertexBuffer = 0, m_indexBuffer = 0, m_vertexLayout = 0;
    size_t m_vertexCapacity = 0, m_indexCapacity = 0;
};

}  // namespace engine

#include "engine/render/painter.h"

#include <GLES3/gl3.h>

#include <algorithm>

#include "engine/base/log.h"
#include "engine/render/glyphs.h"
#include "engine/render/gpu.h"

namespace engine {

// ---- Surfaces

bool Surface::isOpen() const {
    return m_complete && m_context == Gpu::context();
}

bool Surface::open(int width, int height, bool masks) {
    if (!Gpu::context() || width <= 0 || height <= 0) return false;
    if (m_context != Gpu::context() || width != m_width || height != m_height) {
        release();
        m_context = Gpu::context();
        m_width = width;
        m_height = height;
        glGenTextures(1, &m_texture);
        glBindTexture(GL_TEXTURE_2D, m_texture);
        glTexStorage2D(GL_TEXTURE_2D, 1, GL_RGBA8, width, height);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_LINEAR);
        glGenFramebuffers(1, &m_framebuffer);
        glBindFramebuffer(GL_FRAMEBUFFER, m_framebuffer);
        glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, m_texture, 0);
        m_complete = glCheckFramebufferStatus(GL_FRAMEBUFFER) == GL_FRAMEBUFFER_COMPLETE;
        if (!m_complete) Log::warningOnce("The graphics card refuses a picture of this size");
    }
    if (masks && !m_masks) {
        glGenRenderbuffers(1, &m_masks);
        glBindRenderbuffer(GL_RENDERBUFFER, m_masks);
        glRenderbufferStorage(GL_RENDERBUFFER, GL_DEPTH24_STENCIL8, width, height);
        glBindFramebuffer(GL_FRAMEBUFFER, m_framebuffer);
        glFramebufferRenderbuffer(GL_FRAMEBUFFER, GL_DEPTH_STENCIL_ATTACHMENT, GL_RENDERBUFFER, m_masks);
    }
    return m_complete;
}

void Surface::release() {
    if (m_context && m_context == Gpu::context()) {
        glDeleteFramebuffers(1, &m_framebuffer);
        glDeleteTextures(1, &m_texture);
        if (m_masks) glDeleteRenderbuffers(1, &m_masks);
    }
    *this = {};
}

// ---- Painting

bool Frame::usesMasks() const {
    return std::ranges::any_of(calls, [](const DrawCall& one) { return one.step != MaskStep::None; });
}

void Frame::countChanges() {
    drawnInto = 0;
    for (const DrawCall& one : calls)
        for (int i = 0; i < one.textureCount; ++i) drawnInto += one.textures[static_cast<size_t>(i)]->timesDrawn();
}

Painter& Painter::inst() {
    static Painter* one = new Painter;
    return *one;
}

void Painter::prepare() {
    const DriverWork work;
    for (int room = 1; room <= 3; ++room)
        for (const bool effects : {false, true}) shaderFor({room, effects, false, false});
}

const Shader& Painter::shaderFor(const Kind& kind) {
    auto shader = m_shaders.find(kind);
    if (shader == m_shaders.end())
        shader = m_shaders.emplace(kind, compileShader(kind.room, kind.effects, kind.cut, kind.outline)).first;
    return shader->second;
}

void Painter::openBuffers() {
    if (m_cornerLayout) return;
    glGenVertexArrays(1, &m_cornerLayout);
    glGenBuffers(1, &m_cornerBuffer);
    glGenBuffers(1, &m_indexBuffer);
    glBindVertexArray(m_cornerLayout);
    glBindBuffer(GL_ARRAY_BUFFER, m_cornerBuffer);
    glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, m_indexBuffer);
    const auto field = [](unsigned number, int count, unsigned type, bool normalized, size_t offset) {
        glEnableVertexAttribArray(number);
        glVertexAttribPointer(number, count, type, normalized, sizeof(Corner), reinterpret_cast<const void*>(offset));
    };
    field(0, 2, GL_FLOAT, false, offsetof(Corner, x));
    field(1, 2, GL_FLOAT, false, offsetof(Corner, u));
    field(2, 4, GL_UNSIGNED_BYTE, true, offsetof(Corner, color));
    field(3, 4, GL_UNSIGNED_BYTE, true, offsetof(Corner, flash));
    field(4, 4, GL_UNSIGNED_BYTE, true, offsetof(Corner, effect));
    field(5, 2, GL_FLOAT, false, offsetof(Corner, edge));
    field(6, 4, GL_UNSIGNED_BYTE, false, offsetof(Corner, texture));
}

void Painter::release() {
    for (const auto& [kind, shader] : m_shaders)
        if (shader.program) glDeleteProgram(shader.program);
    if (m_cornerLayout) {
        glDeleteVertexArrays(1, &m_cornerLayout);
        glDeleteBuffers(1, &m_cornerBuffer);
        glDeleteBuffers(1, &m_indexBuffer);
    }
    *this = {};
}

void Painter::paint(Sheet& sheet, unsigned framebuffer, bool intoTexture) {
    if (sheet.isDone()) return;
    const DriverWork work;
    // Textures that are drawn into may be painted now, with the same buffers.
    for (size_t i = sheet.done; i < sheet.calls.size(); ++i)
        for (int k = 0; k < sheet.calls[i].textureCount; ++k) sheet.calls[i].textures[static_cast<size_t>(k)]->id();
    openBuffers();
    glBindFramebuffer(GL_FRAMEBUFFER, framebuffer);
    glViewport(0, 0, sheet.width, sheet.height);
    glDisable(GL_SCISSOR_TEST);
    glDisable(GL_DEPTH_TEST);
    glDisable(GL_CULL_FACE);
    if (!sheet.cleared) {
        sheet.cleared = true;
        const Color& ground = sheet.background;
        glColorMask(GL_TRUE, GL_TRUE, GL_TRUE, GL_TRUE);
        glStencilMask(0xff);
        glClearColor(ground.r * ground.a, ground.g * ground.a, ground.b * ground.a, ground.a);
        glClearStencil(0);
        glClear(GL_COLOR_BUFFER_BIT | GL_STENCIL_BUFFER_BIT);
    }
    if (sheet.isDone()) return;

    glBindVertexArray(m_cornerLayout);
    glBindBuffer(GL_ARRAY_BUFFER, m_cornerBuffer);
    glBufferData(GL_ARRAY_BUFFER, static_cast<GLsizeiptr>(sheet.corners.size() * sizeof(Corner)), sheet.corners.data(),
                 GL_STREAM_DRAW);
    glBufferData(GL_ELEMENT_ARRAY_BUFFER, static_cast<GLsizeiptr>(sheet.indices.size() * sizeof(uint32_t)),
                 sheet.indices.data(), GL_STREAM_DRAW);
    glEnable(GL_SCISSOR_TEST);
    glEnable(GL_BLEND);
    for (; sheet.done < sheet.calls.size(); ++sheet.done) {
        const DrawCall& one = sheet.calls[sheet.done];
        if (one.indexCount > 0 && one.clip.right > one.clip.left && one.clip.bottom > one.clip.top)
            draw(one, sheet.width, sheet.height, intoTexture);
    }
    glDisable(GL_SCISSOR_TEST);
    glDisable(GL_STENCIL_TEST);
    glColorMask(GL_TRUE, GL_TRUE, GL_TRUE, GL_TRUE);
}

void Painter::draw(const DrawCall& one, int width, int height, bool intoTexture) {
    const int room = one.textureCount <= 3 ? std::max(one.textureCount, 1) : one.textureCount <= 15 ? 15 : textureRoom;
    const bool cut = one.step != MaskStep::None;
    const Shader& shader = shaderFor({room, one.effects, cut, one.outline});
    if (!shader.program) return;

    std::array<float, 2 * (maxTextures + 1)> sizes;
    sizes.fill(1);
    Texture* glyphs = GlyphAtlas::texture();
    const unsigned glyphId = glyphs ? glyphs->id() : 0;
    if (glyphs) {
        sizes[0] = static_cast<float>(glyphs->width());
        sizes[1] = static_cast<float>(glyphs->height());
    }
    glActiveTexture(GL_TEXTURE0);
    glBindTexture(GL_TEXTURE_2D, glyphId);
    for (size_t i = 0; i < static_cast<size_t>(one.textureCount); ++i) {
        sizes[2 * i + 2] = static_cast<float>(std::max(one.textures[i]->width(), 1));
        sizes[2 * i + 3] = static_cast<float>(std::max(one.textures[i]->height(), 1));
        const unsigned id = one.textures[i]->id();
        glActiveTexture(GL_TEXTURE1 + static_cast<unsigned>(i));
        glBindTexture(GL_TEXTURE_2D, id);
    }
    glActiveTexture(GL_TEXTURE0);
    glUseProgram(shader.program);
    glUniform2f(shader.toClip, 2 / static_cast<float>(width), (intoTexture ? 2 : -2) / static_cast<float>(height));
    glUniform2fv(shader.sizes, room + 1, sizes.data());

    glScissor(one.clip.left, intoTexture ? one.clip.top : height - one.clip.bottom, one.clip.right - one.clip.left,
              one.clip.bottom - one.clip.top);
    if (one.blend == Blend::Multiply)
        glBlendFunc(GL_DST_COLOR, GL_ONE_MINUS_SRC_ALPHA);
    else
        glBlendFunc(GL_ONE, one.blend == Blend::Screen ? GL_ONE_MINUS_SRC_COLOR : GL_ONE_MINUS_SRC_ALPHA);

    const unsigned char paint = cut ? GL_FALSE : GL_TRUE;
    glColorMask(paint, paint, paint, paint);
    if (one.maskLevel == 0 && !cut) {
        glDisable(GL_STENCIL_TEST);
    } else {
        glEnable(GL_STENCIL_TEST);
        // What lies above the present height is left over from an inner mask and goes back to it.
        glStencilFunc(one.step == MaskStep::Level ? GL_LESS : GL_EQUAL, one.maskLevel, 0xff);
        const unsigned change = one.step == MaskStep::Raise   ? GL_INCR
                                : one.step == MaskStep::Lower ? GL_DECR
                                : one.step == MaskStep::Level ? GL_REPLACE
                                                              : GL_KEEP;
        glStencilOp(GL_KEEP, GL_KEEP, change);
    }
    glDrawElements(GL_TRIANGLES, static_cast<GLsizei>(one.indexCount), GL_UNSIGNED_INT,
                   reinterpret_cast<const void*>(one.firstIndex * sizeof(uint32_t)));
}

}  // namespace engine

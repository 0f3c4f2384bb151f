#include "engine/render/painter.h"

#include <GLES3/gl3.h>

#include <algorithm>
#include <bit>
#include <cstring>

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
        Gpu::bytes() += bytes();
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
        Gpu::bytes() += bytes();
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
        Gpu::bytes() -= m_masks ? 2 * bytes() : bytes();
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

bool Frame::arrived() const {
    bool all = true;
    for (const DrawCall& one : calls)
        for (int i = 0; i < one.textureCount; ++i) all = one.textures[static_cast<size_t>(i)]->arrived() && all;
    return all;
}

Painter::Kind Painter::kindOf(const DrawCall& one) const {
    const int room = one.textureCount <= 3 ? std::max(one.textureCount, 1) : textureRoom;
    const bool cut = one.step != MaskStep::None;
    return {room, one.effects && !cut, cut, one.outline};
}

void Painter::prepareNext() {
    if (m_isPrepared) return;
    const DriverWork work;
    std::vector<Kind> all{{1, false, true, false}, {1, false, false, true}};
    for (const int room : {1, 2, 3, textureRoom})
        for (const bool effects : {false, true}) all.push_back({room, effects, false, false});
    const auto next = std::ranges::find_if(all, [this](const Kind& one) {
        const auto known = m_shaders.find(one);
        return known == m_shaders.end() || known->second.step != Step::Ready;
    });
    m_isPrepared = next == all.end();
    if (!m_isPrepared) goOn(*next);
}

void Painter::goOn(const Kind& kind) {
    Making& one = m_shaders[kind];
    if (one.step == Step::None) one.shader = Shader::compile(kind.room, kind.effects, kind.cut, kind.outline);
    if (one.step == Step::Compiled) one.shader.link();
    if (one.step == Step::Linked) one.shader.finish();
    one.step = static_cast<Step>(static_cast<int>(one.step) + 1);
}

const Shader& Painter::shaderFor(const Kind& kind) {
    while (m_shaders[kind].step != Step::Ready) goOn(kind);
    return m_shaders[kind].shader;
}

// Where there is nothing to draw, drivers show black.
Texture& Painter::seen(const std::shared_ptr<Texture>& texture) const {
    return (waits ? texture->id() : texture->idIfArrived()) ? *texture : *Texture::nothing();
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
    for (const auto& [kind, one] : m_shaders)
        if (one.shader.program) glDeleteProgram(one.shader.program);
    if (m_cornerLayout) {
        glDeleteVertexArrays(1, &m_cornerLayout);
        glDeleteBuffers(1, &m_cornerBuffer);
        glDeleteBuffers(1, &m_indexBuffer);
    }
    *this = {};
}

// Within room that only grows. What the card still reads of the last frame stays with it.
static void fill(unsigned buffer, size_t& room, const void* data, size_t size) {
    if (size == 0) return;
    if (size > room) {
        room = std::bit_ceil(size);
        glBufferData(buffer, static_cast<GLsizeiptr>(room), nullptr, GL_STREAM_DRAW);
    }
    void* to =
        glMapBufferRange(buffer, 0, static_cast<GLsizeiptr>(size), GL_MAP_WRITE_BIT | GL_MAP_INVALIDATE_BUFFER_BIT);
    if (to) std::memcpy(to, data, size);
    glUnmapBuffer(buffer);
}

void Painter::paint(Sheet& sheet, unsigned framebuffer, bool intoTexture) {
    if (sheet.isDone()) return;
    const DriverWork work;
    if (waits) GlyphAtlas::finish();
    // Textures that are drawn into may be painted now, with the same buffers.
    for (size_t i = sheet.done; i < sheet.calls.size(); ++i)
        for (int k = 0; k < sheet.calls[i].textureCount; ++k) seen(sheet.calls[i].textures[static_cast<size_t>(k)]);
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
    fill(GL_ARRAY_BUFFER, m_cornerRoom, sheet.corners.data(), sheet.corners.size() * sizeof(Corner));
    fill(GL_ELEMENT_ARRAY_BUFFER, m_indexRoom, sheet.indices.data(), sheet.indices.size() * sizeof(uint32_t));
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
    const Kind kind = kindOf(one);
    const Shader& shader = shaderFor(kind);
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
        Texture& texture = seen(one.textures[i]);
        sizes[2 * i + 2] = static_cast<float>(texture.width());
        sizes[2 * i + 3] = static_cast<float>(texture.height());
        const unsigned id = texture.id();
        glActiveTexture(GL_TEXTURE1 + static_cast<unsigned>(i));
        glBindTexture(GL_TEXTURE_2D, id);
    }
    glActiveTexture(GL_TEXTURE0);
    glUseProgram(shader.program);
    glUniform2f(shader.toClip, 2 / static_cast<float>(width), (intoTexture ? 2 : -2) / static_cast<float>(height));
    glUniform2fv(shader.sizes, kind.room + 1, sizes.data());

    glScissor(one.clip.left, intoTexture ? one.clip.top : height - one.clip.bottom, one.clip.right - one.clip.left,
              one.clip.bottom - one.clip.top);
    if (one.blend == Blend::Multiply)
        glBlendFunc(GL_DST_COLOR, GL_ONE_MINUS_SRC_ALPHA);
    else
        glBlendFunc(GL_ONE, one.blend == Blend::Screen ? GL_ONE_MINUS_SRC_COLOR : GL_ONE_MINUS_SRC_ALPHA);

    const unsigned char paint = kind.cut ? GL_FALSE : GL_TRUE;
    glColorMask(paint, paint, paint, paint);
    if (one.maskLevel == 0 && !kind.cut) {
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

/*
 * Draws frames with OpenGL ES, either to the screen or into a texture such as that of a Surface.
 * Painter::paint() first readies the textures, then clears the target, copies the vertices and
 * indices into two buffers and draws the calls in their order, each with the shader for its kind.
 * Shaders are built in steps, which can be spread over calls of buildNextShader(); a draw call
 * that comes earlier completes its shader at once. Surfaces remember the context that created
 * their ids, and Painter keeps its objects until release().
 */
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
    // An id from an earlier context means nothing in the current one, so a surface counts as
    // closed once the number changes.
    return m_complete && m_context == Gpu::contextNumber();
}

bool Surface::open(int width, int height, bool masks) {
    if (!Gpu::contextNumber() || width <= 0 || height <= 0) return false;
    // With the same size and context, the surface is reused with its old content. If the driver
    // refused this size, repeated calls return false without trying again.
    if (m_context != Gpu::contextNumber() || width != m_width || height != m_height) {
        release();
        m_context = Gpu::contextNumber();
        m_width = width;
        m_height = height;
        glGenTextures(1, &m_texture);
        glBindTexture(GL_TEXTURE_2D, m_texture);
        glTexStorage2D(GL_TEXTURE_2D, 1, GL_RGBA8, width, height);
        Gpu::usedBytes() += bytes();
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_LINEAR);
        glGenFramebuffers(1, &m_framebuffer);
        glBindFramebuffer(GL_FRAMEBUFFER, m_framebuffer);
        glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, m_texture, 0);
        m_complete = glCheckFramebufferStatus(GL_FRAMEBUFFER) == GL_FRAMEBUFFER_COMPLETE;
        if (!m_complete) Log::warningOnce("The graphics driver can't draw into a texture of this size");
    }
    // The stencil buffer is added when masks are first needed, and then kept until release().
    if (masks && !m_masks) {
        glGenRenderbuffers(1, &m_masks);
        glBindRenderbuffer(GL_RENDERBUFFER, m_masks);
        glRenderbufferStorage(GL_RENDERBUFFER, GL_DEPTH24_STENCIL8, width, height);
        Gpu::usedBytes() += bytes();
        glBindFramebuffer(GL_FRAMEBUFFER, m_framebuffer);
        glFramebufferRenderbuffer(GL_FRAMEBUFFER, GL_DEPTH_STENCIL_ATTACHMENT, GL_RENDERBUFFER, m_masks);
    }
    return m_complete;
}

void Surface::release() {
    // After a change of context, the old ids may belong to other objects, so nothing is deleted.
    if (m_context && m_context == Gpu::contextNumber()) {
        glDeleteFramebuffers(1, &m_framebuffer);
        glDeleteTextures(1, &m_texture);
        if (m_masks) glDeleteRenderbuffers(1, &m_masks);
        Gpu::usedBytes() -= m_masks ? 2 * bytes() : bytes();
    }
    *this = {};
}

// ---- Painting

bool Frame::usesMasks() const {
    return std::ranges::any_of(calls, [](const DrawCall& one) { return one.step != MaskStep::None; });
}

void Frame::sumTextureRevisions() {
    textureRevisions = 0;
    for (const DrawCall& one : calls)
        for (int i = 0; i < one.textureCount; ++i) textureRevisions += one.textures[static_cast<size_t>(i)]->revision();
}

Painter& Painter::inst() {
    static Painter* one = new Painter;
    return *one;
}

bool Frame::hasAllTextures() const {
    bool all = true;
    // isReady() stands before `all`, so that it runs for each texture even after one is missing,
    // and all of them are requested.
    for (const DrawCall& one : calls)
        for (int i = 0; i < one.textureCount; ++i) all = one.textures[static_cast<size_t>(i)]->isReady() && all;
    return all;
}

Painter::ShaderKind Painter::shaderKindOf(const DrawCall& one) const {
    const int textureSlots = one.textureCount <= 3 ? std::max(one.textureCount, 1) : texturesPerCall;
    const bool isMask = one.step != MaskStep::None;
    return {textureSlots, one.hasEffects && !isMask, isMask, one.outline};
}

void Painter::buildNextShader() {
    const IgnoreDriverLeaks ignoreLeaks;
    std::vector<ShaderKind> all{{1, false, true, false}, {1, false, false, true}};
    for (const int textureSlots : {1, 2, 3, texturesPerCall})
        for (const bool hasEffects : {false, true}) all.push_back({textureSlots, hasEffects, false, false});
    const auto next = std::ranges::find_if(all, [this](const ShaderKind& one) {
        const auto known = m_shaders.find(one);
        return known == m_shaders.end() || known->second.step != BuildStep::Ready;
    });
    if (next != all.end()) continueBuilding(*next);
}

void Painter::continueBuilding(const ShaderKind& kind) {
    ShaderBuild& one = m_shaders[kind];
    if (one.step == BuildStep::None)
        one.shader = Shader::compile(kind.textureSlots, kind.hasEffects, kind.isMask, kind.outline);
    if (one.step == BuildStep::Compiled) one.shader.link();
    if (one.step == BuildStep::Linked) one.shader.finish();
    // Three calls lead from None to Ready. The conditions above read the old step, so it may
    // change only here, and BuildStep must list its values in this order.
    one.step = static_cast<BuildStep>(static_cast<int>(one.step) + 1);
}

const Shader& Painter::shaderFor(const ShaderKind& kind) {
    while (m_shaders[kind].step != BuildStep::Ready) continueBuilding(kind);
    return m_shaders[kind].shader;
}

// Returns a transparent texture if this one can't be drawn, because some drivers would show black.
Texture& Painter::readyTexture(const std::shared_ptr<Texture>& texture) const {
    return (waitsForLoading ? texture->id() : texture->idIfReady()) ? *texture : *Texture::transparent();
}

void Painter::createBuffers() {
    if (m_vertexLayout) return;
    glGenVertexArrays(1, &m_vertexLayout);
    glGenBuffers(1, &m_vertexBuffer);
    glGenBuffers(1, &m_indexBuffer);
    // The vertex layout records the fields and the index buffer, so paint() need not bind the
    // latter. GL_ARRAY_BUFFER isn't part of it and must be bound again there.
    glBindVertexArray(m_vertexLayout);
    glBindBuffer(GL_ARRAY_BUFFER, m_vertexBuffer);
    glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, m_indexBuffer);
    const auto field = [](unsigned number, int count, unsigned type, bool normalized, size_t offset) {
        glEnableVertexAttribArray(number);
        glVertexAttribPointer(number, count, type, normalized, sizeof(ShaderVertex),
                              reinterpret_cast<const void*>(offset));
    };
    field(0, 2, GL_FLOAT, false, offsetof(ShaderVertex, x));
    field(1, 2, GL_FLOAT, false, offsetof(ShaderVertex, u));
    // Normalized bytes reach the shader as 0 to 1. Field 6 is not normalized, so that texture
    // number 3 arrives as 3.
    field(2, 4, GL_UNSIGNED_BYTE, true, offsetof(ShaderVertex, color));
    field(3, 4, GL_UNSIGNED_BYTE, true, offsetof(ShaderVertex, flash));
    field(4, 4, GL_UNSIGNED_BYTE, true, offsetof(ShaderVertex, effect));
    field(5, 2, GL_FLOAT, false, offsetof(ShaderVertex, edgeScale));
    field(6, 4, GL_UNSIGNED_BYTE, false, offsetof(ShaderVertex, texture));
}

// The context that owns these objects must still be current. The reset at the end makes the next
// createBuffers() start anew.
void Painter::release() {
    for (const auto& [kind, one] : m_shaders)
        if (one.shader.program) glDeleteProgram(one.shader.program);
    if (m_vertexLayout) {
        glDeleteVertexArrays(1, &m_vertexLayout);
        glDeleteBuffers(1, &m_vertexBuffer);
        glDeleteBuffers(1, &m_indexBuffer);
    }
    *this = {};
}

// Copies data into a buffer, and enlarges it if necessary. The driver keeps the old data while a frame still uses it.
static void writeBuffer(unsigned buffer, size_t& capacity, const void* data, size_t size) {
    // `buffer` is a binding target, so the right buffer must be bound to it. OpenGL rejects a
    // mapping of length 0.
    if (size == 0) return;
    if (size > capacity) {
        // Rounding up to a power of two, such as 5000 to 8192, saves new storage while frames grow
        // slowly.
        capacity = std::bit_ceil(size);
        glBufferData(buffer, static_cast<GLsizeiptr>(capacity), nullptr, GL_STREAM_DRAW);
    }
    void* to =
        glMapBufferRange(buffer, 0, static_cast<GLsizeiptr>(size), GL_MAP_WRITE_BIT | GL_MAP_INVALIDATE_BUFFER_BIT);
    if (to) std::memcpy(to, data, size);
    glUnmapBuffer(buffer);
}

void Painter::paint(const Frame& frame, unsigned framebuffer, bool intoTexture) {
    const IgnoreDriverLeaks ignoreLeaks;
    if (waitsForLoading) GlyphAtlas::finish();
    // Prepare the textures first: this may draw render textures, which use the same buffers.
    for (const DrawCall& one : frame.calls)
        for (int i = 0; i < one.textureCount; ++i) readyTexture(one.textures[static_cast<size_t>(i)]);
    createBuffers();
    glBindFramebuffer(GL_FRAMEBUFFER, framebuffer);
    glViewport(0, 0, frame.width, frame.height);
    // glClear() obeys the scissor test and the colour and stencil masks, so state left by earlier
    // drawing could restrict it.
    glDisable(GL_SCISSOR_TEST);
    glDisable(GL_DEPTH_TEST);
    glDisable(GL_CULL_FACE);
    const Color& ground = frame.background;
    glColorMask(GL_TRUE, GL_TRUE, GL_TRUE, GL_TRUE);
    glStencilMask(0xff);
    // Colours are multiplied by alpha, as the blending in draw() expects: white with alpha 0.5
    // becomes 0.5 in all four channels.
    glClearColor(ground.r * ground.a, ground.g * ground.a, ground.b * ground.a, ground.a);
    glClearStencil(0);
    glClear(GL_COLOR_BUFFER_BIT | GL_STENCIL_BUFFER_BIT);

    glBindVertexArray(m_vertexLayout);
    glBindBuffer(GL_ARRAY_BUFFER, m_vertexBuffer);
    writeBuffer(GL_ARRAY_BUFFER, m_vertexCapacity, frame.vertices.data(), frame.vertices.size() * sizeof(ShaderVertex));
    writeBuffer(GL_ELEMENT_ARRAY_BUFFER, m_indexCapacity, frame.indices.data(),
                frame.indices.size() * sizeof(uint32_t));
    glEnable(GL_SCISSOR_TEST);
    glEnable(GL_BLEND);
    for (const DrawCall& one : frame.calls)
        if (one.indexCount > 0 && one.clip.right > one.clip.left && one.clip.bottom > one.clip.top)
            draw(one, frame.width, frame.height, intoTexture);
    glDisable(GL_SCISSOR_TEST);
    glDisable(GL_STENCIL_TEST);
    glColorMask(GL_TRUE, GL_TRUE, GL_TRUE, GL_TRUE);
}

void Painter::draw(const DrawCall& one, int width, int height, bool intoTexture) {
    const ShaderKind kind = shaderKindOf(one);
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
        Texture& texture = readyTexture(one.textures[i]);
        sizes[2 * i + 2] = static_cast<float>(texture.width());
        sizes[2 * i + 3] = static_cast<float>(texture.height());
        const unsigned id = texture.id();
        glActiveTexture(GL_TEXTURE1 + static_cast<unsigned>(i));
        glBindTexture(GL_TEXTURE_2D, id);
    }
    glActiveTexture(GL_TEXTURE0);
    glUseProgram(shader.program);
    // Clip space is 2 units wide, so one pixel of 1000 is 0.002. On the screen y is negated,
    // because OpenGL counts upwards there; in a texture, the first row in memory stays the top
    // one.
    glUniform2f(shader.toClipSpace, 2 / static_cast<float>(width), (intoTexture ? 2 : -2) / static_cast<float>(height));
    glUniform2fv(shader.sizes, kind.textureSlots + 1, sizes.data());

    // The scissor box starts at its lower left corner. On a screen 1000 pixels high, a clip from
    // 100 to 300 starts at 700.
    glScissor(one.clip.left, intoTexture ? one.clip.top : height - one.clip.bottom, one.clip.right - one.clip.left,
              one.clip.bottom - one.clip.top);
    // For a new colour s with alpha a over an old colour d, Multiply gives s * d + d * (1 - a),
    // Screen s + d * (1 - s), and the others s + d * (1 - a). With s and a at 0, d stays as it is
    // in each case.
    if (one.blend == Blend::Multiply)
        glBlendFunc(GL_DST_COLOR, GL_ONE_MINUS_SRC_ALPHA);
    else
        glBlendFunc(GL_ONE, one.blend == Blend::Screen ? GL_ONE_MINUS_SRC_COLOR : GL_ONE_MINUS_SRC_ALPHA);

    const unsigned char paint = kind.isMask ? GL_FALSE : GL_TRUE;
    glColorMask(paint, paint, paint, paint);
    // A mask at level 0 still needs the test, because stencil values change only while it is on.
    if (one.maskLevel == 0 && !kind.isMask) {
        glDisable(GL_STENCIL_TEST);
    } else {
        glEnable(GL_STENCIL_TEST);
        // Pixels in the mask that ends still have a higher level. MaskStep::Reset sets them to the current level.
        glStencilFunc(one.step == MaskStep::Reset ? GL_LESS : GL_EQUAL, one.maskLevel, 0xff);
        // At level 1, Raise turns 1 into 2. GL_EQUAL then fails there, so overlapping triangles of
        // one shape count only once. Reset writes 1 to the pixels with 2 or more that its shape
        // covers.
        const unsigned change = one.step == MaskStep::Raise   ? GL_INCR
                                : one.step == MaskStep::Reset ? GL_REPLACE
                                                              : GL_KEEP;
        glStencilOp(GL_KEEP, GL_KEEP, change);
    }
    // The last argument is an offset in bytes into the bound index buffer.
    glDrawElements(GL_TRIANGLES, static_cast<GLsizei>(one.indexCount), GL_UNSIGNED_INT,
                   reinterpret_cast<const void*>(one.firstIndex * sizeof(uint32_t)));
}

}  // namespace engine

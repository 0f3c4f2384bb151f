/*
 * Keeps a collected frame and paints it into a surface when its OpenGL name is requested.
 * setContent() stores a new frame and marks the surface as outdated, then id() opens the surface
 * and paints if necessary. The revision number tells other frames that show this texture about new
 * contents. Living render textures are listed in all() from constructor to destructor.
 */
#include "engine/render/render_texture.h"

#include <algorithm>
#include <utility>

#include "engine/render/glyphs.h"
#include "engine/render/gpu.h"

namespace engine {

std::vector<RenderTexture*>& RenderTexture::all() {
    // The list is never deleted, so textures that are destroyed at the end of the program can
    // still remove themselves from it.
    static auto* some = new std::vector<RenderTexture*>;
    return *some;
}

RenderTexture::RenderTexture(int width, int height) : Texture(std::max(width, 1), std::max(height, 1)) {
    all().push_back(this);
}

RenderTexture::~RenderTexture() {
    std::erase(all(), this);
    m_surface.release();
}

void RenderTexture::setSize(int width, int height) {
    if (width == m_width && height == m_height) return;
    release();
    m_width = std::max(width, 1);
    m_height = std::max(height, 1);
    // The picture is shared with its users, so changing it here gives them the new size at once.
    if (const std::shared_ptr<Picture> shown = m_picture.lock()) {
        shown->width = shown->pixels.width = static_cast<float>(m_width);
        shown->height = shown->pixels.height = static_cast<float>(m_height);
    }
}

// The empty frame makes id() return 0. m_isPainted can stay as it is, because id() resets it when
// it finds the surface closed.
void RenderTexture::release() {
    m_surface.release();
    m_frame = {};
    ++m_revision;
}

std::shared_ptr<const Picture> RenderTexture::picture() {
    std::shared_ptr<Picture> shown = m_picture.lock();
    if (shown) return shown;
    shown = std::make_shared<Picture>();
    shown->texture = shared_from_this();
    shown->width = shown->pixels.width = static_cast<float>(m_width);
    shown->height = shown->pixels.height = static_cast<float>(m_height);
    // The picture owns this texture, so a strong pointer back would keep both alive forever.
    m_picture = shown;
    return shown;
}

Rect RenderTexture::drawnArea() const {
    const auto width = static_cast<float>(m_width), height = static_cast<float>(m_height);
    if (m_frame.background.a > 0 && m_frame.width > 0) return {0, 0, width, height};
    if (m_frame.vertices.empty()) return {};
    // Start with inverted bounds, so that the vertices set them. In a texture 100 pixels wide,
    // vertices from -10 to 50 give left 0 and width 50. Vertices from 120 to 150 give width 0.
    float left = width, top = height, right = 0, bottom = 0;
    for (const ShaderVertex& one : m_frame.vertices) {
        left = std::min(left, one.x), right = std::max(right, one.x);
        top = std::min(top, one.y), bottom = std::max(bottom, one.y);
    }
    left = std::max(left, 0.f), top = std::max(top, 0.f);
    return {left, top, std::max(std::min(right, width) - left, 0.f), std::max(std::min(bottom, height) - top, 0.f)};
}

// Returns whether `other` is this texture or shows it.
bool RenderTexture::isShownBy(const Texture* other) const {
    if (other == this) return true;
    // The search follows render textures within render textures, so it relies on them not forming
    // a circle.
    const auto* drawn = dynamic_cast<const RenderTexture*>(other);
    return drawn && std::ranges::any_of(drawn->m_frame.calls, [&](const DrawCall& call) {
               return std::ranges::any_of(call.textures, [&](const auto& one) { return one && isShownBy(one.get()); });
           });
}

void RenderTexture::setContent(Frame&& drawn) {
    drawn.sumTextureRevisions();
    // An equal frame is still accepted after an incomplete painting, so that it is painted again
    // and the revision increases.
    if (drawn == m_frame && !m_isIncomplete) return;
    m_frame = std::move(drawn);
    m_isPainted = false;
    ++m_revision;
}

bool RenderTexture::isReady() {
    return m_frame.hasAllTextures();
}

unsigned RenderTexture::id() {
    if (m_frame.width == 0) return 0;
    Painter& painter = Painter::inst();
    const bool canBeComplete = painter.waitsForLoading || (m_frame.hasAllTextures() && !GlyphAtlas::isDrawing());
    // This check must come before open(), which would hide that the surface was lost. An
    // incomplete painting is repeated once nothing is missing, even without new content.
    if (!m_surface.isOpen() || (m_isIncomplete && canBeComplete)) m_isPainted = false;
    if (!m_surface.open(m_width, m_height, m_frame.usesMasks())) return 0;
    if (!std::exchange(m_isPainted, true)) {
        m_isIncomplete = !canBeComplete;
        painter.paint(m_frame, m_surface.framebuffer(), true);
    }
    return m_surface.texture();
}

}  // namespace engine

#pragma once

#include "engine/render/frame.h"
#include "engine/render/painter.h"
#include "engine/render/picture.h"

namespace engine {

// A texture that is drawn into between Canvas::beginTexture() and endTexture(), and is shown like any other. Parts
// without drawing stay transparent. It is painted only when something shows it and its contents have changed.
class RenderTexture : public Texture {
  public:
    RenderTexture(int width, int height);
    ~RenderTexture() override;

    // Clears the texture if the size changes.
    void setSize(int width, int height);
    // Frees the texture's memory. It stays transparent until it is drawn into again.
    void release();
    // Returns the bounds of everything that is drawn in the texture, in pixels.
    Rect drawnArea() const;
    // Returns a picture of the whole texture. It follows changes of the size.
    std::shared_ptr<const Picture> picture();

    unsigned id() override;
    unsigned idIfReady() override { return id(); }
    bool isReady() override;
    uint64_t revision() const override { return m_revision; }

  private:
    friend class Canvas;
    friend class Gpu;
    static std::vector<RenderTexture*>& all();
    bool isShownBy(const Texture* other) const;
    void setContent(Frame&& drawn);

    Frame m_frame;
    Surface m_surface;
    uint64_t m_revision = 0;
    bool m_isPainted = false;     // the surface shows m_frame
    bool m_isIncomplete = false;  // some textures or glyphs were missing when it was painted
    std::weak_ptr<Picture> m_picture;
};

}  // namespace engine

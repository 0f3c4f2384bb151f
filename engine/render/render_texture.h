#pragma once

#include "engine/render/frame.h"
#include "engine/render/painter.h"
#include "engine/render/picture.h"

namespace engine {

// A texture that is drawn into, between Canvas::beginTexture() and endTexture(), and shown like any other. It keeps
// transparency; where nobody drew, nothing shows. The graphics card works on it only when it is seen, and only when it
// was drawn otherwise than before.
class RenderTexture : public Texture {
  public:
    RenderTexture(int width, int height);
    ~RenderTexture() override;

    // Another size empties it.
    void setSize(int width, int height);
    // Gives its memory back. It shows nothing until it is drawn into again.
    void release();
    // The part that may show something, in its pixels.
    Rect filled() const;
    // All of it, for whatever shows pictures; it follows the size.
    std::shared_ptr<const Picture> picture();

    unsigned id() override;
    unsigned idIfArrived() override { return id(); }
    bool arrived() override;
    uint64_t timesDrawn() const override { return m_timesDrawn; }

  private:
    friend class Canvas;
    friend class Gpu;
    static std::vector<RenderTexture*>& all();
    bool isIn(const Texture* other) const;
    void take(Sheet&& drawn);
    bool paint(Sheet& sheet);

    Sheet m_sheet;
    Surface m_surface;
    uint64_t m_timesDrawn = 0;
    bool m_lacks = false;  // something that was on its way when it was painted
    std::weak_ptr<Picture> m_picture;
};

}  // namespace engine

#pragma once

#include <memory>

#include "engine/toolkit/widget.h"

namespace engine {
struct Picture;
}

namespace engine::ui {

// Shows a picture. It can be tinted, flipped or tiled.
class Image : public Widget {
  public:
    void setPicture(std::string_view address);  // "package/name" or "ui://package/name"
    const Picture* picture() const { return m_picture.get(); }
    Color color() const override { return m_color; }
    void setColor(Color color) override { m_color = color; }
    std::string icon() const override { return m_address; }
    void setIcon(std::string_view url) override { setPicture(url); }
    void setup(const LayoutElement& element) override;

  protected:
    void drawContent(Canvas& canvas, const Affine& toPixels, const DrawStyle& style) override;

  private:
    std::string m_address;
    std::shared_ptr<const Picture> m_picture;
    Color m_color;
    bool m_flipX = false, m_flipY = false, m_tiled = false;
};

// Shows a sequence of pictures as an animation.
class MovieClip : public Widget {
  public:
    bool playing() const { return m_playing; }
    void setPlaying(bool playing);
    int frame() const;
    void setFrame(int frame);
    int frameCount() const { return static_cast<int>(m_frames.size()); }
    Color color() const override { return m_color; }
    void setColor(Color color) override { m_color = color; }
    void setup(const LayoutElement& element) override;

  protected:
    void drawContent(Canvas& canvas, const Affine& toPixels, const DrawStyle& style) override;

  private:
    std::vector<std::shared_ptr<const Picture>> m_frames;
    Color m_color;
    double m_interval = 0.1, m_shownAt = 0;
    int m_frame = 0;  // frame at the time m_shownAt; the current one is computed from the time since
    bool m_playing = true;
};

}  // namespace engine::ui

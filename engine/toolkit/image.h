/*
 * Declares two widgets that draw pictures: one shows a single picture that can be replaced at any
 * time, the other cycles through frames that are set by the layout.
 */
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
    // Null if no picture was found. The image keeps its own reference, so don't hold on to the
    // pointer after setting another picture.
    const Picture* picture() const { return m_picture.get(); }
    Color color() const override { return m_color; }
    void setColor(Color color) override { m_color = color; }
    std::string icon() const override { return m_address; }
    void setIcon(std::string_view url) override { setPicture(url); }
    void setup(const LayoutElement& element) override;

  protected:
    void drawContent(Canvas& canvas, const Affine& toPixels, const DrawStyle& style) override;

  private:
    // The address as it was given, even if no picture was found. setPicture() compares with it to
    // skip a repeated search.
    std::string m_address;
    std::shared_ptr<const Picture> m_picture;
    Color m_color;
    bool m_flipX = false, m_flipY = false, m_tiled = false;
};

// Shows a sequence of pictures as an animation.
class MovieClip : public Widget {
  public:
    Color color() const override { return m_color; }
    void setColor(Color color) override { m_color = color; }
    void setup(const LayoutElement& element) override;

  protected:
    void drawContent(Canvas& canvas, const Affine& toPixels, const DrawStyle& style) override;

  private:
    std::vector<std::shared_ptr<const Picture>> m_frames;
    Color m_color;
    // Seconds per frame.
    double m_interval = 0.1;
};

}  // namespace engine::ui

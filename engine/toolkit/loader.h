#pragma once

#include <functional>
#include <memory>

#include "engine/toolkit/component.h"

namespace engine {
struct Picture;
}

namespace engine::ui {

// Shows the picture or component at an address. Addresses outside of packages are loaded by LoadExternal(), which the
// game overrides. An empty address shows nothing. If the address changes while a picture is being loaded, that picture
// is discarded.
class Loader : public Component {
  public:
    Loader();
    const std::string& url() const { return m_url; }
    void setUrl(std::string_view url);
    std::string icon() const override { return m_url; }
    void setIcon(std::string_view url) override { setUrl(url); }
    Color color() const override { return m_color; }
    void setColor(Color color) override { m_color = color; }
    // Shows a picture that has no address, such as a camera's texture.
    void setPicture(std::shared_ptr<const Picture> picture);
    // Returns the component that is shown, or null. Other code may destroy it or move it elsewhere.
    Component* component() const { return m_component && m_component->parent() == this ? m_component.get() : nullptr; }

    void setup(const LayoutElement& element) override;

    // Creates the loaders of layouts. The game sets this to use its own subclass.
    static std::function<Loader*()>& factory();

  protected:
    void drawContent(Canvas& canvas, const Affine& toPixels, const DrawStyle& style) override;
    void onDestroy() override;
    void sizeChanged() override;
    // Loads an address that doesn't begin with "ui://". An override calls onExternalLoadSuccess(), either at once or
    // later.
    virtual void LoadExternal();
    virtual void FreeExternal(std::shared_ptr<const Picture> picture) {}
    // `url` is the address of this picture. The picture is discarded if the loader has another address by now.
    void onExternalLoadSuccess(std::shared_ptr<const Picture> picture, std::string_view url);
    void onExternalLoadSuccess(std::shared_ptr<const Picture> picture) { onExternalLoadSuccess(picture, m_url); }

  private:
    void clear();
    void fitContent();
    std::string m_url;
    std::shared_ptr<const Picture> m_picture;
    bool m_external = false;
    Ref<Component> m_component;
    Color m_color;
    std::string m_fit;
    Vec2 m_alignment{0.5f, 0.5f};
    Rect m_contentArea;
};

}  // namespace engine::ui

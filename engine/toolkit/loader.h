#pragma once

#include <functional>
#include <memory>

#include "engine/toolkit/component.h"

namespace engine {
struct Picture;
}

namespace engine::ui {

// Shows what its address names: a picture or component of a package, or anything that the game's own loader class
// fetches. Takes taps, and so does what is in the component. An empty address clears it; an answer for an address that
// was replaced meanwhile is dropped.
class Loader : public Component {
  public:
    Loader();
    const std::string& url() const { return m_url; }
    void setUrl(std::string_view url);
    std::string icon() const override { return m_url; }
    void setIcon(std::string_view url) override { setUrl(url); }
    Color color() const override { return m_color; }
    void setColor(Color color) override { m_color = color; }
    // Shows a picture that has no address, such as a camera's.
    void setPicture(std::shared_ptr<const Picture> picture);
    // The component that a package address made, its only child, or null. Others may end it or take it away.
    Component* component() const { return m_component && m_component->parent() == this ? m_component.get() : nullptr; }

    void setup(const LayoutElement& element) override;

    // Makes the loaders that layouts ask for; the game sets its own class here.
    static std::function<Loader*()>& factory();

  protected:
    friend class Package;
    void drawContent(Canvas& canvas, const Affine& toPixels, const Look& look) override;
    void onDestroy() override;
    void sizeChanged() override;
    // Addresses that no package knows come here; answer with one of the two below, now or later.
    virtual void LoadExternal();
    virtual void FreeExternal(std::shared_ptr<const Picture> picture) {}
    // `url` is the address that was asked for.
    void onExternalLoadSuccess(std::shared_ptr<const Picture> picture, std::string_view url);
    void onExternalLoadSuccess(std::shared_ptr<const Picture> picture) { onExternalLoadSuccess(picture, m_url); }
    void onExternalLoadFailed();

  private:
    void clear();
    void place();
    std::string m_url;
    std::shared_ptr<const Picture> m_picture;
    bool m_external = false;
    Ref<Component> m_component;
    Color m_color;
    std::string m_fit, m_align, m_valign;
    Rect m_place;
};

}  // namespace engine::ui

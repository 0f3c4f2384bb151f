#include "engine/toolkit/loader.h"

#include <algorithm>
#include <utility>

#include "engine/render/canvas.h"
#include "engine/toolkit/layout.h"
#include "engine/toolkit/package.h"

namespace engine::ui {

std::function<Loader*()>& Loader::factory() {
    static std::function<Loader*()> make;
    return make;
}

Loader::Loader() {
    setOpaque(true);
}

void Loader::setup(const LayoutElement& element) {
    // Fit and alignment must be set before setUrl(), because its fitContent() already uses them.
    m_fit = element.text("fit", "scale");
    m_alignment = element.alignment(m_alignment);
    m_color = element.color("color");
    Component::setup(element);
    setUrl(element.text("url"));
}

void Loader::onDestroy() {
    clear();
    Component::onDestroy();
}

void Loader::clear() {
    if (m_external && m_picture) FreeExternal(m_picture);
    m_external = false;
    m_picture = nullptr;
    removeChild(component(), true);
    m_component = nullptr;
}

void Loader::setUrl(std::string_view url) {
    if (url == m_url) return;
    clear();
    m_url = url;
    if (url.empty()) return;
    if (!url.starts_with("ui://")) {
        // Set this before the call: LoadExternal() may deliver the picture at once, and
        // onExternalLoadSuccess() discards it while the flag is false.
        m_external = true;
        LoadExternal();
        return;
    }
    const std::string_view address = Pictures::resolveAddress(url).substr(5);
    const size_t slash = address.find('/');
    if (slash != std::string_view::npos && Pictures::has(address.substr(0, slash), address.substr(slash + 1))) {
        m_picture = Pictures::find(address.substr(0, slash), address.substr(slash + 1));
    } else if (Widget* made = Package::createObjectFromUrl(url)) {
        m_component = dynamic_cast<Component*>(made);
        if (m_component)
            addChild(m_component);
        else
            made->dispose();
    }
    fitContent();
}

void Loader::setPicture(std::shared_ptr<const Picture> picture) {
    // If an address was set, this clears its content and resets m_external, so a picture still
    // loading for it is discarded on arrival.
    setUrl("");
    m_picture = std::move(picture);
    fitContent();
}

void Loader::LoadExternal() {
    onExternalLoadSuccess(Pictures::fromFile(m_url));
}

void Loader::onExternalLoadSuccess(std::shared_ptr<const Picture> picture, std::string_view url) {
    if (!m_external || url != m_url || isDestroyed()) {
        if (picture) FreeExternal(std::move(picture));
        return;
    }
    m_picture = std::move(picture);
    fitContent();
}

void Loader::sizeChanged() {
    fitContent();
}

void Loader::fitContent() {
    Vec2 size;
    if (m_picture) size = {m_picture->width, m_picture->height};
    Component* shown = component();
    if (shown) size = {shown->width(), shown->height()};
    // Without content there is nothing to fit, and a zero size would be a divisor below.
    if (size.x <= 0 || size.y <= 0) return;
    if (m_fit == "size" || (width() == 0 && height() == 0)) {
        if (width() != size.x || height() != size.y) {
            setSizeSilently(size.x, size.y);
            notifyBoundsChanged(true);
        }
    }
    const float widthRatio = width() / size.x, heightRatio = height() / size.y;
    Vec2 scale{1, 1};
    // In a loader of 200x100, a picture of 100x100 has the ratios 2 and 1. "scale" takes 1 and, if
    // centred, leaves 50 free on the left. "fill" takes 2, so the picture is 200x200, starts at y
    // = -50 and is clipped.
    if (m_fit == "scale") scale = Vec2{1, 1} * std::min(widthRatio, heightRatio);
    if (m_fit == "fill") scale = Vec2{1, 1} * std::max(widthRatio, heightRatio);
    if (m_fit == "stretch") scale = {widthRatio, heightRatio};
    if (m_fit == "width") scale = {widthRatio, widthRatio};
    if (m_fit == "height") scale = {heightRatio, heightRatio};
    const Vec2 scaled{size.x * scale.x, size.y * scale.y};
    m_contentArea = {(width() - scaled.x) * m_alignment.x, (height() - scaled.y) * m_alignment.y, scaled.x, scaled.y};
    m_clips = m_fit == "fill";
    if (!shown) return;
    shown->setPivot(0, 0);
    shown->setPosition(m_contentArea.x, m_contentArea.y);
    shown->setScale(scale);
}

void Loader::drawContent(Canvas& canvas, const Affine& toPixels, const DrawStyle& style) {
    if (m_picture) {
        if (m_clips) canvas.pushClip(localArea());
        Material material = canvas.material();
        material.tint = material.tint * m_color;
        canvas.setMaterial(material);
        canvas.picture(*m_picture, m_contentArea);
        if (m_clips) canvas.popClip();
    }
    Component::drawContent(canvas, toPixels, style);
}

}  // namespace engine::ui

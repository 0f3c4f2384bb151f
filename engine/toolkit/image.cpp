/*
 * Draws single pictures and animations made of several pictures. Both widgets look their pictures
 * up when they are set and keep shared references, so that drawing needs no search. The tint is
 * put into the canvas material just before the picture is drawn.
 */
#include "engine/toolkit/image.h"

#include <algorithm>

#include "engine/base/clock.h"
#include "engine/render/canvas.h"
#include "engine/render/picture.h"
#include "engine/toolkit/layout.h"

namespace engine::ui {

// Finds a picture by "package/name". Ignores "ui://" and folders before the package. Returns null for an empty address.
static std::shared_ptr<const Picture> findPicture(std::string_view address) {
    address = Pictures::resolveAddress(address);
    if (address.starts_with("ui://")) address.remove_prefix(5);
    const size_t slash = address.rfind('/');
    if (slash == std::string_view::npos) return nullptr;
    const size_t start = slash == 0 ? std::string_view::npos : address.rfind('/', slash - 1);
    const size_t from = start == std::string_view::npos ? 0 : start + 1;
    return Pictures::find(address.substr(from, slash - from), address.substr(slash + 1));
}

static void applyTint(Canvas& canvas, Color color) {
    if (color == Color{}) return;
    Material material = canvas.material();
    // Multiplied, so that a tint already in the material stays in effect.
    material.tint = material.tint * color;
    canvas.setMaterial(material);
}

void Image::setPicture(std::string_view address) {
    if (address == m_address) return;
    m_address = address;
    m_picture = findPicture(address);
    // The picture determines the size only if both sides are 0, so a size that is already set is
    // kept.
    if (m_picture && width() == 0 && height() == 0) setSize(m_picture->width, m_picture->height);
}

void Image::setup(const LayoutElement& element) {
    m_color = element.color("color");
    m_tiled = element.flag("tiled");
    const std::string flip = element.text("flip");
    m_flipX = flip == "x" || flip == "xy";
    m_flipY = flip == "y" || flip == "xy";
    Widget::setup(element);
    setPicture(element.text("picture"));
}

void Image::drawContent(Canvas& canvas, const Affine& toPixels, const DrawStyle& style) {
    if (!m_picture || width() <= 0 || height() <= 0) return;
    applyTint(canvas, m_color);
    // Scaling by -1 mirrors around the origin, and the translation moves the result back into the
    // area: with a width of 100, x = 20 becomes -20, then 80.
    if (m_flipX || m_flipY)
        canvas.setTransform(toPixels * Affine::translation(m_flipX ? width() : 0, m_flipY ? height() : 0) *
                            Affine::scaling(m_flipX ? -1.f : 1.f, m_flipY ? -1.f : 1.f));
    canvas.picture(*m_picture, localArea(), m_tiled);
}

void MovieClip::setup(const LayoutElement& element) {
    m_color = element.color("color");
    // The lower limit keeps drawContent() from dividing by zero.
    m_interval = std::max(0.001f, element.number("interval", 0.1f));
    const std::string frames = element.text("frames");
    const size_t place = frames.find("{0}");
    const int count = static_cast<int>(element.number("count"));
    for (int i = 0; i < count && place != std::string::npos; ++i) {
        std::string address = frames;
        // Missing pictures are skipped and the later ones move up. If picture 1 of 3 is missing,
        // the frames are 0 and 2.
        if (const auto picture = findPicture(address.replace(place, 3, std::to_string(i)))) m_frames.push_back(picture);
    }
    if (!m_frames.empty()) setSizeSilently(m_frames[0]->width, m_frames[0]->height);
    Widget::setup(element);
}

void MovieClip::drawContent(Canvas& canvas, const Affine& toPixels, const DrawStyle& style) {
    if (m_frames.empty()) return;
    applyTint(canvas, m_color);
    // The frame depends on the clock alone, so clips with the same interval and number of frames
    // run in step. With 4 frames of 0.1 seconds, the time 1.25 gives 12 % 4, which is frame 0.
    canvas.picture(*m_frames[static_cast<size_t>(Clock::time() / m_interval) % m_frames.size()], localArea());
}

}  // namespace engine::ui

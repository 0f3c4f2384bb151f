/*
 * Forwards the text, icon and style of a label to its children, and turns presses and taps into
 * controller pages. readOwnAttributes() runs while the button is built from its package, and
 * setup() later applies the attributes of the place where it is used. Pressing and selection both
 * feed updatePage(), which picks the page to show. A linked controller works in both directions: a
 * tap selects its page, and its page changes come back through controllerChanged().
 */
#include "engine/toolkit/button.h"

#include <algorithm>
#include <cstdlib>

#include "engine/base/clock.h"
#include "engine/base/split.h"
#include "engine/render/canvas.h"
#include "engine/toolkit/controller.h"
#include "engine/toolkit/layout.h"
#include "engine/toolkit/root.h"

namespace engine::ui {

// Without a child "title", the getters return empty defaults and the setters do nothing.
std::string Label::text() const {
    const Widget* title = child("title");
    return title ? title->text() : std::string();
}

void Label::setText(std::string_view text) {
    if (Widget* title = child("title")) title->setText(text);
}

std::string Label::icon() const {
    const Widget* icon = child("icon");
    return icon ? icon->icon() : std::string();
}

void Label::setIcon(std::string_view url) {
    if (Widget* icon = child("icon")) icon->setIcon(url);
}

void Label::setColor(Color color) {
    if (Widget* title = child("title")) title->setColor(color);
}

Color Label::color() const {
    const Widget* title = child("title");
    return title ? title->color() : Color{};
}

void Label::setFontSize(float size) {
    if (Widget* title = child("title")) title->setFontSize(size);
}

float Label::fontSize() const {
    const Widget* title = child("title");
    return title ? title->fontSize() : 0;
}

void Label::setup(const LayoutElement& element) {
    Component::setup(element);
    // An attribute that is absent keeps the text or icon from the package.
    if (const std::string* text = element.find("text")) setText(*text);
    if (const std::string* icon = element.find("icon")) setIcon(*icon);
}

// Makes buttons opaque, so that a tap between their parts counts, too.
Button::Button() {
    setOpaque(true);
}

Action<>& Button::clickSound() {
    static Action<> sound;
    return sound;
}

void Button::readOwnAttributes(const LayoutElement& root) {
    const std::string kind = root.text("mode");
    // Any other value, or none, gives a plain tap button.
    mode = kind == "check" ? Mode::Check : kind == "radio" ? Mode::Radio : Mode::Tap;
    sound = root.text("sound");
    m_buttonController = controller("button");
    // Shrinking is the feedback for buttons whose controller "button" changes none of their
    // children. This needs the finished children, because changesChildren() looks at their pages.
    m_shrinksWhenPressed = root.text("press") != "none" && !(m_buttonController && changesChildren(m_buttonController));
}

void Button::setup(const LayoutElement& element) {
    Label::setup(element);
    if (element.has("checked")) setSelected(element.flag("checked"));
    // The form is "controller:index". With "tab:2", the button belongs to the page with index 2 of
    // the controller "tab".
    if (const std::vector<std::string> linked = splitText(element.text("linked"), ':'); linked.size() == 2) {
        // Search all ancestors, because a list's row can be linked to the component around the list.
        Controller* controller = nullptr;
        // Starts at the parent, so the button's own controllers don't count. The nearest ancestor
        // that has the controller wins.
        for (Component* one = parent(); one && !controller; one = one->parent())
            controller = one->controller(linked[0]);
        if (!controller) return element.logError("there is no controller \"" + linked[0] + "\"");
        m_linkedController = controller;
        m_linkedPage = std::atoi(linked[1].c_str());
        if (mode != Mode::Tap) setSelected(controller->selectedIndex() == m_linkedPage);
    }
}

void Button::controllerChanged(Controller* controller) {
    Label::controllerChanged(controller);
    if (m_linkedController.get() == controller && mode != Mode::Tap)
        setSelected(controller->selectedIndex() == m_linkedPage);
}

void Button::setSelected(bool selected) {
    // Also ends the round trip of a tap: the linked controller reports its new page, and the
    // button already has that state.
    if (selected == m_selected) return;
    m_selected = selected;
    updatePage();
}

void Button::updatePage() {
    // A selected button stays on page 1 after the finger is lifted. A controller without a page 1
    // keeps its page.
    const int page = m_isPressed || m_selected ? 1 : 0;
    if (m_buttonController && m_buttonController->pageCount() > page) m_buttonController->setSelectedIndex(page);
}

void Button::setPressed(bool down) {
    if (down == m_isPressed) return;
    m_isPressed = down;
    (down ? m_pressedAt : m_releasedAt) = Clock::sinceStart();
    updatePage();
}

void Button::selectLinkedPage() {
    if (!m_linkedController) return;
    // Unselecting a check button leaves the linked page, if that is still selected. Page 2 changes
    // to page 0, and page 0 changes to page 1.
    if (mode != Mode::Check || m_selected)
        m_linkedController->setSelectedIndex(m_linkedPage);
    else if (m_linkedController->selectedIndex() == m_linkedPage && m_linkedController->pageCount() > 1)
        m_linkedController->setSelectedIndex(m_linkedPage > 0 ? 0 : 1);
}

void Button::handleTap() {
    if (sound.empty())
        clickSound()();
    else if (sound != "none" && Root::soundPlayer())
        Root::soundPlayer()(sound);
    // The selection must change first, because selectLinkedPage() reads it for check buttons.
    if (mode == Mode::Check) setSelected(!m_selected);
    if (mode == Mode::Radio) setSelected(true);
    selectLinkedPage();
}

void Button::drawContent(Canvas& canvas, const Affine& toPixels, const DrawStyle& style) {
    if (!m_shrinksWhenPressed || m_pressedAt < 0) {
        Label::drawContent(canvas, toPixels, style);
        return;
    }
    // Pressing takes 0.06 s. Releasing takes 0.18 s and overshoots a little.
    const double now = Clock::sinceStart();
    const float down = static_cast<float>(std::clamp((now - m_pressedAt) / 0.06, 0.0, 1.0));
    const float up = static_cast<float>(std::clamp((now - m_releasedAt) / 0.18, 0.0, 1.0));
    // Depth 1 is fully pressed. After 0.03 s of pressing, depth is 0.5 and the scale is 1 - 0.06 *
    // 0.5 = 0.97.
    const float depth = m_isPressed ? down : 1 - ease(Ease::OutBack, up);
    const float scale = 1 - 0.06f * depth, w = width() / 2, h = height() / 2;
    // Read from right to left: moves the centre to the origin, scales, and moves it back, so the
    // button shrinks towards its centre.
    const Affine place =
        toPixels * Affine::translation(w, h) * Affine::scaling(scale, scale) * Affine::translation(-w, -h);
    canvas.setTransform(place);
    Label::drawContent(canvas, place, style);
}

}  // namespace engine::ui

#include "engine/toolkit/button.h"

#include <algorithm>
#include <cstdlib>

#include "engine/base/clock.h"
#include "engine/render/canvas.h"
#include "engine/toolkit/controller.h"
#include "engine/toolkit/layout.h"
#include "engine/toolkit/root.h"
#include "engine/toolkit/text_field.h"

namespace engine::ui {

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

void Label::setTitleSize(float fontSize) {
    if (TextField* field = titleField()) field->setFontSize(fontSize);
}

TextField* Label::titleField() const {
    Widget* title = child("title");
    if (auto* label = dynamic_cast<Label*>(title)) return label->titleField();
    return dynamic_cast<TextField*>(title);
}

void Label::setup(const LayoutElement& element) {
    Component::setup(element);
    if (const std::string* text = element.find("text")) setText(*text);
    if (const std::string* icon = element.find("icon")) setIcon(*icon);
}

// Takes taps all over, also between its parts.
Button::Button() {
    setOpaque(true);
}

Action<>& Button::clickSound() {
    static Action<> sound;
    return sound;
}

void Button::constructed(const LayoutElement& root) {
    const std::string kind = root.text("mode");
    mode = kind == "check" ? Mode::Check : kind == "radio" ? Mode::Radio : Mode::Tap;
    sound = root.text("sound");
    m_state = controller("button");
    m_press = m_state && changesChildren(m_state) ? "none" : root.text("press", "shrink");
}

void Button::setup(const LayoutElement& element) {
    Label::setup(element);
    if (element.has("checked")) setSelected(element.yes("checked"));
    if (const std::string* linked = element.find("linked"); linked && parent()) {
        const size_t colon = linked->find(':');
        // A list's row is linked with the component that holds the list.
        Controller* controller = nullptr;
        for (Component* one = parent(); one && !controller; one = one->parent())
            controller = one->controller(std::string_view(*linked).substr(0, colon));
        if (controller && colon != std::string::npos)
            link(controller, std::atoi(linked->c_str() + colon + 1));
        else
            element.fault("there is no controller for \"" + *linked + "\"");
    }
}

void Button::link(Controller* controller, int page) {
    m_linked = controller;
    m_linkedPage = page;
    if (controller && mode != Mode::Tap) setSelected(controller->selectedIndex() == page);
}

void Button::controllerChanged(Controller* controller) {
    Label::controllerChanged(controller);
    if (m_linked.get() == controller && mode != Mode::Tap) setSelected(controller->selectedIndex() == m_linkedPage);
}

void Button::setSelected(bool selected) {
    if (selected == m_selected) return;
    m_selected = selected;
    showState();
}

void Button::showState() {
    const int page = m_down || m_selected ? 1 : 0;
    if (m_state && m_state->pageCount() > page) m_state->setSelectedIndex(page);
}

void Button::pressed(bool down) {
    if (down == m_down) return;
    m_down = down;
    (down ? m_pressedAt : m_releasedAt) = Clock::sinceStart();
    showState();
}

void Button::selectLinked() {
    if (!m_linked) return;
    if (mode != Mode::Check || m_selected)
        m_linked->setSelectedIndex(m_linkedPage);
    else if (m_linked->selectedIndex() == m_linkedPage && m_linked->pageCount() > 1)
        m_linked->setSelectedIndex(m_linkedPage > 0 ? 0 : 1);
}

void Button::tapped() {
    if (sound.empty())
        clickSound()();
    else if (sound != "none" && Root::soundPlayer())
        Root::soundPlayer()(sound);
    const bool before = m_selected;
    if (mode == Mode::Check) setSelected(!m_selected);
    if (mode == Mode::Radio) setSelected(true);
    selectLinked();
    if (m_selected != before) onSelected.raise();
}

void Button::drawContent(Canvas& canvas, const Affine& toPixels, const Look& look) {
    if (m_press == "none" || m_pressedAt < 0) {
        Label::drawContent(canvas, toPixels, look);
        return;
    }
    // Down within a blink, up again with a little swing.
    const double now = Clock::sinceStart();
    const float down = static_cast<float>(std::clamp((now - m_pressedAt) / 0.06, 0.0, 1.0));
    const float up = static_cast<float>(std::clamp((now - m_releasedAt) / 0.18, 0.0, 1.0));
    const float depth = m_down ? down : 1 - ease(Ease::OutBack, up);
    if (m_press == "dark") {
        Look darker = look;
        darker.brightness -= 0.18f * std::max(0.f, depth);
        Label::drawContent(canvas, toPixels, darker);
        return;
    }
    const float scale = 1 - 0.06f * depth, w = width() / 2, h = height() / 2;
    const Affine place =
        toPixels * Affine::translation(w, h) * Affine::scaling(scale, scale) * Affine::translation(-w, -h);
    canvas.setTransform(place);
    Label::drawContent(canvas, place, look);
}

}  // namespace engine::ui

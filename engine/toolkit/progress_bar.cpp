/*
 * Draws a value as the size of child widgets, with an optional title. The layout defines the size
 * of a full bar, and showValue() scales it by the value's part of the range. Setters, resizing and
 * tween steps all end in showValue(), which is virtual, so Slider can move its grip along.
 */
#include "engine/toolkit/progress_bar.h"

#include <algorithm>
#include <cmath>

#include "engine/base/format.h"
#include "engine/toolkit/layout.h"

namespace engine::ui {

void ProgressBar::readOwnAttributes(const LayoutElement& root) {
    m_bar = child("bar");
    m_barV = child("bar_v");
    m_title = child("title");
    m_titleFormat = root.text("title-shows", "percent");
    m_reverse = root.flag("reverse");
    if (m_bar) {
        // The bar must still have its full size here. If the component is 200 wide and the bar
        // 190, the difference is 10, so at a width of 300 the full bar is 290.
        m_widthDelta = width() - m_bar->width();
        m_barStartX = m_bar->x();
    }
    if (m_barV) {
        m_heightDelta = height() - m_barV->height();
        m_barStartY = m_barV->y();
    }
    showValue(m_value);
}

void ProgressBar::setup(const LayoutElement& element) {
    Component::setup(element);
    m_min = element.number("min", static_cast<float>(m_min));
    m_max = element.number("max", static_cast<float>(m_max));
    if (element.has("value")) m_value = element.number("value");
    showValue(m_value);
    // The text is set last, as showValue() may write the title too.
    if (const std::string* text = element.find("text")) setText(*text);
}

void ProgressBar::setMin(double min) {
    m_min = min;
    // Redraws the shown value instead of m_value, so that a running tween doesn't jump to its end.
    showValue(m_shown);
}

void ProgressBar::setMax(double max) {
    m_max = max;
    showValue(m_shown);
}

void ProgressBar::setValue(double value) {
    // A tween left running would overwrite the new value at its next step.
    if (m_tween) m_tween->kill();
    m_value = value;
    showValue(value);
}

Tween* ProgressBar::tweenValue(double value, double duration, Action<double> step, Action<> done) {
    if (m_tween) m_tween->kill();
    m_value = value;
    m_tween = Tween::run(this, duration, [this, from = m_shown, value, step](float progress) {
        showValue(from + (value - from) * static_cast<double>(progress));
        step(m_shown);
    });
    return m_tween->ease(Ease::Linear)->onComplete(std::move(done));
}

void ProgressBar::sizeChanged() {
    Component::sizeChanged();
    showValue(m_shown);
}

void ProgressBar::showValue(double value) {
    m_shown = value;
    // An empty or reversed range gives 0, which avoids a division by zero.
    const float part = m_max > m_min ? static_cast<float>(std::clamp((value - m_min) / (m_max - m_min), 0.0, 1.0)) : 0;
    if (m_bar) {
        const float full = width() - m_widthDelta;
        m_bar->setWidth(full * part);
        if (m_reverse) m_bar->setX(m_barStartX + full * (1 - part));
    }
    if (m_barV) {
        const float full = height() - m_heightDelta;
        m_barV->setHeight(full * part);
        // Moving the top down by the missing height keeps the bottom edge in place.
        if (!m_reverse) m_barV->setY(m_barStartY + full * (1 - part));
    }
    if (!m_title || m_titleFormat == "none") return;
    // The percentage is rounded down, so a part of 0.996 still shows as 99%.
    m_title->setText(m_titleFormat == "value" ? format("{0:N0}/{1:N0}", std::round(value), m_max)
                                              : format("{0:0}%", std::floor(part * 100)));
}

std::string ProgressBar::text() const {
    return m_title ? m_title->text() : std::string();
}

void ProgressBar::setText(std::string_view text) {
    if (m_title) m_title->setText(text);
}

void Slider::showValue(double value) {
    // The bar must be resized first, as the grip is centred on its new end.
    ProgressBar::showValue(value);
    const Widget* bar = child("bar");
    Widget* grip = child("grip");
    if (bar && grip) grip->setX(bar->x() + bar->width() - grip->width() / 2);
}

}  // namespace engine::ui

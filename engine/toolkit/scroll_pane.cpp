#include "engine/toolkit/scroll_pane.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/base/clock.h"

namespace engine::ui {

// Below this speed (design units a second) rolling ends.
static constexpr float slow = 12;

static float most(float content, float view) {
    return std::max(0.f, content - view);
}

ScrollPane::ScrollPane(Widget* owner, bool horizontal, bool vertical)
    : m_owner(owner), m_horizontal(horizontal), m_vertical(vertical) {}

float ScrollPane::viewWidth() const {
    return m_owner->viewArea().width;
}
float ScrollPane::viewHeight() const {
    return m_owner->viewArea().height;
}

float ScrollPane::contentWidth() const {
    m_owner->ensureBounds();
    return m_contentWidth;
}
float ScrollPane::contentHeight() const {
    m_owner->ensureBounds();
    return m_contentHeight;
}

void ScrollPane::moveTo(float x, float y) {
    if (x == m_x && y == m_y) return;
    m_x = x;
    m_y = y;
    onScroll.raise();
}

Vec2 ScrollPane::inside(Vec2 position) const {
    return {m_horizontal ? std::clamp(position.x, 0.f, most(m_contentWidth, viewWidth())) : 0,
            m_vertical ? std::clamp(position.y, 0.f, most(m_contentHeight, viewHeight())) : 0};
}

void ScrollPane::setPos(float x, float y, bool animated) {
    if (animated) return glideTo([x, y] { return Vec2{x, y}; });
    rest();
    const Vec2 goal = inside({x, y});
    moveTo(goal.x, goal.y);
}

// Ends what moves it, where it stands.
void ScrollPane::rest() {
    m_owner->ensureBounds();
    if (m_tween) m_tween->kill();
    m_dragging = false;
    m_speedX = m_speedY = 0;
}

void ScrollPane::glideTo(std::function<Vec2()> goal) {
    rest();
    m_glideFrom = position();
    m_tween = Tween::run(this, 0.3, [this, goal = std::move(goal)](float t) {
        const Vec2 to = inside(goal());
        moveTo(m_glideFrom.x + (to.x - m_glideFrom.x) * t, m_glideFrom.y + (to.y - m_glideFrom.y) * t);
        // What comes into view with the last step may move the goal once more.
        for (int round = 0; t >= 1 && round < 4; ++round) {
            const Vec2 now = inside(goal());
            moveTo(now.x, now.y);
        }
    });
}

void ScrollPane::standAt(Vec2 position) {
    if (m_tween) m_glideFrom = m_glideFrom + position - this->position();
    if (!moving()) position = inside(position);
    m_x = position.x;
    m_y = position.y;
}

float ScrollPane::percX() const {
    const float far = most(m_contentWidth, viewWidth());
    return far > 0 ? std::clamp(m_x / far, 0.f, 1.f) : 0;
}
float ScrollPane::percY() const {
    const float far = most(m_contentHeight, viewHeight());
    return far > 0 ? std::clamp(m_y / far, 0.f, 1.f) : 0;
}
void ScrollPane::setPercX(float share, bool animated) {
    m_owner->ensureBounds();
    setPos(share * most(m_contentWidth, viewWidth()), m_y, animated);
}
void ScrollPane::setPercY(float share, bool animated) {
    m_owner->ensureBounds();
    setPos(m_x, share * most(m_contentHeight, viewHeight()), animated);
}
void ScrollPane::scrollBottom(bool animated) {
    setPercY(1, animated);
}

void ScrollPane::scrollToView(Widget* child, bool animated, bool first) {
    if (!child) return;
    const Rect view = m_owner->viewArea();
    const Vec2 corner = child->localTo(m_owner, Vec2{}) - Vec2{view.x, view.y} - offset();
    scrollToView(Rect{corner.x, corner.y, child->width(), child->height()}, animated, first);
}

void ScrollPane::scrollToView(const Rect& area, bool animated, bool first) {
    m_owner->ensureBounds();
    const Vec2 position = positionFor(area, first);
    setPos(position.x, position.y, animated);
}

Vec2 ScrollPane::positionFor(const Rect& area, bool first) const {
    // As little as needed, unless it shall come first.
    const auto along = [first](float now, float from, float size, float view) {
        if (first || from < now || size > view) return from;
        return std::max(now, from + size - view);
    };
    return {along(m_x, area.x, area.width, viewWidth()), along(m_y, area.y, area.height, viewHeight())};
}

void ScrollPane::setContentSize(float width, float height) {
    m_contentWidth = width;
    m_contentHeight = height;
    if (m_dragging || m_speedX != 0 || m_speedY != 0 || m_tween) return;
    moveTo(std::clamp(m_x, 0.f, most(width, viewWidth())), std::clamp(m_y, 0.f, most(height, viewHeight())));
}

bool ScrollPane::scrolls() const {
    return touchEffect &&
           ((m_horizontal && m_contentWidth > viewWidth()) || (m_vertical && m_contentHeight > viewHeight()));
}

bool ScrollPane::wants(Vec2 way) const {
    const bool across = std::abs(way.x) > std::abs(way.y);
    return across ? m_horizontal && m_contentWidth > viewWidth() : m_vertical && m_contentHeight > viewHeight();
}

bool ScrollPane::dragBegin(Vec2 point) {
    if (!touchEffect) return false;
    if (m_tween) m_tween->kill();
    m_dragging = true;
    m_speedX = m_speedY = 0;
    m_last = point;
    m_lastAt = Clock::sinceStart();
    return true;
}

void ScrollPane::dragMove(Vec2 point) {
    if (!m_dragging) return;
    const Vec2 way = point - m_last;
    const double now = Clock::sinceStart();
    const float seconds = static_cast<float>(std::max(now - m_lastAt, 0.016));
    m_last = point;
    m_lastAt = now;
    // Past the ends the content follows at a third of the finger's way.
    const auto along = [](float at, float way, float end) { return at - (at < 0 || at > end ? way / 3 : way); };
    const auto speed = [seconds](float before, float way) { return before * 0.4f - way / seconds * 0.6f; };
    float x = m_x, y = m_y;
    if (m_horizontal) {
        x = along(m_x, way.x, most(m_contentWidth, viewWidth()));
        m_speedX = speed(m_speedX, way.x);
    }
    if (m_vertical) {
        y = along(m_y, way.y, most(m_contentHeight, viewHeight()));
        m_speedY = speed(m_speedY, way.y);
    }
    moveTo(x, y);
}

void ScrollPane::dragEnd() {
    if (!m_dragging) return;
    m_dragging = false;
    // A finger that rested before it left throws nothing.
    if (Clock::sinceStart() - m_lastAt > 0.1) m_speedX = m_speedY = 0;
    // Keeps rolling for as long as it takes to come back from beyond an end.
    if (m_x < 0 || m_x > most(m_contentWidth, viewWidth())) m_speedX = m_speedX == 0 ? slow : m_speedX;
    if (m_y < 0 || m_y > most(m_contentHeight, viewHeight())) m_speedY = m_speedY == 0 ? slow : m_speedY;
}

void ScrollPane::step(double seconds) {
    if (m_dragging) return;
    const float time = static_cast<float>(seconds);
    const auto along = [time](float at, float& speed, float end) {
        if (speed == 0) return at;
        at += speed * time;
        speed *= std::exp(-3 * time);
        const float inside = std::clamp(at, 0.f, end);
        if (at != inside) {
            // Beyond the end it slows down fast and is drawn back.
            speed *= std::exp(-15 * time);
            at = inside + (at - inside) * std::exp(-12 * time);
            if (std::abs(at - inside) < 0.5f) {
                speed = 0;
                return inside;
            }
            if (std::abs(speed) < slow) speed = std::copysign(slow, inside - at);
        } else if (std::abs(speed) <= slow) {
            speed = 0;
        }
        return at;
    };
    const float x = along(m_x, m_speedX, most(m_contentWidth, viewWidth()));
    const float y = along(m_y, m_speedY, most(m_contentHeight, viewHeight()));
    moveTo(x, y);
}

}  // namespace engine::ui

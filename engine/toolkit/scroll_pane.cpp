/*
 * Moves a widget's content at once, by a tween, or by touch: dragBegin(), dragMove() and
 * dragEnd(), then step() in each frame while the content still moves. A drag, a speed other than 0
 * and a tween all count as movement. Drags and glides may leave the range from 0 to maxOffset(),
 * and step() brings the position back. Changes go through moveTo(), which tells the listeners,
 * except in correctPosition().
 */
#include "engine/toolkit/scroll_pane.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/base/clock.h"

namespace engine::ui {

// Scrolling stops below this speed, in design units per second.
static constexpr float minSpeed = 12;

// Content that fits gives 0 and not a negative number, so the upper limit passed to std::clamp()
// is never below the lower one. Content of 1000 in a view of 600 gives 400.
static float maxOffset(float content, float view) {
    return std::max(0.f, content - view);
}

ScrollPane::ScrollPane(Widget* owner, bool horizontal, bool vertical)
    : m_owner(owner), m_horizontal(horizontal), m_vertical(vertical) {}

float ScrollPane::viewWidth() const {
    return m_owner->width();
}
float ScrollPane::viewHeight() const {
    return m_owner->height();
}

float ScrollPane::contentWidth() const {
    m_owner->ensureBounds();
    return m_contentWidth;
}
float ScrollPane::contentHeight() const {
    m_owner->ensureBounds();
    return m_contentHeight;
}

// Doesn't clamp, because drags and step() may go beyond the ends. Both coordinates are set before
// the event, so listeners read the new position.
void ScrollPane::moveTo(float x, float y) {
    if (x == m_x && y == m_y) return;
    m_x = x;
    m_y = y;
    onScroll.raise();
}

Vec2 ScrollPane::clampPosition(Vec2 position) const {
    return {m_horizontal ? std::clamp(position.x, 0.f, maxOffset(m_contentWidth, viewWidth())) : 0,
            m_vertical ? std::clamp(position.y, 0.f, maxOffset(m_contentHeight, viewHeight())) : 0};
}

void ScrollPane::setPos(float x, float y, bool animated) {
    // The goal isn't clamped here but in every step, against the content size at that time.
    if (animated) return scrollSmoothly([x, y] { return Vec2{x, y}; });
    stopMoving();
    const Vec2 goal = clampPosition({x, y});
    moveTo(goal.x, goal.y);
}

void ScrollPane::stopMoving() {
    m_owner->ensureBounds();
    if (m_tween) m_tween->kill();
    m_dragging = false;
    m_speedX = m_speedY = 0;
}

void ScrollPane::scrollSmoothly(std::function<Vec2()> goal) {
    stopMoving();
    // Kept in a member so that correctPosition() can shift it during the scroll. From 100 to a
    // goal of 500, t = 0.5 gives 300. If the goal has moved to 600 by then, it gives 350.
    m_smoothStart = position();
    m_tween = Tween::run(this, 0.3, [this, goal = std::move(goal)](float t) {
        const Vec2 to = clampPosition(goal());
        moveTo(m_smoothStart.x + (to.x - m_smoothStart.x) * t, m_smoothStart.y + (to.y - m_smoothStart.y) * t);
        // Rows that come into view in the last step may move the goal again.
        for (int round = 0; t >= 1 && round < 4; ++round) {
            const Vec2 now = clampPosition(goal());
            moveTo(now.x, now.y);
        }
    });
}

// Shifts the start of a smooth scroll by the same amount, so that it goes on without a jump: if
// 200 becomes 260, a start of 100 becomes 160. Clamps only at rest, because a moving pane may be
// beyond an end.
void ScrollPane::correctPosition(Vec2 position) {
    if (m_tween) m_smoothStart = m_smoothStart + position - this->position();
    if (!isMoving()) position = clampPosition(position);
    m_x = position.x;
    m_y = position.y;
}

float ScrollPane::fractionX() const {
    const float far = maxOffset(m_contentWidth, viewWidth());
    return far > 0 ? std::clamp(m_x / far, 0.f, 1.f) : 0;
}
float ScrollPane::fractionY() const {
    const float far = maxOffset(m_contentHeight, viewHeight());
    return far > 0 ? std::clamp(m_y / far, 0.f, 1.f) : 0;
}
void ScrollPane::setFractionX(float fraction, bool animated) {
    m_owner->ensureBounds();
    setPos(fraction * maxOffset(m_contentWidth, viewWidth()), m_y, animated);
}
void ScrollPane::setFractionY(float fraction, bool animated) {
    m_owner->ensureBounds();
    // An animated scroll keeps this goal even if the content grows on the way.
    setPos(m_x, fraction * maxOffset(m_contentHeight, viewHeight()), animated);
}
void ScrollPane::scrollBottom(bool animated) {
    setFractionY(1, animated);
}

void ScrollPane::scrollToView(Widget* child, bool animated, bool first) {
    if (!child) return;
    // The place in the owner includes the scrolling. Subtracting offset() gives the place in the
    // content: a child seen at 50 while the position is 200 is at 250.
    const Vec2 corner = child->localToWidget(m_owner, Vec2{}) - offset();
    scrollToView(Rect{corner.x, corner.y, child->width(), child->height()}, animated, first);
}

void ScrollPane::scrollToView(const Rect& area, bool animated, bool first) {
    m_owner->ensureBounds();
    const Vec2 position = positionToShow(area, first);
    setPos(position.x, position.y, animated);
}

Vec2 ScrollPane::positionToShow(const Rect& area, bool first) const {
    // Scroll as little as necessary, unless the area must be at the beginning of the view.
    const auto along = [first](float now, float from, float size, float view) {
        // With a view of 600 at position 100, an area of size 100 at 40 gives 40, one at 300
        // leaves 100, and one at 650 gives 150. An area larger than the view shows its beginning.
        if (first || from < now || size > view) return from;
        return std::max(now, from + size - view);
    };
    return {along(m_x, area.x, area.width, viewWidth()), along(m_y, area.y, area.height, viewHeight())};
}

void ScrollPane::setContentSize(float width, float height) {
    m_contentWidth = width;
    m_contentHeight = height;
    // Clamping now would disturb the movement. The tween and step() use the new size anyway.
    if (m_dragging || m_speedX != 0 || m_speedY != 0 || m_tween) return;
    moveTo(std::clamp(m_x, 0.f, maxOffset(width, viewWidth())), std::clamp(m_y, 0.f, maxOffset(height, viewHeight())));
}

bool ScrollPane::canScroll() const {
    return scrollsByTouch &&
           ((m_horizontal && m_contentWidth > viewWidth()) || (m_vertical && m_contentHeight > viewHeight()));
}

bool ScrollPane::canScrollAlong(Vec2 movement) const {
    const bool across = std::abs(movement.x) > std::abs(movement.y);
    return across ? m_horizontal && m_contentWidth > viewWidth() : m_vertical && m_contentHeight > viewHeight();
}

bool ScrollPane::dragBegin(Vec2 point) {
    if (!scrollsByTouch) return false;
    // Otherwise the tween and the finger would both set the position.
    if (m_tween) m_tween->kill();
    m_dragging = true;
    m_speedX = m_speedY = 0;
    m_last = point;
    m_lastAt = Clock::sinceStart();
    return true;
}

void ScrollPane::dragMove(Vec2 point) {
    if (!m_dragging) return;
    const Vec2 movement = point - m_last;
    const double now = Clock::sinceStart();
    // The lower limit avoids a division by zero and huge speeds when two calls follow closely.
    const float seconds = static_cast<float>(std::max(now - m_lastAt, 0.016));
    m_last = point;
    m_lastAt = now;
    // Beyond the ends, the content moves only a third as far as the finger.
    const auto along = [](float at, float movement, float end) {
        return at - (at < 0 || at > end ? movement / 3 : movement);
    };
    // The position moves against the finger, hence the minus. Mixing in the previous speed evens
    // out jerks: from rest, a movement of -16 in 0.016 seconds gives 600, and the same again gives
    // 840.
    const auto speed = [seconds](float before, float movement) { return before * 0.4f - movement / seconds * 0.6f; };
    float x = m_x, y = m_y;
    if (m_horizontal) {
        x = along(m_x, movement.x, maxOffset(m_contentWidth, viewWidth()));
        m_speedX = speed(m_speedX, movement.x);
    }
    if (m_vertical) {
        y = along(m_y, movement.y, maxOffset(m_contentHeight, viewHeight()));
        m_speedY = speed(m_speedY, movement.y);
    }
    moveTo(x, y);
}

void ScrollPane::dragEnd() {
    if (!m_dragging) return;
    m_dragging = false;
    // The content doesn't continue to move if the finger rested before it was lifted.
    if (Clock::sinceStart() - m_lastAt > 0.1) m_speedX = m_speedY = 0;
    // If the content is beyond an end, give it some speed: step() returns it to the end only while it moves.
    if (m_x < 0 || m_x > maxOffset(m_contentWidth, viewWidth())) m_speedX = m_speedX == 0 ? minSpeed : m_speedX;
    // The sign doesn't matter, because step() turns a speed this low towards the end.
    if (m_y < 0 || m_y > maxOffset(m_contentHeight, viewHeight())) m_speedY = m_speedY == 0 ? minSpeed : m_speedY;
}

void ScrollPane::step(double seconds) {
    if (m_dragging) return;
    const float time = static_cast<float>(seconds);
    const auto along = [time](float at, float& speed, float end) {
        // An axis at rest keeps its position, so this doesn't interfere with a running tween.
        if (speed == 0) return at;
        at += speed * time;
        // The exponential makes the loss per second independent of the frame rate: 600 falls to
        // about 30 in one second.
        speed *= std::exp(-3 * time);
        const float clamped = std::clamp(at, 0.f, end);
        if (at != clamped) {
            // Beyond the end, slow down quickly and return to the end.
            speed *= std::exp(-15 * time);
            at = clamped + (at - clamped) * std::exp(-12 * time);
            // The distance shrinks by a factor and would never reach 0, so the last half unit is
            // skipped.
            if (std::abs(at - clamped) < 0.5f) {
                speed = 0;
                return clamped;
            }
            // A speed of 0 would count as rest and leave the content beyond the end.
            if (std::abs(speed) < minSpeed) speed = std::copysign(minSpeed, clamped - at);
        } else if (std::abs(speed) <= minSpeed) {
            speed = 0;
        }
        return at;
    };
    const float x = along(m_x, m_speedX, maxOffset(m_contentWidth, viewWidth()));
    const float y = along(m_y, m_speedY, maxOffset(m_contentHeight, viewHeight()));
    moveTo(x, y);
}

}  // namespace engine::ui

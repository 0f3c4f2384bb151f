#pragma once

#include <functional>

#include "engine/toolkit/widget.h"

namespace engine::ui {

// Scrolls the content of a widget. The content follows the finger, continues to move when released, and can be pulled a
// little beyond its ends. The position is how much of the content is hidden above and to the left of the view, in
// design units. Setting it stops any movement.
class ScrollPane : public Object {
  public:
    ScrollPane(Widget* owner, bool horizontal, bool vertical);

    bool scrollsByTouch = true;  // whether the player can scroll
    float posY() const { return m_y; }
    Vec2 position() const { return {m_x, m_y}; }
    void setPos(float x, float y, bool animated = false);
    float fractionX() const;
    float fractionY() const;
    void setFractionX(float fraction, bool animated = false);
    void setFractionY(float fraction, bool animated = false);
    void scrollTop(bool animated = false) { setPos(m_x, 0, animated); }
    void scrollBottom(bool animated = false);
    // Scrolls only as far as necessary to show the widget or area. `first` puts it at the top or left of the view
    // instead.
    void scrollToView(Widget* child, bool animated = false, bool first = false);
    void scrollToView(const Rect& area, bool animated = false, bool first = false);
    // Returns the position to which scrollToView() would scroll.
    Vec2 positionToShow(const Rect& area, bool first = false) const;
    // Scrolls smoothly. `goal` is called in every step, because rows that come into view may move the goal.
    void scrollSmoothly(std::function<Vec2()> goal);
    float contentWidth() const;
    float contentHeight() const;
    float viewWidth() const;
    float viewHeight() const;
    bool isMoving() const { return m_dragging || m_speedX != 0 || m_speedY != 0 || m_tween; }
    DistinctEvent<> onScroll;

    // Returns whether the player can scroll and the content is larger than the view.
    bool canScroll() const;

    // The following functions are called by the owner and the touch handling.
    void setContentSize(float width, float height);
    // Sets the position after content above the view has changed its size. Unlike setPos(), doesn't stop a running
    // scroll.
    void correctPosition(Vec2 position);
    bool dragBegin(Vec2 point);
    void dragMove(Vec2 point);
    void dragEnd();
    void step(double seconds);
    bool canScrollAlong(Vec2 movement) const;
    Vec2 offset() const { return {-m_x, -m_y}; }

  private:
    void moveTo(float x, float y);
    void stopMoving();
    Vec2 clampPosition(Vec2 position) const;
    Widget* m_owner;
    bool m_horizontal, m_vertical, m_dragging = false;
    float m_x = 0, m_y = 0, m_contentWidth = 0, m_contentHeight = 0, m_speedX = 0, m_speedY = 0;
    Vec2 m_last, m_smoothStart;
    double m_lastAt = 0;
    Ref<Tween> m_tween;
};

}  // namespace engine::ui

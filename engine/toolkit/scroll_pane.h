#pragma once

#include <functional>

#include "engine/toolkit/widget.h"

namespace engine::ui {

// Lets a widget's content be moved by the finger, with a throw and soft ends. Positions are pixels of the content
// (design units) that lie above and left of what shows. A position set by code ends what the finger does.
class ScrollPane : public Object {
  public:
    ScrollPane(Widget* owner, bool horizontal, bool vertical);

    bool touchEffect = true;  // whether the finger moves it
    float posY() const { return m_y; }
    Vec2 position() const { return {m_x, m_y}; }
    void setPos(float x, float y, bool animated = false);
    float percX() const;
    float percY() const;
    void setPercX(float share, bool animated = false);
    void setPercY(float share, bool animated = false);
    void scrollTop(bool animated = false) { setPos(m_x, 0, animated); }
    void scrollBottom(bool animated = false);
    // Into view; `first` brings it to the top.
    void scrollToView(Widget* child, bool animated = false, bool first = false);
    void scrollToView(const Rect& area, bool animated = false, bool first = false);
    // The position that brings an area into view from here.
    Vec2 positionFor(const Rect& area, bool first = false) const;
    // To a position that may change on the way.
    void glideTo(std::function<Vec2()> goal);
    float contentWidth() const;
    float contentHeight() const;
    float viewWidth() const;
    float viewHeight() const;
    bool moving() const { return m_dragging || m_speedX != 0 || m_speedY != 0 || m_tween; }
    DistinctEvent<> onScroll;

    // Whether there is more than fits, and the finger may move it.
    bool scrolls() const;

    // What the owner and the touch handling call.
    void setContentSize(float width, float height);
    // The content changed above what shows. Whatever moves it, the finger too, goes on from here.
    void standAt(Vec2 position);
    bool dragBegin(Vec2 point);
    void dragMove(Vec2 point);
    void dragEnd();
    void step(double seconds);
    bool wants(Vec2 way) const;  // whether a stroke in this direction is its own
    Vec2 offset() const { return {-m_x, -m_y}; }

  private:
    void moveTo(float x, float y);
    void rest();
    Vec2 inside(Vec2 position) const;
    Widget* m_owner;
    bool m_horizontal, m_vertical, m_dragging = false;
    float m_x = 0, m_y = 0, m_contentWidth = 0, m_contentHeight = 0, m_speedX = 0, m_speedY = 0;
    Vec2 m_last, m_glideFrom;
    double m_lastAt = 0;
    Ref<Tween> m_tween;
};

}  // namespace engine::ui

#include "engine/toolkit/group.h"

#include <algorithm>

#include "engine/toolkit/component.h"
#include "engine/toolkit/layout.h"
#include "engine/toolkit/relations.h"

namespace engine::ui {

// Groups have no pivot of their own in most layouts; they scale and turn around their middle.
Group::Group() {
    m_pivotX = m_pivotY = 0.5f;
}

void Group::onDestroy() {
    for (Widget* one : m_members) one->m_group = nullptr;
    m_members.clear();
    Widget::onDestroy();
}

void Group::placeChanged(float dx, float dy) {
    if (m_busy) return;
    m_busy = m_moving = true;
    m_carried = {dx, dy};
    const std::vector<Widget*> members = m_members;
    for (Widget* one : members) {
        one->m_shift = one->m_shift + Vec2{dx, dy};
        one->setPosition(one->x() + dx, one->y() + dy);
    }
    m_busy = m_moving = false;
}

const Group* Group::carrying(const Widget* one, const Widget* other) {
    for (const Group* group = other->group(); group; group = group->group()) {
        if (!group->m_moving) continue;
        for (const Widget* at = one; at; at = at->group())
            if (at == group) return group;
    }
    return nullptr;
}

void Group::shownChanged() {
    const std::vector<Widget*> members = m_members;
    for (Widget* one : members) one->setShownByGroup(shown());
    Widget::shownChanged();
}

void Group::memberChanged() {
    if (m_busy || m_waiting || isDestroyed()) return;
    update();
}

void Group::update() {
    m_busy = true;
    const bool lined = m_layout == "row" || m_layout == "column";
    if (lined) {
        // The line begins where its first member stands, shown or not.
        const Widget* start = m_members.empty() ? nullptr : m_members.front();
        float next = !start ? 0 : m_layout == "row" ? start->left() : start->top();
        for (Widget* one : m_members) {
            if (m_skipHidden && !one->shown()) continue;
            if (m_layout == "row") {
                one->setPosition(next + one->x() - one->left(), one->y());
                next = one->left() + one->width() + m_gap;
            } else {
                one->setPosition(one->x(), next + one->y() - one->top());
                next = one->top() + one->height() + m_gap;
            }
        }
    }
    float left = 0, top = 0, right = 0, bottom = 0;
    bool any = false;
    for (const Widget* one : m_members) {
        if (lined && m_skipHidden && !one->shown()) continue;
        const float x = one->left(), y = one->top();
        left = any ? std::min(left, x) : x;
        top = any ? std::min(top, y) : y;
        right = any ? std::max(right, x + one->width()) : x + one->width();
        bottom = any ? std::max(bottom, y + one->height()) : y + one->height();
        any = true;
    }
    if (any) {
        bool moved = left != m_x || top != m_y;
        const bool resized = right - left != m_width || bottom - top != m_height;
        m_x = left;
        m_y = top;
        setSizeQuietly(right - left, bottom - top);
        if (resized && m_relations) {
            m_busy = false;  // members go along
            moved = Relations::hold(this) || moved;
            m_busy = true;
        }
        if (moved || resized) boundsChanged(moved, resized);
    }
    m_busy = false;
}

void Group::ensureBounds() {
    for (Widget* one : m_members)
        if (auto* inner = dynamic_cast<Group*>(one)) inner->ensureBounds();
    m_waiting = false;
    update();
}

void Group::setup(const LayoutElement& element) {
    m_layout = element.text("layout", "none");
    m_gap = element.number("gap");
    m_skipHidden = element.yes("skip-hidden", true);
    // Members join one by one; the component asks for the bounds once all are there.
    m_waiting = true;
    Widget::setup(element);
}

}  // namespace engine::ui

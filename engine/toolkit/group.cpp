/*
 * Keeps the bounds of a group and the places of its members consistent in both directions. When
 * the group moves, positionChanged() moves the members; when a member changes, memberChanged()
 * lines up a row or column again and fits the bounds. Both paths share m_isUpdating, which keeps
 * the group from reacting to changes that it makes itself. After setup(), changes of members are
 * ignored until ensureBounds() is called.
 */
#include "engine/toolkit/group.h"

#include <algorithm>

#include "engine/toolkit/component.h"
#include "engine/toolkit/layout.h"
#include "engine/toolkit/relations.h"

namespace engine::ui {

// Groups scale and rotate around their centre, unless the layout sets another pivot.
Group::Group() {
    m_pivotX = m_pivotY = 0.5f;
}

void Group::onDestroy() {
    // The members can outlive the group, so they must not keep a pointer to it.
    for (Widget* one : m_members) one->m_group = nullptr;
    m_members.clear();
    Widget::onDestroy();
}

void Group::positionChanged(float dx, float dy) {
    if (m_isUpdating) return;
    m_isUpdating = m_moving = true;
    m_movement = {dx, dy};
    // The loop uses a copy, so that it stays valid if moving a member changes the list.
    const std::vector<Widget*> members = m_members;
    for (Widget* one : members) {
        one->m_shift = one->m_shift + Vec2{dx, dy};
        one->setPosition(one->x() + dx, one->y() + dy);
    }
    m_isUpdating = m_moving = false;
}

const Group* Group::groupMovingBoth(const Widget* one, const Widget* other) {
    for (const Group* group = other->group(); group; group = group->group()) {
        if (!group->m_moving) continue;
        // Begins with the widget itself, so a moving group also counts as moving together with its
        // own members.
        for (const Widget* at = one; at; at = at->group())
            if (at == group) return group;
    }
    return nullptr;
}

void Group::shownChanged() {
    const std::vector<Widget*> members = m_members;
    for (Widget* one : members) one->setShownFlag(one->m_shownByGroup, shown());
    Widget::shownChanged();
}

void Group::memberChanged() {
    if (m_isUpdating || m_awaitsMembers || isDestroyed()) return;
    updateBounds();
}

void Group::updateBounds() {
    m_isUpdating = true;
    const bool isLine = m_layout == "row" || m_layout == "column";
    if (isLine) {
        // The line begins at the position of the first member, even if that is hidden.
        const Widget* start = m_members.empty() ? nullptr : m_members.front();
        float next = !start ? 0 : m_layout == "row" ? start->left() : start->top();
        for (Widget* one : m_members) {
            if (m_skipHidden && !one->shown()) continue;
            if (m_layout == "row") {
                // A widget's position can differ from its left edge, so the offset is kept. With
                // next = 100, x = 30 and a left edge at 10, x becomes 120, which puts the edge at
                // 100.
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
        // Hidden members are left out only where the line has closed their gap. Without a row or
        // column they still count towards the bounds.
        if (isLine && m_skipHidden && !one->shown()) continue;
        const float x = one->left(), y = one->top();
        left = any ? std::min(left, x) : x;
        top = any ? std::min(top, y) : y;
        right = any ? std::max(right, x + one->width()) : x + one->width();
        bottom = any ? std::max(bottom, y + one->height()) : y + one->height();
        any = true;
    }
    // If no member counts, the group keeps its last position and size.
    if (any) {
        const bool moved = left != m_x || top != m_y;
        const bool resized = right - left != m_width || bottom - top != m_height;
        m_x = left;
        m_y = top;
        setSizeSilently(right - left, bottom - top);
        if (resized && m_relations) {
            m_isUpdating = false;  // lets the group's members move with it
            Relations::keepTiedEdge(this);
            m_isUpdating = true;
        }
        if (moved || resized) notifyBoundsChanged(resized);
    }
    m_isUpdating = false;
}

void Group::ensureBounds() {
    for (Widget* one : m_members)
        if (auto* inner = dynamic_cast<Group*>(one)) inner->ensureBounds();
    m_awaitsMembers = false;
    updateBounds();
}

void Group::setup(const LayoutElement& element) {
    m_layout = element.text("layout", "none");
    m_gap = element.number("gap");
    m_skipHidden = element.flag("skip-hidden", true);
    // The component calls ensureBounds() after adding all members. Don't update for each of them.
    m_awaitsMembers = true;
    Widget::setup(element);
}

}  // namespace engine::ui

/*
 * Keeps widgets aligned with others by moving or resizing them when their targets change. add()
 * parses the rules and links both sides: the follower stores rules and the last known bounds of
 * its targets, and the target lists its followers. followTarget() compares those bounds with the
 * current ones and applies the difference. keepTiedEdge() covers the other case, in which the
 * follower's own size changes and a tied end or middle must stay in place. Both share the
 * isAdjusting flag, so that an adjustment doesn't set off another one.
 */
#include "engine/toolkit/relations.h"

#include <algorithm>

#include "engine/base/log.h"
#include "engine/base/split.h"
#include "engine/toolkit/component.h"
#include "engine/toolkit/group.h"

namespace engine::ui {

bool Widget::Relations::hasRuleFor(bool vertical, Edge edge) const {
    for (const Rule& rule : rules)
        if (rule.vertical == vertical && rule.ownEdge == edge) return true;
    return false;
}

// Follows the rules from target to target, for one axis and separately for sizes and positions. So
// a widget's width may follow another one whose left edge follows the first. The recursion ends
// because add() refuses a rule that would close a circle.
bool Widget::Relations::dependsOn(const Widget* widget, const Widget* other, bool vertical, bool isSize) {
    if (widget == other) return true;
    if (!widget->m_relations) return false;
    return std::ranges::any_of(widget->m_relations->rules, [=](const Rule& rule) {
        return rule.vertical == vertical && (rule.ownEdge == Size) == isSize &&
               dependsOn(rule.target, other, vertical, isSize);
    });
}

static Rect targetBoundsForFollower(const Widget* follower, const Widget* target, float left, float top) {
    // A child's coordinates start at its parent's corner, so the parent's own position doesn't
    // matter, just its size.
    if (target == follower->parent()) return {0, 0, target->width(), target->height()};
    return {left, top, target->width(), target->height()};
}

void Widget::Relations::add(Widget* follower, Widget* target, std::string_view rules) {
    static const struct {
        const char* name;
        bool vertical;
        Edge edge;
    } edges[] = {{"left", false, Start}, {"center", false, Middle}, {"right", false, End}, {"width", false, Size},
                 {"top", true, Start},   {"middle", true, Middle},  {"bottom", true, End}, {"height", true, Size}};
    if (!target || target == follower) return;
    if (!follower->m_relations) follower->m_relations = new Relations;
    // keepTiedEdge() measures growth from this size, so growth from before the relation is left
    // out.
    follower->m_relations->lastSize = {follower->m_width, follower->m_height};
    if (!target->m_relations) target->m_relations = new Relations;
    Relations& relations = *follower->m_relations;

    for (std::string_view word : splitText(rules, ',')) {
        const bool isProportional = word.ends_with('%');
        if (isProportional) word.remove_suffix(1);
        const size_t dash = word.find('-');
        // "left-right" ties the widget's left edge to the target's right edge. A single name such
        // as "width" stands for both sides, and a final "%" makes the rule proportional.
        const std::string_view first = word.substr(0, dash);
        const std::string_view second = dash == std::string_view::npos ? first : word.substr(dash + 1);
        Rule rule{target, false, None, None, isProportional};
        for (const auto& edge : edges) {
            if (first == edge.name) rule.ownEdge = edge.edge, rule.vertical = edge.vertical;
            if (second == edge.name) rule.targetEdge = edge.edge;
        }
        if (rule.ownEdge == None || rule.targetEdge == None || (rule.ownEdge == Size) != (rule.targetEdge == Size))
            Log::warning("relation \"" + std::string(word) + "\" of " + follower->name +
                         " is invalid: its edges are unknown or don't match");
        else if (dependsOn(target, follower, rule.vertical, rule.ownEdge == Size))
            Log::error("relation \"" + std::string(word) + "\" of " + follower->name + " is circular: " + target->name +
                       " already depends on this widget");
        else
            relations.rules.push_back(rule);
    }
    const Rect lastBounds = targetBoundsForFollower(follower, target, target->left(), target->top());
    // A target that is already known gets fresh bounds and no second entry, so the follower is
    // also listed there just once.
    for (Target& known : relations.targets) {
        if (known.widget != target) continue;
        known.lastBounds = lastBounds;
        return;
    }
    relations.targets.push_back({target, lastBounds});
    target->m_relations->followers.push_back(follower);
}

void Widget::Relations::remove(Widget* follower, Widget* target) {
    if (follower->m_relations) {
        std::erase_if(follower->m_relations->rules, [=](const Rule& rule) { return rule.target == target; });
        std::erase_if(follower->m_relations->targets, [=](const Target& one) { return one.widget == target; });
    }
    if (target->m_relations) std::erase(target->m_relations->followers, follower);
}

float Widget::Relations::Span::positionOf(Edge edge) const {
    // With start 10 and size 40, the middle is 30 and the end is 50.
    return edge == End ? start + size : edge == Middle ? start + size / 2 : start;
}

void Widget::Relations::keepTiedEdge(Widget* widget) {
    Relations& relations = *widget->m_relations;
    const Vec2 growth = Vec2{widget->m_width, widget->m_height} - relations.lastSize;
    // The size is recorded even during an adjustment, or the next call would count the same growth
    // again.
    relations.lastSize = {widget->m_width, widget->m_height};
    if (relations.isAdjusting) return;
    const auto shift = [&](bool vertical, float growth, float pivot) {
        const bool end = relations.hasRuleFor(vertical, End), middle = relations.hasRuleFor(vertical, Middle);
        if (relations.hasRuleFor(vertical, Start) || !(end || middle)) return 0.f;
        // Growth of 20 with a tied end gives a shift of -20, so the end stays. If the position
        // refers to a pivot of 0.5, the end has moved by just 10, and the shift is (0.5 - 1) * 20
        // = -10.
        return ((widget->m_anchored ? pivot : 0) - (end ? 1 : 0.5f)) * growth;
    };
    const Vec2 moved{shift(false, growth.x, widget->m_pivotX), shift(true, growth.y, widget->m_pivotY)};
    if (moved == Vec2{}) return;
    widget->m_shift = widget->m_shift + moved;
    widget->m_x += moved.x;
    widget->m_y += moved.y;
    widget->positionChanged(moved.x, moved.y);
}

void Widget::Relations::followTarget(Widget* follower, Widget* target) {
    Relations& relations = *follower->m_relations;
    const auto known = std::find_if(relations.targets.begin(), relations.targets.end(),
                                    [=](const Target& one) { return one.widget == target; });
    if (known == relations.targets.end()) return;
    // The group moves both widgets, so the stored bounds move along. Otherwise the target's
    // movement would be applied to the follower a second time.
    if (const Group* group = Group::groupMovingBoth(follower, target)) {
        known->lastBounds.x += group->movement().x;
        known->lastBounds.y += group->movement().y;
        return;
    }
    if (relations.isAdjusting) return;
    const Rect was = known->lastBounds, now = targetBoundsForFollower(follower, target, target->left(), target->top());
    if (was == now) return;
    known->lastBounds = now;

    const float width = follower->width(), height = follower->height();
    Span spans[2] = {{follower->left(), width}, {follower->top(), height}};
    for (int axis = 0; axis < 2; ++axis) {
        Span& span = spans[axis];
        const bool vertical = axis == 1;
        const Span before = vertical ? Span{was.y, was.height} : Span{was.x, was.width};
        const Span after = vertical ? Span{now.y, now.height} : Span{now.x, now.width};
        // A target that had no size gives no usable ratio, so 1 avoids a division by zero.
        const float ratio = before.size != 0 ? after.size / before.size : 1;
        float grown = 0;
        for (const Rule& rule : relations.rules) {
            if (rule.target != target || rule.vertical != vertical) continue;
            if (rule.ownEdge == Size) {
                // If the target grows from 100 to 150, a widget of 40 gets 40 * 0.5 = 20 more when
                // proportional, and 50 more otherwise.
                const float growth = rule.isProportional ? span.size * (ratio - 1) : after.size - before.size;
                span.size += growth;
                grown += growth;
                continue;
            }
            const float place = span.positionOf(rule.ownEdge);
            // A proportional edge keeps its relative place in the target: at 30 of 100, it goes to
            // 60 when the target grows to 200. Other edges move as far as the target's edge did.
            const float shift = rule.isProportional
                                    ? after.start + (place - before.start) * ratio - place
                                    : after.positionOf(rule.targetEdge) - before.positionOf(rule.targetEdge);
            // If both edges are tied, stretch the widget between them.
            if (rule.ownEdge == Start && relations.hasRuleFor(vertical, End)) {
                // Start and size change by opposite amounts, so the end stays: 10 and 40 with a
                // shift of 5 become 15 and 35, which still ends at 50.
                span.start += shift;
                span.size -= shift;
            } else if (rule.ownEdge == End && relations.hasRuleFor(vertical, Start)) {
                span.size += shift;
            } else {
                span.start += shift;
            }
        }
        // The size has changed at the widget's end. If its end or middle follows another widget, keep that in place.
        if (grown != 0 && !relations.hasRuleFor(vertical, Start)) {
            // With start 30 and size 40, growth of 20 would push the end from 70 to 90. Moving the
            // start to 10 puts it back at 70.
            if (relations.hasRuleFor(vertical, End))
                span.start -= grown;
            else if (relations.hasRuleFor(vertical, Middle))
                span.start -= grown / 2;
        }
    }

    const Vec2 growth{spans[0].size - width, spans[1].size - height};
    // The position of an anchored widget is its pivot, which also moves when the size grows: with
    // a pivot of 0.5 and growth of 20, by 10. This must be worked out before setSize(), as it
    // needs the old left and top.
    const Vec2 shift{spans[0].start - follower->left() + (follower->m_anchored ? follower->m_pivotX * growth.x : 0),
                     spans[1].start - follower->top() + (follower->m_anchored ? follower->m_pivotY * growth.y : 0)};
    // While this is set, keepTiedEdge() just records the new size. Without it, the shift for a
    // tied edge, already included in the spans, could be added again.
    relations.isAdjusting = true;
    if (!(growth == Vec2{})) {
        follower->m_stretch = follower->m_stretch + growth;
        follower->setSize(spans[0].size, spans[1].size);
    }
    // Add to the current position, as the group may have moved the widget in the meantime.
    follower->m_shift = follower->m_shift + shift;
    follower->setPosition(follower->m_x + shift.x, follower->m_y + shift.y);
    relations.isAdjusting = false;
}

}  // namespace engine::ui

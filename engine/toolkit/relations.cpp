#include "engine/toolkit/relations.h"

#include <algorithm>

#include "engine/base/log.h"
#include "engine/toolkit/component.h"
#include "engine/toolkit/group.h"

namespace engine::ui {

bool Widget::Relations::holds(bool vertical, Edge own) const {
    for (const Rule& rule : rules)
        if (rule.vertical == vertical && rule.own == own) return true;
    return false;
}

bool Widget::Relations::depends(const Widget* widget, const Widget* other, bool vertical, bool size) {
    if (widget == other) return true;
    if (!widget->m_relations) return false;
    return std::ranges::any_of(widget->m_relations->rules, [=](const Rule& rule) {
        return rule.vertical == vertical && (rule.own == Size) == size && depends(rule.target, other, vertical, size);
    });
}

static Rect boundsSeenBy(const Widget* follower, const Widget* target, float left, float top) {
    if (target == follower->parent()) return {0, 0, target->width(), target->height()};
    return {left, top, target->width(), target->height()};
}

void Widget::Relations::add(Widget* follower, Widget* target, std::string_view words) {
    static const struct {
        const char* name;
        bool vertical;
        Edge edge;
    } edges[] = {{"left", false, Start}, {"center", false, Middle}, {"right", false, End}, {"width", false, Size},
                 {"top", true, Start},   {"middle", true, Middle},  {"bottom", true, End}, {"height", true, Size}};
    if (!target || target == follower) return;
    if (!follower->m_relations) follower->m_relations = new Relations;
    follower->m_relations->size = {follower->m_width, follower->m_height};
    if (!target->m_relations) target->m_relations = new Relations;
    Relations& own = *follower->m_relations;

    while (!words.empty()) {
        std::string_view word = words.substr(0, words.find(','));
        words.remove_prefix(std::min(words.size(), word.size() + 1));
        while (word.starts_with(' ')) word.remove_prefix(1);
        while (word.ends_with(' ')) word.remove_suffix(1);
        const bool share = word.ends_with('%');
        if (share) word.remove_suffix(1);
        const size_t dash = word.find('-');
        const std::string_view first = word.substr(0, dash);
        const std::string_view second = dash == std::string_view::npos ? first : word.substr(dash + 1);
        Rule rule{target, false, None, None, share};
        for (const auto& edge : edges) {
            if (first == edge.name) rule.own = edge.edge, rule.vertical = edge.vertical;
            if (second == edge.name) rule.other = edge.edge;
        }
        if (rule.own == None || rule.other == None || (rule.own == Size) != (rule.other == Size))
            Log::warning("relation \"" + std::string(word) + "\" of " + follower->name + " says nothing known");
        else if (depends(target, follower, rule.vertical, rule.own == Size))
            Log::error("relation \"" + std::string(word) + "\" of " + follower->name +
                       " goes in a circle: " + target->name + " follows it already");
        else
            own.rules.push_back(rule);
    }
    const Rect seen = boundsSeenBy(follower, target, target->left(), target->top());
    for (Target& known : own.targets) {
        if (known.widget != target) continue;
        known.seen = seen;
        return;
    }
    own.targets.push_back({target, seen});
    target->m_relations->followers.push_back(follower);
}

void Widget::Relations::remove(Widget* follower, Widget* target) {
    if (follower->m_relations) {
        std::erase_if(follower->m_relations->rules, [=](const Rule& rule) { return rule.target == target; });
        std::erase_if(follower->m_relations->targets, [=](const Target& one) { return one.widget == target; });
    }
    if (target->m_relations) std::erase(target->m_relations->followers, follower);
}

float Widget::Relations::Span::at(Edge edge) const {
    return edge == End ? start + size : edge == Middle ? start + size / 2 : start;
}

bool Widget::Relations::hold(Widget* widget) {
    Relations& own = *widget->m_relations;
    const Vec2 more = Vec2{widget->m_width, widget->m_height} - own.size;
    own.size = {widget->m_width, widget->m_height};
    if (own.following) return false;
    const auto way = [&](bool vertical, float more, float pivot) {
        const bool end = own.holds(vertical, End), middle = own.holds(vertical, Middle);
        if (own.holds(vertical, Start) || !(end || middle)) return 0.f;
        return ((widget->m_anchored ? pivot : 0) - (end ? 1 : 0.5f)) * more;
    };
    const Vec2 moved{way(false, more.x, widget->m_pivotX), way(true, more.y, widget->m_pivotY)};
    if (moved == Vec2{}) return false;
    widget->m_shift = widget->m_shift + moved;
    widget->m_x += moved.x;
    widget->m_y += moved.y;
    widget->placeChanged(moved.x, moved.y);
    return true;
}

void Widget::Relations::follow(Widget* follower, Widget* target) {
    Relations& own = *follower->m_relations;
    const auto known =
        std::find_if(own.targets.begin(), own.targets.end(), [=](const Target& one) { return one.widget == target; });
    if (known == own.targets.end()) return;
    if (const Group* group = Group::carrying(follower, target)) {
        known->seen.x += group->carried().x;
        known->seen.y += group->carried().y;
        return;
    }
    if (own.following) return;
    const Rect was = known->seen, now = boundsSeenBy(follower, target, target->left(), target->top());
    if (was == now) return;
    known->seen = now;

    const float width = follower->width(), height = follower->height();
    Span spans[2] = {{follower->left(), width}, {follower->top(), height}};
    for (int axis = 0; axis < 2; ++axis) {
        Span& span = spans[axis];
        const bool vertical = axis == 1;
        const Span before = vertical ? Span{was.y, was.height} : Span{was.x, was.width};
        const Span after = vertical ? Span{now.y, now.height} : Span{now.x, now.width};
        const float ratio = before.size != 0 ? after.size / before.size : 1;
        float grown = 0;
        for (const Rule& rule : own.rules) {
            if (rule.target != target || rule.vertical != vertical) continue;
            if (rule.own == Size) {
                const float more = rule.share ? span.size * (ratio - 1) : after.size - before.size;
                span.size += more;
                grown += more;
                continue;
            }
            const float place = span.at(rule.own);
            const float way = rule.share ? after.start + (place - before.start) * ratio - place
                                         : after.at(rule.other) - before.at(rule.other);
            // With both edges held the widget is stretched between them.
            if (rule.own == Start && own.holds(vertical, End)) {
                span.start += way;
                span.size -= way;
            } else if (rule.own == End && own.holds(vertical, Start)) {
                span.size += way;
            } else {
                span.start += way;
            }
        }
        // It grows away from the edge that is held.
        if (grown != 0 && !own.holds(vertical, Start)) {
            if (own.holds(vertical, End))
                span.start -= grown;
            else if (own.holds(vertical, Middle))
                span.start -= grown / 2;
        }
    }

    const Vec2 more{spans[0].size - width, spans[1].size - height};
    const Vec2 way{spans[0].start - follower->left() + (follower->m_anchored ? follower->m_pivotX * more.x : 0),
                   spans[1].start - follower->top() + (follower->m_anchored ? follower->m_pivotY * more.y : 0)};
    own.following = true;
    if (!(more == Vec2{})) {
        follower->m_stretch = follower->m_stretch + more;
        follower->setSize(spans[0].size, spans[1].size);
    }
    // From where it stands now: its group may have moved it meanwhile.
    follower->m_shift = follower->m_shift + way;
    follower->setPosition(follower->m_x + way.x, follower->m_y + way.y);
    own.following = false;
}

}  // namespace engine::ui

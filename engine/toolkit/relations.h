#pragma once

#include <string_view>
#include <vector>

#include "engine/toolkit/widget.h"

namespace engine::ui {

// What a widget follows, and who follows it. A change of the other's bounds since the last look moves or stretches the
// follower by as much, so its distance stays as the layout has it. When the follower itself grows, its middle or far
// edge stays where a relation holds it.
struct Widget::Relations {
    enum Edge { None, Start, Middle, End, Size };
    struct Rule {
        Widget* target;
        bool vertical;
        Edge own, other;
        bool share;
    };
    struct Target {
        Widget* widget;
        Rect seen;  // its bounds at the last look
    };
    // A place and a length on one axis.
    struct Span {
        float start, size;
        float at(Edge edge) const;
    };

    std::vector<Rule> rules;
    std::vector<Target> targets;
    std::vector<Widget*> followers;
    Vec2 size;               // its own at the last look
    bool following = false;  // what changes now is the relations' or the layout's word, and nothing is held against it

    bool holds(bool vertical, Edge own) const;
    // Whether its place, or its size, follows from the other's already, be it over third ones.
    static bool depends(const Widget* widget, const Widget* other, bool vertical, bool size);
    static void add(Widget* follower, Widget* target, std::string_view words);
    static void remove(Widget* follower, Widget* target);
    static void follow(Widget* follower, Widget* target);
    // After a change of its own size; true when that moved it.
    static bool hold(Widget* widget);
};

}  // namespace engine::ui

#pragma once

#include <string_view>
#include <vector>

#include "engine/toolkit/widget.h"

namespace engine::ui {

// The relations of a widget to others. When a target is moved or resized, the widget follows by the same amount, so
// that their distance stays the same. When the widget itself is resized, the edge or centre that a rule ties to a
// target keeps its position.
struct Widget::Relations {
    enum Edge { None, Start, Middle, End, Size };
    struct Rule {
        Widget* target;
        bool vertical;
        Edge ownEdge, targetEdge;
        bool isProportional;
    };
    struct Target {
        Widget* widget;
        Rect lastBounds;  // its bounds when the widget last followed
    };
    // Position and length on one axis.
    struct Span {
        float start, size;
        float positionOf(Edge edge) const;
    };

    std::vector<Rule> rules;
    std::vector<Target> targets;
    std::vector<Widget*> followers;
    Vec2 lastSize;             // the widget's own size at the last update
    bool isAdjusting = false;  // set while relations or the layout change the widget; keepTiedEdge() then does nothing

    bool hasRuleFor(bool vertical, Edge edge) const;
    // Returns whether the widget's position (or its size) depends on the other one's, directly or through other
    // widgets.
    static bool dependsOn(const Widget* widget, const Widget* other, bool vertical, bool isSize);
    static void add(Widget* follower, Widget* target, std::string_view rules);
    static void remove(Widget* follower, Widget* target);
    static void followTarget(Widget* follower, Widget* target);
    // Corrects the position after the widget was resized, so that a tied edge stays in place.
    static void keepTiedEdge(Widget* widget);
};

}  // namespace engine::ui

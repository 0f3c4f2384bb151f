#pragma once

#include <vector>

#include "engine/toolkit/controller.h"
#include "engine/toolkit/property.h"
#include "engine/toolkit/widget.h"

namespace engine::ui {

// What a widget looks like on which page of its component's controllers.
struct Widget::Pages {
    struct Change {
        Ref<Controller> controller;
        uint64_t pages;  // a bit each
        Property property;
        PropertyValue value;
        float glide;  // seconds
    };
    struct Condition {
        Ref<Controller> controller;
        uint64_t pages;
    };
    // The widget's own value, kept while a page covers it.
    struct Own {
        Property property;
        PropertyValue value;
        bool covered = false;
        Ref<Tween> glide;
    };

    std::vector<Change> changes;
    std::vector<Condition> conditions;  // all must hold for the widget to show
    std::vector<Own> own;

    static Pages* read(Widget* widget, const LayoutElement& element);
    // `changed` null: everything, at once.
    void apply(Widget* widget, const Controller* changed);
};

}  // namespace engine::ui

#pragma once

#include <vector>

#include "engine/toolkit/controller.h"
#include "engine/toolkit/property.h"
#include "engine/toolkit/widget.h"

namespace engine::ui {

// The changes to a widget that depend on the selected pages of its component's controllers.
struct Widget::Pages {
    struct Change {
        Ref<Controller> controller;
        uint64_t pages;  // one bit for each page
        Property property;
        PropertyValue value;
        float duration;  // in seconds; 0 changes the value at once
    };
    struct Condition {
        Ref<Controller> controller;
        uint64_t pages;
    };
    // The value of a property when no page changes it.
    struct BaseValue {
        Property property;
        PropertyValue value;
        bool isOverridden = false;
        Ref<Tween> tween;
    };

    std::vector<Change> changes;
    std::vector<Condition> conditions;  // the widget is only shown if all are met
    std::vector<BaseValue> baseValues;

    static Pages* read(Widget* widget, const LayoutElement& element);
    // Applies the selected pages. `changed` is the controller with a new page; null applies all, without animation.
    void apply(Widget* widget, const Controller* changed);
};

}  // namespace engine::ui

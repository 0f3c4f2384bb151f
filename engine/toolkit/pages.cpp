/*
 * Makes a widget's visibility and properties depend on which pages of its parent's controllers are
 * selected. read() turns a layout element into conditions, changes and one base value for each
 * changed property, and gives null if nothing usable is left. apply() then picks a matching change
 * for each property, writes or animates it, and goes back to the stored base value when none
 * matches. Sets of pages are kept as 64-bit masks, so page numbers above 63 are refused.
 */
#include "engine/toolkit/pages.h"

#include <cstdlib>

#include "engine/base/split.h"
#include "engine/toolkit/component.h"
#include "engine/toolkit/controller.h"
#include "engine/toolkit/layout.h"

namespace engine::ui {

// Reads a list of page numbers, such as "1,2".
static uint64_t parsePages(const LayoutElement& element, const Controller* controller, std::string_view list) {
    // Page n sets bit n, so "0,2" gives 1 + 4 = 5. A refused number is logged and left out, while
    // the others still count. If none remain, the mask is 0 and matches no page.
    uint64_t bits = 0;
    for (const std::string& number : splitText(list, ',')) {
        char* end = nullptr;
        const long page = std::strtol(number.c_str(), &end, 10);
        if (*end || page < 0 || page >= controller->pageCount() || page > 63)
            element.logError("controller \"" + controller->name() + "\" has no page \"" + number + "\"");
        else
            bits |= uint64_t{1} << page;
    }
    return bits;
}

static bool isPageSelected(const Controller* controller, uint64_t pages) {
    // The index is checked first, as shifting a 64-bit value by 64 or more is undefined. With the
    // mask 5, index 2 gives 5 >> 2 = 1, so the page counts as selected.
    return controller && controller->selectedIndex() < 64 && (pages >> controller->selectedIndex() & 1);
}

Widget::Pages* Widget::Pages::read(Widget* widget, const LayoutElement& element) {
    const std::string* on = element.find("on");
    if ((!on && element.children.empty()) || !widget->parent()) return nullptr;
    auto* pages = new Pages;
    if (on) {
        for (const std::string& rule : splitText(*on, ';')) {
            const std::vector<std::string> parts = splitText(rule, ':');
            Controller* controller = parts.size() == 2 ? widget->parent()->controller(parts[0]) : nullptr;
            if (controller)
                pages->conditions.push_back({controller, parsePages(element, controller, parts[1])});
            else
                element.logError("there is no controller for \"" + *on + "\"");
        }
    }
    for (const LayoutElement& page : element.children) {
        if (page.tag != "page") continue;
        Controller* controller = widget->parent()->controller(page.text("of"));
        if (!controller) {
            page.logError("there is no controller \"" + page.text("of") + "\"");
            continue;
        }
        const uint64_t bits = parsePages(page, controller, page.text("is"));
        const float duration = page.number("tween");
        for (const auto& [name, value] : page.attributes) {
            if (name == "of" || name == "is" || name == "tween") continue;
            const std::optional<Property> property = propertyByName(name);
            if (!property) {
                page.logError("a page can't change \"" + name + "\"");
                continue;
            }
            pages->changes.push_back({controller, bits, *property, parseProperty(*property, value), duration});
            // apply() goes through the base values, so a second entry for the same property would
            // make it handle that property twice.
            bool known = false;
            for (const BaseValue& base : pages->baseValues) known = known || base.property == *property;
            if (!known) pages->baseValues.push_back({*property, {}, false, {}});
        }
    }
    if (pages->conditions.empty() && pages->changes.empty()) {
        delete pages;
        return nullptr;
    }
    return pages;
}

void Widget::Pages::apply(Widget* widget, const Controller* changed) {
    bool any = !changed;
    for (const Condition& one : conditions) any = any || one.controller.get() == changed;
    for (const Change& one : changes) any = any || one.controller.get() == changed;
    if (!any) return;

    bool shown = true;
    for (const Condition& condition : conditions)
        shown = shown && isPageSelected(condition.controller, condition.pages);
    for (size_t i = 0; i < baseValues.size(); ++i) {
        const Property property = baseValues[i].property;
        bool isAffected = !changed;
        const Change* change = nullptr;
        // The loop doesn't stop at the first match: if several changes of a property are selected,
        // the last one in the layout wins.
        for (const Change& one : changes) {
            if (one.property != property) continue;
            isAffected = isAffected || one.controller.get() == changed;
            if (isPageSelected(one.controller, one.pages)) change = &one;
        }
        // Visibility is handled before the test for affected properties, because `shown` is built
        // anew in each call and would otherwise miss this part.
        if (property == Property::Visible) {
            // If no page changes the visibility, the layout's value applies. Widget::setVisible() is stored separately.
            shown = shown && (change ? change->value.n[0] != 0 : baseValues[i].value.n[0] != 0);
            continue;
        }
        // If no change matches and none did before, the widget already has its base value or is on
        // its way there.
        if (!isAffected || (!change && !baseValues[i].isOverridden)) continue;
        const bool isAnimating = static_cast<bool>(baseValues[i].tween);
        if (isAnimating) baseValues[i].tween->kill();
        // The base value is read just before the first override. During a tween back to the base
        // the widget holds an in-between value: with a base alpha of 1 and a page alpha of 0, it
        // could be 0.5, which must not become the new base.
        if (change && !baseValues[i].isOverridden && !isAnimating) baseValues[i].value = readProperty(widget, property);
        baseValues[i].isOverridden = change != nullptr;
        const PropertyValue goal = change ? change->value : baseValues[i].value;
        float duration = change ? change->duration : 0;
        // The way back to the base value has no duration of its own, so it takes the longest one
        // among the changed controller's changes: 0.2 and 0.5 give 0.5.
        for (const Change& one : changes)
            if (!change && one.property == property && one.controller.get() == changed)
                duration = std::max(duration, one.duration);
        if (!changed || duration <= 0 || countAnimatedNumbers(property) == 0 || !widget->onScreen()) {
            writeProperty(widget, property, goal);
            continue;
        }
        baseValues[i].tween =
            Tween::run(widget, duration, [widget, property, start = readProperty(widget, property), goal](float t) {
                // Starting from a copy of the goal fills in its text, which can't be blended. An
                // alpha going from 1 to 0 is 0.75 at t = 0.25.
                PropertyValue now = goal;
                for (int n = 0; n < 4; ++n) now.n[n] = start.n[n] + (goal.n[n] - start.n[n]) * t;
                writeProperty(widget, property, now);
            });
    }
    widget->setShownFlag(widget->m_shownByPages, shown);
}

}  // namespace engine::ui

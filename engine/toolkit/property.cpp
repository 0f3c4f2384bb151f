/*
 * Gives pages and transitions one common way to name, parse, read and write the properties of a
 * widget. A value travels as a PropertyValue: up to four numbers, or a text for the text and
 * picture properties. readProperty() and writeProperty() use the same slots for the same property,
 * so a value that was read can be stored and written back later. A new property needs an entry in
 * the table here and a case in both of these functions.
 */
#include "engine/toolkit/property.h"

#include "engine/toolkit/layout.h"
#include "engine/toolkit/widget.h"

namespace engine::ui {

// The entries must be in the order of the Property enum, because its values are used as indices.
// The assertion below compares just the number of entries, so two swapped rows would still compile
// and give properties the wrong names. The second number is how many values can be blended; 0
// means that the property switches at once.
static const struct {
    const char* name;
    int animatedNumbers;
} propertyKinds[] = {{"visible", 0},    {"at", 2},    {"size", 2},     {"scale", 2},     {"turn", 1}, {"alpha", 1},
                     {"color", 4},      {"text", 0},  {"picture", 0},  {"font-size", 1}, {"grey", 0}, {"touchable", 0},
                     {"brightness", 1}, {"flash", 4}, {"dissolve", 1}, {"order", 0}};
static_assert(sizeof propertyKinds / sizeof *propertyKinds == static_cast<size_t>(Property::Count));

std::optional<Property> propertyByName(std::string_view name) {
    // These two names are aliases for "picture", which the table itself contains.
    if (name == "url" || name == "icon") return Property::Picture;
    for (int i = 0; i < static_cast<int>(Property::Count); ++i)
        if (name == propertyKinds[i].name) return static_cast<Property>(i);
    return std::nullopt;
}

int countAnimatedNumbers(Property property) {
    // Property::Count must not be passed, as it would index one past the end of the table.
    return propertyKinds[static_cast<int>(property)].animatedNumbers;
}

PropertyValue parseProperty(Property property, const std::string& text) {
    PropertyValue value;
    // The text is kept for every property, but writeProperty() uses it just for Text and Picture.
    value.text = text;
    switch (property) {
        case Property::Text:
        case Property::Picture:
            break;
        case Property::Visible:
        case Property::Grey:
        case Property::Touchable:
            // The comparison is exact: "yes" gives 1, and anything else, such as "Yes" or "true",
            // gives 0.
            value.n[0] = text == "yes";
            break;
        case Property::Color:
        case Property::Flash: {
            const Color color = parseColor(text);
            value.n[0] = color.r, value.n[1] = color.g, value.n[2] = color.b, value.n[3] = color.a;
            break;
        }
        default: {
            // Properties with a single number, such as Turn or Alpha, share this path. They use
            // the first number of the pair, and writeProperty() ignores the second.
            const Vec2 pair = parsePair(text);
            value.n[0] = pair.x, value.n[1] = pair.y;
        }
    }
    return value;
}

PropertyValue readProperty(const Widget* widget, Property property) {
    const auto color = [](Color c) { return PropertyValue{{c.r, c.g, c.b, c.a}, {}}; };
    // Without a default case, compilers can warn when a new property has no case here.
    // Property::Count isn't a real property and leads to the empty value at the end.
    switch (property) {
        case Property::Visible:
            return {{widget->visible() ? 1.f : 0.f}, {}};
        case Property::At:
            // The layout position and size are read here because writeProperty() sets these same
            // two. Mixing them with another kind of position would move the widget when a stored
            // value is written back.
            return {{widget->layoutPosition().x, widget->layoutPosition().y}, {}};
        case Property::Size:
            return {{widget->layoutSize().x, widget->layoutSize().y}, {}};
        case Property::Scale:
            return {{widget->scaleX(), widget->scaleY()}, {}};
        case Property::Turn:
            return {{widget->rotation()}, {}};
        case Property::Alpha:
            return {{widget->alpha()}, {}};
        case Property::Color:
            return color(widget->color());
        case Property::Text:
            return {{}, widget->text()};
        case Property::Picture:
            return {{}, widget->icon()};
        case Property::FontSize:
            return {{widget->fontSize()}, {}};
        case Property::Grey:
            // Flags are stored as 1 or 0, and writeProperty() takes any number other than 0 as
            // true.
            return {{widget->greyed() ? 1.f : 0.f}, {}};
        case Property::Touchable:
            return {{widget->touchable() ? 1.f : 0.f}, {}};
        case Property::Brightness:
            return {{widget->brightness()}, {}};
        case Property::Flash:
            return color(widget->flash());
        case Property::Dissolve:
            return {{widget->dissolve()}, {}};
        case Property::Order:
            return {{static_cast<float>(widget->sortingOrder())}, {}};
        case Property::Count:
            break;
    }
    return {};
}

void writeProperty(Widget* widget, Property property, const PropertyValue& value) {
    const float* n = value.n;
    switch (property) {
        case Property::Visible:
            widget->setVisible(n[0] != 0);
            break;
        case Property::At:
            widget->setLayoutPosition({n[0], n[1]});
            break;
        case Property::Size:
            widget->setLayoutSize({n[0], n[1]});
            break;
        case Property::Scale:
            widget->setScale(n[0], n[1]);
            break;
        case Property::Turn:
            widget->setRotation(n[0]);
            break;
        case Property::Alpha:
            widget->setAlpha(n[0]);
            break;
        case Property::Color:
            widget->setColor({n[0], n[1], n[2], n[3]});
            break;
        case Property::Text:
            widget->setText(value.text);
            break;
        case Property::Picture:
            widget->setIcon(value.text);
            break;
        case Property::FontSize:
            widget->setFontSize(n[0]);
            break;
        case Property::Grey:
            widget->setGreyed(n[0] != 0);
            break;
        case Property::Touchable:
            widget->setTouchable(n[0] != 0);
            break;
        case Property::Brightness:
            widget->setBrightness(n[0]);
            break;
        case Property::Flash:
            widget->setFlash({n[0], n[1], n[2], n[3]});
            break;
        case Property::Dissolve:
            widget->setDissolve(n[0]);
            break;
        case Property::Order:
            // The order was stored as a float, which is exact for whole numbers up to 16777216.
            // The cast drops a fraction, so 2.9 becomes 2.
            widget->setSortingOrder(static_cast<int>(n[0]));
            break;
        case Property::Count:
            break;
    }
}

}  // namespace engine::ui

#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "engine/base/math.h"

namespace engine {
class LayoutElement;
}

namespace engine::ui {

class Widget;

// The properties of widgets that pages and transitions can change.
enum class Property {
    Visible,
    At,
    Size,
    Scale,
    Turn,
    Alpha,
    Color,
    Text,
    Picture,
    FontSize,
    Grey,
    Touchable,
    Brightness,
    Flash,
    Dissolve,
    Order,  // drawing order among siblings; only the clips of figures set it, which tools/pack/rig.cpp writes
    Count
};

struct PropertyValue {
    float n[4] = {};
    std::string text;
};

std::optional<Property> propertyByName(std::string_view name);
// Returns how many numbers of a PropertyValue are animated; 0 if the property can't be.
int countAnimatedNumbers(Property property);
PropertyValue parseProperty(Property property, const std::string& text);
PropertyValue readProperty(const Widget* widget, Property property);
void writeProperty(Widget* widget, Property property, const PropertyValue& value);

}  // namespace engine::ui

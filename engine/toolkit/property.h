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

// What layouts can change while a component lives: pages of controllers and steps of transitions.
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
    Amount,
    Playing,
    Frame,
    Order,
    Count
};

struct PropertyValue {
    float n[4] = {};
    std::string text;
};

std::optional<Property> propertyByName(std::string_view name);
// How many of the numbers count.
int propertyWidth(Property property);
PropertyValue parseProperty(Property property, std::string_view text);

// Places and sizes are the layout's: what relations have added since is left out when reading and added when writing.
PropertyValue readProperty(const Widget* widget, Property property);
void writeProperty(Widget* widget, Property property, const PropertyValue& value);

}  // namespace engine::ui

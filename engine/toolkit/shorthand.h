#pragma once

#include <pugixml.hpp>

namespace engine {

// Replaces <frame> and <unused> in a layout by the elements that they stand for (docs/ui-packages.md). Must be called
// before a layout is read.
void expandShorthand(pugi::xml_node component);

}  // namespace engine

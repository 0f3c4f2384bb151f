#pragma once

#include <pugixml.hpp>

namespace engine {

// Layouts say in one line what many windows have in common, <frame> and <unused> (docs/ui-packages.md). Whoever reads a
// layout calls this first, and finds the elements that the lines stand for.
void writeOut(pugi::xml_node component);

}  // namespace engine

#pragma once

#include <set>
#include <string>

// Returns what the generated class of a component looks up in its layout: children by kind and name, controllers with
// their pages, transitions. Installed apps crash if an update takes one of them away.
std::set<std::string> boundParts(const std::string& layout);

#pragma once

#include <set>
#include <string>

// What the class of a component finds in its layout: parts by kind and name, controllers with their pages, transitions.
// A layout that lacks one of them ends the game of every app that was built with it.
std::set<std::string> boundParts(const std::string& layout);

/*
 * Lists the named direct children of a layout as lines of text, so that two layouts can be
 * compared as sets.
 */
#include "tools/pack/required_parts.h"

#include <pugixml.hpp>

#include "engine/toolkit/shorthand.h"

std::set<std::string> boundParts(const std::string& layout) {
    pugi::xml_document document;
    if (!document.load_string(layout.c_str())) return {};
    pugi::xml_node root = document.first_child();
    // Comes first, because the loop below takes names and attributes from the expanded tree.
    engine::expandShorthand(root);
    std::set<std::string> parts = {"kind " + std::string(root.attribute("kind").as_string("component"))};
    for (const pugi::xml_node part : root.children()) {
        const std::string kind = part.name(), name = part.attribute("name").as_string();
        if (name.empty()) continue;
        const std::string component = part.attribute("component").as_string();
        parts.insert(kind + " " + name + (component.empty() ? "" : " of " + component));
        if (kind == "controller") {
            // The added comma ends the last page like the others: pages "back,front" of `side`
            // give "page side=back" and "page side=front".
            const std::string pages = std::string(part.attribute("pages").as_string()) + ",";
            for (size_t at = 0, end; (end = pages.find(',', at)) != pages.npos; at = end + 1)
                parts.insert("page " + name + "=" + pages.substr(at, end - at));
        }
    }
    return parts;
}

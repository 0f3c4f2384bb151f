#pragma once

#include <map>
#include <pugixml.hpp>
#include <string>
#include <vector>

// The layout file of a component.
struct Layout {
    std::string package, item, id, kind, path;
    std::string text;  // the file's content, to find line numbers
    pugi::xml_document document;
    pugi::xml_node root;

    std::string url(const std::string& packageId) const { return "ui://" + packageId + id; }
    // Returns "path:line", as compilers write it.
    std::string location(const pugi::xml_node& node) const;
};

struct PackageLayouts {
    std::string id, name;
    std::map<std::string, Layout> items;  // by name
};

// All packages of a folder, and the faults found in them.
struct Layouts {
    std::map<std::string, PackageLayouts> packages;
    std::vector<std::string> faults;

    void read(const std::string& folder);
    const Layout* find(const std::string& address) const;  // "package/item"
    // Prints the faults of this package, and returns false if there are any.
    bool report(const std::string& package) const;
};

// Checks all layouts against the rules of docs/ui-packages.md: kinds, attributes, pictures, components, controllers,
// pages, groups, relations, targets. Adds what is wrong to `layouts.faults`.
void check(Layouts& layouts, const std::string& picturesFolder);

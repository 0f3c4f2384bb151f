#pragma once

#include <map>
#include <pugixml.hpp>
#include <string>
#include <vector>

// One component's layout file.
struct Layout {
    std::string package, item, id, kind, path;
    std::string text;  // the file's own, for line numbers
    pugi::xml_document document;
    pugi::xml_node root;

    std::string url(const std::string& packageId) const { return "ui://" + packageId + id; }
    // "path:line", as compilers write it.
    std::string place(const pugi::xml_node& node) const;
};

struct PackageLayouts {
    std::string id, name;
    std::map<std::string, Layout> items;  // by name
};

// All packages below a folder, and what is wrong with them.
struct Layouts {
    std::map<std::string, PackageLayouts> packages;
    std::vector<std::string> faults;

    void read(const std::string& folder);
    const Layout* find(const std::string& address) const;  // "package/item"
    // Prints the faults of one package; false when it has any.
    bool report(const std::string& package) const;
};

// Compares every layout with what docs/ui-packages.md allows: kinds, attributes, pictures, components, controllers,
// pages, groups, relations, targets. Faults are added to the layouts' own.
void check(Layouts& layouts, const std::string& picturesFolder);

/*
 * Reads the XML layouts of each package folder into memory, and finds, locates and reports things
 * in them. Each file goes through fixed steps: its text is kept, parsed, its shorthand elements
 * are checked and then expanded, and the result is stored under package and item name. The kept
 * text serves to turn positions in the tree into line numbers. Faults from reading and from later
 * checks gather in one list, which report() filters by package.
 */
#include "layouts.h"

#include <algorithm>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <set>
#include <sstream>

#include "engine/toolkit/shorthand.h"

namespace fs = std::filesystem;

// Binary mode keeps each byte, so that the parser's offsets fit this text. A file that can't be
// read gives an empty text, which pugixml rejects for lack of a document element.
static std::string readFile(const fs::path& path) {
    std::ifstream in(path, std::ios::binary);
    std::ostringstream text;
    text << in.rdbuf();
    return text.str();
}

std::string Layout::location(const pugi::xml_node& node) const {
    // Elements that were expanded from a shorthand have no position in the file: use the element before them.
    pugi::xml_node written = node;
    while (written.offset_debug() < 0 && written.previous_sibling()) written = written.previous_sibling();
    const auto offset =
        std::min<size_t>(static_cast<size_t>(std::max<std::ptrdiff_t>(0, written.offset_debug())), text.size());
    const auto end = text.begin() + static_cast<std::ptrdiff_t>(offset);
    return path + ":" + std::to_string(1 + std::count(text.begin(), end, '\n'));
}

// Checks the attributes of shorthand elements. Must run before they are expanded, as unknown attributes are lost then.
static void checkShorthand(const Layout& layout, std::vector<std::string>& faults) {
    static const std::map<std::string, std::set<std::string>> allowed = {
        {"frame", {"at", "size", "title", "template", "names", "sign", "button", "group", "relate", "touchable", "on"}},
        {"unused", {"images", "loaders", "texts", "richtexts", "graphs", "groups", "parts", "buttons", "labels"}},
    };
    for (const pugi::xml_node line : layout.root.children()) {
        const auto kind = allowed.find(line.name());
        // Other elements are left to check(), which runs on the expanded tree.
        if (kind == allowed.end()) continue;
        for (const pugi::xml_attribute one : line.attributes())
            if (!kind->second.contains(one.name()))
                faults.push_back(layout.location(line) + ": <" + line.name() + "> has no attribute \"" + one.name() +
                                 "\"");
    }
}

void Layouts::read(const std::string& folder) {
    for (const fs::directory_entry& directory : fs::directory_iterator(folder)) {
        if (!directory.is_directory()) continue;
        PackageLayouts package;
        package.name = directory.path().filename();
        for (const fs::directory_entry& file : fs::directory_iterator(directory)) {
            if (file.path().extension() != ".xml") continue;
            Layout layout;
            layout.package = package.name;
            layout.item = file.path().stem();
            layout.path = file.path();
            layout.text = readFile(file.path());
            // load_buffer() parses a copy, so `text` stays as written and can still be used to
            // count lines.
            const pugi::xml_parse_result result =
                layout.document.load_buffer(layout.text.data(), layout.text.size(), pugi::parse_default);
            if (!result) {
                const auto end = layout.text.begin() + std::min<std::ptrdiff_t>(result.offset, layout.text.size());
                faults.push_back(layout.path + ":" + std::to_string(1 + std::count(layout.text.begin(), end, '\n')) +
                                 ": " + result.description());
                // A file that doesn't parse isn't stored, so find() returns null for it.
                continue;
            }
            layout.root = layout.document.document_element();
            checkShorthand(layout, faults);
            engine::expandShorthand(layout.root);
            // package.xml describes the package and isn't a component, so it never becomes an
            // item.
            if (layout.item == "package") {
                package.id = layout.root.attribute("id").value();
                // Layout::url() joins the package's id and the component's id without a separator,
                // so only the fixed length tells where one ends.
                if (package.name != layout.root.attribute("name").value() || package.id.size() != 8)
                    faults.push_back(layout.location(layout.root) +
                                     ": a package needs an id of 8 characters, and the name of its folder");
                continue;
            }
            layout.id = layout.root.attribute("id").value();
            layout.kind = layout.root.attribute("kind").as_string("component");
            package.items.emplace(layout.item, std::move(layout));
        }
        if (package.id.empty()) faults.push_back(directory.path().string() + ": package.xml is missing");
        packages.emplace(package.name, std::move(package));
    }
}

// Splits at the first slash: "Common/Close" is the file Close.xml in the folder Common. The
// pointer stays valid while the entry is in its map.
const Layout* Layouts::find(const std::string& address) const {
    const size_t slash = address.find('/');
    if (slash == std::string::npos) return nullptr;
    const auto package = packages.find(address.substr(0, slash));
    if (package == packages.end()) return nullptr;
    const auto item = package->second.items.find(address.substr(slash + 1));
    return item == package->second.items.end() ? nullptr : &item->second;
}

bool Layouts::report(const std::string& package) const {
    bool good = true;
    for (const std::string& fault : faults) {
        // Recognizes the package by its folder in the fault's text: "content/ui/Main/Menu.xml:3:
        // ..." contains "/Main/".
        if (fault.find("/" + package + "/") == std::string::npos) continue;
        std::fprintf(stderr, "%s\n", fault.c_str());
        good = false;
    }
    return good;
}

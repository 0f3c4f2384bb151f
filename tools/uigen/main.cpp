// Turns the layouts of content/ui into classes: one header a component, one binder a package. Files whose text stays the
// same aren't touched, so a change of looks alone compiles nothing again.
//
//     uigen <ui folder> <pictures folder> <output folder> [package]

#include <cstdio>
#include <filesystem>
#include <fstream>
#include <set>
#include <sstream>

#include "layouts.h"

namespace {

const std::map<std::string, std::string> typeOfTag = {
    {"image", "Image"},         {"movieclip", "MovieClip"}, {"loader", "Loader"},
    {"text", "TextField"},      {"richtext", "RichTextField"}, {"input", "InputField"},
    {"graph", "Graph"},         {"group", "Group"},         {"list", "List"},
};
const std::map<std::string, std::string> typeOfKind = {
    {"component", "Component"}, {"button", "Button"}, {"label", "Label"}, {"progressbar", "ProgressBar"},
    {"slider", "Slider"},
};

struct Field {
    std::string type, field, name, lookup;
};

std::string identifier(const std::string& name) {
    std::string result;
    for (const char c : name) result += std::isalnum(static_cast<unsigned char>(c)) ? c : '_';
    return result;
}

// Controllers first, then children in drawing order, then transitions. A name that is taken gets "_2".
std::vector<Field> fieldsOf(const Layouts& layouts, const Layout& layout) {
    std::vector<Field> fields;
    std::map<std::string, int> taken;
    const auto add = [&](const std::string& type, const std::string& name, const std::string& lookup) {
        if (name.empty()) return;
        std::string field = "m_" + identifier(name);
        if (const int count = ++taken[field]; count > 1) field += "_" + std::to_string(count);
        fields.push_back({type, field, name, lookup});
    };
    for (const pugi::xml_node node : layout.root.children("controller"))
        add("ui::Controller", node.attribute("name").value(), "controller");
    for (const pugi::xml_node node : layout.root.children()) {
        const std::string tag = node.name(), name = node.attribute("name").value();
        if (const auto plain = typeOfTag.find(tag); plain != typeOfTag.end()) {
            add("ui::" + plain->second, name, "child<ui::" + plain->second + ">");
        } else if (typeOfKind.contains(tag)) {
            const Layout* inner = layouts.find(node.attribute("component").value());
            if (!inner) continue;
            const std::string type = inner->package + "::UI_" + identifier(inner->item);
            add(type, name, "child<" + type + ">");
        }
    }
    for (const pugi::xml_node node : layout.root.children("transition"))
        add("ui::Transition", node.attribute("name").value(), "transition");
    return fields;
}

void writeIfChanged(const std::filesystem::path& path, const std::string& text) {
    std::ifstream in(path, std::ios::binary);
    std::ostringstream old;
    old << in.rdbuf();
    if (in && old.str() == text) return;
    in.close();
    std::ofstream(path, std::ios::binary) << text;
}

void generate(const Layouts& layouts, const PackageLayouts& package, const std::filesystem::path& folder) {
    std::filesystem::create_directories(folder);
    std::ostringstream binder, includes, constructs, registrations;
    for (const auto& [item, layout] : package.items) {
        const std::string name = "UI_" + identifier(item), base = "ui::" + typeOfKind.at(layout.kind);
        const std::vector<Field> fields = fieldsOf(layouts, layout);
        std::ostringstream header;
        header << "#pragma once\n\n#include \"engine/toolkit/ui.h\"\n";
        std::map<std::string, std::set<std::string>> others;
        for (const Field& field : fields)
            if (const size_t colons = field.type.find("::UI_"); colons != std::string::npos)
                others[field.type.substr(0, colons)].insert(field.type.substr(colons + 2));
        for (const auto& [space, names] : others)
            for (const std::string& one : names)
                header << "#include \"ui_packages/" << space << "/" << one << ".h\"\n";
        header << "\n";
        header << "namespace " << package.name << " {\n\nstruct " << name << " : " << base << " {\n"
               << "    static constexpr const char* URL = \"" << layout.url(package.id) << "\";\n";
        for (const Field& field : fields) header << "    " << field.type << "* " << field.field << " = nullptr;\n";
        header << "\n    static " << name << "* CreateInstance();\n    void ConstructFromXML() override;\n};\n\n"
               << "}  // namespace " << package.name << "\n";
        writeIfChanged(folder / (name + ".h"), header.str());

        includes << "#include \"ui_packages/" << package.name << "/" << name << ".h\"\n";
        constructs << "\n" << name << "* " << name << "::CreateInstance() {\n    return instanceOf<" << name << ">(\""
                   << package.name << "\", \"" << item << "\");\n}\n\nvoid " << name << "::ConstructFromXML() {\n    "
                   << base << "::ConstructFromXML();\n";
        for (const Field& field : fields)
            constructs << "    " << field.field << " = " << field.lookup << "(\"" << field.name << "\");\n";
        constructs << "}\n";
        if (layout.root.attribute("unbound").as_string() == std::string("yes")) continue;
        registrations << "    ui::Package::setClass(" << name
                      << "::URL, []() -> ui::Component* { return new " << name << "; });\n";
    }
    std::set<std::string> unique;
    std::istringstream lines(includes.str());
    for (std::string line; std::getline(lines, line);) unique.insert(line);
    binder << "#include \"ui_packages/" << package.name << "/" << package.name << "Binder.h\"\n\n";
    for (const std::string& line : unique) binder << line << "\n";
    binder << "\nnamespace " << package.name
           << " {\n\n"
              "// A component of another class means that the binder has not run: an error of the program.\n"
              "template <class T>\nstatic T* instanceOf(const char* package, const char* item) {\n"
              "    ui::Component* made = ui::Package::createObject(package, item);\n"
              "    return made ? &dynamic_cast<T&>(*made) : nullptr;\n}\n"
           << constructs.str() << "\n}  // namespace " << package.name << "\n\nvoid " << package.name
           << "Binder::BindAll() {\n    using namespace " << package.name << ";\n"
           << registrations.str() << "}\n";
    writeIfChanged(folder / (package.name + "Binder.cpp"), binder.str());
    writeIfChanged(folder / (package.name + "Binder.h"),
                   "#pragma once\n\n// Tells the toolkit which class to build for each component of the package.\nstruct " +
                       package.name + "Binder {\n    static void BindAll();\n};\n");
}

}  // namespace

int main(int count, char** arguments) {
    if (count < 4) {
        std::fprintf(stderr, "usage: uigen <ui folder> <pictures folder> <output folder> [package]\n");
        return 2;
    }
    const std::string only = count > 4 ? arguments[4] : "";
    Layouts layouts;
    layouts.read(arguments[1]);
    check(layouts, arguments[2]);
    int faults = 0;
    for (const std::string& fault : layouts.faults) {
        if (!only.empty() && fault.find("/" + only + "/") == std::string::npos) continue;
        std::fprintf(stderr, "%s\n", fault.c_str());
        ++faults;
    }
    if (faults) return 1;
    for (const auto& [name, package] : layouts.packages)
        if (only.empty() || only == name) generate(layouts, package, std::filesystem::path(arguments[3]) / name);
    return 0;
}

// Generates C++ classes from the layouts of content/ui: a header and a source for each component, and a binder for each
// package, which registers the classes. Files whose text is unchanged aren't written, so purely visual changes
// recompile nothing.
//
//     uigen <output folder> <ui folder> <package>
//     uigen --check <ui folder> <pictures folder> <package>     prints the faults of the layouts

#include <algorithm>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <set>
#include <sstream>

#include "engine/base/split.h"
#include "layouts.h"

namespace {

// Elements that embed a component are missing here, as their fields have the generated class of
// that component as type.
const std::map<std::string, std::string> typeOfTag = {
    {"image", "Image"},
    {"movieclip", "MovieClip"},
    {"loader", "Loader"},
    {"text", "TextField"},
    {"richtext", "RichTextField"},
    {"input", "InputField"},
    {"graph", "Graph"},
    {"group", "Group"},
    {"list", "List"},
};
// Serves for the tags of embedded components and for the base class of a generated one.
const std::map<std::string, std::string> typeOfKind = {
    {"component", "Component"},     {"button", "Button"}, {"label", "Label"},
    {"progressbar", "ProgressBar"}, {"slider", "Slider"},
};

// A member of a generated class: `field` is its C++ name, `name` the name in the layout, and
// `lookup` the call that finds it when the component is constructed.
struct Field {
    std::string type, field, name, lookup;
    std::string pages;  // for a controller whose pages have names: the enumerators, such as "list, grid"
    bool isOnOff = false;

    // Cuts off the 11 characters of "ui::Switch<" and the final ">": "ui::Switch<Mode>" gives
    // "Mode". Call it only for a field with `pages`, as other types don't have this form.
    std::string pageType() const { return type.substr(11, type.size() - 12); }  // ui::Switch<...>
};

// Works byte by byte, so a letter of two bytes in UTF-8 becomes two underscores. Different names
// can give the same result, such as "a-b" and "a.b"; fieldsOf() and enumerators() number such
// repeats.
std::string identifier(const std::string& name) {
    std::string result;
    for (const char c : name) result += std::isalnum(static_cast<unsigned char>(c)) ? c : '_';
    return result;
}

// Returns a controller's pages as enumerators: "list, grid" stays, and "default" becomes "default_". Returns an empty
// text if all pages are just numbers.
std::string enumerators(const std::string& pages) {
    // Page names that can't be enumerators as they stand; they get an underscore at the end.
    static const std::set<std::string> keywords = {
        "and",     "auto",     "bool",   "break",    "case",   "catch",   "char",   "class",  "const",   "continue",
        "default", "delete",   "do",     "double",   "else",   "enum",    "export", "false",  "float",   "for",
        "friend",  "goto",     "if",     "int",      "long",   "new",     "not",    "or",     "private", "protected",
        "public",  "register", "return", "short",    "signed", "static",  "struct", "switch", "this",    "throw",
        "true",    "try",      "union",  "unsigned", "using",  "virtual", "void",   "while",
    };
    std::string result;
    std::map<std::string, int> taken;
    bool hasNames = false;
    for (std::string page : engine::splitText(pages, ',')) {
        page = identifier(page);
        // "0,open" becomes "page0, open", because an enumerator can't start with a digit. If no
        // page has a name, the result is dropped at the end.
        const bool number = page.find_first_not_of("0123456789") == std::string::npos;
        hasNames = hasNames || !number;
        if (number) page = "page" + page;
        if (keywords.contains(page)) page += "_";
        // Counts after the other changes, so names that only become equal through them are told
        // apart too: "a-b,a.b" gives "a_b, a_b_2".
        if (const int count = ++taken[page]; count > 1) page += "_" + std::to_string(count);
        result += (result.empty() ? "" : ", ") + page;
    }
    return hasNames ? result : "";
}

// Returns the fields of a component's class: controllers, then children in drawing order, then transitions. A second
// field of the same name gets the suffix "_2".
std::vector<Field> fieldsOf(const Layouts& layouts, const Layout& layout) {
    std::vector<Field> fields;
    // Shared by controllers, children and transitions, as they all become members of one class: a
    // child "mode" next to a controller "mode" becomes m_mode_2.
    std::map<std::string, int> taken;
    const auto add = [&](const std::string& type, const std::string& name, const std::string& lookup) {
        if (name.empty()) return;
        std::string field = "m_" + identifier(name);
        if (const int count = ++taken[field]; count > 1) field += "_" + std::to_string(count);
        fields.push_back({type, field, name, lookup});
    };
    for (const pugi::xml_node node : layout.root.children("controller")) {
        const std::string name = node.attribute("name").value(), pages = node.attribute("pages").value();
        // add() ignores empty names, and fields.back() would then be an earlier field or none at
        // all.
        if (name.empty()) continue;
        add("ui::Controller", name, "controller");
        Field& field = fields.back();
        field.pages = enumerators(pages);
        // One comma means two pages, which fit in a bool.
        field.isOnOff = std::ranges::count(pages, ',') == 1;
        // Takes the type's name from the field, including a suffix such as "_2", so that enums of
        // one class differ. The controller "mode" with "list,grid" gets m_mode and
        // ui::Switch<Mode>. Two numbered pages give ui::Switch<>, and any other number of them
        // leaves ui::Controller.
        std::string type = field.pages.empty() ? "" : field.field.substr(2);
        if (!type.empty()) type[0] = static_cast<char>(std::toupper(static_cast<unsigned char>(type[0])));
        if (field.isOnOff || !field.pages.empty()) field.type = "ui::Switch<" + type + ">";
    }
    // Controllers and transitions are in neither table, so this loop passes over them.
    for (const pugi::xml_node node : layout.root.children()) {
        const std::string tag = node.name(), name = node.attribute("name").value();
        if (const auto plain = typeOfTag.find(tag); plain != typeOfTag.end()) {
            add("ui::" + plain->second, name, "child<ui::" + plain->second + ">");
        } else if (typeOfKind.contains(tag)) {
            // The embedded component may be in another package, whose name is then the namespace.
            // If it isn't found, there is no class to name and the field is left out.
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
    // The test of `in` tells a missing file from an existing one, so a missing file is always
    // written.
    if (in && old.str() == text) return;
    // Closed before the same path is opened for writing.
    in.close();
    std::ofstream(path, std::ios::binary) << text;
}

// Needs a key for each class in typeOfTag and typeOfKind and for the types that fieldsOf() adds
// itself, as includesOf() reads it with at(), which throws if a key is missing.
const std::map<std::string, const char*> headerOfType = {
    {"Image", "image"},
    {"MovieClip", "image"},
    {"Loader", "loader"},
    {"TextField", "text_field"},
    {"RichTextField", "text_field"},
    {"InputField", "input_field"},
    {"Graph", "graph"},
    {"Group", "group"},
    {"List", "list"},
    {"Component", "component"},
    {"Button", "button"},
    {"Label", "button"},
    {"ProgressBar", "progress_bar"},
    {"Slider", "progress_bar"},
    {"Transition", "transition"},
    {"Controller", "controller"},
    {"Switch", "controller"},
};

// Includes only the headers of the fields' types, so that a changed widget recompiles only the components that use it.
std::string includesOf(const std::string& base, const std::vector<Field>& fields) {
    // The set drops repeated headers and sorts them, so the output doesn't depend on the order of
    // the fields.
    std::set<std::string> headers = {"engine/toolkit/" + std::string(headerOfType.at(base)) + ".h"};
    for (const Field& field : fields) {
        const size_t colons = field.type.find("::");
        const std::string space = field.type.substr(0, colons), type = field.type.substr(colons + 2);
        if (space == "ui")
            headers.insert("engine/toolkit/" + std::string(headerOfType.at(type.substr(0, type.find('<')))) + ".h");
        else
            headers.insert("ui_packages/" + space + "/" + type + ".h");
    }
    std::string text;
    for (const std::string& one : headers) text += "#include \"" + one + "\"\n";
    return text;
}

// The layout's kind must be a key of typeOfKind, or at() throws; `--check` reports other kinds.
std::string headerOf(const std::string& package, const Layout& layout, const std::string& url,
                     const std::vector<Field>& fields) {
    const std::string name = "UI_" + identifier(layout.item), base = typeOfKind.at(layout.kind);
    std::ostringstream text;
    text << "#pragma once\n\n"
         << includesOf(base, fields) << "\nnamespace " << package << " {\n\nstruct " << name << " : ui::" << base
         << " {\n"
         << "    static constexpr const char *URL = \"" << url << "\", *PACKAGE = \"" << package << "\";\n";
    // The enums come before the members, whose types name them. With two pages, the underlying
    // type is bool: "list,grid" gives `enum class Mode : bool { list, grid };`, where list is
    // false.
    for (const Field& field : fields)
        if (!field.pages.empty())
            text << "    enum class " << field.pageType() << (field.isOnOff ? " : bool" : "") << " { " << field.pages
                 << " };\n";
    // Only ui::Switch ends with ">" and is a member by value; the others are pointers.
    for (const Field& field : fields)
        text << "    " << field.type << (field.type.ends_with('>') ? " " : "* ") << field.field << " = nullptr;\n";
    text << "\n    static " << name << "* CreateInstance();\n    void ConstructFromXML() override;\n};\n\n"
         << "}  // namespace " << package << "\n";
    return text.str();
}

// Writes the definitions that belong to headerOf(), and the make_ function that the binder
// registers. Both functions must get the same fields, or the source assigns members that the
// header doesn't declare.
std::string sourceOf(const std::string& package, const Layout& layout, const std::vector<Field>& fields) {
    const std::string name = "UI_" + identifier(layout.item), base = "ui::" + typeOfKind.at(layout.kind);
    std::ostringstream text;
    text << "#include \"ui_packages/" << package << "/" << name << ".h\"\n\n#include \"engine/toolkit/package.h\"\n\n"
         << "namespace " << package << " {\n\n"
         << "ui::Component* make_" << name << "() {\n    return new " << name << ";\n}\n\n"
         << "// The cast throws if the package's binder has not run, as the component then has no class of its own.\n"
         << name << "* " << name << "::CreateInstance() {\n"
         << "    ui::Component* made = ui::Package::createObject(\"" << package << "\", \"" << layout.item << "\");\n"
         << "    return made ? &dynamic_cast<" << name << "&>(*made) : nullptr;\n}\n\n"
         << "void " << name << "::ConstructFromXML() {\n    " << base << "::ConstructFromXML();\n";
    // Looks up the name as written in the layout, not the identifier: m_close_all is filled from
    // "close-all". The lines come after the call of the base class.
    for (const Field& field : fields)
        text << "    " << field.field << " = " << field.lookup << "(\"" << field.name << "\");\n";
    text << "}\n\n}  // namespace " << package << "\n";
    return text.str();
}

// Writes the files of a package. The binder only declares functions that create components, so a new child recompiles
// only its component and the users of that.
void generate(const Layouts& layouts, const PackageLayouts& package, const std::filesystem::path& folder) {
    std::filesystem::create_directories(folder);
    std::ostringstream makers, registrations;
    // The items are sorted by name, so the binder's text is the same for the same layouts,
    // whatever order the folder was read in.
    for (const auto& [item, layout] : package.items) {
        const std::string name = "UI_" + identifier(item), url = layout.url(package.id);
        const std::vector<Field> fields = fieldsOf(layouts, layout);
        writeIfChanged(folder / (name + ".h"), headerOf(package.name, layout, url, fields));
        writeIfChanged(folder / (name + ".cpp"), sourceOf(package.name, layout, fields));
        // Such a component still gets its header and source, but the binder neither declares nor
        // registers its make_ function. Comparing with a std::string compares the characters, not
        // the pointers.
        if (layout.root.attribute("unbound").as_string() == std::string("yes")) continue;
        makers << "ui::Component* make_" << name << "();\n";
        registrations << "    ui::Package::setClass(\"" << url << "\", make_" << name << ");\n";
    }
    // The generated text first opens an empty engine::ui, because a namespace alias needs a
    // namespace that is already declared.
    writeIfChanged(folder / (package.name + "Binder.cpp"),
                   "#include \"ui_packages/" + package.name + "/" + package.name +
                       "Binder.h\"\n\n#include \"engine/toolkit/package.h\"\n\n"
                       "namespace engine::ui {}\nnamespace ui = engine::ui;\n\nnamespace " +
                       package.name + " {\n" + makers.str() + "}  // namespace " + package.name + "\n\nvoid " +
                       package.name + "Binder::BindAll() {\n    using namespace " + package.name + ";\n" +
                       registrations.str() + "}\n");
    // Depends only on the package's name, so code that includes the binder isn't recompiled when
    // components are added.
    writeIfChanged(
        folder / (package.name + "Binder.h"),
        "#pragma once\n\n// Registers the C++ class of each component of the package with the UI toolkit.\nstruct " +
            package.name + "Binder {\n    static void BindAll();\n};\n");
}

}  // namespace

// Returns 2 for missing arguments, 1 if the check finds faults in the package, and otherwise 0.
int main(int count, char** arguments) {
    const std::string first = count > 1 ? arguments[1] : "";
    const bool isCheck = first == "--check";
    if (count < (isCheck ? 5 : 4)) {
        std::fprintf(stderr,
                     "usage: uigen --check <ui folder> <pictures folder> <package>\n"
                     "       uigen <output folder> <ui folder> <package>\n");
        return 2;
    }
    // The package comes last in both forms, and the folder of the layouts is argument 2 in both.
    const std::string package = arguments[count - 1];
    Layouts layouts;
    // Reads all packages, although only one is reported or generated, since its components can
    // embed those of others.
    layouts.read(arguments[2]);
    if (isCheck) {
        check(layouts, arguments[3]);
        return layouts.report(package) ? 0 : 1;
    }
    // The files go to a folder named after the package. Their #include lines start with
    // "ui_packages/", so the compiler has to find the output folder under that name.
    if (const auto found = layouts.packages.find(package); found != layouts.packages.end())
        generate(layouts, found->second, std::filesystem::path(first) / package);
    return 0;
}

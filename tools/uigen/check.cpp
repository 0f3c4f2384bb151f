/*
 * Validates parsed layouts and collects readable faults instead of stopping at the first. Tables
 * of words say which attributes an element, a page or a transition step may carry; a Checker for
 * each layout compares the tree with them and resolves the names it mentions. It goes over the
 * root's children twice, because an element may refer to one written after it: the first pass
 * records controllers and named children, the second checks against these records. Components of
 * other packages are looked up through Layouts, so read() has to finish before check() starts.
 */
#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <set>
#include <sstream>

#include "engine/base/split.h"
#include "layouts.h"

using engine::splitText;

namespace {

using Words = std::set<std::string>;

// Splits at white space. Literals that continue on another line need a space at the seam, or the
// last word of one and the first of the next become a single word.
Words words(const char* text) {
    std::istringstream in(text);
    Words result;
    for (std::string word; in >> word;) result.insert(word);
    return result;
}

// Takes the left set by value, so that `common` and the other shared sets stay unchanged when the
// tables are built from them.
Words operator+(Words a, const Words& b) {
    a.insert(b.begin(), b.end());
    return a;
}

// The sets in this file are initialized from top to bottom. `common`, `textual`, `nested` and
// `changeable` must stay above the tables that add them together.
const Words common = words("name at size scale turn pivot anchor alpha visible touchable grey group relate data on");
const Words textual = words(
    "text font font-size color align valign autosize single-line line-gap outline italic underline "
    "template markup scroll-above");
const Words nested = words("component text icon value min max checked pages linked");
// What a <page> or a <set> step can give a new value.
const Words changeable = words("visible at size scale turn alpha color text picture url icon font-size grey touchable");

// The keys are also the list of known child elements: checkChild() rejects other tags, and
// checkTextAndIcon() uses them to tell children from controllers and transitions. A new element
// needs an entry here.
const std::map<std::string, Words> childAttributes = {
    {"image", common + words("picture color flip tiled")},
    {"movieclip", common + words("frames count interval color")},
    {"loader", common + words("url fit align valign color")},
    {"text", common + textual},
    {"richtext", common + textual},
    {"input", common + textual + words("prompt password max-length restrict read-only")},
    {"graph", common + words("shape fill line radius")},
    {"group", common + words("layout gap skip-hidden")},
    {"list", common + words("item layout columns gap align valign scroll select fit-items overflow empty")},
    {"component", common + nested},
    {"button", common + nested},
    {"label", common + nested},
    {"progressbar", common + nested},
    {"slider", common + nested},
};
const Words rootAttributes = words(
    "id kind size pivot overflow scroll opaque mask mode sound press title-shows "
    "reverse unbound");
// The keys are the known steps. Only <set> includes `changeable`, as it assigns properties
// directly, while <tween> names its property in `what`.
const std::map<std::string, Words> stepAttributes = {
    {"tween", words("target what from to keys time duration ease repeat yoyo label")},
    {"set", changeable + words("target time label")},
    {"play", words("target transition times time label")},
    {"shake", words("target amount duration time label")},
    {"sound", words("name time label")},
    {"hook", words("label time")},
};
// These are values of the attribute `what`, not attribute names, so they needn't appear in
// `changeable`: "flash" is valid here only.
const Words tweenable = words("at size scale turn alpha color brightness flash dissolve");
// Used in two ways: as the values of a root's `kind`, and as the tags of children that embed
// another component.
const Words kinds = words("component button label progressbar slider");

// Checks one layout. It keeps references to the layouts, so it must not outlive them.
class Checker {
  public:
    Checker(Layouts& layouts, const Layout& layout, const std::string& pictures)
        : m_layouts(layouts), m_layout(layout), m_pictures(pictures) {}

    void check() {
        const pugi::xml_node root = m_layout.root;
        if (std::string(root.name()) != "component") addFault(root, "the outermost element must be <component>");
        if (m_layout.id.empty()) addFault(root, "the component needs an id");
        // Layouts::read() sets the kind to "component" if the attribute is missing, so this
        // reports only kinds that were written.
        if (!kinds.contains(m_layout.kind)) addFault(root, "unknown kind \"" + m_layout.kind + "\"");
        checkAttributes(root, rootAttributes);
        for (const pugi::xml_node child : root.children()) {
            const std::string tag = child.name();
            if (tag == "controller") {
                checkAttributes(child, words("name pages page"));
                const std::vector<std::string> pages = splitText(child.attribute("pages").value(), ',');
                // A page's position is its index, and the generator turns two named pages into an
                // enum of bool, where the first is false. With "on,off", "on" would be false; the
                // fault proposes "off,on".
                if (pages.size() == 2 && words("yes on shown true").contains(pages[0]))
                    addFault(child, "the page for \"off\" must be the first of two: write \"" + pages[1] + "," +
                                        pages[0] + "\", or use names that say what the pages show");
                // The order is kept, as checkPages() compares indexes with the number of pages. A
                // repeated name replaces the earlier controller.
                m_pages[child.attribute("name").value()] = pages;
            } else if (tag != "transition") {
                m_children[child.attribute("name").value()] = tag;
            }
        }
        // Has to follow the loop above, as the mask is the name of a child.
        if (root.attribute("mask")) checkTarget(root, "mask");
        for (const pugi::xml_node child : root.children()) {
            const std::string tag = child.name();
            if (tag == "transition")
                checkTransition(child);
            else if (tag != "controller")
                this->checkChild(child);
        }
    }

  private:
    void addFault(const pugi::xml_node& node, const std::string& text) {
        m_layouts.faults.push_back(m_layout.location(node) + ": " + text);
    }

    // Adds one fault for each unknown attribute, so a single run shows them all. Names are
    // case-sensitive.
    void checkAttributes(const pugi::xml_node& node, const Words& allowed) {
        for (const pugi::xml_attribute one : node.attributes())
            if (!allowed.contains(one.name()))
                addFault(node, "<" + std::string(node.name()) + "> has no attribute \"" + one.name() + "\"");
    }

    void checkPicture(const pugi::xml_node& node, const std::string& address) {
        const std::string plain = address.starts_with("ui://") ? address.substr(5) : address;
        if (plain.empty() || plain.find('/') == std::string::npos) return;
        for (const char* ending : {".svg", ".png"})
            if (std::filesystem::exists(m_pictures + "/" + plain + ending)) return;
        if (!m_layouts.find(plain)) addFault(node, "there is no picture \"" + address + "\"");
    }

    // Pages are given by index, not by name: for a controller with the pages "list,grid", "0,1" is
    // right, while "2" and "grid" are faults.
    void checkPages(const pugi::xml_node& node, const std::string& controller, const std::string& list) {
        const auto found = m_pages.find(controller);
        if (found == m_pages.end()) return addFault(node, "there is no controller \"" + controller + "\"");
        for (const std::string& one : splitText(list, ',')) {
            char* end = nullptr;
            const long index = std::strtol(one.c_str(), &end, 10);
            // `*end` is the first character that strtol didn't use, so "1x" is rejected although
            // it starts with a number.
            if (*end || index < 0 || index >= static_cast<long>(found->second.size()))
                addFault(node, "controller \"" + controller + "\" has no page " + one);
        }
    }

    // A missing or empty attribute passes, so callers needn't test for it.
    void checkTarget(const pugi::xml_node& node, const char* attribute) {
        const std::string name = node.attribute(attribute).value();
        if (!name.empty() && !m_children.contains(name)) addFault(node, "there is no child \"" + name + "\"");
    }

    // Reports a text or an icon that the component at this address can't show.
    void checkTextAndIcon(const pugi::xml_node& node, const std::string& address) {
        const Layout* component = m_layouts.find(address);
        if (!component) return;
        // Looks only at direct children of the component. A controller or a transition called
        // "title" doesn't count, as its tag isn't in childAttributes.
        const auto hasElement = [&](const std::string& name) {
            return std::ranges::any_of(component->root.children(), [&](const pugi::xml_node& child) {
                return childAttributes.contains(child.name()) && child.attribute("name").value() == name;
            });
        };
        const std::string& kind = component->kind;
        if (node.attribute("text") && (kind == "component" || !hasElement("title")))
            addFault(node, "\"" + address + "\" can't show a text: only other kinds than component can, with a child " +
                               "called \"title\"");
        if (node.attribute("icon") && ((kind != "label" && kind != "button") || !hasElement("icon")))
            addFault(node, "\"" + address + "\" can't show an icon: only a label or a button can, with a child " +
                               "called \"icon\"");
    }

    void checkChild(const pugi::xml_node& node) {
        const std::string tag = node.name();
        const auto allowed = childAttributes.find(tag);
        // Nothing inside an unknown element is checked, since the rules for its content depend on
        // its tag.
        if (allowed == childAttributes.end()) return addFault(node, "unknown element <" + tag + ">");
        checkAttributes(node, allowed->second);

        if (node.attribute("picture")) checkPicture(node, node.attribute("picture").value());
        for (const char* url : {"url", "icon"}) {
            const std::string address = node.attribute(url).value();
            if (address.starts_with("ui://") && address.find('/', 5) != std::string::npos) checkPicture(node, address);
        }
        const std::string group = node.attribute("group").value();
        // The name must belong to a <group>, not just to some child. Testing contains() first
        // keeps operator[] from adding an entry.
        if (!group.empty() && (!m_children.contains(group) || m_children[group] != "group"))
            addFault(node, "there is no group \"" + group + "\"");
        if (kinds.contains(tag)) {
            const std::string address = node.attribute("component").value();
            const Layout* inner = m_layouts.find(address);
            if (!inner)
                addFault(node, "there is no component \"" + address + "\"");
            else if (tag != inner->kind)
                addFault(node, "\"" + address + "\" is a " + inner->kind + ", not a " + tag);
            else
                checkTextAndIcon(node, address);
        }
        if (node.attribute("empty")) checkTarget(node, "empty");
        // Also the default for the rows below that name no item of their own.
        const std::string item = node.attribute("item").value();
        if (!item.empty() && !m_layouts.find(item)) addFault(node, "there is no component \"" + item + "\"");

        for (const std::string& rule : splitText(node.attribute("relate").value(), ';')) {
            // The name is what precedes the colon. In a rule without a colon, find() returns npos
            // and the whole rule is the name.
            const std::string other = rule.substr(0, rule.find(':'));
            if (other != "parent" && !m_children.contains(other)) addFault(node, "there is no child \"" + other + "\"");
        }
        for (const char* list : {"on", "linked"})
            for (const std::string& rule : splitText(node.attribute(list).value(), ';')) {
                // "mode:1,2" gives the controller "mode" and the list "1,2", whose pages are
                // checked one by one.
                const std::vector<std::string> parts = splitText(rule, ':');
                if (parts.size() == 2)
                    checkPages(node, parts[0], parts[1]);
                else
                    addFault(node, std::string(list) + " is written like \"controller: page\"");
            }
        for (const pugi::xml_node below : node.children()) {
            const std::string name = below.name();
            if (name == "page") {
                checkAttributes(below, changeable + words("of is tween"));
                checkPages(below, below.attribute("of").value(), below.attribute("is").value());
                if (below.attribute("picture")) checkPicture(below, below.attribute("picture").value());
                // A page changes the element around it, so the component's address comes from
                // `node`, not from `below`.
                if (kinds.contains(tag)) checkTextAndIcon(below, node.attribute("component").value());
            } else if (name == "row" && tag == "list") {
                checkAttributes(below, common + nested + words("item"));
                checkTextAndIcon(below, below.attribute("item") ? below.attribute("item").value() : item);
            } else {
                addFault(below, "<" + tag + "> can't contain <" + name + ">");
            }
        }
    }

    void checkTransition(const pugi::xml_node& node) {
        checkAttributes(node, words("name auto times delay"));
        for (const pugi::xml_node step : node.children()) {
            const auto allowed = stepAttributes.find(step.name());
            if (allowed == stepAttributes.end()) {
                addFault(step, "unknown step <" + std::string(step.name()) + ">");
                continue;
            }
            checkAttributes(step, allowed->second);
            if (step.attribute("target")) checkTarget(step, "target");
            if (step.attribute("what") && !tweenable.contains(step.attribute("what").value()))
                addFault(step, "\"" + std::string(step.attribute("what").value()) +
                                   "\" is not a property that <tween> can animate");
            // The checks below concern pictures, texts and icons, which no other step may carry.
            if (std::string(step.name()) != "set") continue;
            if (step.attribute("picture")) checkPicture(step, step.attribute("picture").value());
            // m_children knows only the tag, but the component's address is needed too. An unknown
            // target gives a null node with an empty name, which isn't in `kinds`.
            const pugi::xml_node target =
                m_layout.root.find_child_by_attribute("name", step.attribute("target").value());
            if (kinds.contains(target.name())) checkTextAndIcon(step, target.attribute("component").value());
        }
    }

    Layouts& m_layouts;
    const Layout& m_layout;
    std::string m_pictures;
    std::map<std::string, std::vector<std::string>> m_pages;
    std::map<std::string, std::string> m_children;  // name to tag
};

}  // namespace

void check(Layouts& layouts, const std::string& picturesFolder) {
    for (const auto& [name, package] : layouts.packages) {
        // Ids need to be unique only within a package, as an address also contains the package's
        // id.
        std::map<std::string, std::string> ids;
        for (const auto& [item, layout] : package.items) {
            Checker(layouts, layout, picturesFolder).check();
            // emplace() keeps the first entry, so `other` is the earlier component, and the fault
            // goes to the later one in order of names.
            const auto [other, isNew] = ids.emplace(layout.id, item);
            if (!isNew) layouts.faults.push_back(layout.path + ":1: " + other->second + " has the same id");
        }
    }
}

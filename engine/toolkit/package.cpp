/*
 * Keeps a registry of UI packages and builds widgets from their layouts. Package::add() reads
 * package.xml, registers the picture ids and lists the layout files without reading them; a layout
 * is parsed when layout() first needs it, or earlier on a worker thread after preloadLayouts().
 * The create functions find a PackageComponent by name or id and pass it to createComponent(),
 * which chooses the C++ class and constructs the object. Classes and translated texts live in the
 * same registry, apart from the packages, so they outlast removeAll().
 */
#include "engine/toolkit/package.h"

#include <algorithm>
#include <mutex>
#include <unordered_map>
#include <utility>

#include "engine/base/log.h"
#include "engine/base/worker.h"
#include "engine/files/assets.h"
#include "engine/render/picture.h"
#include "engine/toolkit/button.h"
#include "engine/toolkit/image.h"
#include "engine/toolkit/layout.h"
#include "engine/toolkit/progress_bar.h"

namespace engine::ui {

namespace {

struct PackageRegistry {
    std::vector<std::unique_ptr<Package>> packages;
    std::unordered_map<std::string, std::function<Component*()>> classes;
    std::unordered_map<std::string, std::string> strings;
};

// The registry is never deleted, so code that runs during static destruction can still use it. It
// has no lock.
PackageRegistry& packageRegistry() {
    static PackageRegistry* one = new PackageRegistry;
    return *one;
}

std::string_view withoutScheme(std::string_view url) {
    return url.starts_with("ui://") ? url.substr(5) : url;
}

}  // namespace

std::string PackageComponent::url() const {
    return "ui://" + packageId + id();
}

// Finds the id without parsing the whole layout, since a search by id may call this for many
// components. In <component size="9,9" id="n7ab">, the search for the attribute includes the space
// before it, so that a longer name ending in "id" doesn't match; skipping those 5 characters
// leaves n7ab up to the next quote. A missing file, tag or attribute gives an empty id, which is
// cached, too.
const std::string& PackageComponent::id() const {
    if (m_id) return *m_id;
    if (m_layout) return m_id.emplace(m_layout->text("id"));
    const std::string text = Assets::read(file).value_or("");
    const size_t tag = std::min(text.find("<component"), text.size());
    const std::string_view first(text.data() + tag, std::min(text.find('>', tag), text.size()) - tag);
    const size_t at = first.find(" id=\"");
    const std::string_view rest = at == std::string_view::npos ? "" : first.substr(at + 5);
    return m_id.emplace(rest.substr(0, rest.find('"')));
}

// Reads a layout only once, either on the worker thread or in the first code that needs it.
struct PackageComponent::LayoutReader {
    explicit LayoutReader(const std::string& file) : file(file), source(Assets::reader(file)) {}
    const std::string file;
    const std::function<std::optional<std::string>()> source;
    std::once_flag once;
    std::shared_ptr<const LayoutElement> layout;
    // The initial text is the message for a file that can't be read; parse() receives the string
    // to report its own errors. It uses the member `file`, which must therefore be declared
    // earlier.
    std::string fault = file + " is missing";

    void readLayout() {
        // If the worker is already reading, a second caller waits here until it is done, and then
        // sees its layout and fault.
        std::call_once(once, [this] {
            if (const std::optional<std::string> text = source()) layout = LayoutElement::parse(*text, file, fault);
        });
    }
};

void Package::preloadLayouts() {
    static Worker reader;
    for (const auto& one : m_components) {
        if (one->m_layout || one->m_reader) continue;
        one->m_reader = std::make_shared<PackageComponent::LayoutReader>(one->file);
        // The task shares ownership of the reader, so layout() and unloadAssets() can drop
        // m_reader while the worker is still busy. The worker touches only the reader, never the
        // component, whose members have no lock.
        reader.add([layoutReader = one->m_reader] { layoutReader->readLayout(); });
    }
}

const LayoutElement* PackageComponent::layout() const {
    if (m_layout) return m_layout.get();
    const auto layoutReader = m_reader ? std::exchange(m_reader, nullptr) : std::make_shared<LayoutReader>(file);
    layoutReader->readLayout();
    m_layout = layoutReader->layout;
    if (!m_layout) {
        Log::error("layout: " + layoutReader->fault);
        // An empty element stands in for a layout that failed to load. Callers never get null, and
        // the error isn't logged again until unloadAssets() clears it.
        m_layout = std::make_shared<LayoutElement>();
    }
    return m_layout.get();
}

Package* Package::add(std::string_view path) {
    // Without a slash, rfind() returns npos, and adding 1 wraps it to 0, so the whole path is the
    // name.
    const std::string name(path.substr(path.rfind('/') + 1));
    if (Package* one = byName(name)) return one;

    const std::string folder = "ui/" + name;
    const std::optional<std::string> text = Assets::read(folder + "/package.xml");
    std::string fault = folder + "/package.xml is missing";
    const std::shared_ptr<const LayoutElement> root =
        text ? LayoutElement::parse(*text, folder + "/package.xml", fault) : nullptr;
    if (!root) {
        Log::warningOnce("the UI package " + name + " can't be loaded: " + fault);
        return nullptr;
    }
    for (const LayoutElement& picture : root->children)
        Pictures::registerId(name, root->text("id") + picture.text("id"), picture.text("name"));
    auto package = std::make_unique<Package>();
    package->m_id = root->text("id");
    package->m_name = name;
    for (const std::string& file : Assets::list(folder, "*.xml")) {
        if (file == "package.xml") continue;
        const auto item = std::make_shared<PackageComponent>();
        item->packageId = package->m_id;
        item->package = name;
        // Cuts off ".xml": "MailItem.xml" has 12 characters, of which the first 8 remain.
        item->name = file.substr(0, file.size() - 4);
        item->file = folder + "/" + file;
        package->m_components.push_back(item);
    }
    packageRegistry().packages.push_back(std::move(package));
    return packageRegistry().packages.back().get();
}

Package* Package::byName(std::string_view name) {
    for (const auto& one : packageRegistry().packages)
        if (one->m_name == name) return one.get();
    return nullptr;
}

Package* Package::byId(std::string_view id) {
    for (const auto& one : packageRegistry().packages)
        if (one->m_id == id) return one.get();
    return nullptr;
}

void Package::removeAll() {
    // Components that are still in use elsewhere survive the clearing below, so their layouts are
    // released here first. Pointers to the packages themselves become invalid.
    for (const auto& one : packageRegistry().packages) one->unloadAssets();
    packageRegistry().packages.clear();
}

const PackageComponent* Package::component(std::string_view name) const {
    for (const auto& one : m_components)
        if (one->name == name) return one.get();
    return nullptr;
}

void Package::unloadAssets() {
    Pictures::unloadPackage(m_name);
    for (const auto& one : m_components) {
        one->m_layout = nullptr;
        one->m_reader = nullptr;
        one->m_id.reset();
    }
}

const PackageComponent* Package::componentByUrl(std::string_view url) {
    const std::string_view address = withoutScheme(url);
    if (const size_t slash = address.find('/'); slash != std::string_view::npos) {
        const Package* package = byName(address.substr(0, slash));
        return package ? package->component(address.substr(slash + 1)) : nullptr;
    }
    // An id address has no slash: in "ab12cd34n7ab", the first 8 characters are the package id and
    // "n7ab" is the item id. With 8 or fewer, no item id would be left.
    if (address.size() <= 8) return nullptr;
    const Package* package = byId(address.substr(0, 8));
    if (!package) return nullptr;
    for (const auto& one : package->m_components)
        if (one->id() == address.substr(8)) return one.get();
    return nullptr;
}

// A class set for the address takes precedence. The layout's kind decides if there is none, or if
// its function returns null; an unknown kind gives a plain Component.
static Component* createComponent(const PackageComponent& item) {
    const LayoutElement* root = item.layout();
    Component* made = nullptr;
    if (const auto found = packageRegistry().classes.find(item.url()); found != packageRegistry().classes.end())
        made = found->second();
    if (!made) {
        const std::string kind = root->text("kind");
        if (kind == "button")
            made = new Button;
        else if (kind == "label")
            made = new Label;
        else if (kind == "progressbar")
            made = new ProgressBar;
        else if (kind == "slider")
            made = new Slider;
        else
            made = new Component;
    }
    try {
        made->construct(item);
    } catch (...) {
        // Nobody else owns the object yet, so it must be destroyed here before the exception goes
        // on to the caller.
        made->destroy();
        throw;
    }
    return made;
}

// Searches only packages that are already loaded, whereas createObjectFromUrl() adds a missing one
// if the address contains its name.
Component* Package::createObject(std::string_view package, std::string_view item) {
    const Package* one = byName(package);
    const PackageComponent* found = one ? one->component(item) : nullptr;
    if (!found) {
        Log::warningOnce("there is no UI component " + std::string(package) + "/" + std::string(item));
        return nullptr;
    }
    return createComponent(*found);
}

Widget* Package::createObjectFromUrl(std::string_view url) {
    const std::string_view address = withoutScheme(Pictures::resolveAddress(url));
    const size_t slash = address.find('/');
    // Load the package if necessary, because layouts may use components of any package.
    if (slash != std::string_view::npos && !byName(address.substr(0, slash))) add(address.substr(0, slash));
    // If a component and a picture share a name, the component wins. When add() has failed, both
    // searches find nothing and the warning below is reached.
    if (const PackageComponent* item = componentByUrl(address)) return createComponent(*item);
    if (slash != std::string_view::npos && Pictures::has(address.substr(0, slash), address.substr(slash + 1))) {
        auto* image = new Image;
        image->setPicture(address);
        return image;
    }
    Log::warningOnce("there is no component or picture at the UI address " + std::string(url));
    return nullptr;
}

void Package::setClass(std::string_view url, std::function<Component*()> make) {
    const PackageComponent* item = url.find('/', 5) == std::string_view::npos ? nullptr : componentByUrl(url);
    packageRegistry().classes[item ? item->url() : std::string(url)] = std::move(make);
}

bool Package::setStrings(std::string_view xml) {
    // The old texts go first, so they are lost even if the new XML can't be read.
    packageRegistry().strings.clear();
    if (xml.empty()) return true;
    std::string fault;
    if (!parseStrings(xml, packageRegistry().strings, fault)) {
        Log::error("the translated UI texts can't be read: " + fault);
        return false;
    }
    return true;
}

// Keys have the form package/item/child, such as "Mail/MailItem/n3". The returned pointer is valid
// only until the next setStrings(), which clears the map.
const std::string* Package::translatedText(const PackageComponent& item, std::string_view child) {
    if (packageRegistry().strings.empty()) return nullptr;
    const auto found = packageRegistry().strings.find(item.package + "/" + item.name + "/" + std::string(child));
    return found == packageRegistry().strings.end() ? nullptr : &found->second;
}

}  // namespace engine::ui

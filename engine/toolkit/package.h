#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/ref.h"

namespace engine {
class LayoutElement;
}

namespace engine::ui {

class Component;
class Widget;

// A component in a package: its address and its layout, which is read at the first use. Components that were built from
// it keep it alive, even after the package is removed.
class PackageComponent : public std::enable_shared_from_this<PackageComponent> {
  public:
    std::string packageId, package, name, file;
    // Returns the id within the package, which the first call reads from the layout's first tag.
    const std::string& id() const;
    std::string url() const;  // "ui://" + package id + item id
    const LayoutElement* layout() const;

  private:
    friend class Package;
    struct LayoutReader;
    mutable std::shared_ptr<LayoutReader> m_reader;  // only set if the layout is being read ahead of its use
    mutable std::shared_ptr<const LayoutElement> m_layout;
    mutable std::optional<std::string> m_id;
};

// A folder of component layouts, with a name and an id of 8 characters. The address of a component is
// "ui://package/item", or "ui://" + package id + item id. Code can set the C++ class for an address.
class Package {
  public:
    // Loads a package, unless that has been done before. Folders before the name in `path` are ignored. Returns null,
    // with a message in the log, if there is no such package.
    static Package* add(std::string_view path);
    static Package* byName(std::string_view name);
    static Package* byId(std::string_view id);
    static void removeAll();
    // Reads all layouts of the package on another thread. Call it if components are needed soon.
    void preloadLayouts();

    const std::string& id() const { return m_id; }
    const std::string& name() const { return m_name; }
    const std::vector<std::shared_ptr<PackageComponent>>& components() const { return m_components; }
    const PackageComponent* component(std::string_view name) const;
    // Frees the package's pictures and layouts, which are read again when they are needed.
    void unloadAssets();

    // Returns null if no loaded package has this component.
    static const PackageComponent* componentByUrl(std::string_view url);

    // Returns null, with a message in the log, if there is no such component.
    static Component* createObject(std::string_view package, std::string_view item);
    // Creates a component, or an image if the address is that of a picture.
    static Widget* createObjectFromUrl(std::string_view url);

    // Sets the C++ class of the component at an address. It replaces a class that was set before.
    static void setClass(std::string_view url, std::function<Component*()> make);

    // Sets the translated texts (docs/ui-packages.md) of components that are created from now on. An empty text removes
    // all translations. Returns false if the XML isn't well-formed.
    static bool setStrings(std::string_view xml);
    static const std::string* translatedText(const PackageComponent& item, std::string_view child);

  private:
    std::string m_id, m_name;
    std::vector<std::shared_ptr<PackageComponent>> m_components;
};

}  // namespace engine::ui

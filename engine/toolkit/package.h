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
class Package;
class Widget;

// One component of a package: its address and its layout, read when first used.
class PackageItem {
  public:
    Package* package = nullptr;
    std::string name, file;
    // Stands in the layout's first tag, which is read when somebody asks.
    const std::string& id() const;
    std::string url() const;  // "ui://" + package id + item id
    const LayoutElement* layout() const;

  private:
    friend class Package;
    struct Reading;
    mutable std::shared_ptr<Reading> m_reading;  // ahead of its use
    mutable std::shared_ptr<const LayoutElement> m_layout;
    mutable std::optional<std::string> m_id;
};

// A folder of component layouts with an 8-character id and a name, and the table from addresses to classes. Addresses
// are "ui://" + package id + item id, or "ui://package/item".
class Package {
  public:
    // A known one is returned as it is. `path` may carry folders before the name. Null, with a line in the log, when
    // the content has no such package.
    static Package* add(std::string_view path);
    static Package* byName(std::string_view name);
    static Package* byId(std::string_view id);
    static void removeAll();
    // Reads its layouts on another thread, for what is built soon.
    void prepare();

    const std::string& id() const { return m_id; }
    const std::string& name() const { return m_name; }
    const std::vector<std::unique_ptr<PackageItem>>& items() const { return m_items; }
    const PackageItem* item(std::string_view name) const;
    // Frees pictures and layouts; the package stays known and reads them again when used.
    void unloadAssets();

    // Null when no known package has it.
    static const PackageItem* itemByUrl(std::string_view url);

    // Null, with a line in the log, when there is no such component.
    static Component* createObject(std::string_view package, std::string_view item);
    // A component, or an image where the address names a picture.
    static Widget* createObjectFromUrl(std::string_view url);

    // The class for an address; the later registration wins and holds wherever the item is built.
    static void setClass(std::string_view url, std::function<Component*()> make);

    // Translated texts (docs/ui-packages.md) for what is built afterwards; an empty source takes them away.
    static bool setStrings(std::string_view xml);
    static const std::string* translated(const PackageItem& item, std::string_view child);

  private:
    std::string m_id, m_name, m_folder;
    std::vector<std::unique_ptr<PackageItem>> m_items;
    std::vector<std::unique_ptr<PackageItem>> m_gone;  // whose files are gone, while components may still need them
};

}  // namespace engine::ui

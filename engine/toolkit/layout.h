#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "engine/base/math.h"

namespace engine {

// An element of a layout file (docs/ui-packages.md) with the line it stands on, so that a fault can be found.
class LayoutElement {
  public:
    std::string tag;
    // All layouts share their words, since most say the same again and again.
    std::vector<std::pair<const std::string&, const std::string&>> attributes;
    std::vector<LayoutElement> children;
    std::string_view file;
    int line = 0;
    // What its reader made of it, for the next one that is built from it.
    mutable std::shared_ptr<const void> read;

    // Null, with file and line in `fault`, when the text isn't well formed.
    static std::shared_ptr<const LayoutElement> parse(std::string_view xml, const std::string& file,
                                                      std::string& fault);

    // Says in the log what is wrong with it, and where it stands.
    void fault(const std::string& text) const;
    const std::string* find(std::string_view name) const;
    bool has(std::string_view name) const { return find(name) != nullptr; }
    std::string text(std::string_view name, std::string_view fallback = {}) const;
    float number(std::string_view name, float fallback = 0) const;
    bool yes(std::string_view name, bool fallback = false) const;
    std::vector<float> numbers(std::string_view name) const;
    Vec2 pair(std::string_view name, Vec2 fallback = {}) const;
    Color color(std::string_view name, Color fallback = {}) const;
};

Color parseColor(std::string_view text, Color fallback = {});
// Translated texts by the address of the child they belong to; false, with file and line in `fault`, when broken.
bool parseStrings(std::string_view xml, std::unordered_map<std::string, std::string>& texts, std::string& fault);

}  // namespace engine

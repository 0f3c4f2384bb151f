#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "engine/base/math.h"

namespace engine {

// An element of a layout file (docs/ui-packages.md). It knows its file and line for error messages.
class LayoutElement {
  public:
    std::string tag;
    // All layouts share these strings, because most of them occur again and again.
    std::vector<std::pair<const std::string&, const std::string&>> attributes;
    std::vector<LayoutElement> children;
    std::string_view file;
    int line = 0;
    // Holds what other code has read from this element. The next component with this layout reuses it.
    mutable std::shared_ptr<const void> cachedResult;

    // Returns null if the text isn't well-formed XML. `fault` then describes the error, with file and line.
    static std::shared_ptr<const LayoutElement> parse(std::string_view xml, const std::string& file,
                                                      std::string& fault);

    // Logs an error in this element, with its file and line.
    void logError(const std::string& text) const;
    const std::string* find(std::string_view name) const;
    bool has(std::string_view name) const { return find(name) != nullptr; }
    std::string text(std::string_view name, std::string_view fallback = {}) const;
    float number(std::string_view name, float fallback = 0) const;
    bool flag(std::string_view name, bool fallback = false) const;
    std::vector<float> numbers(std::string_view name) const;
    Vec2 pair(std::string_view name, Vec2 fallback = {}) const;
    Color color(std::string_view name, Color fallback = {}) const;
    // Reads the width and the colour of a line, such as "4, #1f3263". Doesn't change what the layout leaves out.
    void readLine(std::string_view name, float& width, Color& color) const;
    // Reads `align` and `valign`: 0 is left or top, 0.5 the middle, and 1 right or bottom.
    Vec2 alignment(Vec2 fallback = {}) const;
};

Color parseColor(std::string_view text, Color fallback = {});
// Reads a pair of numbers, such as "10,20". A single number counts for both.
Vec2 parsePair(const std::string& text);
// Reads translated texts into `texts`, by the widget they belong to ("MsgBoxUI/AdBox/n24"). Returns false if the XML
// isn't well-formed; `fault` then describes the error, with its line.
bool parseStrings(std::string_view xml, std::unordered_map<std::string, std::string>& texts, std::string& fault);

}  // namespace engine

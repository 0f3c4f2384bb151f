/*
 * Reads XML layouts into trees of LayoutElement and converts their attributes to numbers, flags,
 * pairs and colours. parse() loads the XML, expands shorthand in the document and then copies it
 * with readElement(), after which the XML document is no longer needed. Attributes stay strings in
 * the tree; the typed getters look them up with find() and convert them at each call, using a
 * fallback for what is missing. parseStrings() is a separate path that loads translated texts into
 * a map.
 */
#include "engine/toolkit/layout.h"

#include <algorithm>
#include <cstdlib>
#include <iterator>
#include <mutex>
#include <pugixml.hpp>
#include <unordered_set>
#include <utility>

#include "engine/base/log.h"
#include "engine/base/split.h"
#include "engine/toolkit/shorthand.h"

namespace engine {

namespace {

// Finds the line numbers of offsets in a text. Each offset must be at least as large as the previous one.
struct LineCounter {
    std::string_view text;
    size_t offset = 0;
    int line = 1;

    int lineOf(std::ptrdiff_t place) {
        const size_t end = std::min(text.size(), static_cast<size_t>(std::max<std::ptrdiff_t>(place, 0)));
        line += static_cast<int>(std::count(text.begin() + static_cast<std::ptrdiff_t>(offset),
                                            text.begin() + static_cast<std::ptrdiff_t>(std::max(offset, end)), '\n'));
        offset = std::max(offset, end);
        return line;
    }
};

// Returns the copy of a string that all layouts share. Locks a mutex, because several threads read layouts.
const std::string& sharedString(std::string word) {
    static std::mutex mutex;
    // The set is never freed and nothing is erased from it, so references to its strings stay
    // valid until the program ends, also when the set grows. Layout elements rely on this, as they
    // store only references and views.
    static auto* words = new std::unordered_set<std::string>;
    const std::lock_guard<std::mutex> lock(mutex);
    return *words->insert(std::move(word)).first;
}

void readElement(const pugi::xml_node& node, LayoutElement& element, std::string_view file, LineCounter& lines) {
    element.tag = node.name();
    element.file = file;
    element.line = lines.lineOf(node.offset_debug());
    const auto count = [](const auto& some) { return static_cast<size_t>(std::distance(some.begin(), some.end())); };
    element.attributes.reserve(count(node.attributes()));
    for (const pugi::xml_attribute attribute : node.attributes())
        element.attributes.emplace_back(sharedString(attribute.name()), sharedString(attribute.value()));
    element.children.reserve(count(node.children()));
    for (const pugi::xml_node child : node.children()) {
        if (child.type() != pugi::node_element) continue;
        // The recursion visits elements in document order, as LineCounter requires. It adds only
        // to the child's own vectors, so the reference to the new child stays valid.
        readElement(child, element.children.emplace_back(), file, lines);
    }
}

// Reads a number and moves `at` behind it. Returns 0 if there is none, as in "-" or "".
float readNumber(const char*& at) {
    char* end = nullptr;
    const float value = std::strtof(at, &end);
    // Without a number, strtof() sets `end` to the start, so `at` doesn't move. Callers must skip
    // to the next comma themselves or they would never get on.
    at = end;
    return value;
}

}  // namespace

std::shared_ptr<const LayoutElement> LayoutElement::parse(std::string_view xml, const std::string& file,
                                                          std::string& fault) {
    pugi::xml_document document;
    const pugi::xml_parse_result result = document.load_buffer(xml.data(), xml.size());
    LineCounter lines{xml};
    if (!result || !document.document_element()) {
        fault = file + ":" + std::to_string(lines.lineOf(result.offset)) + ": " +
                (result ? "the file has no element" : result.description());
        return nullptr;
    }
    // This has to happen before readElement(), which copies the nodes as they are at that moment.
    expandShorthand(document.document_element());
    auto root = std::make_shared<LayoutElement>();
    // Elements keep only a view of the file name, so it must point to the shared copy and not to
    // the caller's string.
    readElement(document.document_element(), *root, sharedString(file), lines);
    return root;
}

void LayoutElement::logError(const std::string& text) const {
    Log::error("layout: " + std::string(file) + ":" + std::to_string(line) + ": " + text);
}

// Returns the first match if a name occurs twice, or null if there is none. The pointer leads to a
// shared string, so it may outlive the element.
const std::string* LayoutElement::find(std::string_view name) const {
    for (const auto& [key, value] : attributes)
        if (key == name) return &value;
    return nullptr;
}

std::string LayoutElement::text(std::string_view name, std::string_view fallback) const {
    const std::string* value = find(name);
    // An empty attribute counts as present here and gives an empty string, whereas number(),
    // flag() and pair() use the fallback for it.
    return value ? *value : std::string(fallback);
}

float LayoutElement::number(std::string_view name, float fallback) const {
    const std::string* value = find(name);
    // A value that doesn't begin with a number gives 0, not the fallback; "12px" gives 12.
    return value && !value->empty() ? std::strtof(value->c_str(), nullptr) : fallback;
}

bool LayoutElement::flag(std::string_view name, bool fallback) const {
    const std::string* value = find(name);
    // Any other word than "yes" means false, even if the fallback is true.
    return value && !value->empty() ? *value == "yes" : fallback;
}

std::vector<float> LayoutElement::numbers(std::string_view name) const {
    std::vector<float> result;
    const std::string* value = find(name);
    if (!value) return result;
    for (const char* at = value->c_str(); *at;) {
        // An empty place between commas counts as 0, but nothing is added after a final comma:
        // "4,,6" gives 4, 0, 6 and "4," gives only 4.
        result.push_back(readNumber(at));
        while (*at && *at != ',') ++at;
        if (*at) ++at;
    }
    return result;
}

Vec2 LayoutElement::pair(std::string_view name, Vec2 fallback) const {
    const std::string* value = find(name);
    return value && !value->empty() ? parsePair(*value) : fallback;
}

Vec2 parsePair(const std::string& text) {
    const char* at = text.c_str();
    Vec2 result;
    result.x = readNumber(at);
    while (*at && *at != ',') ++at;
    // "10" gives 10 and 10, but "10," gives 10 and 0, because the comma announces a second number.
    result.y = *at ? readNumber(++at) : result.x;
    return result;
}

Color LayoutElement::color(std::string_view name, Color fallback) const {
    const std::string* value = find(name);
    return value ? parseColor(*value, fallback) : fallback;
}

void LayoutElement::readLine(std::string_view name, float& width, Color& color) const {
    const std::vector<std::string> parts = splitText(text(name), ',');
    if (!parts.empty()) width = std::strtof(parts[0].c_str(), nullptr);
    // Passing the current colour as the fallback leaves it unchanged if the second part isn't a
    // valid colour.
    if (parts.size() > 1) color = parseColor(parts[1], color);
}

Vec2 LayoutElement::alignment(Vec2 fallback) const {
    const auto fraction = [this](std::string_view name, float otherwise) {
        const std::string word = text(name);
        return word == "left" || word == "top"        ? 0
               : word == "center" || word == "middle" ? 0.5f
               : word == "right" || word == "bottom"  ? 1
                                                      : otherwise;
    };
    return {fraction("align", fallback.x), fraction("valign", fallback.y)};
}

bool parseStrings(std::string_view xml, std::unordered_map<std::string, std::string>& texts, std::string& fault) {
    pugi::xml_document document;
    const pugi::xml_parse_result result = document.load_buffer(xml.data(), xml.size());
    if (!result) {
        fault = "line " + std::to_string(LineCounter{xml}.lineOf(result.offset)) + ": " + result.description();
        return false;
    }
    // Reads only direct children of the root. Entries already in the map stay unless a text has
    // the same key; then the later one replaces them.
    for (const pugi::xml_node node : document.document_element().children("text"))
        texts[node.attribute("of").value()] = node.text().get();
    return true;
}

Color parseColor(std::string_view text, Color fallback) {
    while (!text.empty() && text.front() == ' ') text.remove_prefix(1);
    while (!text.empty() && text.back() == ' ') text.remove_suffix(1);
    // Accepts only "#rrggbb" and "#rrggbbaa", so at most eight digits follow, which just fit into
    // 32 bits.
    if (text.empty() || text[0] != '#' || (text.size() != 7 && text.size() != 9)) return fallback;
    uint32_t value = 0;
    for (const char c : text.substr(1)) {
        const int digit = c >= '0' && c <= '9'   ? c - '0'
                          : c >= 'a' && c <= 'f' ? c - 'a' + 10
                          : c >= 'A' && c <= 'F' ? c - 'A' + 10
                                                 : -1;
        if (digit < 0) return fallback;
        value = value * 16 + static_cast<uint32_t>(digit);
    }
    // The last two of eight digits are the opacity: "#1f326380" splits into 0x1f3263 and 0x80,
    // which is 128 / 255 or about 0.5.
    return text.size() == 9 ? Color::rgb(value >> 8, static_cast<float>(value & 255) / 255.f) : Color::rgb(value);
}

}  // namespace engine

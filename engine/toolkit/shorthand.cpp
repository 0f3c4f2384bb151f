/*
 * Replaces the <frame> and <unused> children of a component with the ordinary elements they stand
 * for. A frame fills a template with values computed from its attributes, and <unused> turns lists
 * of names into invisible elements. The new elements go directly before the line, which is removed
 * afterwards, so they take its place in the order. Only direct children are expanded.
 */
#include "engine/toolkit/shorthand.h"

#include <cmath>
#include <cstdio>
#include <iterator>
#include <map>
#include <string>
#include <utility>
#include <vector>

#include "engine/base/split.h"

namespace engine {

namespace {

using Values = std::map<std::string, std::string>;

// The elements that replace <frame>. The names in braces are replaced by the values of frameValues().
constexpr const char* frameTemplate = R"(
<graph name="{cover}" size="{screen}" fill="#141c38b0" relate="parent: width, height"/>
<loader name="{panel}" at="{x},{y}" size="{width},{height}" url="ui://common/panel" fit="stretch" relate="{relate}"
        touchable="{touchable}" group="{body}" on="{on}"/>
<loader name="{awning}" at="{awningX},{awningY}" size="{awningWidth},150" url="ui://common/awning" fit="stretch"
        touchable="{touchable}" group="{head}" on="{on}"/>
<loader name="{sign}" at="{signX},{signY}" size="{signWidth},116" url="ui://common/header" fit="stretch"
        touchable="{touchable}" group="{head}" on="{on}"/>
<text name="{text}" at="{textX},{textY}" size="{textWidth},90" font-size="52" color="#ffffff" outline="4, #1f3263"
      align="center" valign="middle" single-line="yes" text="{title}" template="{template}" group="{head}" on="{on}"/>
<button name="{close}" at="{closeX},{closeY}" component="{button}" group="{head}" on="{on}"/>
)";

// Replaces each {name} with its value: "{x},{y}" with 10 and 20 gives "10,20". The search goes on
// after the inserted value, so braces in a title stay as they are. A name without a value makes
// at() throw.
std::string fillPlaceholders(std::string text, const Values& values) {
    for (size_t at = text.find('{'); at != std::string::npos; at = text.find('{', at)) {
        const std::string& word = values.at(text.substr(at + 1, text.find('}', at) - at - 1));
        text.replace(at, text.find('}', at) + 1 - at, word);
        at += word.size();
    }
    return text;
}

Values frameValues(pugi::xml_node line) {
    Values values = {{"relate", ""},   {"on", ""},           {"title", ""},
                     {"template", ""}, {"touchable", "yes"}, {"button", "MsgBoxUI/closebtn_1"}};
    // Attributes override the defaults above. The values computed below override attributes of the
    // same name.
    for (const pugi::xml_attribute one : line.attributes()) values[one.name()] = one.value();
    values["screen"] = line.parent().attribute("size").value();
    const std::vector<std::string> names = splitText(values["names"], ','), groups = splitText(values["group"], ',');
    const char* const parts[] = {"cover", "panel", "awning", "sign", "text", "close"};
    const char* const plain[] = {"cover", "panel", "awning", "sign", "title", "closeBtn"};
    // Names are assigned in this order, and the rest get the plain ones: "bg,box" names the cover
    // and the panel, and the awning stays "awning".
    for (size_t i = 0; i < std::size(parts); ++i) values[parts[i]] = i < names.size() ? names[i] : plain[i];
    // A single group takes both the panel and the head. With two, the panel goes into the first
    // and the head into the last.
    values["body"] = groups.empty() ? "" : groups.front();
    values["head"] = groups.empty() ? "" : groups.back();

    float x = 0, y = 0, width = 0, height = 0;
    // Numbers that are missing or can't be read stay 0.
    std::sscanf(values["at"].c_str(), "%f,%f", &x, &y);
    std::sscanf(values["size"].c_str(), "%f,%f", &width, &height);
    // Read from the line, because values["sign"] now holds the element's name and not this width.
    // With x = 90 and width = 900, a sign of 580 starts at 250.
    const float sign = line.attribute("sign").as_float(580), signX = x + (width - sign) / 2;
    // In a wide window, the close button is further inside, away from the screen's edge.
    const float closeX = x + width - 74 - (width - 900) * 0.15f;
    // A panel at 90,300 with a width of 900 gets an awning at 60,234 with a width of 960, and a
    // close button at 916,230.
    const std::pair<const char*, float> places[] = {
        {"x", x},
        {"y", y},
        {"width", width},
        {"height", height},
        {"awningX", x - 30},
        {"awningY", y - 66},
        {"awningWidth", width + 60},
        {"signX", signX},
        {"signY", y - 100},
        {"signWidth", sign},
        {"textX", signX + 30},
        {"textY", y - 98},
        {"textWidth", sign - 60},
        {"closeX", closeX},
        {"closeY", y - 70},
    };
    for (const auto& [key, value] : places) values[key] = std::to_string(std::lrint(value));
    return values;
}

void expandFrame(pugi::xml_node line) {
    const Values values = frameValues(line);
    pugi::xml_document parts;
    // Parsed before the values are filled in, so that a title with quotes, & or < can't break the
    // XML.
    parts.load_string(frameTemplate);
    for (pugi::xml_node part : parts.children()) {
        for (pugi::xml_attribute one : part.attributes()) one = fillPlaceholders(one.value(), values).c_str();
        // The name "-" leaves a part out: names="-,box" makes a frame without a cover.
        if (part.attribute("name").value() != std::string("-")) line.parent().insert_copy_before(part, line);
    }
}

void expandUnused(pugi::xml_node line) {
    const struct {
        const char *list, *tag, *component;
    } kinds[] = {
        {"images", "image", nullptr},
        {"loaders", "loader", nullptr},
        {"texts", "text", nullptr},
        {"richtexts", "richtext", nullptr},
        {"graphs", "graph", nullptr},
        {"groups", "group", nullptr},
        {"parts", "component", "common/PlainPart"},
        {"buttons", "button", "common/PlainButton"},
        {"labels", "label", "common/PlainLabel"},
    };
    // The elements follow the order of this table, not that of the attributes: buttons="c"
    // images="a,b" gives the images a and b, then the button c.
    for (const auto& [list, tag, component] : kinds)
        for (const std::string& name : splitText(line.attribute(list).value(), ',')) {
            pugi::xml_node part = line.parent().insert_child_before(tag, line);
            part.append_attribute("name") = name.c_str();
            part.append_attribute("visible") = "no";
            if (component) part.append_attribute("component") = component;
        }
}

}  // namespace

void expandShorthand(pugi::xml_node component) {
    for (pugi::xml_node line = component.first_child(); line;) {
        // Taken first, because the line may be removed below. Elements inserted before the line
        // aren't visited again.
        const pugi::xml_node next = line.next_sibling();
        const std::string tag = line.name();
        if (tag == "frame") expandFrame(line);
        if (tag == "unused") expandUnused(line);
        // Removed only now, because the expansion reads its attributes and inserts before it.
        if (tag == "frame" || tag == "unused") component.remove_child(line);
        line = next;
    }
}

}  // namespace engine

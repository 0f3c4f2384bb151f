#include <algorithm>
#include <cctype>
#include <pugixml.hpp>
#include <set>
#include <string>

#include "tools/source_dir.h"
#include "tools/uigen/layouts.h"

#include <gtest/gtest.h>

namespace {

// Returns the names in placeholders such as {name=default}.
std::set<std::string> placeholderNames(const std::string& text) {
    std::set<std::string> names;
    for (size_t at = text.find('{'); at != std::string::npos; at = text.find('{', at + 1))
        names.insert(text.substr(at + 1, text.find_first_of("=}", at) - at - 1));
    return names;
}

bool hasLetters(const std::string& text) {
    return std::ranges::any_of(text, [](unsigned char c) { return std::isalpha(c); });
}

}  // namespace

// Finds untranslated texts, translations that have lost a placeholder, and translations of texts that don't exist.
TEST(UiStrings, EveryTextIsTranslated) {
    Layouts layouts;
    layouts.read(sourceDir() + "/content/ui");
    ASSERT_TRUE(layouts.faults.empty()) << layouts.faults[0];
    for (const std::string language : {"CN", "TW"}) {
        const std::string file = sourceDir() + "/content/texts/" + language + "_ui_string.xml";
        pugi::xml_document document;
        ASSERT_TRUE(document.load_file(file.c_str())) << file;
        std::map<std::string, std::string> translated;
        for (const pugi::xml_node text : document.document_element().children("text")) {
            const std::string of = text.attribute("of").value();
            EXPECT_TRUE(translated.emplace(of, text.text().get()).second)
                << file << ": " << of << " stands there twice";
        }
        ASSERT_FALSE(translated.empty()) << file;

        std::set<std::string> children;
        std::string missing;  // as lines for the file
        for (const auto& [name, package] : layouts.packages)
            for (const auto& [item, layout] : package.items)
                for (const pugi::xml_node child : layout.root.children()) {
                    const std::string tag = child.name();
                    if (tag == "controller" || tag == "transition") continue;
                    const std::string address = name + "/" + item + "/" + child.attribute("name").value();
                    children.insert(address);
                    const std::string english = child.attribute(tag == "input" ? "prompt" : "text").value();
                    if (!hasLetters(english)) continue;
                    const auto found = translated.find(address);
                    if (found == translated.end())
                        missing += "  <text of=\"" + address + "\">" + english + "</text>\n";
                    else
                        EXPECT_EQ(placeholderNames(found->second), placeholderNames(english))
                            << file << ": " << address;
                }
        EXPECT_TRUE(missing.empty()) << "these lines aren't in " << file << " yet:\n" << missing;
        for (const auto& [address, text] : translated)
            EXPECT_TRUE(children.contains(address)) << file << ": there is no " << address;
    }
}

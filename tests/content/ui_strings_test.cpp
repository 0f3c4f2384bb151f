/*
 * Compares the English texts in the layouts of content/ui with their CN and TW translations.
 * Addresses of the form package/item/child link the two sides. The first test walks the layouts,
 * looks up each address among the translations, and then checks the opposite direction. The second
 * starts from the translations, finds the English text of each, and compares the number words in
 * both with the rules table.
 */
#include <algorithm>
#include <cctype>
#include <fstream>
#include <pugixml.hpp>
#include <regex>
#include <set>
#include <sstream>
#include <string>
#include <vector>

#include "tests/numbers_in.h"
#include "tools/source_dir.h"
#include "tools/uigen/layouts.h"

#include <gtest/gtest.h>

namespace {

// Returns the names in placeholders such as {name=default}.
std::set<std::string> placeholderNames(const std::string& text) {
    std::set<std::string> names;
    // A name ends at '=' or '}': in "{count=3}" the brace is at 0 and the '=' at 6, so the five
    // characters between them are taken. If neither follows, the rest of the text counts as the
    // name.
    for (size_t at = text.find('{'); at != std::string::npos; at = text.find('{', at + 1))
        names.insert(text.substr(at + 1, text.find_first_of("=}", at) - at - 1));
    return names;
}

// Works in one direction only: the translation may contain further numbers, and a number that the
// text repeats needs to occur there just once.
bool hasAllNumbersOf(const std::string& text, const std::string& translation) {
    const std::vector<int> translated = numbersIn(translation);
    return std::ranges::all_of(numbersIn(text), [&](int one) { return std::ranges::count(translated, one) > 0; });
}

bool hasLetters(const std::string& text) {
    // The parameter must be unsigned: isalpha is undefined for negative values, which bytes of
    // UTF-8 characters have where char is signed.
    return std::ranges::any_of(text, [](unsigned char c) { return std::isalpha(c); });
}

}  // namespace

// Finds untranslated texts, translations that have lost a placeholder or a number, and translations of texts that don't
// exist.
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
            // On a duplicate, emplace keeps the first translation and returns false, so the test
            // fails but still checks the rest.
            EXPECT_TRUE(translated.emplace(of, text.text().get()).second)
                << file << ": " << of << " stands there twice";
        }
        ASSERT_FALSE(translated.empty()) << file;

        // Holds the addresses of children without a text too, for the check in the opposite
        // direction below.
        std::set<std::string> children;
        std::string missing;  // as lines for the file
        for (const auto& [name, package] : layouts.packages)
            for (const auto& [item, layout] : package.items)
                for (const pugi::xml_node child : layout.root.children()) {
                    const std::string tag = child.name();
                    // These describe behaviour and show no text. As they aren't in the set, a
                    // translation with such an address is reported.
                    if (tag == "controller" || tag == "transition") continue;
                    const std::string address = name + "/" + item + "/" + child.attribute("name").value();
                    children.insert(address);
                    const std::string english = child.attribute(tag == "input" ? "prompt" : "text").value();
                    // Texts of digits or signs alone need no translation, but may have one,
                    // because their address is already in the set.
                    if (!hasLetters(english)) continue;
                    const auto found = translated.find(address);
                    // Missing texts are collected, so that one failure lists them all in the form
                    // in which the file needs them.
                    if (found == translated.end())
                        missing += "  <text of=\"" + address + "\">" + english + "</text>\n";
                    else {
                        // Compares sets of names, so a translation may reorder or repeat
                        // placeholders and change their defaults.
                        EXPECT_EQ(placeholderNames(found->second), placeholderNames(english))
                            << file << ": " << address;
                        EXPECT_TRUE(hasAllNumbersOf(english, found->second))
                            << file << ": " << address << " has other numbers than \"" << english << "\"";
                    }
                }
        EXPECT_TRUE(missing.empty()) << "these lines aren't in " << file << " yet:\n" << missing;
        for (const auto& [address, text] : translated)
            EXPECT_TRUE(children.contains(address)) << file << ": there is no " << address;
    }
}

// Some texts write the number of losses as a word. It must be the number in the rules.
TEST(UiStrings, ChallengesEndAfterTheNumberOfLossesInTheirTexts) {
    // The index is the number that the word stands for. The translated words below must keep the
    // same order.
    constexpr const char* numbers[] = {"no", "one", "two", "three", "four", "five"};
    constexpr struct {
        const char *language, *words[std::size(numbers)];
    } translations[] = {{"CN", {"零", "一", "两", "三", "四", "五"}}, {"TW", {"零", "一", "兩", "三", "四", "五"}}};
    std::stringstream rules;
    rules << std::ifstream(sourceDir() + "/content/tables/worldpar_mobile.csv").rdbuf();
    // The lambda keeps its own copy of the table, because the match points into the text that was
    // searched.
    const auto parameter = [&, text = rules.str()](const std::string& id) {
        std::smatch found;
        // The line break and the comma enclose the whole id, so 59 doesn't match 159: "\n59,3,"
        // gives 3. An id that is missing or whose value isn't a single digit gives 0.
        return std::regex_search(text, found, std::regex("\n" + id + ",(\\d),")) ? std::stoul(found[1]) : 0;
    };
    const size_t losses = parameter("59");  // in the challenge
    // The number is an index into the word lists below, so the test can't go on with a larger one.
    ASSERT_LT(losses, std::size(numbers));
    EXPECT_EQ(parameter("71"), losses) << "the final challenge has the same texts";
    EXPECT_EQ(parameter("50323"), losses) << "the timed modes have the same texts";

    Layouts layouts;
    layouts.read(sourceDir() + "/content/ui");
    int texts = 0;
    for (const auto& [language, translatedNumbers] : translations) {
        pugi::xml_document document;
        const std::string file = sourceDir() + "/content/texts/" + language + "_ui_string.xml";
        ASSERT_TRUE(document.load_file(file.c_str())) << file;
        for (const pugi::xml_node text : document.document_element().children("text")) {
            const std::string address = text.attribute("of").value(), translated = text.text().get();
            // The last slash separates the child from its layout: "Pack/item/child" becomes
            // "Pack/item" and "child".
            const size_t slash = address.rfind('/');
            const Layout* layout = layouts.find(address.substr(0, slash));
            if (!layout) continue;
            const std::string english = layout->root.find_child_by_attribute("name", address.substr(slash + 1).c_str())
                                            .attribute("text")
                                            .value();
            // Selects texts with a word before "losses", such as "three losses"; "3 losses" isn't
            // checked here.
            if (!std::regex_search(english, std::regex("[a-z] losses"))) continue;
            ++texts;
            const std::regex number(std::string("\\b") + numbers[losses] + " losses", std::regex::icase);
            EXPECT_TRUE(std::regex_search(english, number)) << english;
            EXPECT_NE(translated.find(translatedNumbers[losses]), std::string::npos) << translated;
        }
    }
    // Without this, the test would pass without checking anything if the wording or the addresses
    // changed.
    EXPECT_GT(texts, 0);
}

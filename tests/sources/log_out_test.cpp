// A log-out must leave no data of the player in the client's models.
#include <gtest/gtest.h>

#include <regex>

#include "tests/sources/sources.h"

namespace {

// Returns the data members that a line of a class declares. Methods, types, events and static members don't count.
std::vector<std::string> membersIn(std::string line) {
    static const std::regex noMember("^    (static|using|friend|return|enum|struct|virtual|engine::Event)\\b"),
        comment(" *//.*"), brackets("<[^<>]*>"), value("( = [^,;]+|\\{[^}]*\\})"), member("(\\w+)(?=[,;])");
    line = std::regex_replace(line, comment, "");
    if (!line.starts_with("    ") || line.starts_with("     ") || !line.ends_with(";")) return {};
    if (std::regex_search(line, noMember)) return {};
    for (int depth = 0; depth < 3; ++depth) line = std::regex_replace(line, brackets, "");
    line = std::regex_replace(line, value, "");
    if (line.find('(') != std::string::npos) return {};
    std::vector<std::string> names;
    for (std::sregex_iterator one(line.begin(), line.end(), member), end; one != end; ++one) names.push_back((*one)[1]);
    return names;
}

// Returns the body of Forget(), which is either in the class or in a source file.
std::string bodyOfForget(const std::vector<Source>& sources, const std::string& model, const std::string& declared) {
    if (declared.find('{') != std::string::npos) return declared;
    std::string body;
    for (const Source& source : sources)
        for (size_t i = 0; i < source.lines.size(); ++i)
            if (source.lines[i].starts_with("void " + model + "::Forget() {"))
                for (++i; i < source.lines.size() && source.lines[i] != "}"; ++i) body += source.lines[i] + "\n";
    return body;
}

TEST(Models, ResetEveryMemberInForget) {
    const std::vector<Source> sources = sourcesIn("client");
    const std::regex begins("^class (\\w+) : .*IModleProx");
    int models = 0;
    for (const Source& source : sources) {
        std::smatch found;
        for (size_t i = 0; i < source.lines.size(); ++i) {
            if (!std::regex_search(source.lines[i], found, begins)) continue;
            const std::string model = found[1];
            std::vector<std::string> members;
            std::string declared;
            for (++i; i < source.lines.size() && source.lines[i] != "};"; ++i) {
                if (source.lines[i].find(" Forget()") != std::string::npos) {
                    declared = source.lines[i];
                    while (declared.ends_with('{') ||
                           (declared.ends_with(';') && source.lines[i].starts_with("        ")))
                        declared += source.lines[++i];
                }
                for (const std::string& name : membersIn(source.lines[i])) members.push_back(name);
            }
            ++models;
            if (declared.find("{}  // ") != std::string::npos) continue;
            const std::string body = bodyOfForget(sources, model, declared);
            if (body.find("*this = " + model + "();") != std::string::npos) continue;
            for (const std::string& name : members)
                EXPECT_TRUE(std::regex_search(body, std::regex("\\b" + name + "\\b")))
                    << source.path << ": " << model << " keeps " << name << " over a log-out";
        }
    }
    EXPECT_GT(models, 20);
}

}  // namespace

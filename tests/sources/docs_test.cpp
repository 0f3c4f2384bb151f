// Code that the docs quote must be the same as in the sources.
#include <gtest/gtest.h>

#include "tests/sources/sources.h"

namespace {

// Checks code blocks that name their file, as in "// client/social/mail_view.cpp". A line "..." stands for omitted
// lines.
TEST(Docs, CodeBlocksMatchTheSources) {
    int quoted = 0;
    for (const auto& page : std::filesystem::directory_iterator(sourceDir() + "/docs")) {
        std::ifstream text(page.path());
        bool isCode = false;
        std::string quotedFile;
        std::vector<std::string> source;
        auto at = source.begin();
        for (std::string line; std::getline(text, line);) {
            if (line.starts_with("```")) isCode = line == "```cpp", source.clear();
            const std::string file = sourceDir() + "/" + line.substr(std::min<size_t>(3, line.size()));
            if (isCode && line.starts_with("// ") && std::filesystem::is_regular_file(file)) {
                source.clear();
                quotedFile = line.substr(3);
                std::ifstream code(file);
                for (std::string one; std::getline(code, one);) source.push_back(one);
                at = source.begin();
                continue;
            }
            if (!isCode || source.empty() || line.empty() || line == "...") continue;
            const auto found = std::find(at, source.end(), line);
            if (found == source.end()) {
                ADD_FAILURE() << "docs/" << page.path().filename().string() << " quotes " << quotedFile
                              << ", but this line isn't in that file, or not at this place:\n"
                              << line
                              << "\nCorrect the page. But if the file is the page's example, and you have changed it, "
                              << "leave the page as it is, and rename your file.";
                source.clear();  // one message for each code block is enough
                continue;
            }
            at = found + 1;
            ++quoted;
        }
    }
    EXPECT_GT(quoted, 10);
}

}  // namespace

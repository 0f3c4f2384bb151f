// Tests tools/compile, which runs the compiler through a cache.
#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <string>

#include "tools/source_dir.h"

namespace {

TEST(Compile, AHeaderWithAnotherCommentIsPrecompiledAgain) {
    // The process id keeps simultaneous runs apart. The space in the name checks that the tool
    // copes with such paths.
    const std::filesystem::path folder = testing::TempDir() + "compile " + std::to_string(getpid());
    std::filesystem::create_directories(folder);
    // The stream is a temporary object, so the file is written and closed before the compiler
    // starts.
    const auto write = [&](const std::string& name, const std::string& text) { std::ofstream(folder / name) << text; };
    const auto compiles = [&](const std::string& arguments) {
        const std::string command =
            "cd '" + folder.string() + "' && '" + sourceDir() + "/tools/compile' c++ " + arguments;
        return std::system(command.c_str()) == 0;
    };
    write("all.h", "#include \"one.h\"\n");
    for (const std::string name : {"first", "second"}) {
        const std::string unique = name + std::to_string(getpid());  // not in the compiler's cache yet
        // Only the comment differs between the two rounds. A cache that ignores comments would
        // return the first precompiled header, though one.h has changed since, and the compiler
        // may then reject it or read One twice.
        write("one.h", "#pragma once\n// " + unique + "\nstruct One {};\n");
        write("main.cpp", "#include \"one.h\"\nOne " + unique + ";\n");
        ASSERT_TRUE(compiles("-x c++-header -o all.h.gch -c all.h"));
        EXPECT_TRUE(compiles("-MD -MF it.d -o it.o -c main.cpp -include all.h")) << name;
    }
    std::filesystem::remove_all(folder);
}

}  // namespace

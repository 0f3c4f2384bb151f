// What builds the house.
#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <string>

#include "tools/source_dir.h"

namespace {

namespace fs = std::filesystem;

TEST(Compile, NeighboursMayHaveEqualNames) {
    // The process id keeps test runs at the same time out of each other's folder.
    const fs::path folder = fs::path(testing::TempDir()) / ("halfboard-compile-" + std::to_string(getpid()));
    fs::create_directories(folder / "Unity");
    const auto write = [&](const std::string& name, const std::string& text) { std::ofstream(folder / name) << text; };
    const auto runs = [&](const std::string& command) {
        return std::system(("cd '" + folder.string() + "' && " + command).c_str()) == 0;
    };
    write("one.h", "constexpr int one = 1;\n");
    write("one.cpp", "#include \"one.h\"\nstatic int part() { return one; }\nint first() { return part(); }\n");
    // Has the same static function as one.cpp. Included into one unit as they stand, the two would
    // be a redefinition.
    write("two.cpp", "static int part() { return 2; }\nint second() { return part(); }\n");
    // Exits with 0 only if each file calls its own part(): 1 * 10 + 2 - 12. If both used the
    // first, it would be -1.
    write("main.cpp", "int first();\nint second();\nint main() { return first() * 10 + second() - 12; }\n");
    write("Unity/both.cpp",
          "#include \"" + (folder / "one.cpp").string() + "\"\n\n#include \"" + (folder / "two.cpp").string() + "\"\n");
    EXPECT_TRUE(runs("'" + sourceDir() + "/tools/compile' c++ -MD -MT both.o -MF both.d -o both.o -c " +
                     (folder / "Unity/both.cpp").string() + " && c++ main.cpp both.o && ./a.out"));
    // The header is reached only through one.cpp, so the dependency file has to look through the
    // included sources.
    EXPECT_TRUE(runs("grep -q one.h both.d")) << "a changed header is noticed";
    fs::remove_all(folder);
}

}  // namespace

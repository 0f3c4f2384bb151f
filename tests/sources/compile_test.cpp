// Tests tools/compile, which compiles several source files as one.
#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <string>

#include "tools/source_dir.h"

namespace {

namespace fs = std::filesystem;

class Compile : public testing::Test {
  protected:
    // The project's folder may have any name, such as one with a blank or "Unity".
    const fs::path folder = fs::path(testing::TempDir()) / ("compile " + std::to_string(getpid())) / "Unity";
    const std::string compile = "'" + sourceDir() + "/tools/compile' c++ -MD -MT it.o -MF it.d -o it.o -c ";

    Compile() { fs::create_directories(folder / "Unity"); }
    ~Compile() override { fs::remove_all(folder.parent_path()); }
    void write(const std::string& name, const std::string& text) const { std::ofstream(folder / name) << text; }
    bool succeeds(const std::string& command) const {
        return std::system(("cd '" + folder.string() + "' && " + command).c_str()) == 0;
    }
};

TEST_F(Compile, SourcesCompiledTogetherMayShareNames) {
    write("one.h", "constexpr int one = 1;\n");
    write("one.cpp", "#include \"one.h\"\nstatic int part() { return one; }\nint first() { return part(); }\n");
    write("two.cpp", "static int part() { return 2; }\nint second() { return part(); }\n");
    write("main.cpp", "int first();\nint second();\nint main() { return first() * 10 + second() - 12; }\n");
    write("Unity/unity_both.cxx",
          "#include \"" + (folder / "one.cpp").string() + "\"\n\n#include \"" + (folder / "two.cpp").string() + "\"\n");
    EXPECT_TRUE(
        succeeds(compile + "'" + (folder / "Unity/unity_both.cxx").string() + "' && c++ main.cpp it.o && ./a.out"));
    EXPECT_TRUE(succeeds("grep -q one.h it.d")) << "a changed header is noticed";
}

TEST_F(Compile, AnErrorIsPrintedOnce) {
    write("one.h", "constexpr int one = 1;\n");
    write("one.cpp", "#include \"one.h\"\nint first() { return nonsense; }\n");
    write("Unity/unity_one.cxx", "#include \"" + (folder / "one.cpp").string() + "\"\n");
    for (const char* source : {"one.cpp", "Unity/unity_one.cxx"}) {
        EXPECT_FALSE(succeeds(compile + "'" + (folder / source).string() + "' >told 2>&1")) << source;
        EXPECT_TRUE(succeeds("test $(grep -c 'error: .*nonsense' told) = 1")) << source;
    }
}

TEST_F(Compile, AHeaderWithAnotherCommentIsPrecompiledAgain) {
    write("all.h", "#include \"one.h\"\n");
    for (const std::string name : {"first", "second"}) {
        const std::string unique = name + std::to_string(getpid());  // not in the compiler's cache yet
        write("one.h", "#pragma once\n// " + unique + "\nstruct One {};\n");
        write("main.cpp", "#include \"one.h\"\nOne " + unique + ";\n");
        ASSERT_TRUE(succeeds("'" + sourceDir() + "/tools/compile' c++ -x c++-header -o all.h.gch -c all.h"));
        EXPECT_TRUE(succeeds(compile + "main.cpp -include all.h")) << name;
    }
}

}  // namespace

#pragma once

#include <functional>
#include <map>
#include <optional>
#include <string>
#include <string_view>

#include "engine/script/operation.h"

namespace engine {

// Thrown if a function that replaces a method fails after it has called original(). The method has then already run, so
// it mustn't run again.
struct ScriptErrorAfterMethodRan : ScriptError {
    using ScriptError::ScriptError;
};

// A sandboxed Lua environment. Scripts can't access files, processes, native libraries or bytecode. Their memory is
// limited, and Lua code that runs for more than a second is stopped. Singletons and static operations are globals with
// their C++ names. print() writes to the log.
class Script {
  public:
    // Returns the source text of a module for require(), or std::nullopt. If it throws, require() fails.
    using Loader = std::function<std::optional<std::string>(const std::string& module)>;
    // Provides further globals. Runs when a script uses an undefined name. Pushes the value and returns true, or
    // returns false.
    using Finder = std::function<bool(lua_State* state, const std::string& name)>;

    explicit Script(Loader load, Finder find = {});
    ~Script();
    Script(const Script&) = delete;

    // Checks the syntax without running the script. Throws ScriptError with the line of the first error.
    static void check(std::string_view text, const std::string& chunk);
    // Runs a script. Throws ScriptError if it fails. `environment` is a table that is used instead of the globals.
    void run(std::string_view text, const std::string& chunk, const ScriptValue& environment = {});
    // Returns a global that scripts have defined. Empty if there is none.
    ScriptValue global(const char* name);
    // Creates a table for run(). Names that it lacks are looked up in the globals.
    ScriptValue makeEnvironment();
    void collect();

    struct State;

  private:
    std::unique_ptr<State> m_state;
};

}  // namespace engine

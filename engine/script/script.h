#pragma once

#include <functional>
#include <map>
#include <optional>
#include <string>
#include <string_view>

#include "engine/script/operation.h"

namespace engine {

// From a function that replaces a method and failed after original(): the method has run, and its result stands.
struct ScriptErrorAfterOwnBody : ScriptError {
    using ScriptError::ScriptError;
};

// A Lua environment that can do no harm: no files, no processes, no native libraries, no bytecode, a bound for memory,
// and a function that runs for more than a second is stopped. Scripts find single objects and static operations by
// their C++ names, `require` asks the loader, `print` writes to the log.
class Script {
  public:
    // The text of a module, or none. What it throws fails the `require`.
    using Loader = std::function<std::optional<std::string>(const std::string& module)>;
    // Further globals, looked up when a script first asks for a name: pushes a value and returns true, or false.
    using Finder = std::function<bool(lua_State* state, const std::string& name)>;

    explicit Script(Loader load, Finder find = {});
    ~Script();
    Script(const Script&) = delete;

    // Throws ScriptError, with the line, for a text that is no script. Runs nothing.
    static void check(std::string_view text, const std::string& chunk);
    // Throws ScriptError. `environment` is a table that stands for the globals, or none.
    void run(std::string_view text, const std::string& chunk, const ScriptValue& environment = {});
    // Defined by scripts themselves; none without such a global.
    ScriptValue global(const char* name);
    // An empty table in which the globals are found too.
    ScriptValue makeEnvironment();
    // Frees some of what scripts left.
    void collect();

    struct State;

  private:
    std::unique_ptr<State> m_state;
};

}  // namespace engine

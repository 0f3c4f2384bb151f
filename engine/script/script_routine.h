#pragma once

#include "engine/script/operation.h"

namespace engine {

// How runScriptRoutine() has ended.
struct ScriptRoutineResult {
    bool isMethodDone = false;  // don't run the method: original() has run it already, or its object is destroyed
    std::string fault;
};

// Runs a Lua function in place of a method that returns a routine. When the function calls another routine, it waits
// until that routine ends. `values` are the method's object and arguments. They and `result` must outlive the routine.
Routine runScriptRoutine(ScriptValue function, ScriptOperation& operation, const void* const* values,
                         ScriptRoutineResult& result);

}  // namespace engine

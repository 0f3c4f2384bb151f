#pragma once

#include "engine/script/operation.h"

namespace engine {

// How runScriptRoutine() has ended.
struct ScriptRoutineResult {
    bool isMethodDone = false;       // original() has run the method
    bool isObjectDestroyed = false;  // the method can't run any more
    std::string fault;
};

// Runs a Lua function in place of a method that returns a routine. When the function calls another routine, it waits
// until that routine ends. `values` are the method's object and arguments. They and `result` must outlive the routine.
Routine runScriptRoutine(ScriptValue function, ScriptOperation& operation, const void* const* values,
                         ScriptRoutineResult& result);

}  // namespace engine

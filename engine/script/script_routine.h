#pragma once

#include "engine/script/operation.h"

namespace engine {

// How a script's function did in the place of a routine's body.
struct ScriptRoutineEnd {
    bool isOver = false;  // original() has begun the own body, or the object is gone
    std::string fault;
};

// Plays a script's function in the place of a routine's body: it waits where it calls other routines. `values` are the
// object and the arguments; they and `end` have to last as long as the routine.
Routine playScript(ScriptValue function, ScriptOperation& operation, const void* const* values, ScriptRoutineEnd& end);

}  // namespace engine

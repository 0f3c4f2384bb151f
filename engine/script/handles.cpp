// The userdata type for C++ objects: reads and sets their fields, and calls their operations.
#include <algorithm>
#include <cstring>

#include "engine/script/state.h"
#include "engine/toolkit/component.h"

namespace engine {

using State = Script::State;

// A handle without classInfo lasts as long as its object. One with classInfo refers to a bare
// address, which is valid while the run it was made for is still listed in `runs` or `routines`.
// Run 0 means that it isn't tied to a run.
bool State::isValid(const ScriptHandle& handle) const {
    if (!handle.classInfo) return static_cast<bool>(handle.object);
    return handle.run == 0 || std::ranges::find(runs, handle.run) != runs.end() ||
           std::ranges::find(routines, handle.run) != routines.end();
}

// The value at `index` must be a ScriptHandle. luaL_error() doesn't return, so callers only ever
// get a valid handle.
static ScriptHandle& checkedHandle(lua_State* lua, int index) {
    auto* handle = static_cast<ScriptHandle*>(lua_touserdata(lua, index));
    if (!State::of(lua).isValid(*handle))
        luaL_error(lua,
                   "this object no longer exists; objects that a function receives may only be valid until it returns");
    return *handle;
}
// A handle without classInfo must have a living object here, so check it with isValid() first.
static const std::type_info& typeOf(const ScriptHandle& handle) {
    return handle.classInfo ? handle.classInfo->type : handle.object->scriptClass();
}

// Declared early because pushField() and pushRecord() call each other: a record may contain
// records.
static void pushRecord(lua_State* lua, const RecordType& type, const void* record);

// Leaves exactly one new value on the stack for each kind of field; callers rely on that for their
// stack indices.
static void pushField(lua_State* lua, const Field& field, const void* record) {
    switch (field.kind) {
        case Field::Int:
            return lua_pushinteger(lua, field.number(record));
        case Field::Text:
            return ScriptStack::pushText(lua, field.valueIn<std::string>(record));
        case Field::IntList:
            return ScriptConverter<std::vector<int>>::push(lua, field.valueIn<std::vector<int>>(record));
        case Field::TextList:
            return ScriptConverter<std::vector<std::string>>::push(lua,
                                                                   field.valueIn<std::vector<std::string>>(record));
        case Field::Record:
            return pushRecord(lua, field.record(), &field.valueIn<char>(record));
        case Field::RecordList: {
            ScriptStack::pushList(lua);
            // valueIn<char> serves only to get the field's address. The functions in field.list
            // know the real element type.
            const void* list = &field.valueIn<char>(record);
            for (size_t i = 0; i < field.list->count(list); ++i) {
                pushRecord(lua, field.record(), field.list->at(list, i));
                // Takes the record off the stack again. C++ element 0 becomes Lua element 1.
                lua_rawseti(lua, -2, static_cast<lua_Integer>(i) + 1);
            }
        }
    }
}

// Expects the target table on top of the stack and leaves it there. The field array ends with an
// entry whose name is null.
static void copyFields(lua_State* lua, const RecordType& type, const void* record) {
    for (const Field* field = type.fields; field->name; ++field) {
        pushField(lua, *field, record);
        lua_setfield(lua, -2, field->name);
    }
}

// Copies the record, because C++ may change its list while a script still uses the record.
static void pushRecord(lua_State* lua, const RecordType& type, const void* record) {
    ScriptStack::pushList(lua);
    copyFields(lua, type, record);
}

void pushFields(lua_State* lua, int index) {
    const ScriptHandle& handle = checkedHandle(lua, index);
    if (!handle.classInfo || !handle.classInfo->own.type) ScriptStack::throwTypeError(lua, index, "record");
    ScriptStack::pushList(lua);
    // Common fields come first, so that an own field of the same name overwrites them. The lookup
    // by name in pushField() gets the same precedence by asking `own` first.
    for (const ScriptClass::Fields& fields : {handle.classInfo->common, handle.classInfo->own})
        if (fields.type) copyFields(lua, fields.type(), fields.record(handle.address));
}

// Pushes nothing if it returns false, so the caller can go on with another lookup on an unchanged
// stack.
static bool pushField(lua_State* lua, const RecordType& type, const void* record, const char* name) {
    for (const Field* field = type.fields; field->name; ++field) {
        if (std::strcmp(field->name, name) != 0) continue;
        pushField(lua, *field, record);
        return true;
    }
    return false;
}

static bool pushField(lua_State* lua, const ScriptHandle& handle, const char* name) {
    if (!handle.classInfo) return false;
    for (const ScriptClass::Fields& fields : {handle.classInfo->own, handle.classInfo->common})
        if (fields.type && pushField(lua, fields.type(), fields.record(handle.address), name)) return true;
    return false;
}

// Pushes an operation of the object's class: a function for a method, a pointer for a field. The upvalue is a table
// that caches the operations found so far.
static bool pushOperation(lua_State* lua, const std::string& name) {
    if (lua_getfield(lua, lua_upvalueindex(1), name.c_str()) != LUA_TNIL) return true;
    // Removes the nil that a failed cache lookup leaves behind.
    lua_pop(lua, 1);
    const std::string className = ScriptStack::typeName(typeOf(checkedHandle(lua, 1)));
    std::vector<const ScriptOperation*> fitting;
    // A method fits if its first argument accepts this object, whatever class it is listed under.
    // Any other operation must belong to exactly this class.
    for (const ScriptOperation* one : ScriptOperation::all())
        if (one->nameInClass() == name &&
            (one->signature.isMethod ? one->signature.arguments[0]->fits(lua, 1) : one->className() == className))
            fitting.push_back(one);
    if (fitting.empty()) return false;
    // The light userdata tells readMember() and setMember() that this is a field to be accessed at
    // once, not a function to hand to the script.
    if (fitting[0]->signature.isField)
        lua_pushlightuserdata(lua, const_cast<ScriptOperation*>(fitting[0]));
    else
        pushOperations(lua, std::move(fitting));
    // lua_setfield() pops the value it stores, so a copy goes into the cache and the other stays
    // as the result.
    lua_pushvalue(lua, -1);
    lua_setfield(lua, lua_upvalueindex(1), name.c_str());
    return true;
}

static int callWithLuaErrors(lua_State* lua, const ScriptOperation& operation, bool isNilRefused);

// Looks for a record field, then an operation, then a child of a UI component, and throws if there
// is none. An earlier kind hides a later one of the same name.
static int readMember(lua_State* lua) {
    const ScriptHandle& handle = checkedHandle(lua, 1);
    const char* name = luaL_checkstring(lua, 2);
    return withLuaErrors(lua, [&] {
        if (pushField(lua, handle, name)) return 1;
        if (pushOperation(lua, name)) {
            if (!lua_islightuserdata(lua, -1)) return 1;
            const auto& field = *static_cast<const ScriptOperation*>(lua_touserdata(lua, -1));
            // Leaves only the object on the stack, as the single argument of the field's getter.
            lua_settop(lua, 1);
            return callWithLuaErrors(lua, field, true);
        }
        if (auto* component = dynamic_cast<ui::Component*>(handle.object.get())) {
            if (const ui::Widget* child = component->child(name)) return ScriptStack::pushObject(lua, child), 1;
        }
        throw ScriptError(ScriptStack::typeName(typeOf(handle)) + " has no " + name);
    });
}

static int setMember(lua_State* lua) {
    checkedHandle(lua, 1);
    const char* name = luaL_checkstring(lua, 2);
    return withLuaErrors(lua, [&] {
        // Setters are listed with a trailing "=": assigning to `size` looks for "size=". Getter
        // and setter can thus share one cache.
        if (!pushOperation(lua, std::string(name) + "="))
            throw ScriptError(std::string(name) + " can't be set; keep your own values in a table");
        const auto& field = *static_cast<const ScriptOperation*>(lua_touserdata(lua, -1));
        // The stack holds object, name, value and the operation. Dropping the operation and then
        // the name leaves object and value as arguments 1 and 2.
        lua_settop(lua, 3);
        lua_remove(lua, 2);
        // Nil is accepted here, so a script can clear a field that holds an object.
        return callWithLuaErrors(lua, field, false);
    });
}

static int callHandle(lua_State* lua) {
    const ScriptHandle& handle = checkedHandle(lua, 1);
    if (!handle.classInfo || !handle.classInfo->call)
        return luaL_error(lua, "this object can't be called like a function");
    return withLuaErrors(lua, [&] { return handle.classInfo->call(handle.address), 0; });
}

static int compareHandles(lua_State* lua) {
    const auto *a = static_cast<ScriptHandle*>(lua_touserdata(lua, 1)),
               *b = static_cast<ScriptHandle*>(lua_touserdata(lua, 2));
    // Each handle is a userdata of its own, so two handles for one object are equal only through
    // this comparison. It doesn't require valid handles.
    lua_pushboolean(lua, a && b && a->address == b->address && a->object.get() == b->object.get());
    return 1;
}

static int describeHandle(lua_State* lua) {
    const auto& handle = *static_cast<ScriptHandle*>(lua_touserdata(lua, 1));
    return withLuaErrors(lua, [&] {
        // Doesn't use checkedHandle(), so that printing an expired handle gives "gone" instead of
        // an error.
        ScriptStack::pushText(lua, State::of(lua).isValid(handle) ? ScriptStack::typeName(typeOf(handle)) : "gone");
        return 1;
    });
}

static int destroyHandle(lua_State* lua) {
    // Lua owns and frees the memory of the userdata, so only the destructor runs here.
    static_cast<ScriptHandle*>(lua_touserdata(lua, 1))->~ScriptHandle();
    return 0;
}

// Leaves the metatable for the type on the stack. It is built on first use and then kept in the
// registry, with the address of the type_info as its key.
void pushMetatable(lua_State* lua, const std::type_info& type) {
    if (lua_rawgetp(lua, LUA_REGISTRYINDEX, &type) == LUA_TTABLE) return;
    lua_pop(lua, 1);
    static const luaL_Reg functions[] = {{"__call", callHandle},
                                         {"__eq", compareHandles},
                                         {"__tostring", describeHandle},
                                         {"__gc", destroyHandle},
                                         {nullptr, nullptr}};
    luaL_newlib(lua, functions);
    // This table is the cache of pushOperation(). It is duplicated on the stack so that both
    // closures below get the same table as their upvalue. Each type has its own, because the
    // operations that fit depend on the class.
    lua_newtable(lua);
    lua_pushvalue(lua, -1);
    lua_pushcclosure(lua, readMember, 1);
    lua_setfield(lua, -3, "__index");
    lua_pushcclosure(lua, setMember, 1);
    lua_setfield(lua, -2, "__newindex");
    // With this entry, a script's getmetatable() returns false and its setmetatable() fails.
    lua_pushboolean(lua, false);
    lua_setfield(lua, -2, "__metatable");
    lua_pushvalue(lua, -1);
    lua_rawsetp(lua, LUA_REGISTRYINDEX, &type);
}

// If `isNilRefused` is set, nil isn't accepted for an object. Sets `hasBegun` when the arguments have been read.
static int callOperation(lua_State* lua, const ScriptOperation& operation, bool isNilRefused,
                         bool* hasBegun = nullptr) {
    State& state = State::of(lua);
    // Check the time here, too: Lua's hook counts only instructions, and a loop that calls slow C++ functions needs few
    // of them.
    if (++state.operationCount % 16 == 0) State::checkTime(lua);
    const ScriptOperation::Signature& signature = operation.signature;
    luaL_checkstack(lua, 16, nullptr);
    // `values` holds only pointers, which may lead into `temporaries`, so both must live until
    // invoke() has returned.
    ScriptTemporaries temporaries;
    temporaries.isNilRefused = isNilRefused;
    std::vector<void*> values;
    for (int index = 1; const ScriptType* type : signature.arguments) {
        try {
            values.push_back(type->read(lua, index++, temporaries));
        } catch (const ScriptError& error) {
            throw ScriptError(std::string(operation.name) + ", " + error.what());
        }
    }
    // Stays unset if an argument couldn't be read, but is set even if the operation itself throws.
    if (hasBegun) *hasBegun = true;
    // Operations can nest, so the previous thread is restored on both ways out, not just reset.
    lua_State* const caller = std::exchange(state.current, lua);
    try {
        signature.invoke(lua, values.data());
    } catch (...) {
        state.current = caller;
        throw;
    }
    state.current = caller;
    return signature.result ? 1 : 0;
}
static int callWithLuaErrors(lua_State* lua, const ScriptOperation& operation, bool isNilRefused) {
    return withLuaErrors(lua, [&] { return callOperation(lua, operation, isNilRefused); });
}

// Calls the overload with the fewest parameters that takes all given arguments. Missing arguments are nil.
static int callBestOverload(lua_State* lua) {
    const auto& overloads =
        *static_cast<const std::vector<const ScriptOperation*>*>(lua_touserdata(lua, lua_upvalueindex(1)));
    const size_t given = static_cast<size_t>(lua_gettop(lua));
    const ScriptOperation* best = nullptr;
    for (const ScriptOperation* one : overloads) {
        const size_t wanted = one->signature.arguments.size();
        // With overloads of 2 and 4 parameters, 3 given arguments select the one with 4, and
        // lua_settop() adds a nil. For a method, the object counts as an argument. Of two equally
        // long overloads, the first wins.
        if (wanted >= given && (!best || wanted < best->signature.arguments.size())) best = one;
    }
    if (!best) return luaL_error(lua, "%s was called with too many arguments", overloads[0]->name);
    lua_settop(lua, static_cast<int>(best->signature.arguments.size()));
    const int results = callWithLuaErrors(lua, *best, true);
    return best->signature.isRoutine() ? awaitRoutine(lua) : results;
}

void pushOperations(lua_State* lua, std::vector<const ScriptOperation*> overloads) {
    // A deque doesn't move its elements when it grows at the end, so the pointers held by the
    // closures stay valid.
    std::deque<std::vector<const ScriptOperation*>>& all = State::of(lua).overloads;
    lua_pushlightuserdata(lua, &all.emplace_back(std::move(overloads)));
    lua_pushcclosure(lua, callBestOverload, 1);
}

// Runs the method that the current script function replaces. The innermost replaced method must
// belong to the innermost run; otherwise the function was called later, when that replacement was
// no longer executing.
int callOriginal(lua_State* lua) {
    State& state = State::of(lua);
    if (state.replacedMethods.empty() || state.replacedMethods.back().run != state.runs.back())
        return luaL_error(lua,
                          "call original() directly in the function that replaces the method, not in a later callback");
    // Keeps an index rather than a reference, because the call below may replace further methods
    // and so change the list.
    const size_t index = state.replacedMethods.size() - 1;
    ScriptOperation& operation = *state.replacedMethods[index].operation;
    const ScriptOperation::Signature& signature = operation.signature;
    // The script passes only the parameters: original(x, y) becomes self, x, y. lua_settop() then
    // drops surplus arguments and fills missing ones with nil.
    signature.arguments[0]->push(lua, state.replacedMethods[index].self);
    lua_insert(lua, 1);
    lua_settop(lua, static_cast<int>(signature.arguments.size()));
    if (signature.isRoutine()) {
        // Checked before the call, so that no routine is started that this function can't wait
        // for.
        if (!canWait(lua))
            return luaL_error(lua, "original() of a routine must wait, which isn't possible in this function");
        callWithLuaErrors(lua, operation, false);
        state.replacedMethods[index].originalRan = true;
        return awaitRoutine(lua);
    }
    return withLuaErrors(lua, [&] {
        // Without this, the call would lead back to the replacing script function and recurse.
        const SkipReplacementOnce skip(operation);
        const int results = callOperation(lua, operation, false, &state.replacedMethods[index].originalRan);
        if (!signature.result) return results;
        State::ReplacedMethod& replaced = state.replacedMethods[index];
        ScriptTemporaries temporaries;
        // Stores the result for the replaced call, while the value itself stays on the stack as
        // what original() returns to the script.
        replaced.storeResult(signature.result->read(lua, -1, temporaries), replaced.result);
        return results;
    });
}

}  // namespace engine

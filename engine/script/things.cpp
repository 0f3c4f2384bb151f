// What scripts can do with an object of the game.
#include <algorithm>
#include <cstring>

#include "engine/script/state.h"
#include "engine/toolkit/component.h"

namespace engine {

using State = Script::State;

// A thing without a kind is good as long as its Ref still holds an object. One with a kind is good
// without limit if its run is 0, otherwise while that run is going on or is listed in routines,
// because such a function can wait across several runs. With runs {5, 6}, a thing of run 5 is
// still good inside the nested run 6.
bool State::isGood(const ScriptThing& thing) const {
    if (!thing.kind) return static_cast<bool>(thing.object);
    return thing.run == 0 || std::ranges::find(runs, thing.run) != runs.end() ||
           std::ranges::find(routines, thing.run) != routines.end();
}

// The value at the index must be a userdata that holds a ScriptThing. The reference points into
// Lua's memory, so that value must stay reachable, usually on the stack, while the reference is
// used.
static ScriptThing& thingAt(lua_State* lua, int index) {
    auto* thing = static_cast<ScriptThing*>(lua_touserdata(lua, index));
    if (!State::of(lua).isGood(*thing))
        luaL_error(lua, "this object is gone; what a call was given is good only during it");
    return *thing;
}
// Without a kind, the object is dereferenced to get its dynamic class, so the thing must have
// passed isGood() before.
static const std::type_info& typeOf(const ScriptThing& thing) {
    return thing.kind ? thing.kind->type : typeid(*thing.object.get());
}

static void pushRecord(lua_State* lua, const RecordType& type, const void* record);

// Each kind of field leaves exactly one value on the stack. The callers rely on it, because they
// store the value into the table right below it.
static void pushField(lua_State* lua, const Field& field, const void* record) {
    switch (field.kind) {
        case Field::Int:
            return lua_pushinteger(lua, field.number(record));
        case Field::Text:
            return ScriptStack::pushText(lua, field.in<std::string>(record));
        case Field::IntList:
            return ScriptConvert<std::vector<int>>::push(lua, field.in<std::vector<int>>(record));
        case Field::TextList:
            return ScriptConvert<std::vector<std::string>>::push(lua, field.in<std::vector<std::string>>(record));
        case Field::Record:
            return pushRecord(lua, field.record(), &field.in<char>(record));
        case Field::RecordList: {
            ScriptStack::pushList(lua);
            const void* list = &field.in<char>(record);
            for (size_t i = 0; i < field.list->count(list); ++i) {
                // C++ counts from 0 and Lua from 1, so record 0 lands at index 1.
                pushRecord(lua, field.record(), field.list->at(list, i));
                lua_rawseti(lua, -2, static_cast<lua_Integer>(i) + 1);
            }
        }
    }
}

static void copyFields(lua_State* lua, const RecordType& type, const void* record) {
    // The array of fields ends with an entry whose name is null.
    for (const Field* field = type.fields; field->name; ++field) {
        pushField(lua, *field, record);
        lua_setfield(lua, -2, field->name);
    }
}

// A copy: lists may grow while a script still looks at one of their records.
static void pushRecord(lua_State* lua, const RecordType& type, const void* record) {
    ScriptStack::pushList(lua);
    copyFields(lua, type, record);
}

void pushFields(lua_State* lua, int index) {
    const ScriptThing& thing = thingAt(lua, index);
    if (!thing.kind || !thing.kind->own.type) ScriptStack::refuse(lua, index, "record");
    ScriptStack::pushList(lua);
    // The own fields come last, so they overwrite common ones of the same name. pushField() for a
    // thing keeps the same precedence by searching the own fields first.
    for (const ScriptClass::Fields& fields : {thing.kind->common, thing.kind->own})
        if (fields.type) copyFields(lua, fields.type(), fields.record(thing.plain));
}

// Pushes nothing if it returns false, so that the caller can go on looking elsewhere with an
// unchanged stack.
static bool pushField(lua_State* lua, const RecordType& type, const void* record, const char* name) {
    for (const Field* field = type.fields; field->name; ++field) {
        if (std::strcmp(field->name, name) != 0) continue;
        pushField(lua, *field, record);
        return true;
    }
    return false;
}

static bool pushField(lua_State* lua, const ScriptThing& thing, const char* name) {
    if (!thing.kind) return false;
    for (const ScriptClass::Fields& fields : {thing.kind->own, thing.kind->common})
        if (fields.type && pushField(lua, fields.type(), fields.record(thing.plain), name)) return true;
    return false;
}

// Operations are found once for each class and stay in the upvalue; one that reads or sets a field stands there itself.
static bool pushOperation(lua_State* lua, const std::string& name) {
    // The upvalue is the table that pushMetatable() gives to index() and setField(), so this works
    // only when called from one of them. A hit stays on the stack as the result.
    if (lua_getfield(lua, lua_upvalueindex(1), name.c_str()) != LUA_TNIL) return true;
    lua_pop(lua, 1);
    const std::string className = ScriptStack::typeName(typeOf(thingAt(lua, 1)));
    std::vector<const ScriptOperation*> fitting;
    // A method fits if it accepts the object as its first argument, which also finds methods of
    // base classes. Other operations must name the object's class exactly. The result can be kept
    // for the whole class because each class has its own metatable, and so its own table of
    // operations.
    for (const ScriptOperation* one : ScriptOperation::all())
        if (one->ownName() == name &&
            (one->signature.isMethod ? one->signature.arguments[0]->fits(lua, 1) : one->className() == className))
            fitting.push_back(one);
    if (fitting.empty()) return false;
    // The light userdata tells index() to run the operation at once instead of handing a function
    // to the script.
    if (fitting[0]->signature.isField)
        lua_pushlightuserdata(lua, const_cast<ScriptOperation*>(fitting[0]));
    else
        pushOperations(lua, std::move(fitting));
    lua_pushvalue(lua, -1);
    lua_setfield(lua, lua_upvalueindex(1), name.c_str());
    return true;
}

static int invoke(lua_State* lua, const ScriptOperation& operation, bool needsObjects);

// Looks for record fields first, then operations, then children of a component. A child with the
// same name as an operation is therefore hidden here, and a script has to ask for it with
// child(name).
static int index(lua_State* lua) {
    const ScriptThing& thing = thingAt(lua, 1);
    const char* name = luaL_checkstring(lua, 2);
    return translated(lua, [&] {
        if (pushField(lua, thing, name)) return 1;
        if (pushOperation(lua, name)) {
            if (!lua_islightuserdata(lua, -1)) return 1;
            const auto& field = *static_cast<const ScriptOperation*>(lua_touserdata(lua, -1));
            // Drops the name and the operation, so that the object is the only argument.
            lua_settop(lua, 1);
            return invoke(lua, field, true);
        }
        if (auto* component = dynamic_cast<ui::Component*>(thing.object.get())) {
            if (const ui::Widget* child = component->child(name)) return ScriptStack::pushObject(lua, child), 1;
        }
        throw ScriptError(ScriptStack::typeName(typeOf(thing)) + " has no " + name);
    });
}

// Setters are found under the name with "=" appended: writing `thing.width` looks for "width=".
// Reading and writing can therefore share one table of operations. Record fields are copies and
// aren't considered here.
static int setField(lua_State* lua) {
    thingAt(lua, 1);
    const char* name = luaL_checkstring(lua, 2);
    return translated(lua, [&] {
        if (!pushOperation(lua, std::string(name) + "="))
            throw ScriptError(std::string(name) + " can't be set; keep your own values in a table");
        const auto& field = *static_cast<const ScriptOperation*>(lua_touserdata(lua, -1));
        // The stack holds object, name, value and operation. Cutting it to three and removing the
        // name leaves the object and the value as arguments 1 and 2.
        lua_settop(lua, 3);
        lua_remove(lua, 2);
        return invoke(lua, field, false);
    });
}

static int callThing(lua_State* lua) {
    const ScriptThing& thing = thingAt(lua, 1);
    if (!thing.kind || !thing.kind->call) return luaL_error(lua, "this can't be called");
    return translated(lua, [&] { return thing.kind->call(thing.plain), 0; });
}

// One C++ object can have several userdata, because those limited to a run are made anew at each
// push. Equality therefore compares what they refer to. lua_touserdata() gives null for other
// values, which makes them unequal.
static int sameThing(lua_State* lua) {
    const auto *a = static_cast<ScriptThing*>(lua_touserdata(lua, 1)),
               *b = static_cast<ScriptThing*>(lua_touserdata(lua, 2));
    lua_pushboolean(lua, a && b && a->plain == b->plain && a->object.get() == b->object.get());
    return 1;
}

static int nameThing(lua_State* lua) {
    // Doesn't use thingAt(), which would raise an error: a script must be able to print a thing
    // that is gone.
    const auto& thing = *static_cast<ScriptThing*>(lua_touserdata(lua, 1));
    return translated(lua, [&] {
        ScriptStack::pushText(lua, State::of(lua).isGood(thing) ? ScriptStack::typeName(typeOf(thing)) : "gone");
        return 1;
    });
}

static int freeThing(lua_State* lua) {
    // Lua frees the memory itself but knows nothing of C++ members, so only the destructor is run
    // here.
    static_cast<ScriptThing*>(lua_touserdata(lua, 1))->~ScriptThing();
    return 0;
}

void pushMetatable(lua_State* lua, const std::type_info& type) {
    // The address of the type_info is the key, so a metatable is built once for each class and
    // then reused.
    if (lua_rawgetp(lua, LUA_REGISTRYINDEX, &type) == LUA_TTABLE) return;
    lua_pop(lua, 1);
    static const luaL_Reg functions[] = {
        {"__call", callThing}, {"__eq", sameThing}, {"__tostring", nameThing}, {"__gc", freeThing}, {nullptr, nullptr}};
    luaL_newlib(lua, functions);
    // Starts empty and is filled by pushOperation(). The copy pushed next goes into the closure of
    // index(), the original into that of setField(), so both see the same table.
    lua_newtable(lua);
    lua_pushvalue(lua, -1);
    lua_pushcclosure(lua, index, 1);
    lua_setfield(lua, -3, "__index");
    lua_pushcclosure(lua, setField, 1);
    lua_setfield(lua, -2, "__newindex");
    // getmetatable() then gives scripts false instead of this table with its __gc.
    lua_pushboolean(lua, false);
    lua_setfield(lua, -2, "__metatable");
    lua_pushvalue(lua, -1);
    lua_rawsetp(lua, LUA_REGISTRYINDEX, &type);
}

// Throws what the call throws.
static int call(lua_State* lua, const ScriptOperation& operation, bool needsObjects) {
    State& state = State::of(lua);
    state.countOperation(lua);
    const ScriptOperation::Signature& signature = operation.signature;
    luaL_checkstack(lua, 16, nullptr);
    // Holds what the conversions create. The pointers in `values` may lead into it, so it has to
    // live until the operation has returned.
    ScriptKeep keep;
    keep.needsObjects = needsObjects;
    std::vector<void*> values;
    for (int place = 1; const ScriptType* type : signature.arguments) {
        try {
            values.push_back(type->take(lua, place++, keep));
        } catch (const ScriptError& error) {
            // Puts the operation's name before the message. For a method the object is argument 1,
            // so the first value in the script's parentheses is reported as argument 2.
            throw ScriptError(std::string(operation.name) + ", " + error.what());
        }
    }
    // The operation may be called from a coroutine and may itself call back into Lua, so the
    // previous value is put back on both ways out, also after an exception.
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
static int invoke(lua_State* lua, const ScriptOperation& operation, bool needsObjects) {
    return translated(lua, [&] { return call(lua, operation, needsObjects); });
}

// Arguments that are left out at the end count as nil.
static int callOperations(lua_State* lua) {
    // Picks the overload with the fewest parameters that still has room for all given arguments;
    // among equals the first wins. With overloads of 2 and 4 parameters, 3 arguments choose the
    // second, and lua_settop() adds a nil as the fourth. With 5 arguments there is none, which is
    // an error. The object itself counts as an argument.
    const auto& overloads =
        *static_cast<const std::vector<const ScriptOperation*>*>(lua_touserdata(lua, lua_upvalueindex(1)));
    const size_t given = static_cast<size_t>(lua_gettop(lua));
    const ScriptOperation* best = nullptr;
    for (const ScriptOperation* one : overloads) {
        const size_t wanted = one->signature.arguments.size();
        if (wanted >= given && (!best || wanted < best->signature.arguments.size())) best = one;
    }
    if (!best) return luaL_error(lua, "%s takes fewer arguments", overloads[0]->name);
    lua_settop(lua, static_cast<int>(best->signature.arguments.size()));
    const int results = invoke(lua, *best, true);
    return best->signature.isRoutine() ? playRoutine(lua) : results;
}

void pushOperations(lua_State* lua, std::vector<const ScriptOperation*> overloads) {
    // The closure keeps only a pointer to its list. Adding to the end of a deque doesn't move the
    // existing elements, so the pointer lasts as long as the State.
    std::deque<std::vector<const ScriptOperation*>>& all = State::of(lua).overloads;
    lua_pushlightuserdata(lua, &all.emplace_back(std::move(overloads)));
    lua_pushcclosure(lua, callOperations, 1);
}

int callOwnBody(lua_State* lua) {
    State& state = State::of(lua);
    // The innermost replacement must belong to the innermost run. If the function of run 7 hands a
    // callback to C++ and that is called as run 8, the numbers differ and the call is refused.
    if (state.replaced.empty() || state.replaced.back().run != state.runs.back())
        return luaL_error(lua,
                          "original() belongs into the function that replaces a method, not into a later callback");
    const size_t place = state.replaced.size() - 1;
    ScriptOperation& operation = *state.replaced[place].operation;
    const ScriptOperation::Signature& signature = operation.signature;
    // The script writes original(a, b) without the object, so the object is put in as argument 1.
    // Then missing arguments become nil and surplus ones are dropped.
    signature.arguments[0]->push(lua, state.replaced[place].self);
    lua_insert(lua, 1);
    lua_settop(lua, static_cast<int>(signature.arguments.size()));
    if (signature.isRoutine()) {
        // Checked before the operation is invoked, so that a refusal has no effects.
        if (!canWait(lua)) return luaL_error(lua, "original() of a routine waits, which isn't possible here");
        invoke(lua, operation, false);
        state.replaced[place].ownBodyRan = true;
        return playRoutine(lua);
    }
    return translated(lua, [&] {
        // Without this, the call would end up in the Lua function again, which would call
        // original() again without end.
        const OwnBodyNext own(operation);
        const int results = call(lua, operation, false);
        State::Replaced& replaced = state.replaced[place];
        // Set only after the call has returned: if the method throws, it stays false.
        replaced.ownBodyRan = true;
        if (!signature.result) return results;
        ScriptKeep keep;
        // The result goes to the C++ caller's storage right away and is also returned to the
        // script.
        replaced.take(signature.result->take(lua, -1, keep), replaced.result);
        return results;
    });
}

}  // namespace engine

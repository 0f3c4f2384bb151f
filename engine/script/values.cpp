/*
 * Moves values between C++ and the Lua stack, and lets C++ hold and call Lua values. The push
 * functions add one value on top, while the read functions check a value and throw ScriptError if
 * it doesn't fit. C++ objects travel as userdata that hold a ScriptHandle, whose validity is
 * checked before the object is used. A ScriptValue keeps a Lua value alive through a reference in
 * the registry and becomes false when its environment is destroyed. Calls from C++ go through
 * State::run(), which turns Lua errors into ScriptError.
 */
#include "engine/script/values.h"

#include <cxxabi.h>

#include <cmath>
#include <cstring>

#include "engine/base/log.h"
#include "engine/script/state.h"

namespace engine {

using State = Script::State;

// The owner for plain objects that are pushed without one of their own. It is shared by all
// environments; an OwnerScope sets it and puts back the outer one at its end, so scopes can be
// nested.
static std::shared_ptr<const void>& ownerOfPushedObjects() {
    static std::shared_ptr<const void> owner;
    return owner;
}
ScriptStack::OwnerScope::OwnerScope(std::shared_ptr<const void> owner)
    : outer(std::exchange(ownerOfPushedObjects(), owner)) {}
ScriptStack::OwnerScope::~OwnerScope() {
    ownerOfPushedObjects() = outer;
}

std::string ScriptStack::typeName(const std::type_info& type) {
    // If the name can't be made readable, status isn't 0 and the result is null. The raw name is
    // used then, and free() accepts the null.
    int status = 0;
    char* readable = abi::__cxa_demangle(type.name(), nullptr, nullptr, &status);
    const std::string name = status == 0 ? readable : type.name();
    std::free(readable);
    return name;
}

void ScriptStack::pushBoolean(lua_State* lua, bool value) {
    lua_pushboolean(lua, value);
}
void ScriptStack::pushInteger(lua_State* lua, long long value) {
    lua_pushinteger(lua, value);
}
void ScriptStack::pushNumber(lua_State* lua, double value) {
    lua_pushnumber(lua, value);
}
void ScriptStack::pushText(lua_State* lua, std::string_view value) {
    // Passing the size keeps zero bytes inside the text.
    lua_pushlstring(lua, value.data(), value.size());
}
void ScriptStack::pushNil(lua_State* lua) {
    lua_pushnil(lua);
}
void ScriptStack::pushList(lua_State* lua) {
    luaL_checkstack(lua, 8, nullptr);
    lua_newtable(lua);
}
// Expects the list right below the value and removes the value. Positions start at 1.
void ScriptStack::append(lua_State* lua, int position) {
    lua_rawseti(lua, -2, position);
}
void ScriptStack::setField(lua_State* lua, const char* name) {
    lua_setfield(lua, -2, name);
}
void ScriptStack::pop(lua_State* lua) {
    lua_pop(lua, 1);
}

static ScriptHandle* pushNewHandle(lua_State* lua, const std::type_info& type) {
    // Lua's memory comes uninitialized, so the handle is constructed in place. That must happen
    // before the metatable is set, because from then on __gc will run its destructor.
    auto* handle = new (lua_newuserdatauv(lua, sizeof(ScriptHandle), 0)) ScriptHandle;
    pushMetatable(lua, type);
    lua_setmetatable(lua, -2);
    return handle;
}

// Pushes the handle of an object that outlives the current call. All scripts get the same handle, so that it can be
// compared and used as a table key.
template <class Same, class Fill>
static void pushSharedHandle(lua_State* lua, const void* address, const std::type_info& type, Same same, Fill fill) {
    lua_rawgeti(lua, LUA_REGISTRYINDEX, State::of(lua).objects);
    // An address alone doesn't identify an object: it can be reused after the first object is
    // gone, or an object and its first member can share it. `same` detects this, and a new handle
    // then takes the entry.
    if (lua_rawgetp(lua, -1, address) == LUA_TUSERDATA && same(*static_cast<ScriptHandle*>(lua_touserdata(lua, -1))))
        return lua_remove(lua, -2);
    lua_pop(lua, 1);
    fill(*pushNewHandle(lua, type));
    lua_pushvalue(lua, -1);
    // The stack holds the table and the handle twice. One copy goes into the table, then the table
    // is removed, so only the handle is left.
    lua_rawsetp(lua, -3, address);
    lua_remove(lua, -2);
}

// The object must not be null, because its class is asked for at once.
void ScriptStack::pushObject(lua_State* lua, const Object* object) {
    pushSharedHandle(
        lua, object, object->scriptClass(), [&](const ScriptHandle& known) { return known.object == object; },
        [&](ScriptHandle& handle) { handle.object = const_cast<Object*>(object); });
}

void ScriptStack::pushPlainObject(lua_State* lua, const ScriptClass& info, const void* address,
                                  std::shared_ptr<const void> owner) {
    // A permanent object needs neither owner nor run: its handle keeps run 0 and stays valid, so
    // it can be shared.
    if (info.isPermanent)
        return pushSharedHandle(
            lua, address, info.type, [&](const ScriptHandle& known) { return known.classInfo == &info; },
            [&](ScriptHandle& handle) {
                handle.classInfo = &info;
                handle.address = address;
            });
    if (!owner) owner = ownerOfPushedObjects();
    ScriptHandle* handle = pushNewHandle(lua, info.type);
    handle->classInfo = &info;
    handle->address = address;
    // Nobody keeps the object alive, so the handle is good only in the innermost run, and there
    // must be one. This test has to come before the owner is moved away in the next line.
    if (!owner) handle->run = State::of(lua).runs.back();
    handle->owner = std::move(owner);
}

void ScriptStack::pushValue(lua_State* lua, const ScriptValue& value) {
    if (value)
        lua_rawgeti(lua, LUA_REGISTRYINDEX, value.m_reference->registryKey);
    else
        lua_pushnil(lua);
}

// The text made by lua_pushfstring() belongs to a string that is left on the Lua stack, so the
// caller must copy it before popping anything.
static const char* describeValue(lua_State* lua, int index) {
    if (lua_type(lua, index) != LUA_TUSERDATA) return lua_pushfstring(lua, "a %s", luaL_typename(lua, index));
    const auto& handle = *static_cast<const ScriptHandle*>(lua_touserdata(lua, index));
    if (!State::of(lua).isValid(handle)) return "an object that no longer exists";
    const std::type_info& type = handle.classInfo ? handle.classInfo->type : handle.object->scriptClass();
    return lua_pushfstring(lua, "a %s", ScriptStack::typeName(type).c_str());
}

void ScriptStack::throwTypeError(lua_State* lua, int index, const std::string& wanted) {
    std::string message = std::string(describeValue(lua, index)) + " was given, but a " + wanted + " is needed";
    // Positive indexes are arguments, as in "argument 2: a string was given, but a number is
    // needed". Negative ones are values taken from a table, which have no number worth showing.
    if (index > 0) message = "argument " + std::to_string(index) + ": " + message;
    throw ScriptError(message);
}

bool ScriptStack::isNil(lua_State* lua, int index) {
    return lua_isnoneornil(lua, index);
}
bool ScriptStack::isNullObject(lua_State* lua, int index, const ScriptTemporaries& temporaries) {
    if (!lua_isnoneornil(lua, index)) return false;
    // The flag is set by the caller for operations that must not get a null object.
    if (temporaries.isNilRefused) throwTypeError(lua, index, "object");
    return true;
}
bool ScriptStack::readBoolean(lua_State* lua, int index) {
    // Nil counts as false, which lets scripts leave out a flag. Other values such as 0 or a text
    // are refused, although Lua would treat them as true.
    if (!lua_isboolean(lua, index) && !lua_isnoneornil(lua, index)) throwTypeError(lua, index, "boolean");
    return lua_toboolean(lua, index);
}
long long ScriptStack::readInteger(lua_State* lua, int index, long long least, long long most) {
    int isWhole = 0;
    // The type is tested first because lua_tointegerx() would also accept a text like "12". A
    // number such as 3.0 is whole and passes, 3.5 isn't. Values outside of least to most are
    // refused rather than cut off.
    const long long value = lua_type(lua, index) == LUA_TNUMBER ? lua_tointegerx(lua, index, &isWhole) : 0;
    if (!isWhole || value < least || value > most) throwTypeError(lua, index, "whole number");
    return value;
}
double ScriptStack::readNumber(lua_State* lua, int index) {
    if (lua_type(lua, index) != LUA_TNUMBER) throwTypeError(lua, index, "number");
    return lua_tonumber(lua, index);
}
std::string ScriptStack::readText(lua_State* lua, int index) {
    // Also true for numbers, so 7 is read as "7".
    if (!lua_isstring(lua, index)) throwTypeError(lua, index, "text");
    if (lua_type(lua, index) == LUA_TNUMBER) {
        lua_pushvalue(lua, index);  // lua_tostring() changes the value on the stack, so convert a copy
        const std::string text = lua_tostring(lua, -1);
        lua_pop(lua, 1);
        return text;
    }
    size_t size = 0;
    const char* text = lua_tolstring(lua, index, &size);
    return {text, size};
}

// Nil gives an empty ScriptValue. Anything else is copied into the registry, because the garbage
// collector could otherwise free it once it has left the stack. The LuaReference gives the entry
// back.
ScriptValue ScriptStack::readValue(lua_State* lua, int index) {
    ScriptValue value;
    if (lua_isnoneornil(lua, index)) return value;
    lua_pushvalue(lua, index);
    const int reference = luaL_ref(lua, LUA_REGISTRYINDEX);
    value.m_reference.reset(new ScriptValue::LuaReference{State::of(lua).self, reference});
    return value;
}
ScriptValue ScriptStack::readFunction(lua_State* lua, int index) {
    if (!lua_isfunction(lua, index)) throwTypeError(lua, index, "function");
    return readValue(lua, index);
}

// Gives null both for values that aren't objects and for objects that no longer exist, so callers
// can't tell these cases apart.
static ScriptHandle* findValidHandle(lua_State* lua, int index) {
    if (lua_type(lua, index) != LUA_TUSERDATA) return nullptr;
    auto* handle = static_cast<ScriptHandle*>(lua_touserdata(lua, index));
    return State::of(lua).isValid(*handle) ? handle : nullptr;
}
Object* ScriptStack::findObject(lua_State* lua, int index) {
    const ScriptHandle* handle = findValidHandle(lua, index);
    // A plain object has no Ref, so it gives null here, too.
    return handle ? handle->object.get() : nullptr;
}
const void* ScriptStack::findPlainObject(lua_State* lua, int index, const std::type_info& type,
                                         std::shared_ptr<const void>* owner) {
    const ScriptHandle* handle = findValidHandle(lua, index);
    // The class must match exactly; a derived class isn't recognized.
    if (!handle || !handle->classInfo || handle->classInfo->type != type) return nullptr;
    // Lets the caller share the ownership and so keep the object after the handle is collected. It
    // becomes null for an object that has no owner.
    if (owner) *owner = handle->owner;
    return handle->address;
}

int ScriptStack::listLength(lua_State* lua, int index) {
    if (!lua_istable(lua, index)) throwTypeError(lua, index, "list");
    return static_cast<int>(lua_rawlen(lua, index));
}
void ScriptStack::pushItem(lua_State* lua, int index, int position) {
    luaL_checkstack(lua, 8, nullptr);
    lua_rawgeti(lua, index, position);
}
void ScriptStack::pushField(lua_State* lua, int index, const char* name) {
    luaL_checkstack(lua, 8, nullptr);
    lua_getfield(lua, index, name);
}

// Reads a record from a table. Fields that the table lacks keep their values.
void ScriptStack::readRecord(lua_State* lua, int index, const RecordType& type, void* record) {
    // Checked while the index is still relative. Nested records arrive with -1, and an absolute
    // index would make the error call them an argument.
    if (!lua_istable(lua, index)) throwTypeError(lua, index, type.name);
    // Each field is pushed on top of the table, so -1 would soon mean another value.
    index = lua_absindex(lua, index);
    ScriptTemporaries temporaries;
    for (const Field* one = type.fields; one->name; ++one) {
        pushField(lua, index, one->name);
        if (!lua_isnil(lua, -1)) {
            switch (one->kind) {
                case Field::Int:
                    one->setNumber(record, ScriptConverter<int>::readNumber(lua, -1));
                    break;
                case Field::Text:
                    one->valueIn<std::string>(record) = readText(lua, -1);
                    break;
                case Field::IntList:
                    // The result of read() belongs to `temporaries`, so it is copied into the
                    // record.
                    one->valueIn<std::vector<int>>(record) =
                        *ScriptConverter<std::vector<int>>::read(lua, -1, temporaries);
                    break;
                case Field::TextList:
                    one->valueIn<std::vector<std::string>>(record) =
                        *ScriptConverter<std::vector<std::string>>::read(lua, -1, temporaries);
                    break;
                case Field::Record:
                    readRecord(lua, -1, one->record(), &one->valueIn<char>(record));
                    break;
                case Field::RecordList: {
                    const int length = listLength(lua, -1);
                    for (int position = 1; position <= length; ++position) {
                        pushItem(lua, -1, position);
                        // The new record is filled before the next one is appended, which might
                        // move it.
                        readRecord(lua, -1, one->record(), one->list->append(&one->valueIn<char>(record)));
                        pop(lua);
                    }
                    break;
                }
            }
        }
        pop(lua);
    }
}

static constexpr const char* axes[] = {"x", "y", "z"};

static void pushVector(lua_State* lua, std::initializer_list<float> parts) {
    ScriptStack::pushList(lua);
    for (const char* const* axis = axes; const float part : parts) {
        ScriptStack::pushNumber(lua, part);
        ScriptStack::setField(lua, *axis++);
    }
}
static void readVector(lua_State* lua, int index, std::initializer_list<float*> parts) {
    // As in readRecord(), the check comes before the index is made absolute, so that the message
    // names an argument only if it is one.
    if (!lua_istable(lua, index))
        ScriptStack::throwTypeError(lua, index, parts.size() == 2 ? "place with x and y" : "place with x, y and z");
    index = lua_absindex(lua, index);
    // Goes through the axes in the order of `parts`. A missing axis is read as nil, which isn't a
    // number and throws. Surplus fields are ignored, so a place with z also serves as a Vec2.
    for (const char* const* axis = axes; float* part : parts) {
        ScriptStack::pushField(lua, index, *axis++);
        *part = static_cast<float>(ScriptStack::readNumber(lua, -1));
        ScriptStack::pop(lua);
    }
}

void ScriptConverter<Vec2>::push(lua_State* lua, Vec2 value) {
    pushVector(lua, {value.x, value.y});
}
// The result belongs to `temporaries` and is valid only as long as they are.
Vec2* ScriptConverter<Vec2>::read(lua_State* lua, int index, ScriptTemporaries& temporaries) {
    auto* vector = temporaries.make<Vec2>();
    readVector(lua, index, {&vector->x, &vector->y});
    return vector;
}
void ScriptConverter<Vec3>::push(lua_State* lua, Vec3 value) {
    pushVector(lua, {value.x, value.y, value.z});
}
Vec3* ScriptConverter<Vec3>::read(lua_State* lua, int index, ScriptTemporaries& temporaries) {
    auto* vector = temporaries.make<Vec3>();
    readVector(lua, index, {&vector->x, &vector->y, &vector->z});
    return vector;
}

char* ScriptConverter<char>::read(lua_State* lua, int index, ScriptTemporaries& temporaries) {
    const std::string text = ScriptStack::readText(lua, index);
    // Counts bytes, so a letter that takes several bytes in UTF-8 is refused.
    if (text.size() != 1) ScriptStack::throwTypeError(lua, index, "text of one letter");
    return temporaries.make<char>(text[0]);
}

ScriptLocation* ScriptConverter<ScriptLocation>::read(lua_State* lua, int, ScriptTemporaries& temporaries) {
    // Level 1 is the function that called into C++. The text looks like "menu.lua:12: ", and
    // cutting it at the last colon gives "menu.lua:12". If Lua knows no position, the text is
    // empty and stays so.
    luaL_where(lua, 1);
    std::string text = lua_tostring(lua, -1);
    lua_pop(lua, 1);
    return temporaries.make<ScriptLocation>(text.substr(0, text.rfind(':')));
}

ScriptValue::LuaReference::~LuaReference() {
    // Uses the main thread because the coroutine that created the reference may have been
    // collected. Once the environment is gone, so is its registry, and nothing is left to release.
    if (*state) luaL_unref((*state)->main, LUA_REGISTRYINDEX, registryKey);
}
ScriptValue::operator bool() const {
    return m_reference && *m_reference->state;
}

// Runs `step` with the value on top of the stack. Lua errors inside it come out as ScriptError.
void ScriptValue::withValueOnStack(const std::function<void(lua_State*)>& step) const {
    if (!*this) throw ScriptError("the script value is nil, or its scripts have been unloaded");
    (*m_reference->state)->run([&](lua_State* lua) {
        ScriptStack::pushValue(lua, *this);
        step(lua);
    });
}

// Compares without __eq, so two tables are the same only if they are one table. Two nil values
// don't count as the same.
bool ScriptValue::isSame(const ScriptValue& other) const {
    bool same = false;
    if (*this && other)
        withValueOnStack([&](lua_State* lua) {
            ScriptStack::pushValue(lua, other);
            same = lua_rawequal(lua, -1, -2);
        });
    return same;
}

// Gives an empty value if this one is nil or not a table, instead of throwing. Lookups can
// therefore be chained, as in value["a"]["b"].
ScriptValue ScriptValue::operator[](const char* name) const {
    ScriptValue found;
    if (*this)
        withValueOnStack([&](lua_State* lua) {
            if (!lua_istable(lua, -1)) return;
            lua_getfield(lua, -1, name);
            found = ScriptStack::readValue(lua, -1);
        });
    return found;
}

// Unlike reading, this throws if the value is nil, and also if Lua can't set a field on it.
void ScriptValue::set(const char* name, const Argument& value) const {
    withValueOnStack([&](lua_State* lua) {
        value.type->push(lua, value.value);
        lua_setfield(lua, -2, name);
    });
}

void ScriptValue::invoke(const Argument* arguments, size_t count, const ScriptType* resultType,
                         void (*storeResult)(void* from, void* to), void* result) const {
    if (!*this) throw ScriptError("the script function is nil, or its scripts have been unloaded");
    // The function may replace or clear this very ScriptValue while it runs. The copy keeps the
    // reference and its registry entry until the end.
    const std::shared_ptr<LuaReference> function = m_reference;
    // The flag is in the shared reference, so it also stops calls through copies of this
    // ScriptValue.
    if (function->stopped) throw ScriptError("the script function ran too long before, so it isn't called again");
    try {
        (*function->state)->run([&](lua_State* lua) {
            luaL_checkstack(lua, static_cast<int>(count) + 4, nullptr);
            lua_rawgeti(lua, LUA_REGISTRYINDEX, function->registryKey);
            for (size_t i = 0; i < count; ++i) arguments[i].type->push(lua, arguments[i].value);
            lua_call(lua, static_cast<int>(count), resultType ? 1 : 0);
            if (!resultType) return;
            ScriptTemporaries temporaries;
            // The result must be stored now: what read() returns belongs to `temporaries`, which
            // end with this step.
            storeResult(resultType->read(lua, -1, temporaries), result);
        });
    } catch (const ScriptError&) {
        // The call may have destroyed the environment, so the pointer is tested first. After an
        // ordinary error the function can be called again; only running out of time stops it.
        function->stopped = *function->state && (*function->state)->outOfTime;
        throw;
    }
}

void ScriptValue::callInsteadOf(ScriptOperation& operation, const void* const* values,
                                void (*storeResult)(void* from, void* to), void* result) const {
    if (!*this) throw ScriptError("the scripts have been unloaded");
    const ScriptOperation::Signature& signature = operation.signature;
    // Counts the object as well, which is why the message speaks of 15 parameters.
    constexpr size_t most = 16;
    if (signature.arguments.size() > most)
        throw ScriptError("scripts can't replace a method with more than 15 parameters");
    Argument arguments[most];
    for (size_t i = 0; i < signature.arguments.size(); ++i) arguments[i] = {signature.arguments[i], values[i]};
    State& state = **m_reference->state;
    struct Replacing {
        std::deque<State::ReplacedMethod>& all;
        ~Replacing() { all.pop_back(); }
    } const replacing{state.replacedMethods};
    // The entry gets the number of the run that invoke() is about to start, so no other run may
    // start in between. callOriginal() compares it with the current run. values[0] is the object
    // itself.
    replacing.all.push_back({&operation, const_cast<void*>(values[0]), storeResult, result, state.lastRun + 1});
    try {
        invoke(arguments, signature.arguments.size(), signature.result, storeResult, result);
    } catch (const ScriptError& error) {
        // Replacements made during the call have removed their entries by now, so the last one is
        // still this call's. The separate exception tells the caller that the method has already
        // run and mustn't be run a second time.
        if (!state.replacedMethods.back().originalRan) throw;
        throw ScriptErrorAfterMethodRan(error.what());
    }
}

void callScript(const ScriptValue& function, const ScriptValue::Argument* arguments, size_t count) {
    // An empty function is skipped without a message. Errors are logged here, so they don't reach
    // the caller.
    if (function) tryOrLog("a script", [&] { function.invoke(arguments, count, nullptr, nullptr, nullptr); });
}

}  // namespace engine

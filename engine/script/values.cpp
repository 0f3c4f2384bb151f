#include "engine/script/values.h"

#include <cxxabi.h>

#include <cmath>
#include <cstring>

#include "engine/base/log.h"
#include "engine/script/state.h"

namespace engine {

using State = Script::State;

static std::shared_ptr<const void>& currentOwner() {
    static std::shared_ptr<const void> owner;
    return owner;
}
ScriptStack::OwnedBy::OwnedBy(std::shared_ptr<const void> owner) : outer(std::exchange(currentOwner(), owner)) {}
ScriptStack::OwnedBy::~OwnedBy() {
    currentOwner() = outer;
}

std::string ScriptStack::typeName(const std::type_info& type) {
    int status = 0;
    char* readable = abi::__cxa_demangle(type.name(), nullptr, nullptr, &status);
    const std::string name = status == 0 ? readable : type.name();
    std::free(readable);
    return name;
}

void ScriptStack::pushFlag(lua_State* lua, bool value) {
    lua_pushboolean(lua, value);
}
void ScriptStack::pushInteger(lua_State* lua, long long value) {
    lua_pushinteger(lua, value);
}
void ScriptStack::pushNumber(lua_State* lua, double value) {
    lua_pushnumber(lua, value);
}
void ScriptStack::pushText(lua_State* lua, std::string_view value) {
    lua_pushlstring(lua, value.data(), value.size());
}
void ScriptStack::pushNothing(lua_State* lua) {
    lua_pushnil(lua);
}
void ScriptStack::pushList(lua_State* lua) {
    luaL_checkstack(lua, 8, nullptr);
    lua_newtable(lua);
}
void ScriptStack::append(lua_State* lua, int place) {
    lua_rawseti(lua, -2, place);
}
void ScriptStack::setField(lua_State* lua, const char* name) {
    lua_setfield(lua, -2, name);
}
void ScriptStack::pop(lua_State* lua) {
    lua_pop(lua, 1);
}

static ScriptThing* makeThing(lua_State* lua, const std::type_info& type) {
    auto* thing = new (lua_newuserdatauv(lua, sizeof(ScriptThing), 0)) ScriptThing;
    pushMetatable(lua, type);
    lua_setmetatable(lua, -2);
    return thing;
}

// What lasts has one handle while scripts hold it, so that they can compare and use it as a key.
template <class Same, class Fill>
static void pushKnown(lua_State* lua, const void* address, const std::type_info& type, Same same, Fill fill) {
    lua_rawgeti(lua, LUA_REGISTRYINDEX, State::of(lua).objects);
    if (lua_rawgetp(lua, -1, address) == LUA_TUSERDATA && same(*static_cast<ScriptThing*>(lua_touserdata(lua, -1))))
        return lua_remove(lua, -2);
    lua_pop(lua, 1);
    fill(*makeThing(lua, type));
    lua_pushvalue(lua, -1);
    lua_rawsetp(lua, -3, address);
    lua_remove(lua, -2);
}

void ScriptStack::pushObject(lua_State* lua, const Object* object) {
    pushKnown(
        lua, object, typeid(*object), [&](const ScriptThing& known) { return known.object == object; },
        [&](ScriptThing& thing) { thing.object = const_cast<Object*>(object); });
}

void ScriptStack::pushThing(lua_State* lua, const ScriptClass& kind, const void* plain,
                            std::shared_ptr<const void> owner) {
    if (kind.lasts)
        return pushKnown(
            lua, plain, kind.type, [&](const ScriptThing& known) { return known.kind == &kind; },
            [&](ScriptThing& thing) {
                thing.kind = &kind;
                thing.plain = plain;
            });
    if (!owner) owner = currentOwner();
    ScriptThing* thing = makeThing(lua, kind.type);
    thing->kind = &kind;
    thing->plain = plain;
    if (!owner) thing->run = State::of(lua).runs.back();
    thing->owner = std::move(owner);
}

void ScriptStack::pushValue(lua_State* lua, const ScriptValue& value) {
    if (value)
        lua_rawgeti(lua, LUA_REGISTRYINDEX, value.m_held->reference);
    else
        lua_pushnil(lua);
}

static const char* whatIs(lua_State* lua, int index) {
    if (lua_type(lua, index) != LUA_TUSERDATA) return lua_pushfstring(lua, "a %s", luaL_typename(lua, index));
    const auto& thing = *static_cast<const ScriptThing*>(lua_touserdata(lua, index));
    if (!State::of(lua).isGood(thing)) return "something that is gone";
    const std::type_info& type = thing.kind ? thing.kind->type : typeid(*thing.object.get());
    return lua_pushfstring(lua, "a %s", ScriptStack::typeName(type).c_str());
}

void ScriptStack::refuse(lua_State* lua, int index, const std::string& wanted) {
    std::string message = std::string(whatIs(lua, index)) + " stands where a " + wanted + " belongs";
    if (index > 0) message = "argument " + std::to_string(index) + ": " + message;
    throw ScriptError(message);
}

bool ScriptStack::isNothing(lua_State* lua, int index) {
    return lua_isnoneornil(lua, index);
}
bool ScriptStack::isNoObject(lua_State* lua, int index, const ScriptKeep& keep) {
    if (!lua_isnoneornil(lua, index)) return false;
    if (keep.needsObjects) refuse(lua, index, "object");
    return true;
}
bool ScriptStack::takeFlag(lua_State* lua, int index) {
    if (!lua_isboolean(lua, index) && !lua_isnoneornil(lua, index)) refuse(lua, index, "boolean");
    return lua_toboolean(lua, index);
}
long long ScriptStack::takeInteger(lua_State* lua, int index, long long least, long long most) {
    int isWhole = 0;
    const long long value = lua_type(lua, index) == LUA_TNUMBER ? lua_tointegerx(lua, index, &isWhole) : 0;
    if (!isWhole || value < least || value > most) refuse(lua, index, "whole number");
    return value;
}
double ScriptStack::takeNumber(lua_State* lua, int index) {
    if (lua_type(lua, index) != LUA_TNUMBER) refuse(lua, index, "number");
    return lua_tonumber(lua, index);
}
std::string ScriptStack::takeText(lua_State* lua, int index) {
    if (!lua_isstring(lua, index)) refuse(lua, index, "text");
    if (lua_type(lua, index) == LUA_TNUMBER) {
        lua_pushvalue(lua, index);  // reading would turn the script's own number into a text
        const std::string text = lua_tostring(lua, -1);
        lua_pop(lua, 1);
        return text;
    }
    size_t size = 0;
    const char* text = lua_tolstring(lua, index, &size);
    return {text, size};
}

ScriptValue ScriptStack::takeValue(lua_State* lua, int index) {
    ScriptValue value;
    if (lua_isnoneornil(lua, index)) return value;
    lua_pushvalue(lua, index);
    const int reference = luaL_ref(lua, LUA_REGISTRYINDEX);
    value.m_held.reset(new ScriptValue::Held{State::of(lua).self, reference});
    return value;
}
ScriptValue ScriptStack::takeFunction(lua_State* lua, int index) {
    if (!lua_isfunction(lua, index)) refuse(lua, index, "function");
    return takeValue(lua, index);
}

static ScriptThing* thingOrNone(lua_State* lua, int index) {
    if (lua_type(lua, index) != LUA_TUSERDATA) return nullptr;
    auto* thing = static_cast<ScriptThing*>(lua_touserdata(lua, index));
    return State::of(lua).isGood(*thing) ? thing : nullptr;
}
Object* ScriptStack::findObject(lua_State* lua, int index) {
    const ScriptThing* thing = thingOrNone(lua, index);
    return thing ? thing->object.get() : nullptr;
}
const void* ScriptStack::findThing(lua_State* lua, int index, const std::type_info& type,
                                   std::shared_ptr<const void>* owner) {
    const ScriptThing* thing = thingOrNone(lua, index);
    if (!thing || !thing->kind || thing->kind->type != type) return nullptr;
    if (owner) *owner = thing->owner;
    return thing->plain;
}

int ScriptStack::listLength(lua_State* lua, int index) {
    if (!lua_istable(lua, index)) refuse(lua, index, "list");
    return static_cast<int>(lua_rawlen(lua, index));
}
void ScriptStack::item(lua_State* lua, int index, int place) {
    luaL_checkstack(lua, 8, nullptr);
    lua_rawgeti(lua, index, place);
}
void ScriptStack::field(lua_State* lua, int index, const char* name) {
    luaL_checkstack(lua, 8, nullptr);
    lua_getfield(lua, index, name);
}

// Fields that the table lacks keep their values.
void ScriptStack::takeRecord(lua_State* lua, int index, const RecordType& type, void* record) {
    if (!lua_istable(lua, index)) refuse(lua, index, type.name);
    index = lua_absindex(lua, index);
    ScriptKeep keep;
    for (const Field* one = type.fields; one->name; ++one) {
        field(lua, index, one->name);
        if (!lua_isnil(lua, -1)) {
            switch (one->kind) {
                case Field::Int:
                    one->setNumber(record, ScriptConvert<int>::read(lua, -1));
                    break;
                case Field::Text:
                    one->in<std::string>(record) = takeText(lua, -1);
                    break;
                case Field::IntList:
                    one->in<std::vector<int>>(record) = *ScriptConvert<std::vector<int>>::take(lua, -1, keep);
                    break;
                case Field::TextList:
                    one->in<std::vector<std::string>>(record) =
                        *ScriptConvert<std::vector<std::string>>::take(lua, -1, keep);
                    break;
                case Field::Record:
                    takeRecord(lua, -1, one->record(), &one->in<char>(record));
                    break;
                case Field::RecordList: {
                    const int length = listLength(lua, -1);
                    for (int place = 1; place <= length; ++place) {
                        item(lua, -1, place);
                        takeRecord(lua, -1, one->record(), one->list->append(&one->in<char>(record)));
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

static void pushPlace(lua_State* lua, std::initializer_list<float> parts) {
    ScriptStack::pushList(lua);
    for (const char* const* axis = axes; const float part : parts) {
        ScriptStack::pushNumber(lua, part);
        ScriptStack::setField(lua, *axis++);
    }
}
static void takePlace(lua_State* lua, int index, std::initializer_list<float*> parts) {
    if (!lua_istable(lua, index))
        ScriptStack::refuse(lua, index, parts.size() == 2 ? "place with x and y" : "place with x, y and z");
    index = lua_absindex(lua, index);
    for (const char* const* axis = axes; float* part : parts) {
        ScriptStack::field(lua, index, *axis++);
        *part = static_cast<float>(ScriptStack::takeNumber(lua, -1));
        ScriptStack::pop(lua);
    }
}

void ScriptConvert<Vec2>::push(lua_State* lua, Vec2 value) {
    pushPlace(lua, {value.x, value.y});
}
Vec2* ScriptConvert<Vec2>::take(lua_State* lua, int index, ScriptKeep& keep) {
    auto* place = keep.make<Vec2>();
    takePlace(lua, index, {&place->x, &place->y});
    return place;
}
void ScriptConvert<Vec3>::push(lua_State* lua, Vec3 value) {
    pushPlace(lua, {value.x, value.y, value.z});
}
Vec3* ScriptConvert<Vec3>::take(lua_State* lua, int index, ScriptKeep& keep) {
    auto* place = keep.make<Vec3>();
    takePlace(lua, index, {&place->x, &place->y, &place->z});
    return place;
}

char* ScriptConvert<char>::take(lua_State* lua, int index, ScriptKeep& keep) {
    const std::string text = ScriptStack::takeText(lua, index);
    if (text.size() != 1) ScriptStack::refuse(lua, index, "text of one letter");
    return keep.make<char>(text[0]);
}

ScriptPlace* ScriptConvert<ScriptPlace>::take(lua_State* lua, int, ScriptKeep& keep) {
    luaL_where(lua, 1);
    std::string text = lua_tostring(lua, -1);
    lua_pop(lua, 1);
    return keep.make<ScriptPlace>(text.substr(0, text.rfind(':')));
}

ScriptValue::Held::~Held() {
    if (*state) luaL_unref((*state)->main, LUA_REGISTRYINDEX, reference);
}
ScriptValue::operator bool() const {
    return m_held && *m_held->state;
}

void ScriptValue::read(const std::function<void(lua_State*)>& step) const {
    if (!*this) throw ScriptError("there is no such value in the scripts");
    (*m_held->state)->run([&](lua_State* lua) {
        ScriptStack::pushValue(lua, *this);
        step(lua);
    });
}

bool ScriptValue::isSame(const ScriptValue& other) const {
    bool same = false;
    if (*this && other)
        read([&](lua_State* lua) {
            ScriptStack::pushValue(lua, other);
            same = lua_rawequal(lua, -1, -2);
        });
    return same;
}

ScriptValue ScriptValue::operator[](const char* name) const {
    ScriptValue found;
    if (*this)
        read([&](lua_State* lua) {
            if (!lua_istable(lua, -1)) return;
            lua_getfield(lua, -1, name);
            found = ScriptStack::takeValue(lua, -1);
        });
    return found;
}

void ScriptValue::set(const char* name, const Argument& value) const {
    read([&](lua_State* lua) {
        value.type->push(lua, value.value);
        lua_setfield(lua, -2, name);
    });
}

void ScriptValue::invoke(const Argument* arguments, size_t count, const ScriptType* resultType,
                         void (*take)(void* from, void* to), void* result) const {
    if (!*this) throw ScriptError("there is no such function in the scripts");
    const std::shared_ptr<Held> held = m_held;
    if (held->stopped) throw ScriptError("a function that ran without end isn't called again");
    try {
        (*held->state)->run([&](lua_State* lua) {
            luaL_checkstack(lua, static_cast<int>(count) + 4, nullptr);
            lua_rawgeti(lua, LUA_REGISTRYINDEX, held->reference);
            for (size_t i = 0; i < count; ++i) arguments[i].type->push(lua, arguments[i].value);
            lua_call(lua, static_cast<int>(count), resultType ? 1 : 0);
            if (!resultType) return;
            ScriptKeep keep;
            take(resultType->take(lua, -1, keep), result);
        });
    } catch (const ScriptError&) {
        held->stopped = *held->state && (*held->state)->outOfTime;
        throw;
    }
}

void ScriptValue::replace(ScriptOperation& operation, const void* const* values, void (*take)(void* from, void* to),
                          void* result) const {
    if (!*this) throw ScriptError("the scripts are gone");
    const ScriptOperation::Signature& signature = operation.signature;
    constexpr size_t most = 16;
    if (signature.arguments.size() > most) throw ScriptError("the method has too many parameters");
    Argument arguments[most];
    for (size_t i = 0; i < signature.arguments.size(); ++i) arguments[i] = {signature.arguments[i], values[i]};
    State& state = **m_held->state;
    struct Replacing {
        std::vector<State::Replaced>& all;
        ~Replacing() { all.pop_back(); }
    } const replacing{state.replaced};
    replacing.all.push_back({&operation, const_cast<void*>(values[0]), take, result, state.lastRun + 1});
    try {
        invoke(arguments, signature.arguments.size(), signature.result, take, result);
    } catch (const ScriptError& error) {
        if (!state.replaced.back().ownBodyRan) throw;
        throw ScriptErrorAfterOwnBody(error.what());
    }
}

void callScript(const ScriptValue& function, const ScriptValue::Argument* arguments, size_t count) {
    if (function) guarded("a script", [&] { function.invoke(arguments, count, nullptr, nullptr, nullptr); });
}

}  // namespace engine

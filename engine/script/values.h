#pragma once

#include <functional>
#include <limits>
#include <memory>
#include <optional>
#include <stdexcept>
#include <string>
#include <string_view>
#include <type_traits>
#include <typeinfo>
#include <vector>

#include "engine/base/action.h"
#include "engine/base/fields.h"
#include "engine/base/math.h"
#include "engine/base/ref.h"

struct lua_State;

// Converts values between C++ and Lua. Numbers, texts, booleans and lists are copied. Objects are passed by reference:
// scripts read their fields and call their operations. A Lua function can be passed as an Action or a std::function.
//
// A reference to an engine object is valid until the object is destroyed. Most other references are valid only during
// the call that passed them. Using an invalid one is an error in the script, and never crashes the game.

namespace engine {

struct ScriptError : std::runtime_error {
    using std::runtime_error::runtime_error;
};

// Holds the C++ values that were converted from Lua for one call, until the call returns.
class ScriptTemporaries {
  public:
    bool isNilRefused = false;  // nil isn't accepted for an object, because few methods check for null

    template <class T, class... Args>
    T* make(Args&&... args) {
        const auto made = std::make_shared<T>(std::forward<Args>(args)...);
        m_all.push_back(made);
        return made.get();
    }

  private:
    std::vector<std::shared_ptr<void>> m_all;
};

// Functions that convert values of one C++ type to and from Lua.
struct ScriptType {
    void (*push)(lua_State* state, const void* value);
    // Throws ScriptError if the Lua value has another type.
    void* (*read)(lua_State* state, int index, ScriptTemporaries& temporaries);
    // Returns whether the Lua value is an object of this type. Null for types without methods.
    bool (*fits)(lua_State* state, int index);
};

// Describes a class that isn't derived from Object.
struct ScriptClass {
    struct Fields {
        const RecordType& (*type)() = nullptr;  // null for a class without a field list
        const void* (*record)(const void* object) = nullptr;
    };

    const std::type_info& type;
    Fields own, common;                // `common`: fields that similar classes share, such as all replies
    void (*call)(const void* object);  // null unless the object can be called without arguments
    bool isPermanent;                  // its objects are never destroyed
};

// A reference from C++ to a Lua value, such as a function or a table. Empty for nil, and once the Lua environment is
// gone.
class ScriptValue {
  public:
    ScriptValue() = default;
    explicit operator bool() const;
    bool isSame(const ScriptValue& other) const;
    // Returns a field of a table. Empty if the table lacks it.
    ScriptValue operator[](const char* name) const;
    template <class T>
    void set(const char* name, const T& value) const;
    // Calls the function. Throws ScriptError if it fails. A function that ran out of time can't be called again.
    template <class... Args>
    void call(const Args&... args) const;
    // Converts the value to a C++ type. Throws ScriptError if it has another type.
    template <class T>
    T as() const;
    // Like as(), but returns std::nullopt if the value has another type.
    template <class T>
    std::optional<T> asOptional() const;

    struct Argument {
        const ScriptType* type;
        const void* value;
    };
    void set(const char* name, const Argument& value) const;
    // Calls the function. If it returns a value, `storeResult` copies it to `result`.
    void invoke(const Argument* arguments, size_t count, const ScriptType* resultType,
                void (*storeResult)(void* from, void* to), void* result) const;
    // Calls the function in place of a C++ method. `values` are the method's object and arguments. The function can
    // call original() to run the method's own code.
    void callInsteadOf(class ScriptOperation& operation, const void* const* values,
                       void (*storeResult)(void* from, void* to), void* result) const;

  private:
    friend struct ScriptStack;
    friend class ScriptThread;
    struct LuaReference;
    void withValueOnStack(const std::function<void(lua_State*)>& step) const;
    std::shared_ptr<LuaReference> m_reference;
};

// Accesses the Lua stack. Reading functions throw ScriptError if the value has another type.
struct ScriptStack {
    static void pushBoolean(lua_State* state, bool value);
    static void pushInteger(lua_State* state, long long value);
    static void pushNumber(lua_State* state, double value);
    static void pushText(lua_State* state, std::string_view value);
    static void pushNil(lua_State* state);
    static void pushObject(lua_State* state, const Object* object);
    // Pushes an object whose class isn't derived from Object. If it has no owner and isn't permanent, the reference is
    // valid only during the current call.
    static void pushPlainObject(lua_State* state, const ScriptClass& info, const void* object,
                                std::shared_ptr<const void> owner = nullptr);
    // While an OwnerScope exists, it is the owner of all objects that are pushed without one. See pushPlainObject().
    struct OwnerScope {
        explicit OwnerScope(std::shared_ptr<const void> owner);
        ~OwnerScope();
        std::shared_ptr<const void> outer;
    };
    static void pushValue(lua_State* state, const ScriptValue& value);
    static void pushList(lua_State* state);
    static void append(lua_State* state, int position);        // moves the top value into the list below it
    static void setField(lua_State* state, const char* name);  // moves the top value into the table below it

    static bool isNil(lua_State* state, int index);
    static bool isNullObject(lua_State* state, int index, const ScriptTemporaries& temporaries);
    static bool readBoolean(lua_State* state, int index);
    static long long readInteger(lua_State* state, int index, long long least, long long most);
    static double readNumber(lua_State* state, int index);
    static std::string readText(lua_State* state, int index);
    static ScriptValue readValue(lua_State* state, int index);
    static ScriptValue readFunction(lua_State* state, int index);
    static Object* findObject(lua_State* state, int index);  // null if the value is anything else
    // Returns null if the value isn't an object of this type. Sets `owner` to the object's owner, if it has one.
    static const void* findPlainObject(lua_State* state, int index, const std::type_info& type,
                                       std::shared_ptr<const void>* owner = nullptr);
    static void readRecord(lua_State* state, int index, const RecordType& type, void* record);
    static int listLength(lua_State* state, int index);
    static void pushItem(lua_State* state, int index, int position);
    static void pushField(lua_State* state, int index, const char* name);
    static void pop(lua_State* state);
    static std::string typeName(const std::type_info& type);
    [[noreturn]] static void throwTypeError(lua_State* state, int index, const std::string& wanted);
};

template <class T>
concept ScriptText = std::is_same_v<T, std::string> || std::is_same_v<T, std::string_view>;
template <class T>
concept ScriptNumber = std::is_arithmetic_v<T> ||(std::is_enum_v<T>&& requires { T{0}; });
template <class T>
concept ListsFields = requires {
    { T::recordType() } -> std::same_as<const RecordType&>;
};

template <class T>
struct ScriptConverter;

// Converts objects of classes. A class that lists its fields can also be read from a table.
template <class T>
struct ScriptConverter {
    static constexpr bool isObject = std::is_base_of_v<Object, T>;

    static const ScriptClass& classInfo() {
        static constexpr ScriptClass info = makeClassInfo();
        return info;
    }
    static void push(lua_State* state, const T& value) {
        if constexpr (isObject)
            ScriptStack::pushObject(state, &value);
        else
            ScriptStack::pushPlainObject(state, classInfo(), &value);
    }
    static T* find(lua_State* state, int index) {
        if constexpr (isObject)
            return dynamic_cast<T*>(ScriptStack::findObject(state, index));
        else
            return static_cast<T*>(const_cast<void*>(ScriptStack::findPlainObject(state, index, typeid(T))));
    }
    static T* read(lua_State* state, int index, ScriptTemporaries& temporaries) {
        if (T* found = find(state, index)) return found;
        if constexpr (!isObject && ListsFields<T> && std::is_default_constructible_v<T>) {
            T* made = makeRecord(temporaries);
            ScriptStack::readRecord(state, index, T::recordType(), made);
            return made;
        }
        ScriptStack::throwTypeError(state, index, ScriptStack::typeName(typeid(T)));
    }

  private:
    static constexpr bool isRow = requires {
        T::columns();
        requires std::is_same_v<typename T::Self, T>;
    };
    // Rows of the design tables are never freed, because the game may keep pointers to them.
    static T* makeRecord(ScriptTemporaries& temporaries) {
        if constexpr (isRow) {
            static auto& rows = *new std::vector<std::unique_ptr<T>>;
            return rows.emplace_back(new T).get();
        } else {
            return temporaries.make<T>();
        }
    }
    template <class Listed>
    static constexpr ScriptClass::Fields fieldsOf() {
        return {&Listed::recordType, [](const void* object) -> const void* {
                    return static_cast<const Listed*>(static_cast<const T*>(object));
                }};
    }
    static constexpr ScriptClass makeClassInfo() {
        ScriptClass info{typeid(T), {}, {}, nullptr, false};
        if constexpr (ListsFields<T>) info.own = fieldsOf<typename T::Self>();
        if constexpr (requires { typename T::CommonFields; }) info.common = fieldsOf<typename T::CommonFields>();
        if constexpr (std::is_invocable_v<const T&>)
            info.call = [](const void* object) { (*static_cast<const T*>(object))(); };
        info.isPermanent = isRow || requires {
            T::inst();
        }
        || requires {
            T::Instance();
        };
        return info;
    }
};

template <ScriptNumber T>
struct ScriptConverter<T> {
    static void push(lua_State* state, T value) {
        if constexpr (std::is_same_v<T, bool>)
            ScriptStack::pushBoolean(state, value);
        else if constexpr (std::is_floating_point_v<T>)
            ScriptStack::pushNumber(state, value);
        else
            ScriptStack::pushInteger(state, static_cast<long long>(value));
    }
    static T* read(lua_State* state, int index, ScriptTemporaries& temporaries) {
        return temporaries.make<T>(readNumber(state, index));
    }
    static T readNumber(lua_State* state, int index) {
        if constexpr (std::is_same_v<T, bool>) {
            return ScriptStack::readBoolean(state, index);
        } else if constexpr (std::is_floating_point_v<T>) {
            return static_cast<T>(ScriptStack::readNumber(state, index));
        } else {
            using Wide =
                typename std::conditional_t<std::is_enum_v<T>, std::underlying_type<T>, std::type_identity<T>>::type;
            constexpr auto most = sizeof(Wide) < 8 ? static_cast<long long>(std::numeric_limits<Wide>::max())
                                                   : std::numeric_limits<long long>::max();
            constexpr auto least = static_cast<long long>(std::numeric_limits<Wide>::min());
            return static_cast<T>(ScriptStack::readInteger(state, index, least, most));
        }
    }
};

template <ScriptText T>
struct ScriptConverter<T> {
    static void push(lua_State* state, std::string_view value) { ScriptStack::pushText(state, value); }
    static T* read(lua_State* state, int index, ScriptTemporaries& temporaries) {
        std::string* text = temporaries.make<std::string>(ScriptStack::readText(state, index));
        if constexpr (std::is_same_v<T, std::string>)
            return text;
        else
            return temporaries.make<std::string_view>(*text);
    }
};

template <class T>
struct ScriptConverter<T*> {
    using Target = std::remove_const_t<T>;
    static void push(lua_State* state, T* value) {
        if (value)
            ScriptConverter<Target>::push(state, *value);
        else
            ScriptStack::pushNil(state);
    }
    static T** read(lua_State* state, int index, ScriptTemporaries& temporaries) {
        if (ScriptStack::isNullObject(state, index, temporaries)) return temporaries.make<T*>(nullptr);
        return temporaries.make<T*>(ScriptConverter<Target>::read(state, index, temporaries));
    }
};
template <>
struct ScriptConverter<const char*> {
    static void push(lua_State* state, const char* value) { ScriptStack::pushText(state, value); }
    static const char** read(lua_State* state, int index, ScriptTemporaries& temporaries) {
        return temporaries.make<const char*>(
            temporaries.make<std::string>(ScriptStack::readText(state, index))->c_str());
    }
};

template <class T>
struct ScriptConverter<Ref<T>> {
    static void push(lua_State* state, const Ref<T>& value) { ScriptConverter<T*>::push(state, value.get()); }
    static Ref<T>* read(lua_State* state, int index, ScriptTemporaries& temporaries) {
        return temporaries.make<Ref<T>>(*ScriptConverter<T*>::read(state, index, temporaries));
    }
};

template <class T>
struct ScriptConverter<std::shared_ptr<T>> {
    using Target = std::remove_const_t<T>;
    static void push(lua_State* state, const std::shared_ptr<T>& value) {
        if (value)
            ScriptStack::pushPlainObject(state, ScriptConverter<Target>::classInfo(), value.get(), value);
        else
            ScriptStack::pushNil(state);
    }
    static std::shared_ptr<T>* read(lua_State* state, int index, ScriptTemporaries& temporaries) {
        auto* pointer = temporaries.make<std::shared_ptr<T>>();
        if (ScriptStack::isNullObject(state, index, temporaries)) return pointer;
        std::shared_ptr<const void> owner;
        const void* object = ScriptStack::findPlainObject(state, index, typeid(Target), &owner);
        if (!object || !owner) ScriptStack::throwTypeError(state, index, ScriptStack::typeName(typeid(Target)));
        *pointer = std::shared_ptr<T>(owner, static_cast<Target*>(const_cast<void*>(object)));
        return pointer;
    }
};

template <class T>
struct ScriptConverter<std::vector<T>> {
    static void push(lua_State* state, const std::vector<T>& list) {
        ScriptStack::pushList(state);
        for (int position = 1; const auto& one : list) {
            ScriptConverter<T>::push(state, one);
            ScriptStack::append(state, position++);
        }
    }
    static std::vector<T>* read(lua_State* state, int index, ScriptTemporaries& temporaries) {
        auto* list = temporaries.make<std::vector<T>>();
        const int length = ScriptStack::listLength(state, index);
        for (int position = 1; position <= length; ++position) {
            ScriptStack::pushItem(state, index, position);
            list->push_back(*ScriptConverter<T>::read(state, -1, temporaries));
            ScriptStack::pop(state);
        }
        return list;
    }
};

template <class T>
struct ScriptConverter<std::optional<T>> {
    static void push(lua_State* state, const std::optional<T>& value) {
        if (value)
            ScriptConverter<T>::push(state, *value);
        else
            ScriptStack::pushNil(state);
    }
    static std::optional<T>* read(lua_State* state, int index, ScriptTemporaries& temporaries) {
        if (ScriptStack::isNil(state, index)) return temporaries.make<std::optional<T>>();
        return temporaries.make<std::optional<T>>(*ScriptConverter<T>::read(state, index, temporaries));
    }
};

template <>
struct ScriptConverter<Vec2> {
    static void push(lua_State* state, Vec2 value);
    static Vec2* read(lua_State* state, int index, ScriptTemporaries& temporaries);
};
template <>
struct ScriptConverter<Vec3> {
    static void push(lua_State* state, Vec3 value);
    static Vec3* read(lua_State* state, int index, ScriptTemporaries& temporaries);
};

template <>
struct ScriptConverter<char> {
    static void push(lua_State* state, char value) { ScriptStack::pushText(state, {&value, 1}); }
    static char* read(lua_State* state, int index, ScriptTemporaries& temporaries);
};

// The script line that made the call, as "module:line". A parameter of this type is filled in automatically, and
// scripts don't pass it.
struct ScriptLocation {
    std::string text;
};
template <>
struct ScriptConverter<ScriptLocation> {
    static void push(lua_State* state, const ScriptLocation& value) { ScriptStack::pushText(state, value.text); }
    static ScriptLocation* read(lua_State* state, int index, ScriptTemporaries& temporaries);
};

template <>
struct ScriptConverter<ScriptValue> {
    static void push(lua_State* state, const ScriptValue& value) { ScriptStack::pushValue(state, value); }
    static ScriptValue* read(lua_State* state, int index, ScriptTemporaries& temporaries) {
        return temporaries.make<ScriptValue>(ScriptStack::readValue(state, index));
    }
};

// Converts Lua functions to callbacks. If such a callback fails, the error is logged.
template <class Callable, class... Args>
struct ScriptCallback {
    static const ScriptClass& classInfo() {
        static constexpr ScriptClass info{typeid(Callable), {}, {}, caller(), false};
        return info;
    }
    static void push(lua_State* state, const Callable& value) {
        if (value) {
            const auto own = std::make_shared<Callable>(value);
            ScriptStack::pushPlainObject(state, classInfo(), own.get(), own);
        } else {
            ScriptStack::pushNil(state);
        }
    }
    static Callable* read(lua_State* state, int index, ScriptTemporaries& temporaries) {
        if (ScriptStack::isNil(state, index)) return temporaries.make<Callable>();
        if (const void* own = ScriptStack::findPlainObject(state, index, typeid(Callable)))
            return static_cast<Callable*>(const_cast<void*>(own));
        return temporaries.make<Callable>(
            [function = ScriptStack::readFunction(state, index)](Args... args) { run(function, args...); });
    }

  private:
    static void run(const ScriptValue& function, const std::remove_reference_t<Args>&... args);
    static constexpr void (*caller())(const void*) {
        if constexpr (sizeof...(Args) == 0)
            return [](const void* callable) { (*static_cast<const Callable*>(callable))(); };
        return nullptr;
    }
};
template <class... Args>
struct ScriptConverter<std::function<void(Args...)>> : ScriptCallback<std::function<void(Args...)>, Args...> {};
template <class... Args>
struct ScriptConverter<Action<Args...>> : ScriptCallback<Action<Args...>, Args...> {};

template <class T>
struct ScriptTypeOf {
    static constexpr ScriptType makeType() {
        ScriptType type{
            [](lua_State* state, const void* value) { ScriptConverter<T>::push(state, *static_cast<const T*>(value)); },
            [](lua_State* state, int index, ScriptTemporaries& temporaries) -> void* {
                return const_cast<std::remove_const_t<T>*>(ScriptConverter<T>::read(state, index, temporaries));
            },
            nullptr};
        if constexpr (requires(lua_State * state) { ScriptConverter<T>::find(state, 1); })
            type.fits = [](lua_State* state, int index) { return ScriptConverter<T>::find(state, index) != nullptr; };
        return type;
    }
};
template <class T>
inline constexpr ScriptType scriptType = ScriptTypeOf<std::remove_cvref_t<T>>::makeType();

template <class T>
void ScriptValue::set(const char* name, const T& value) const {
    set(name, Argument{&scriptType<T>, &value});
}

template <class... Args>
void ScriptValue::call(const Args&... args) const {
    const Argument arguments[] = {{&scriptType<Args>, &args}..., {}};
    invoke(arguments, sizeof...(Args), nullptr, nullptr, nullptr);
}

template <class T>
std::optional<T> ScriptValue::asOptional() const {
    try {
        return as<T>();
    } catch (const ScriptError&) {
        return std::nullopt;
    }
}

template <class T>
T ScriptValue::as() const {
    T value{};
    withValueOnStack([&](lua_State* state) {
        ScriptTemporaries temporaries;
        value = *ScriptConverter<T>::read(state, -1, temporaries);
    });
    return value;
}

// Calls the function and logs its errors.
void callScript(const ScriptValue& function, const ScriptValue::Argument* arguments, size_t count);

template <class Callable, class... Args>
void ScriptCallback<Callable, Args...>::run(const ScriptValue& function, const std::remove_reference_t<Args>&... args) {
    const ScriptValue::Argument arguments[] = {{&scriptType<Args>, &args}..., {}};
    callScript(function, arguments, sizeof...(Args));
}

}  // namespace engine

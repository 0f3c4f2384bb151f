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

// How C++ values travel to scripts and back. Numbers, texts, flags and lists are copied; a function of a script fits
// where an Action or a std::function is asked for. Objects of classes are handed out by reference: scripts read the
// fields that the class lists, call its operations and pass it on. What was handed to a call is gone when the call is
// over, engine objects when they are destroyed; using them then is an error of the script, never a crash.

namespace engine {

// What went wrong in a script, with the place.
struct ScriptError : std::runtime_error {
    using std::runtime_error::runtime_error;
};

// C++ values made of a script's, until the call that takes them is over.
class ScriptKeep {
  public:
    bool needsObjects = false;  // nil doesn't stand for any: few methods look before they use one

    template <class T, class... Args>
    T* make(Args&&... args) {
        const auto made = std::make_shared<T>(std::forward<Args>(args)...);
        m_all.push_back(made);
        return made.get();
    }

  private:
    std::vector<std::shared_ptr<void>> m_all;
};

// One C++ type, as a parameter or a result.
struct ScriptType {
    void (*push)(lua_State* state, const void* value);
    // Throws ScriptError when the script's value is of another type.
    void* (*take)(lua_State* state, int index, ScriptKeep& keep);
    // Whether an operation of this class may be called on what stands there.
    bool (*fits)(lua_State* state, int index);
};

// What scripts know of a class that is no engine object.
struct ScriptClass {
    struct Fields {
        const RecordType& (*type)() = nullptr;  // null: there are none
        const void* (*record)(const void* object) = nullptr;
    };

    const std::type_info& type;
    Fields own, common;                // common to all classes of its kind
    void (*call)(const void* object);  // null unless it can be called without arguments
    bool lasts;                        // its objects stay as long as the program runs
};

// A value of the script environment that C++ holds: a function, a table, or none. It outlives the environment as none.
class ScriptValue {
  public:
    ScriptValue() = default;
    explicit operator bool() const;
    bool isSame(const ScriptValue& other) const;
    // What a table has under a name.
    ScriptValue operator[](const char* name) const;
    template <class T>
    void set(const char* name, const T& value) const;
    // Calls a function. What goes wrong in it comes as ScriptError; one that ran out of time isn't called again.
    template <class... Args>
    void call(const Args&... args) const;
    // The value as a C++ type; throws ScriptError when it is another one.
    template <class T>
    T as() const;
    // The same; none when it is another one.
    template <class T>
    std::optional<T> maybe() const;

    struct Argument {
        const ScriptType* type;
        const void* value;
    };
    void set(const char* name, const Argument& value) const;
    // `result` is null or gets a value of its type.
    void invoke(const Argument* arguments, size_t count, const ScriptType* resultType,
                void (*take)(void* from, void* to), void* result) const;
    // Calls it with what a method was called with; original() runs the method's own body meanwhile.
    void replace(class ScriptOperation& operation, const void* const* values, void (*take)(void* from, void* to),
                 void* result) const;

  private:
    friend struct ScriptStack;
    friend class ScriptSteps;
    struct Held;
    void read(const std::function<void(lua_State*)>& step) const;
    std::shared_ptr<Held> m_held;
};

// The bridge's own steps, for the templates below.
struct ScriptStack {
    static void pushFlag(lua_State* state, bool value);
    static void pushInteger(lua_State* state, long long value);
    static void pushNumber(lua_State* state, double value);
    static void pushText(lua_State* state, std::string_view value);
    static void pushNothing(lua_State* state);
    static void pushObject(lua_State* state, const Object* object);
    // Without an owner it is good until the running script returns, unless its class lasts.
    static void pushThing(lua_State* state, const ScriptClass& kind, const void* thing,
                          std::shared_ptr<const void> owner = nullptr);
    // While it lives, things without an owner belong to this one.
    struct OwnedBy {
        explicit OwnedBy(std::shared_ptr<const void> owner);
        ~OwnedBy();
        std::shared_ptr<const void> outer;
    };
    static void pushValue(lua_State* state, const ScriptValue& value);
    static void pushList(lua_State* state);
    static void append(lua_State* state, int place);           // what was pushed last, to the list below it
    static void setField(lua_State* state, const char* name);  // the same for a name

    static bool isNothing(lua_State* state, int index);
    static bool isNoObject(lua_State* state, int index, const ScriptKeep& keep);
    static bool takeFlag(lua_State* state, int index);
    static long long takeInteger(lua_State* state, int index, long long least, long long most);
    static double takeNumber(lua_State* state, int index);
    static std::string takeText(lua_State* state, int index);
    static ScriptValue takeValue(lua_State* state, int index);
    static ScriptValue takeFunction(lua_State* state, int index);
    static Object* findObject(lua_State* state, int index);  // null when there is another thing
    // Null when there is another thing; `owner` gets what keeps it alive, if anything does.
    static const void* findThing(lua_State* state, int index, const std::type_info& type,
                                 std::shared_ptr<const void>* owner = nullptr);
    static void takeRecord(lua_State* state, int index, const RecordType& type, void* record);
    static int listLength(lua_State* state, int index);
    static void item(lua_State* state, int index, int place);  // pushes it
    static void field(lua_State* state, int index, const char* name);
    static void pop(lua_State* state);
    static std::string typeName(const std::type_info& type);
    [[noreturn]] static void refuse(lua_State* state, int index, const std::string& wanted);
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
struct ScriptConvert;

// Classes: engine objects, and things that only pass through unless they list their fields.
template <class T>
struct ScriptConvert {
    static constexpr bool isObject = std::is_base_of_v<Object, T>;

    static const ScriptClass& kind() {
        static constexpr ScriptClass kind = make();
        return kind;
    }
    static void push(lua_State* state, const T& value) {
        if constexpr (isObject)
            ScriptStack::pushObject(state, &value);
        else
            ScriptStack::pushThing(state, kind(), &value);
    }
    static T* find(lua_State* state, int index) {
        if constexpr (isObject)
            return dynamic_cast<T*>(ScriptStack::findObject(state, index));
        else
            return static_cast<T*>(const_cast<void*>(ScriptStack::findThing(state, index, typeid(T))));
    }
    static T* take(lua_State* state, int index, ScriptKeep& keep) {
        if (T* found = find(state, index)) return found;
        if constexpr (!isObject && ListsFields<T> && std::is_default_constructible_v<T>) {
            T* made = makeRecord(keep);
            ScriptStack::takeRecord(state, index, T::recordType(), made);
            return made;
        }
        ScriptStack::refuse(state, index, ScriptStack::typeName(typeid(T)));
    }

  private:
    static constexpr bool isRow = requires {
        T::columns();
        requires std::is_same_v<typename T::Self, T>;
    };
    // Whoever is given a row may keep a pointer to it: rows of tables stay as long as the program runs.
    static T* makeRecord(ScriptKeep& keep) {
        if constexpr (isRow) {
            static auto& rows = *new std::vector<std::unique_ptr<T>>;
            return rows.emplace_back(new T).get();
        } else {
            return keep.make<T>();
        }
    }
    template <class Listed>
    static constexpr ScriptClass::Fields fieldsOf() {
        return {&Listed::recordType, [](const void* object) -> const void* {
                    return static_cast<const Listed*>(static_cast<const T*>(object));
                }};
    }
    static constexpr ScriptClass make() {
        ScriptClass kind{typeid(T), {}, {}, nullptr, false};
        if constexpr (ListsFields<T>) kind.own = fieldsOf<typename T::Self>();
        if constexpr (requires { typename T::CommonFields; }) kind.common = fieldsOf<typename T::CommonFields>();
        if constexpr (std::is_invocable_v<const T&>)
            kind.call = [](const void* object) { (*static_cast<const T*>(object))(); };
        kind.lasts = isRow || requires {
            T::inst();
        }
        || requires {
            T::Instance();
        };
        return kind;
    }
};

template <ScriptNumber T>
struct ScriptConvert<T> {
    static void push(lua_State* state, T value) {
        if constexpr (std::is_same_v<T, bool>)
            ScriptStack::pushFlag(state, value);
        else if constexpr (std::is_floating_point_v<T>)
            ScriptStack::pushNumber(state, value);
        else
            ScriptStack::pushInteger(state, static_cast<long long>(value));
    }
    static T* take(lua_State* state, int index, ScriptKeep& keep) { return keep.make<T>(read(state, index)); }
    static T read(lua_State* state, int index) {
        if constexpr (std::is_same_v<T, bool>) {
            return ScriptStack::takeFlag(state, index);
        } else if constexpr (std::is_floating_point_v<T>) {
            return static_cast<T>(ScriptStack::takeNumber(state, index));
        } else {
            using Wide =
                typename std::conditional_t<std::is_enum_v<T>, std::underlying_type<T>, std::type_identity<T>>::type;
            constexpr auto most = sizeof(Wide) < 8 ? static_cast<long long>(std::numeric_limits<Wide>::max())
                                                   : std::numeric_limits<long long>::max();
            constexpr auto least = static_cast<long long>(std::numeric_limits<Wide>::min());
            return static_cast<T>(ScriptStack::takeInteger(state, index, least, most));
        }
    }
};

template <ScriptText T>
struct ScriptConvert<T> {
    static void push(lua_State* state, std::string_view value) { ScriptStack::pushText(state, value); }
    static T* take(lua_State* state, int index, ScriptKeep& keep) {
        std::string* text = keep.make<std::string>(ScriptStack::takeText(state, index));
        if constexpr (std::is_same_v<T, std::string>)
            return text;
        else
            return keep.make<std::string_view>(*text);
    }
};

// Whoever is pointed at, or nothing.
template <class T>
struct ScriptConvert<T*> {
    using Target = std::remove_const_t<T>;
    static void push(lua_State* state, T* value) {
        if (value)
            ScriptConvert<Target>::push(state, *value);
        else
            ScriptStack::pushNothing(state);
    }
    static T** take(lua_State* state, int index, ScriptKeep& keep) {
        if (ScriptStack::isNoObject(state, index, keep)) return keep.make<T*>(nullptr);
        return keep.make<T*>(ScriptConvert<Target>::take(state, index, keep));
    }
};
template <>
struct ScriptConvert<const char*> {
    static void push(lua_State* state, const char* value) { ScriptStack::pushText(state, value); }
    static const char** take(lua_State* state, int index, ScriptKeep& keep) {
        return keep.make<const char*>(keep.make<std::string>(ScriptStack::takeText(state, index))->c_str());
    }
};

template <class T>
struct ScriptConvert<Ref<T>> {
    static void push(lua_State* state, const Ref<T>& value) { ScriptConvert<T*>::push(state, value.get()); }
    static Ref<T>* take(lua_State* state, int index, ScriptKeep& keep) {
        return keep.make<Ref<T>>(*ScriptConvert<T*>::take(state, index, keep));
    }
};

template <class T>
struct ScriptConvert<std::shared_ptr<T>> {
    using Target = std::remove_const_t<T>;
    static void push(lua_State* state, const std::shared_ptr<T>& value) {
        if (value)
            ScriptStack::pushThing(state, ScriptConvert<Target>::kind(), value.get(), value);
        else
            ScriptStack::pushNothing(state);
    }
    static std::shared_ptr<T>* take(lua_State* state, int index, ScriptKeep& keep) {
        auto* taken = keep.make<std::shared_ptr<T>>();
        if (ScriptStack::isNoObject(state, index, keep)) return taken;
        std::shared_ptr<const void> owner;
        const void* thing = ScriptStack::findThing(state, index, typeid(Target), &owner);
        if (!thing || !owner) ScriptStack::refuse(state, index, ScriptStack::typeName(typeid(Target)));
        *taken = std::shared_ptr<T>(owner, static_cast<Target*>(const_cast<void*>(thing)));
        return taken;
    }
};

template <class T>
struct ScriptConvert<std::vector<T>> {
    static void push(lua_State* state, const std::vector<T>& list) {
        ScriptStack::pushList(state);
        for (int place = 1; const auto& one : list) {
            ScriptConvert<T>::push(state, one);
            ScriptStack::append(state, place++);
        }
    }
    static std::vector<T>* take(lua_State* state, int index, ScriptKeep& keep) {
        auto* list = keep.make<std::vector<T>>();
        const int length = ScriptStack::listLength(state, index);
        for (int place = 1; place <= length; ++place) {
            ScriptStack::item(state, index, place);
            list->push_back(*ScriptConvert<T>::take(state, -1, keep));
            ScriptStack::pop(state);
        }
        return list;
    }
};

template <class T>
struct ScriptConvert<std::optional<T>> {
    static void push(lua_State* state, const std::optional<T>& value) {
        if (value)
            ScriptConvert<T>::push(state, *value);
        else
            ScriptStack::pushNothing(state);
    }
    static std::optional<T>* take(lua_State* state, int index, ScriptKeep& keep) {
        if (ScriptStack::isNothing(state, index)) return keep.make<std::optional<T>>();
        return keep.make<std::optional<T>>(*ScriptConvert<T>::take(state, index, keep));
    }
};

template <>
struct ScriptConvert<Vec2> {
    static void push(lua_State* state, Vec2 value);
    static Vec2* take(lua_State* state, int index, ScriptKeep& keep);
};
template <>
struct ScriptConvert<Vec3> {
    static void push(lua_State* state, Vec3 value);
    static Vec3* take(lua_State* state, int index, ScriptKeep& keep);
};

// A text of one letter.
template <>
struct ScriptConvert<char> {
    static void push(lua_State* state, char value) { ScriptStack::pushText(state, {&value, 1}); }
    static char* take(lua_State* state, int index, ScriptKeep& keep);
};

// Where the script stands that calls, as "module:line". The caller gives nothing for it.
struct ScriptPlace {
    std::string text;
};
template <>
struct ScriptConvert<ScriptPlace> {
    static void push(lua_State* state, const ScriptPlace& value) { ScriptStack::pushText(state, value.text); }
    static ScriptPlace* take(lua_State* state, int index, ScriptKeep& keep);
};

template <>
struct ScriptConvert<ScriptValue> {
    static void push(lua_State* state, const ScriptValue& value) { ScriptStack::pushValue(state, value); }
    static ScriptValue* take(lua_State* state, int index, ScriptKeep& keep) {
        return keep.make<ScriptValue>(ScriptStack::takeValue(state, index));
    }
};

// Functions of scripts, as callbacks. What goes wrong in one is logged.
template <class Callable, class... Args>
struct ScriptCallback {
    static const ScriptClass& kind() {
        static constexpr ScriptClass kind{typeid(Callable), {}, {}, caller(), false};
        return kind;
    }
    static void push(lua_State* state, const Callable& value) {
        if (value) {
            const auto own = std::make_shared<Callable>(value);
            ScriptStack::pushThing(state, kind(), own.get(), own);
        } else {
            ScriptStack::pushNothing(state);
        }
    }
    static Callable* take(lua_State* state, int index, ScriptKeep& keep) {
        if (ScriptStack::isNothing(state, index)) return keep.make<Callable>();
        if (const void* own = ScriptStack::findThing(state, index, typeid(Callable)))
            return static_cast<Callable*>(const_cast<void*>(own));
        return keep.make<Callable>(
            [function = ScriptStack::takeFunction(state, index)](Args... args) { run(function, args...); });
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
struct ScriptConvert<std::function<void(Args...)>> : ScriptCallback<std::function<void(Args...)>, Args...> {};
template <class... Args>
struct ScriptConvert<Action<Args...>> : ScriptCallback<Action<Args...>, Args...> {};

template <class T>
struct ScriptTypeOf {
    static constexpr ScriptType make() {
        ScriptType type{
            [](lua_State* state, const void* value) { ScriptConvert<T>::push(state, *static_cast<const T*>(value)); },
            [](lua_State* state, int index, ScriptKeep& keep) -> void* {
                return const_cast<std::remove_const_t<T>*>(ScriptConvert<T>::take(state, index, keep));
            },
            nullptr};
        if constexpr (requires(lua_State * state) { ScriptConvert<T>::find(state, 1); })
            type.fits = [](lua_State* state, int index) { return ScriptConvert<T>::find(state, index) != nullptr; };
        return type;
    }
};
template <class T>
inline constexpr ScriptType scriptType = ScriptTypeOf<std::remove_cvref_t<T>>::make();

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
std::optional<T> ScriptValue::maybe() const {
    try {
        return as<T>();
    } catch (const ScriptError&) {
        return std::nullopt;
    }
}

template <class T>
T ScriptValue::as() const {
    T value{};
    read([&](lua_State* state) {
        ScriptKeep keep;
        value = *ScriptConvert<T>::take(state, -1, keep);
    });
    return value;
}

// Logs what goes wrong.
void callScript(const ScriptValue& function, const ScriptValue::Argument* arguments, size_t count);

template <class Callable, class... Args>
void ScriptCallback<Callable, Args...>::run(const ScriptValue& function, const std::remove_reference_t<Args>&... args) {
    const ScriptValue::Argument arguments[] = {{&scriptType<Args>, &args}..., {}};
    callScript(function, arguments, sizeof...(Args));
}

}  // namespace engine

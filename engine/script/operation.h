#pragma once

#include <memory>
#include <span>
#include <string_view>
#include <utility>

#include "engine/scene/routine.h"
#include "engine/script/values.h"

namespace engine {

// A C++ function or field that scripts can use. "ShopSys::BuyCommodity" is called as ShopSys:BuyCommodity(...). The
// constructor registers the operation, usually before main().
class ScriptOperation {
  public:
    using Invoke = void (*)(lua_State* state, void* const* values);
    struct Signature {
        std::span<const ScriptType* const> arguments;  // for a method, the object comes first
        const ScriptType* result;                      // null for void
        Invoke invoke;                                 // calls the function and pushes its result
        bool isMethod;
        bool isField = false;  // reads or sets a field

        bool isRoutine() const { return result == &scriptType<Routine>; }
    };

    ScriptOperation(const char* name, const Signature& signature);
    ScriptOperation(const ScriptOperation&) = delete;
    virtual ~ScriptOperation() = default;

    const char* const name;
    const Signature& signature;
    std::string_view className() const;
    std::string_view nameInClass() const;
    // Makes the next call run the method itself, even if a script replaces it. False cancels that.
    virtual void skipReplacementOnce(bool skip) {}

    static const std::vector<ScriptOperation*>& all();
};

template <class A>
decltype(auto) scriptArgument(void* value) {
    auto* typed = static_cast<std::remove_reference_t<A>*>(value);
    if constexpr (std::is_reference_v<A>)
        return static_cast<A>(*typed);
    else if constexpr (std::is_copy_constructible_v<A>)
        return A(*typed);
    else
        return std::move(*typed);
}

// Pushes a function's result. An object that was returned by value is kept as long as scripts refer to it.
template <class R>
void pushScriptResult(lua_State* state, R&& result) {
    using Value = std::remove_cvref_t<R>;
    if constexpr (std::is_lvalue_reference_v<R> || ScriptNumber<Value> || ScriptText<Value> ||
                  std::is_pointer_v<Value>) {
        ScriptConverter<Value>::push(state, result);
    } else {
        const auto kept = std::make_shared<Value>(std::move(result));
        const ScriptStack::OwnerScope owner(kept);
        ScriptConverter<Value>::push(state, *kept);
    }
}

template <bool isMethod, class R, class... Args>
struct ScriptSignature {
    static constexpr const ScriptType* arguments[] = {&scriptType<Args>..., nullptr};
    static constexpr const ScriptType* resultType() {
        if constexpr (!std::is_void_v<R>) return &scriptType<R>;
        return nullptr;
    }
    template <auto Function>
    static void invoke(lua_State* state, void* const* values) {
        [&]<size_t... I>(std::index_sequence<I...>) {
            if constexpr (std::is_void_v<R>)
                std::invoke(Function, scriptArgument<Args>(values[I])...);
            else
                pushScriptResult<R>(state, std::invoke(Function, scriptArgument<Args>(values[I])...));
        }
        (std::index_sequence_for<Args...>());
    }
    using AsMethod = ScriptSignature<true, R, Args...>;
    template <auto Function>
    static constexpr ScriptOperation::Signature of{
        {arguments, sizeof...(Args)}, resultType(), &invoke<Function>, isMethod};
};

template <class F>
struct ScriptSignatureFor;
template <class C, class R, class... Args>
struct ScriptSignatureFor<R (C::*)(Args...)> {
    using Type = ScriptSignature<true, R, C&, Args...>;
};
template <class C, class R, class... Args>
struct ScriptSignatureFor<R (C::*)(Args...) const> {
    using Type = ScriptSignature<true, R, const C&, Args...>;
};
template <class R, class... Args>
struct ScriptSignatureFor<R (*)(Args...)> {
    using Type = ScriptSignature<false, R, Args...>;
};
template <auto Function>
inline constexpr const ScriptOperation::Signature& scriptSignature =
    ScriptSignatureFor<decltype(Function)>::Type::template of<Function>;
// The signature of a free function that scripts call as a method. The function's first parameter is the object.
template <auto Function>
inline constexpr const ScriptOperation::Signature& scriptMethod =
    ScriptSignatureFor<decltype(Function)>::Type::AsMethod::template of<Function>;

template <auto Member>
struct ScriptField;
template <class C, class T, T C::*Member>
struct ScriptField<Member> {
    static const T& get(const C& object) { return object.*Member; }
    static void set(C& object, T value) { object.*Member = std::move(value); }
    static constexpr ScriptOperation::Signature asField(ScriptOperation::Signature signature) {
        signature.isField = true;
        return signature;
    }
    static constexpr ScriptOperation::Signature reader = asField(scriptMethod<&get>),
                                                writer = asField(scriptMethod<&set>);
};

// Makes a singleton available to scripts under its class name.
struct ScriptSingleton {
    ScriptSingleton(const std::type_info& type, void (*push)(lua_State* state));
    const std::type_info& type;
    void (*push)(lua_State* state);
};

}  // namespace engine

// Makes operations available to scripts. Patchable methods are available without it.
//     OFFER(Widget::setText): a method or static function
//     OFFER_FIELD(Sprite::tint): a field that scripts can read and set
//     OFFER_AS("Json::encode", function): a function under another name
//     OFFER_METHOD("Widget::setColor", function): a function that is called as a method, with the object first
#define OFFER(function) OFFER_ONE(#function, engine::scriptSignature<&function>, __COUNTER__)
#define OFFER_FIELD(field)                                               \
    OFFER_ONE(#field, engine::ScriptField<&field>::reader, __COUNTER__); \
    OFFER_ONE(#field "=", engine::ScriptField<&field>::writer, __COUNTER__)
#define OFFER_AS(name, ...) OFFER_ONE(name, engine::scriptSignature<+(__VA_ARGS__)>, __COUNTER__)
#define OFFER_METHOD(name, ...) OFFER_ONE(name, engine::scriptMethod<+(__VA_ARGS__)>, __COUNTER__)
#define OFFER_ONE(name, signature, count) OFFER_NAMED(name, signature, count)
#define OFFER_NAMED(name, signature, count)               \
    static const engine::ScriptOperation offered##count { \
        name, signature                                   \
    }

#pragma once

#include <cstddef>
#include <memory>
#include <optional>
#include <string_view>
#include <vector>

#include "engine/scene/routine.h"
#include "engine/script/operation.h"

// Any method of a patchable class can get another body while the game runs: scripts use this to mend what players
// already have. The method's first line names its slot:
//
//     void ShopSys::BuyCommodity(int shopId, int price) {
//         PATCHABLE(ShopSys::BuyCommodity, shopId, price);
//
// That is all: scripts can replace the method, and call it, by this name. An empty slot costs one test of a byte.
// Overloads name their signature: PATCHABLE_AS(void (ShopSys::*)(int), ShopSys::Buy, id). Methods that return a routine
// begin with PATCHABLE_ROUTINE instead.
#define PATCHABLE(method, ...) PATCHABLE_SLOT((patchSlot<&method, #method>), __VA_ARGS__)
#define PATCHABLE_AS(signature, method, ...) \
    PATCHABLE_SLOT((patchSlot<static_cast<signature>(&method), #method>), __VA_ARGS__)
#define PATCHABLE_SLOT(slot, ...) \
    if (slot.filled) [[unlikely]] \
        if (auto patched = slot.call(*this __VA_OPT__(, ) __VA_ARGS__)) return patched.result()

#define PATCHABLE_ROUTINE(method, ...) PATCHABLE_ROUTINE_SLOT((patchSlot<&method, #method>), __VA_ARGS__)
#define PATCHABLE_ROUTINE_AS(signature, method, ...) \
    PATCHABLE_ROUTINE_SLOT((patchSlot<static_cast<signature>(&method), #method>), __VA_ARGS__)
#define PATCHABLE_ROUTINE_SLOT(slot, ...)                              \
    do {                                                               \
        if (!slot.filled) [[likely]]                                   \
            break;                                                     \
        bool patched = false;                                          \
        co_await slot.play(patched, *this __VA_OPT__(, ) __VA_ARGS__); \
        if (patched) co_return;                                        \
    } while (false)

// A text as a template argument.
template <size_t Size>
struct FixedText {
    char text[Size]{};
    constexpr FixedText(const char (&from)[Size]) {
        for (size_t i = 0; i < Size; ++i) text[i] = from[i];
    }
};

class PatchSlotBase;

// What stands in for a method's body. False: it couldn't, and the method goes on with its own.
struct PatchBody {
    virtual ~PatchBody() = default;
    // Values are the object and the arguments; `take` puts a result of the method's type into `result`.
    virtual bool run(PatchSlotBase& slot, const void* const* values, void (*take)(void* from, void* to),
                     void* result) const = 0;
    // In the place of a routine. `done`: the method has nothing left to do. The values last as long as it; this may
    // not.
    virtual engine::Routine play(PatchSlotBase& slot, const void* const* values, bool& done) const { co_return; }
};

// What all slots have in common; they are found by the method's name, such as "ShopSys::BuyCommodity".
class PatchSlotBase : public engine::ScriptOperation {
  public:
    PatchSlotBase(const char* name, const Signature& signature);

    bool filled = false;
    void fill(std::shared_ptr<const PatchBody> body);
    void clear() { fill(nullptr); }
    void ownBodyNext(bool own) override { m_ownBodyNext = own; }

    // All overloads of a name; empty when no method has it.
    static std::vector<PatchSlotBase*> find(std::string_view name);
    // Empties all slots of a class.
    static void clearClass(std::string_view className);

  protected:
    bool run(const void* const* values, void (*take)(void* from, void* to), void* result);
    engine::Routine play(std::vector<const void*> values, bool& done);

  private:
    std::shared_ptr<const PatchBody> m_body;
    bool m_ownBodyNext = false;
};

// What a replaced body gave back, if it ran.
template <class Result>
struct Patched {
    std::optional<Result> value;
    explicit operator bool() const { return value.has_value(); }
    Result result() { return std::move(*value); }
};
template <>
struct Patched<void> {
    bool done = false;
    explicit operator bool() const { return done; }
    void result() const {}
};

template <class Class, class Result, class... Args>
class PatchSlot : public PatchSlotBase {
  public:
    static constexpr bool isRoutine = std::is_same_v<Result, engine::Routine>;
    static_assert(isRoutine || std::is_void_v<Result> || std::is_copy_constructible_v<Result>,
                  "scripts keep what a method returns, so it has to be copied");

    using PatchSlotBase::fill;
    using PatchSlotBase::PatchSlotBase;

    // With a body in C++, which takes the object and the arguments.
    template <class F>
    void fill(F body) {
        static_assert(!isRoutine);
        struct Body : PatchBody {
            explicit Body(F function) : function(std::move(function)) {}
            bool run(PatchSlotBase&, const void* const* values, void (*)(void*, void*), void* result) const override {
                [&]<size_t... I>(std::index_sequence<I...>) {
                    auto& self = *static_cast<Class*>(const_cast<void*>(values[0]));
                    if constexpr (std::is_void_v<Result>)
                        function(self, engine::scriptArgument<Args>(const_cast<void*>(values[I + 1]))...);
                    else
                        static_cast<std::optional<Result>*>(result)->emplace(
                            function(self, engine::scriptArgument<Args>(const_cast<void*>(values[I + 1]))...));
                }
                (std::index_sequence_for<Args...>());
                return true;
            }
            F function;
        };
        PatchSlotBase::fill(std::make_shared<const Body>(std::move(body)));
    }

    engine::Routine play(bool& done, Class& self, const std::remove_reference_t<Args>&... args) {
        return PatchSlotBase::play({&self, &args...}, done);
    }

    Patched<Result> call(Class& self, const std::remove_reference_t<Args>&... args) {
        static_assert(!isRoutine, "a routine begins with PATCHABLE_ROUTINE");
        const void* const values[] = {&self, &args...};
        Patched<Result> patched;
        if constexpr (std::is_void_v<Result>) {
            patched.done = run(values, nullptr, nullptr);
        } else {
            const auto take = [](void* from, void* to) {
                static_cast<std::optional<Result>*>(to)->emplace(engine::scriptArgument<Result>(from));
            };
            if (!run(values, take, &patched.value)) patched.value.reset();
        }
        return patched;
    }
};

template <class Method>
struct PatchSlotFor;
template <class Class, class Result, class... Args>
struct PatchSlotFor<Result (Class::*)(Args...)> {
    using Type = PatchSlot<Class, Result, Args...>;
};
template <class Class, class Result, class... Args>
struct PatchSlotFor<Result (Class::*)(Args...) const> {
    using Type = PatchSlot<const Class, Result, Args...>;
};

// One for each method that names it; it registers itself before main().
template <auto Method, FixedText Name>
inline typename PatchSlotFor<decltype(Method)>::Type patchSlot{Name.text, engine::scriptSignature<Method>};

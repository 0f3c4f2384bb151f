#pragma once

#include <cstddef>
#include <memory>
#include <optional>
#include <string_view>
#include <vector>

#include "engine/scene/routine.h"
#include "engine/script/operation.h"

// Scripts can replace the methods of a patchable class while the game runs, to fix bugs without a new version of the
// app. The first line of such a method declares its patch slot, which holds the replacement:
//
//     void MailSys::ShowMailInfoView(int mailId) {
//         PATCHABLE(MailSys::ShowMailInfoView, mailId);
//
// Scripts can now replace and call the method by this name. An empty slot costs one test of a byte. Overloads state
// their signature: PATCHABLE_AS(void (ShopSys::*)(int), ShopSys::Buy, id). Methods that return a routine begin with
// PATCHABLE_ROUTINE instead.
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

// A text that can be a template argument.
template <size_t Size>
struct FixedText {
    char text[Size]{};
    constexpr FixedText(const char (&from)[Size]) {
        for (size_t i = 0; i < Size; ++i) text[i] = from[i];
    }
};

class PatchSlotBase;

// The replacement of a method's body. run() returns false if it failed; the method then runs its own body.
struct PatchBody {
    virtual ~PatchBody() = default;
    // `values` are pointers to the object and the arguments. `take` stores a result of the method's type in `result`.
    virtual bool run(PatchSlotBase& slot, const void* const* values, void (*take)(void* from, void* to),
                     void* result) const = 0;
    // Replaces a routine. Sets `done` if the method's own body must not run. The values exist until the routine ends,
    // but this object may be deleted earlier.
    virtual engine::Routine play(PatchSlotBase& slot, const void* const* values, bool& done) const { co_return; }
};

// The base of all patch slots. They are found by the method's name, such as "MailSys::ShowMailInfoView".
class PatchSlotBase : public engine::ScriptOperation {
  public:
    PatchSlotBase(const char* name, const Signature& signature);

    bool filled = false;
    void fill(std::shared_ptr<const PatchBody> body);
    void clear() { fill(nullptr); }
    void skipReplacementOnce(bool skip) override { m_skipsReplacement = skip; }
    // Returns whether the object of a call, such as a window, was destroyed during the call.
    virtual bool isDestroyed(const void* object) const { return false; }

    // Returns the slots of all overloads with this name.
    static std::vector<PatchSlotBase*> find(std::string_view name);
    static void clearClass(std::string_view className);

  protected:
    bool run(const void* const* values, void (*take)(void* from, void* to), void* result);
    engine::Routine play(std::vector<const void*> values, bool& done);

  private:
    std::shared_ptr<const PatchBody> m_body;
    bool m_skipsReplacement = false;
};

// The result of a replacement, if it ran.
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
                  "the result of a patchable method must be copyable, because scripts store it");

    using PatchSlotBase::fill;
    using PatchSlotBase::PatchSlotBase;

    bool isDestroyed(const void* object) const override {
        if constexpr (std::is_base_of_v<engine::Object, Class>) return static_cast<const Class*>(object)->isDestroyed();
        return false;
    }

    // Replaces the method by a C++ function, which takes the object and the arguments.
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
        static_assert(!isRoutine, "use PATCHABLE_ROUTINE in a method that returns a routine");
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

// The patch slot of a method. It registers itself before main().
template <auto Method, FixedText Name>
inline typename PatchSlotFor<decltype(Method)>::Type patchSlot{Name.text, engine::scriptSignature<Method>};

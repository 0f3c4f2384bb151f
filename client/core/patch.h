#pragma once

#include <cstddef>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

// Any method of a patchable class can get another body while the game runs: scripts use this to mend what players
// already have. The method's first line names its slot:
//
//     void ShopSys::BuyCommodity(int shopId, int price) {
//         PATCHABLE(ShopSys::BuyCommodity, shopId, price);
//
// An empty slot costs one test of a byte. Overloads name their signature: PATCHABLE_AS(void (ShopSys::*)(int),
// ShopSys::Buy, id). A routine can't be patched itself; patch what starts it.
#define PATCHABLE(method, ...) PATCHABLE_SLOT((patchSlot<&method, #method>), __VA_ARGS__)
#define PATCHABLE_AS(signature, method, ...) \
    PATCHABLE_SLOT((patchSlot<static_cast<signature>(&method), #method>), __VA_ARGS__)
#define PATCHABLE_SLOT(slot, ...) \
    if (slot.filled) [[unlikely]] \
    return slot.call(*this __VA_OPT__(, ) __VA_ARGS__)

// A text as a template argument.
template <size_t Size>
struct FixedText {
    char text[Size]{};
    constexpr FixedText(const char (&from)[Size]) {
        for (size_t i = 0; i < Size; ++i) text[i] = from[i];
    }
};

// What all slots have in common; they are found by the method's name, such as "ShopSys::BuyCommodity".
class PatchSlotBase {
  public:
    explicit PatchSlotBase(const char* name);
    PatchSlotBase(const PatchSlotBase&) = delete;

    const char* const name;
    bool filled = false;
    virtual void clear() = 0;

    // All overloads of a name; empty when no method has it.
    static std::vector<PatchSlotBase*> find(std::string_view name);
    // Empties all slots of a class.
    static void clearClass(std::string_view className);
};

template <class Class, class Result, class... Args>
class PatchSlot : public PatchSlotBase {
  public:
    using Body = std::function<Result(Class&, Args...)>;
    using PatchSlotBase::PatchSlotBase;

    void fill(Body body) {
        m_body = std::move(body);
        filled = static_cast<bool>(m_body);
    }
    void clear() override { fill(nullptr); }
    Result call(Class& self, Args... args) const {
        // A copy: the body may empty its own slot.
        const Body body = m_body;
        return body(self, std::forward<Args>(args)...);
    }

  private:
    Body m_body;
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
inline typename PatchSlotFor<decltype(Method)>::Type patchSlot{Name.text};

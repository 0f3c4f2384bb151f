/*
 * Replaces methods at run time through patch slots and checks that the original returns when a
 * slot is cleared. PATCHABLE at the start of a method asks its slot first, and the original body
 * runs only if the slot is empty. Slots outlive a single test, so the tests clear what they fill.
 */
#include "client/core/patch.h"

#include <gtest/gtest.h>

// Not in the unnamed namespace, because patch slots are found by names without a namespace.
struct PatchedShop {
    int sold = 0;
    int price(int count) const {
        PATCHABLE(PatchedShop::price, count);
        return count * 10;
    }
};
// The name begins with the whole name of the other class. Clearing by a mere prefix would
// therefore empty this slot too.
struct PatchedShopping {
    int price() {
        PATCHABLE(PatchedShopping::price);
        return 1;
    }
};

namespace {

// Both the method and the text must match those in PATCHABLE, or this names a different slot.
template <auto Method, FixedText Name>
auto& slotOf() {
    return patchSlot<Method, Name>;
}

TEST(Patch, ReplacesAMethodUntilItIsCleared) {
    PatchedShop shop;
    auto& price = slotOf<&PatchedShop::price, "PatchedShop::price">();
    ASSERT_EQ(PatchSlotBase::find("PatchedShop::price"), std::vector<PatchSlotBase*>{&price});
    EXPECT_TRUE(PatchSlotBase::find("PatchedShop::nothing").empty());

    // The replacement gets the object as its first argument: 4 + 3 sold gives 7, where the
    // original gives 4 * 10.
    price.fill([](const PatchedShop& self, int count) { return count + self.sold; });
    shop.sold = 3;
    EXPECT_EQ(shop.price(4), 7);
    price.clear();
    EXPECT_EQ(shop.price(4), 40);
}

TEST(Patch, MayClearItselfWhileItRuns) {
    PatchedShop shop;
    auto& price = slotOf<&PatchedShop::price, "PatchedShop::price">();
    price.fill([&](const PatchedShop&, int count) {
        // The slot is emptied while its own function is still running, which must be able to
        // finish and return.
        price.clear();
        return count;
    });
    EXPECT_EQ(shop.price(4), 4);
    EXPECT_EQ(shop.price(4), 40);
}

TEST(Patch, ClearClassAffectsOnlyThatClass) {
    PatchedShop shop;
    PatchedShopping other;
    slotOf<&PatchedShop::price, "PatchedShop::price">().fill([](const PatchedShop&, int) { return -1; });
    slotOf<&PatchedShopping::price, "PatchedShopping::price">().fill([](PatchedShopping&) { return -1; });
    PatchSlotBase::clearClass("PatchedShop");
    EXPECT_EQ(shop.price(1), 10);
    EXPECT_EQ(other.price(), -1);
    PatchSlotBase::clearClass("PatchedShopping");
    EXPECT_EQ(other.price(), 1);
}

}  // namespace

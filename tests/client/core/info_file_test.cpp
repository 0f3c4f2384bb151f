/*
 * Reads small texts in the info format into plain structs and checks both the values and the
 * reported faults. A struct names its fields with INFO_FIELDS, and info::read() uses that list to
 * fill the object. It returns the faults instead of stopping at the first.
 */
#include "client/core/info_file.h"

#include <gmock/gmock.h>

namespace {

struct Stall {
    std::string goods;
    // The defaults matter: a "-" in a row leaves them as they are, which the price of the ice
    // shows.
    float price = 1;
    engine::Vec3 place{1, 2, 3};
    INFO_FIELDS(Stall, INFO_FIELD(goods), INFO_FIELD(price), INFO_FIELD(place))
};
struct Market {
    std::string town;
    std::vector<int> days;
    std::vector<Stall> stalls;
    INFO_FIELDS(Market, INFO_FIELD(town), INFO_FIELD(days), INFO_FIELD(stalls))
};

TEST(InfoFile, ReadsFieldsAndRowsIntoAnObject) {
    Market market;
    const auto faults = info::read(
        "; a note\n"
        "town  Lowtide ; another\n"
        "days  2 5\n"
        "\n"
        "stalls:  goods  price  place\n"
        "         eels   2.5    0,-1,4.5\n"
        "         ice    -      -\n",
        Market::infoFields(), &market);
    EXPECT_THAT(faults, testing::IsEmpty());
    EXPECT_EQ(market.town, "Lowtide");
    EXPECT_THAT(market.days, testing::ElementsAre(2, 5));
    ASSERT_EQ(market.stalls.size(), 2u);
    EXPECT_EQ(market.stalls[0].price, 2.5f);
    EXPECT_EQ(market.stalls[0].place.z, 4.5f);
    EXPECT_EQ(market.stalls[1].goods, "ice");
    EXPECT_EQ(market.stalls[1].price, 1);
}

// The lines around a broken one are still read.
TEST(InfoFile, ReportsLinesThatCannotBeRead) {
    for (const char* bad :
         {"mayor  Pim", "days  2 soon", "town  two words", "town", "stalls  eels", "town:  goods", "stalls:  colour",
          "    eels", "stalls:  goods price\n  eels", "stalls:  price\n  dear", "stalls:  place\n  1,2"}) {
        Market market;
        // The good line comes last, so it is read only if the reader goes on after the fault. A
        // broken table must also count as one fault, not as one for the heading and one for the
        // row.
        const std::string text = std::string(bad) + "\ntown  Lowtide\n";
        EXPECT_EQ(info::read(text, Market::infoFields(), &market).size(), 1u) << bad;
        EXPECT_EQ(market.town, "Lowtide") << bad;
    }
}

}  // namespace

#include "server/tables.h"

#include <unistd.h>

#include <filesystem>
#include <stdexcept>
#include <string>

#include "engine/files/files.h"

#include <gmock/gmock.h>

using engine::Files;
using testing::HasSubstr;

namespace {

// An operator changes prices while players buy.
class LiveTables : public testing::Test {
  protected:
    LiveTables() { std::filesystem::create_directories(folder); }
    ~LiveTables() override { std::filesystem::remove_all(folder); }
    void save(const std::string& rows, const std::string& headers = "id(k:u),name(v:s),cost(v:u),gifts(list:u)\n") {
        ASSERT_TRUE(Files::write(file, headers + "which,how it is called,in gold,what comes\n" + rows));
    }
    int cost(int row = 1) {
        tables.lookAgain();
        return tables.number("shop_mobile", row, "cost");
    }
    const std::string folder = testing::TempDir() + "tables-" + std::to_string(getpid());
    const std::string file = folder + "/shop_mobile.csv";
    server::Tables tables{{folder}};
};

TEST_F(LiveTables, KeepTheLastGoodPrices) {
    const std::string good = "1,Basket,99,1:2:3\n2,Chest,500,\n";
    save(good);
    ASSERT_TRUE(tables.areGood());
    ASSERT_EQ(cost(), 99);
    struct Slip {
        std::string rows, told;
    };
    for (const auto& [rows, told] : {Slip{"1,Basket,9o,1\n", "line 3: cost(v:u) is no number: \"9o\""},
                                     {"1,Basket,1.5,1\n", "no number: \"1.5\""},
                                     {"1,Basket,50,1:b\n", "no number: \"b\""},
                                     {"1,Basket,50,1\n1,Chest,500,\n", "line 4: the id 1 stands twice"},
                                     {"1,Basket\n", "2 cells instead of 4"},
                                     {"1,\"Basket,50,1\n", "a quote is never closed"},
                                     {"", "it has no rows"}}) {
        save(rows);
        testing::internal::CaptureStderr();
        EXPECT_EQ(cost(), 99) << rows;
        EXPECT_EQ(cost(2), 500) << rows;
        EXPECT_THAT(testing::internal::GetCapturedStderr(), HasSubstr(told));
        EXPECT_FALSE(server::Tables({folder}, true).areGood()) << "a server doesn't start with " << rows;
    }
    Files::write(file, "");
    EXPECT_EQ(cost(), 99) << "it is being saved";
    std::filesystem::remove(file);
    EXPECT_EQ(cost(), 99) << "it is being replaced";
    save("1,Basket,80,\n");
    EXPECT_EQ(cost(), 80);
    save("1,Basket,80,\n", "id(k:u),name(v:s),price(v:u),gifts(list:u)\n");
    EXPECT_THROW(cost(), std::runtime_error) << "it isn't free because its column has another name";
    save(good);
    EXPECT_EQ(cost(), 99) << "it is taken back";
}

// Prices, limits and times that no row holds would be 0.
TEST_F(LiveTables, LoseNoParameter) {
    const std::string parameters = folder + "/worldpar_mobile.csv", head = "id(k:u),val(v:u)\nwhich,value\n";
    Files::write(parameters, head + "41,6\n54,3\n");
    ASSERT_EQ(tables.parameter(Parameter{41}), 6);
    Files::write(parameters, head + "54,4\n");
    tables.lookAgain();
    EXPECT_EQ(tables.parameter(Parameter{41}), 6);
}

}  // namespace

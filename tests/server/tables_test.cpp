/*
 * Changes tables on disk under a server::Tables object that is already in use, and checks which
 * values it then returns. The fixture writes CSV files to a temporary folder of its own, and each
 * change takes effect through checkFilesAgain. A table with errors must be reported on stderr
 * while the last valid rows stay in use. A second Tables object stands for a server that is just
 * starting: it has no earlier rows, so it must refuse the same file.
 */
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

// Tables that change while the server runs.
class LiveTables : public testing::Test {
  protected:
    LiveTables() { std::filesystem::create_directories(folder); }
    ~LiveTables() override { std::filesystem::remove_all(folder); }
    void save(const std::string& rows, const std::string& headers = "id(k:u),name(v:s),cost(v:u),gifts(list:u)\n") {
        ASSERT_TRUE(Files::write(file, headers + "which,how it is called,in gold,what comes\n" + rows));
    }
    // Looks for changed files first, so each call sees the latest save.
    int cost(int row = 1) {
        tables.checkFilesAgain();
        return tables.number("shop_mobile", row, "cost");
    }
    const std::string folder = testing::TempDir() + "tables-" + std::to_string(getpid());
    const std::string file = folder + "/shop_mobile.csv";
    // Uses the folder's name, so it must be declared after it. It is constructed before the
    // fixture's constructor creates the folder.
    server::Tables tables{{folder}};
};

TEST_F(LiveTables, KeepTheLastValidPrices) {
    const std::string validRows = "1,Basket,99,1:2:3\n2,Chest,500,\n";
    save(validRows);
    ASSERT_TRUE(tables.checkAll());
    ASSERT_EQ(cost(), 99);
    struct InvalidTable {
        std::string rows, expectedError;
    };
    for (const auto& [rows, expectedError] :
         {InvalidTable{"1,Basket,9o,1\n", "line 3: cost(v:u): \"9o\" is not a number"},
          {"1,Basket,1.5,1\n", "\"1.5\" is not a number"},
          {"1,Basket,50,1:b\n", "\"b\" is not a number"},
          {"1,Basket,50,1\n1,Chest,500,\n", "line 4: there are two rows with the id 1"},
          {"1,Basket\n", "2 cells instead of 4"},
          {"1,\"Basket,50,1\n", "a closing quote is missing"},
          {"", "the table has no rows"}}) {
        save(rows);
        testing::internal::CaptureStderr();
        EXPECT_EQ(cost(), 99) << rows;
        EXPECT_EQ(cost(2), 500) << rows;
        EXPECT_THAT(testing::internal::GetCapturedStderr(), HasSubstr(expectedError));
        EXPECT_FALSE(server::Tables({folder}, true).checkAll()) << "a server doesn't start with " << rows;
    }
    Files::write(file, "");
    EXPECT_EQ(cost(), 99) << "an empty file may still be written";
    std::filesystem::remove(file);
    EXPECT_EQ(cost(), 99) << "a missing file may be about to be replaced";
    save("1,Basket,80,\n");
    EXPECT_EQ(cost(), 80);
    // This table is valid in itself and replaces the old one. The error appears only when the code
    // asks for the column that is gone.
    save("1,Basket,80,\n", "id(k:u),name(v:s),price(v:u),gifts(list:u)\n");
    EXPECT_THROW(cost(), std::runtime_error) << "a missing column must not make items free";
    save(validRows);
    EXPECT_EQ(cost(), 99) << "the old table must be valid again";
}

// A parameter without a row would be 0, and so would the price, limit or time that it sets.
TEST_F(LiveTables, KeepParametersWhoseRowsWereRemoved) {
    const std::string parameters = folder + "/worldpar_mobile.csv", headerRows = "id(k:u),val(v:u)\nwhich,value\n";
    Files::write(parameters, headerRows + "41,6\n54,3\n");
    ASSERT_EQ(tables.parameter(Parameter{41}), 6);
    Files::write(parameters, headerRows + "54,4\n");
    tables.checkFilesAgain();
    EXPECT_EQ(tables.parameter(Parameter{41}), 6);
}

}  // namespace

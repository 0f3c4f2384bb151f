/*
 * Checks the CSV reader by turning whole tables into short texts. readAsText collects records
 * until next returns false or throws, so the records before an error stand in front of its
 * message.
 */
#include "engine/base/csv.h"

#include <stdexcept>

#include <gtest/gtest.h>

namespace {

// Returns a table as a text such as "[a|b][1|2]", with the error message at the end if the table is broken.
std::string readAsText(std::string_view text) {
    std::string all;
    try {
        engine::CsvReader reader(text);
        while (reader.next()) {
            all += '[';
            // The inner += returns the text itself, so the separator and the cell are added in
            // turn, with no separator before the first cell.
            for (size_t i = 0; i < reader.cells().size(); ++i) (all += i ? "|" : "") += reader.cells()[i];
            all += ']';
        }
    } catch (const std::runtime_error& error) {
        all += error.what();
    }
    return all;
}

TEST(Csv, ReadsRecords) {
    // A '#' starts a comment only at the beginning of a line, and only quoted cells keep their
    // outer blanks.
    const struct {
        const char *text, *expected;
    } cases[] = {
        {"", ""},
        {"a,b\n1,2\n", "[a|b][1|2]"},
        {"a,b\r\n1,2\r3,4", "[a|b][1|2][3|4]"},
        {"\xEF\xBB\xBF"
         "a,b\n1,\n,\n,2",
         "[a|b][1|][|][|2]"},
        {" a , b b \n\t1\t,\" 2 \"", "[a|b b][1| 2 ]"},
        {"a,b\n\"say \"\"hi\"\", now\",\"two\r\nlines\"\n", "[a|b][say \"hi\", now|two\r\nlines]"},
        {"a,b\n\"\", \"\"\"\" \n", "[a|b][|\"]"},
        {"# note, with commas, and \"\n\na,b\n  \n#1,2\n1,#2\n#end", "[a|b][1|#2]"},
        {"a,,\n1,2,3", "[a||][1|2|3]"},
    };
    for (const auto& one : cases) EXPECT_EQ(readAsText(one.text), one.expected) << one.text;
}

TEST(Csv, ReportsTheLineOfAnError) {
    const struct {
        const char *text, *expected;
    } cases[] = {
        {"a,b\n1\n", "[a|b]line 2: 1 cells instead of 2"},
        {"a,b\n\"x\ny\",2\n#\n1,2,3", "[a|b][x\ny|2]line 5: 3 cells instead of 2"},
        {"id,Name,name", "line 1: there are two columns \"Name\""},
        {"a\n\"never\nclosed", "[a]line 2: a closing quote is missing"},
        {"a\n\"x\"y", "[a]line 2: a comma must follow a closing quote"},
    };
    for (const auto& one : cases) EXPECT_EQ(readAsText(one.text), one.expected) << one.text;
}

}  // namespace

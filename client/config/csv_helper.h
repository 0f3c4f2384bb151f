#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/json.h"
#include "engine/base/math.h"

// Reads tables for scripts, and arrays that are written in a single cell.
struct CSVHelper {
    // Returns the folder with the tables that the server sent. They replace the built-in ones.
    static std::string NewConfigPath();
    static std::string SavedPath(std::string_view table) { return NewConfigPath() + std::string(table) + ".csv"; }
    static inline bool LOCAL_MARK = false;  // true: read only the built-in tables; set by scripts
    static std::optional<std::string> SavedText(const std::string& table);

    // A table as scripts read it: a list of rows, with the cells of each row by column name. `hasSecondNotes` tells
    // that the second line only describes the columns. The functions throw std::runtime_error if the table is missing
    // or invalid.
    struct Table {
        engine::Json rows;
        std::string md5;
    };
    static Table ReadConfigFromCSV(const std::string& fileName, bool hasSecondNotes = true, bool isReadOld = false);
    static Table ReadConfigFromCSVOld(const std::string& fileName,
                                      bool hasSecondNotes = true);  // reads the built-in table
    static engine::Json ReadConfigFromStr(const std::string& content, bool hasSecondNotes = true);

    // Splits an array: "{1;{2;3};4}" becomes 1, {2;3} and 4. Returns an empty list if the text has no braces. Throws
    // std::runtime_error if the braces don't match.
    static std::vector<std::string> ConvertToArrayData(std::string_view text);
    static std::vector<int> ArrayDataConvertToInt(const std::vector<std::string>& elements);
    static std::vector<uint32_t> ArrayDataConvertToUint(const std::vector<std::string>& elements);
    static std::vector<float> ArrayDataConvertToFloat(const std::vector<std::string>& elements);
    static std::vector<double> ArrayDataConvertToDouble(const std::vector<std::string>& elements);
    static engine::Vec2 ArrayDataConvertToVector2(const std::vector<std::string>& elements);
    static engine::Vec3 ArrayDataConvertToVector3(const std::vector<std::string>& elements);
};

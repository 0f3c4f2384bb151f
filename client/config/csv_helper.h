#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/json.h"
#include "engine/base/math.h"

// Where a table's text comes from, and the braces grammar for arrays inside a cell that scripts use.
struct CSVHelper {
    // Saved copies from the server; they win over the built-in tables.
    static std::string NewConfigPath();
    static std::string SavedPath(std::string_view table) { return NewConfigPath() + std::string(table) + ".csv"; }
    static inline bool LOCAL_MARK = false;  // only the built-in ones are read; scripts may set it
    static std::optional<std::string> SavedText(const std::string& table);

    // Any table, for scripts: a list of its rows, each with its cells by their headers, that also has the text's `md5`.
    // `hasSecondNotes`: the row below the headers says what they mean. Throws std::runtime_error for a table that isn't
    // there or can't be read.
    struct Table {
        engine::Json rows;
        std::string md5;
    };
    static Table ReadConfigFromCSV(const std::string& fileName, bool hasSecondNotes = true, bool isReadOld = false);
    static Table ReadConfigFromCSVOld(const std::string& fileName, bool hasSecondNotes = true);  // the built-in one
    static engine::Json ReadConfigFromStr(const std::string& content, bool hasSecondNotes = true);

    // "{1;{2;3};4}" is 1, {2;3} and 4. Throws std::runtime_error for a broken one; a text without braces is no array.
    static std::vector<std::string> ConvertToArrayData(std::string_view text);
    static std::vector<int> ArrayDataConvertToInt(const std::vector<std::string>& elements);
    static std::vector<uint32_t> ArrayDataConvertToUint(const std::vector<std::string>& elements);
    static std::vector<float> ArrayDataConvertToFloat(const std::vector<std::string>& elements);
    static std::vector<double> ArrayDataConvertToDouble(const std::vector<std::string>& elements);
    static engine::Vec2 ArrayDataConvertToVector2(const std::vector<std::string>& elements);
    static engine::Vec3 ArrayDataConvertToVector3(const std::vector<std::string>& elements);
};

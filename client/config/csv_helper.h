#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "engine/base/json.h"
#include "engine/scene/math.h"

// Where a table's text comes from, and the braces grammar for arrays inside a cell that scripts use.
struct CSVHelper {
    // Saved copies from the server; they win over the built-in tables.
    static std::string NewConfigPath();
    static std::string SavedPath(std::string_view table) { return NewConfigPath() + std::string(table) + ".csv"; }

    // Any table as a list of its rows, each with its cells by their headers. Throws std::runtime_error for one that
    // isn't there or can't be read.
    static engine::Json ReadConfigFromCSV(const std::string& fileName);
    static engine::Json ReadConfigFromCSVOld(const std::string& fileName);  // always the built-in one
    static engine::Json ReadConfigFromStr(const std::string& content);

    // Decimal, blanks around it and a plus sign allowed. Throws std::runtime_error for anything else.
    static int ToInt(std::string_view text);
    // "{1;{2;3};4}" is 1, {2;3} and 4. Throws std::runtime_error for a broken one; a text without braces is no array.
    static std::vector<std::string> ConvertToArrayData(std::string_view text);
    static std::vector<int> ArrayDataConvertToInt(const std::vector<std::string>& elements);
    static std::vector<uint32_t> ArrayDataConvertToUint(const std::vector<std::string>& elements);
    static std::vector<float> ArrayDataConvertToFloat(const std::vector<std::string>& elements);
    static std::vector<double> ArrayDataConvertToDouble(const std::vector<std::string>& elements);
    static engine::Vec2 ArrayDataConvertToVector2(const std::vector<std::string>& elements);
    static engine::Vec3 ArrayDataConvertToVector3(const std::vector<std::string>& elements);
};

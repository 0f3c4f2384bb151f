/*
 * Reads CSV text for code and scripts that don't use a typed manager. One half deals with single
 * cells: ConvertToArrayData splits a list in braces into strings, and the ArrayDataConvert
 * functions turn these into numbers or vectors. The other half reads whole tables into JSON rows,
 * from the saved copy or the built-in one, and adds the hash of the text. Malformed input is
 * mostly reported by exceptions. The last part offers these functions to scripts.
 */
#include "client/config/csv_helper.h"

#include <algorithm>
#include <cctype>
#include <charconv>
#include <stdexcept>

#include "client/core/file_utils.h"
#include "client/core/for_scripts.h"
#include "common/tables/column.h"
#include "engine/base/csv.h"
#include "engine/base/format.h"
#include "engine/base/log.h"
#include "engine/files/files.h"
#include "engine/script/json.h"

using engine::Files;
using engine::Log;

std::string CSVHelper::NewConfigPath() {
    return Files::persistentFolder() + "/gamedata/config/";
}

// Splits a list at its semicolons but keeps nested groups whole, braces included, so that they can
// be split by another call. For "{1;{2;3};4}", the inner text is "1;{2;3};4" and the result is
// "1", "{2;3}" and "4".
std::vector<std::string> CSVHelper::ConvertToArrayData(std::string_view text) {
    if (text.empty()) {
        Log::warning("CSV Array Data is null!");
        return {};
    }
    const auto opened = std::count(text.begin(), text.end(), '{'), closed = std::count(text.begin(), text.end(), '}');
    // Text that lacks one kind of brace isn't treated as a list and gives no elements. "5" is
    // therefore no error, but "x{5}" is.
    if (opened == 0 || closed == 0) return {};
    if (text.front() != '{' || text.back() != '}')
        throw std::runtime_error("Array Data Format Error!" + std::string(text));
    // Compares only the numbers of braces. Whether they are nested properly is found out by the
    // depth count below.
    if (opened != closed)
        throw std::runtime_error("The '{''s count is not match the '}''s count.Please check Array Data :  " +
                                 std::string(text));
    // Removes the outer pair. For "{}" nothing is left, so the loop doesn't run and the result is
    // empty.
    const std::string_view inner = text.substr(1, text.size() - 2);
    if (inner.starts_with(';')) throw std::runtime_error("Fomat error at Index : 0");

    std::vector<std::string> elements;
    size_t position = 0;
    while (position < inner.size()) {
        const size_t group = inner.find('{', position), end = inner.find(';', position);
        if (group == std::string_view::npos) {
            // After the last group in braces, empty elements count, too.
            elements.emplace_back(inner.substr(position, end == std::string_view::npos ? end : end - position));
            if (end == std::string_view::npos) break;
            position = end + 1;
            // A semicolon at the very end stands for one more empty element: "{1;2;}" gives "1",
            // "2" and "".
            if (position == inner.size()) elements.emplace_back();
            continue;
        }
        // A plain element comes before the next group. If there is no further semicolon, `end` is
        // npos, the largest value, and this is false.
        if (end < group) {
            // Empty elements in front of a group are dropped: "{1;;{2}}" gives "1" and "{2}",
            // while "{1;;2}" gives three elements.
            if (end > position) elements.emplace_back(inner.substr(position, end - position));
            position = end + 1;
            continue;
        }
        // Looks for the brace that closes this group. The depth count passes over inner pairs, and
        // `last` reaches the end of the text if none closes it.
        size_t last = group;
        for (int depth = 0; last < inner.size(); ++last) {
            if (inner[last] == '{') ++depth;
            if (inner[last] == '}' && --depth == 0) break;
        }
        // The first condition refuses text directly before a brace, as in "{a{1}}". The second
        // refuses a group that never closes.
        if (group != position || last == inner.size())
            throw std::runtime_error("Fomat error at Index : " + std::string(inner));
        elements.emplace_back(inner.substr(position, last - position + 1));
        // Skips the closing brace and the separator after it. After a final group, this is one
        // past the end, which the loop's condition allows for.
        position = last + 2;
    }
    return elements;
}

// Converts each element and throws at the first that isn't entirely a number, so a caller never
// gets a partial list. The message contains the index, counted from 0, and the element with its
// spaces. An empty element is an error, too.
template <class Number>
static std::vector<Number> convertElements(const std::vector<std::string>& elements, const char* refusal) {
    std::vector<Number> numbers;
    for (size_t i = 0; i < elements.size(); ++i) {
        std::string_view text = elements[i];
        while (!text.empty() && std::isspace(static_cast<unsigned char>(text.front()))) text.remove_prefix(1);
        while (!text.empty() && std::isspace(static_cast<unsigned char>(text.back()))) text.remove_suffix(1);
        // std::from_chars doesn't accept a plus sign, so it is removed: "+5" gives 5. It stays in
        // "+-5", which would otherwise pass as -5.
        if (text.size() > 1 && text[0] == '+' && text[1] != '-') text.remove_prefix(1);
        Number number{};
        const auto [rest, error] = std::from_chars(text.data(), text.data() + text.size(), number);
        // The second condition catches a rest that wasn't read, such as ".5" in "3.5" for an int.
        // Values outside the type's range set `error`.
        if (error != std::errc() || rest != text.data() + text.size())
            throw std::runtime_error(engine::format(refusal, static_cast<int>(i), elements[i]));
        numbers.push_back(number);
    }
    return numbers;
}

constexpr const char* noInteger = "Index of {0} can't convert to integer, and data is {1}";
constexpr const char* noFloat = "Index of {0} can't convert to float, and data is {1}";
constexpr const char* noDouble = "Index of {0} can't convert to double , and data is {1}";

std::vector<int> CSVHelper::ArrayDataConvertToInt(const std::vector<std::string>& elements) {
    return convertElements<int>(elements, noInteger);
}
// Negative numbers are refused and not wrapped around, because std::from_chars accepts a minus
// sign only for signed types.
std::vector<uint32_t> CSVHelper::ArrayDataConvertToUint(const std::vector<std::string>& elements) {
    return convertElements<uint32_t>(elements, noInteger);
}
std::vector<float> CSVHelper::ArrayDataConvertToFloat(const std::vector<std::string>& elements) {
    return convertElements<float>(elements, noFloat);
}
std::vector<double> CSVHelper::ArrayDataConvertToDouble(const std::vector<std::string>& elements) {
    return convertElements<double>(elements, noDouble);
}
engine::Vec2 CSVHelper::ArrayDataConvertToVector2(const std::vector<std::string>& elements) {
    const std::vector<float> parts = ArrayDataConvertToFloat(elements);
    // With fewer than two elements, `at` throws std::out_of_range. Further elements are ignored
    // but must still be numbers, because all are converted first.
    return {parts.at(0), parts.at(1)};
}
engine::Vec3 CSVHelper::ArrayDataConvertToVector3(const std::vector<std::string>& elements) {
    const std::vector<float> parts = ArrayDataConvertToFloat(elements);
    return {parts.at(0), parts.at(1), parts.at(2)};
}

// Returns nothing if LOCAL_MARK is set, which makes the callers use the built-in tables.
// CsvConfigManagerBase::InitCSVConfig reads through here as well, so the switch affects both ways
// of loading.
std::optional<std::string> CSVHelper::SavedText(const std::string& table) {
    return LOCAL_MARK || !Files::isSafeName(table) ? std::nullopt : FileUtils::loadTxtFile(SavedPath(table));
}

// The hash covers the unparsed text, as in the typed managers.
static CSVHelper::Table parseTable(const std::string& text, bool hasSecondNotes) {
    return {CSVHelper::ReadConfigFromStr(text, hasSecondNotes), FileUtils::GetStringMD5(text)};
}

// With `isReadOld`, the saved copy is ignored even if there is one.
CSVHelper::Table CSVHelper::ReadConfigFromCSV(const std::string& fileName, bool hasSecondNotes, bool isReadOld) {
    const auto saved = isReadOld ? std::nullopt : SavedText(fileName);
    return saved ? parseTable(*saved, hasSecondNotes) : ReadConfigFromCSVOld(fileName, hasSecondNotes);
}

// A missing built-in table throws here, while InitCSVConfig only logs it.
CSVHelper::Table CSVHelper::ReadConfigFromCSVOld(const std::string& fileName, bool hasSecondNotes) {
    const auto text = Files::isSafeName(fileName) ? engine::loadTextAsset("Config/" + fileName) : std::nullopt;
    if (!text) throw std::runtime_error("there is no built-in table : " + fileName + "not found!!");
    return parseTable(*text, hasSecondNotes);
}

// Makes one object per line, with the names from the first line as keys. Text without any line
// gives an empty array.
engine::Json CSVHelper::ReadConfigFromStr(const std::string& content, bool hasSecondNotes) {
    engine::Json rows = engine::Json::array();
    engine::CsvReader reader(content);
    if (!reader.next()) return rows;
    // The names are copied, because the reader goes on to other lines while they are still needed.
    std::vector<std::string> headers(reader.cells().begin(), reader.cells().end());
    // A column without a name gets its index, counted from 0, so an unnamed third column becomes
    // "Column2".
    for (size_t i = 0; i < headers.size(); ++i)
        if (headers[i].empty()) headers[i] = "Column" + std::to_string(i);
    // The second line holds notes and no data. If it is missing, the loop below finds nothing to
    // read.
    if (hasSecondNotes) reader.next();
    while (reader.next()) {
        engine::Json row = engine::Json::object();
        // Goes by the headers, so cells beyond the last named column are left out.
        for (size_t i = 0; i < headers.size(); ++i) row.set(headers[i], reader.cells()[i]);
        rows.push(std::move(row));
    }
    return rows;
}

template <>
struct engine::ScriptConverter<CSVHelper::Table> {
    // Scripts receive a single value: the array of rows, with the hash as an additional field
    // "md5" on it.
    static void push(lua_State* state, const CSVHelper::Table& table) {
        ScriptConverter<Json>::push(state, table.rows);
        ScriptStack::pushText(state, table.md5);
        ScriptStack::setField(state, "md5");
    }
    // Such tables only go from the code to scripts, so reading one back always raises a type
    // error.
    static CSVHelper::Table* read(lua_State* state, int index, ScriptTemporaries&) {
        ScriptStack::throwTypeError(state, index, "table's name");
    }
};

// If a script leaves out `hasSecondNotes`, the second line is skipped as notes.
OFFER_AS("CSVHelper::ReadConfigFromCSV",
         [](const std::string& fileName, std::optional<bool> hasSecondNotes, bool isReadOld) {
             return CSVHelper::ReadConfigFromCSV(fileName, hasSecondNotes.value_or(true), isReadOld);
         });
OFFER_AS("CSVHelper::ReadConfigFromCSVOld", [](const std::string& fileName, std::optional<bool> hasSecondNotes) {
    return CSVHelper::ReadConfigFromCSVOld(fileName, hasSecondNotes.value_or(true));
});
OFFER_AS("CSVHelper::ReadConfigFromStr", [](const std::string& content) {
    constexpr size_t maxLength =
        1 << 20;  // ten times the largest table; in memory, the rows need a hundred times as much
    if (content.size() > maxLength) throw std::length_error("the text is too long for a table: the limit is 1 MB");
    return CSVHelper::ReadConfigFromStr(content);
});
OFFER_VALUE_AS("CSVHelper::ConfigPath", [] { return "Config/"; });
OFFER_VALUE(CSVHelper::NewConfigPath);
OFFER_VARIABLE(CSVHelper::LOCAL_MARK);
OFFER_AS("CSVHelper::GetLeftCount", [](std::string_view text) { return std::ranges::count(text, '{'); });
OFFER_AS("CSVHelper::GetRightCount", [](std::string_view text) { return std::ranges::count(text, '}'); });
// Makes the same test that ConvertToArrayData uses to recognise a list. Text that passes can still
// be malformed and make that function throw.
OFFER_AS("CSVHelper::IsArrayData", [](std::string_view text) {
    return text.find('{') != std::string_view::npos && text.find('}') != std::string_view::npos;
});
OFFER(CSVHelper::ConvertToArrayData);
OFFER(CSVHelper::ArrayDataConvertToInt);
OFFER(CSVHelper::ArrayDataConvertToUint);
OFFER(CSVHelper::ArrayDataConvertToFloat);
OFFER(CSVHelper::ArrayDataConvertToDouble);
OFFER(CSVHelper::ArrayDataConvertToVector2);
OFFER(CSVHelper::ArrayDataConvertToVector3);

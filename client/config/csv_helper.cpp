#include "client/config/csv_helper.h"

#include <algorithm>
#include <charconv>
#include <stdexcept>

#include "common/tables/column.h"
#include "engine/base/format.h"
#include "engine/base/log.h"
#include "engine/files/files.h"

using engine::Files;
using engine::Log;

std::string CSVHelper::NewConfigPath() {
    return Files::persistentFolder() + "/gamedata/config/";
}

int CSVHelper::ToInt(std::string_view text) {
    return cellNumber(text);
}

std::vector<std::string> CSVHelper::ConvertToArrayData(std::string_view text) {
    if (text.empty()) {
        Log::warning("CSV Array Data is null!");
        return {};
    }
    const auto opened = std::count(text.begin(), text.end(), '{'), closed = std::count(text.begin(), text.end(), '}');
    if (opened == 0 || closed == 0) return {};
    if (text.front() != '{' || text.back() != '}')
        throw std::runtime_error("Array Data Format Error!" + std::string(text));
    if (opened != closed)
        throw std::runtime_error("The '{''s count is not match the '}''s count.Please check Array Data :  " +
                                 std::string(text));
    const std::string_view inner = text.substr(1, text.size() - 2);
    if (inner.starts_with(';')) throw std::runtime_error("Fomat error at Index : 0");

    std::vector<std::string> elements;
    size_t place = 0;
    while (place < inner.size()) {
        const size_t group = inner.find('{', place), end = inner.find(';', place);
        if (group == std::string_view::npos) {
            // After the last group every piece counts, empty ones too.
            elements.emplace_back(inner.substr(place, end == std::string_view::npos ? end : end - place));
            if (end == std::string_view::npos) break;
            place = end + 1;
            if (place == inner.size()) elements.emplace_back();
            continue;
        }
        if (end < group) {
            if (end > place) elements.emplace_back(inner.substr(place, end - place));
            place = end + 1;
            continue;
        }
        size_t last = group;
        for (int depth = 0; last < inner.size(); ++last) {
            if (inner[last] == '{') ++depth;
            if (inner[last] == '}' && --depth == 0) break;
        }
        if (group != place || last == inner.size())
            throw std::runtime_error("Fomat error at Index : " + std::string(inner));
        elements.emplace_back(inner.substr(place, last - place + 1));
        place = last + 2;
    }
    return elements;
}

std::vector<int> CSVHelper::ArrayDataConvertToInt(const std::vector<std::string>& elements) {
    std::vector<int> numbers;
    for (size_t i = 0; i < elements.size(); ++i) {
        try {
            numbers.push_back(ToInt(elements[i]));
        } catch (const std::runtime_error&) {
            throw std::runtime_error(engine::format("Index of {0} can't convert to integer, and data is {1}",
                                                    static_cast<int>(i), elements[i]));
        }
    }
    return numbers;
}

std::vector<float> CSVHelper::ArrayDataConvertToFloat(const std::vector<std::string>& elements) {
    std::vector<float> numbers;
    for (size_t i = 0; i < elements.size(); ++i) {
        float number = 0;
        const char* end = elements[i].data() + elements[i].size();
        const auto [rest, error] = std::from_chars(elements[i].data(), end, number);
        if (error != std::errc() || rest != end)
            throw std::runtime_error(engine::format("Index of {0} can't convert to float, and data is {1}",
                                                    static_cast<int>(i), elements[i]));
        numbers.push_back(number);
    }
    return numbers;
}

OFFER(CSVHelper::ConvertToArrayData);
OFFER(CSVHelper::ArrayDataConvertToInt);
OFFER(CSVHelper::ArrayDataConvertToFloat);

#pragma once

#include <algorithm>
#include <regex>
#include <string>
#include <vector>

// Returns the numbers in a text, such as 1000 for "1,000".
inline std::vector<int> numbersIn(const std::string& text) {
    static const std::regex number("[0-9][0-9,]*");
    std::vector<int> all;
    for (std::sregex_iterator found(text.begin(), text.end(), number), end; found != end; ++found) {
        std::string digits = found->str();
        std::erase(digits, ',');
        all.push_back(std::stoi(digits));
    }
    return all;
}

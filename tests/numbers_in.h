#pragma once

#include <algorithm>
#include <cstdlib>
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
        all.push_back(static_cast<int>(std::strtoll(digits.c_str(), nullptr, 10)));
    }
    return all;
}

// Ignores the numbers in tags such as "<img src='coin2'>" and "[color=#f00]".
inline std::vector<int> numbersWithoutMarkup(const std::string& text) {
    static const std::regex markup("<[^>]*>|\\[[^\\]]*\\]");
    return numbersIn(std::regex_replace(text, markup, " "));
}

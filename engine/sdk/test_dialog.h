#pragma once

#include <functional>
#include <string>
#include <vector>

namespace engine {

// A plain dialog above all windows. It replaces dialogs of the phone, and is clearly marked as a test.
class TestDialog {
  public:
    struct Choice {
        std::string label;
        std::function<void()> action;
    };
    static void show(const std::string& text, std::vector<Choice> choices);
};

}  // namespace engine

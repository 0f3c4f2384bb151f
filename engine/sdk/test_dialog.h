#pragma once

#include <functional>
#include <string>
#include <vector>

namespace engine {

// A plain dialog above everything, clearly marked as a test: what the phone would show in the place of the stand-in.
class TestDialog {
  public:
    struct Choice {
        std::string label;
        std::function<void()> action;
    };
    static void show(const std::string& text, std::vector<Choice> choices);
};

}  // namespace engine

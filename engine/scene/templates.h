#pragma once

#include <functional>
#include <string>
#include <string_view>

namespace engine {

class Node;

// Creates nodes by name. Looks first for a builder that was added in code ("piece"), then for a figure
// ("heroes/20001"), then for an effect file ("hit_wave"). A figure gets an Animator and a child "shadow".
class Templates {
  public:
    using Builder = std::function<Node*(Node* parent)>;

    // For an unknown name, logs a warning and returns an empty node.
    static Node* make(std::string_view name, Node* parent = nullptr);
    static bool has(std::string_view name);
    static void add(std::string name, Builder builder);
};

}  // namespace engine

#pragma once

#include <functional>
#include <string>
#include <string_view>

namespace engine {

class Node;

// Creates nodes by name. The name is looked up among the builders registered in code ("piece"), then the figures, which
// get an Animator and a child "shadow" ("heroes/20001"), then the effect files ("hit_wave").
class Templates {
  public:
    using Builder = std::function<Node*(Node* parent)>;

    // For an unknown name, logs a warning and returns an empty node.
    static Node* make(std::string_view name, Node* parent = nullptr);
    static bool has(std::string_view name);
    static void add(std::string name, Builder builder);
};

}  // namespace engine

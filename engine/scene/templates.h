#pragma once

#include <functional>
#include <string>
#include <string_view>

namespace engine {

class Node;

// What code makes by name: a builder that was registered in code ("piece"), a figure with its animator and a child
// "shadow" ("heroes/20001"), or an effect file ("hit_wave"), in this order.
class Templates {
  public:
    using Builder = std::function<Node*(Node* parent)>;

    // An unknown name gives an empty node, with a line in the log.
    static Node* make(std::string_view name, Node* parent = nullptr);
    static bool has(std::string_view name);
    static void add(std::string name, Builder builder);
};

}  // namespace engine

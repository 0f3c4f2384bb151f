#pragma once

#include <functional>
#include <string>
#include <string_view>

namespace engine {

class Node;

// What code makes by name: a builder that was registered in code ("piece"), a figure ("heroes/20001"), or an effect
// file ("zhimingFx"), in this order.
class Templates {
  public:
    using Builder = std::function<Node*(Node* parent)>;

    // An unknown name gives an empty node, with a line in the log.
    static Node* make(std::string_view name, Node* parent = nullptr);
    static bool has(std::string_view name);
    static void add(std::string name, Builder builder);
};

}  // namespace engine

#pragma once

#include <string_view>

#include "engine/base/math.h"

namespace engine {
class Node;
}
namespace engine::ui {
class Graph;
}

// The effects that decorate windows, by name.
struct UIVfxDatas {
    // A copy inside the graph; null when there is no such effect. The one that the graph held before goes.
    static engine::Node* Place(engine::ui::Graph* holder, std::string_view vfx, engine::Vec3 position, float scale = 1);
    // In the middle of the graph, unless it holds one already.
    static void PlaceOnce(engine::ui::Graph* holder, std::string_view vfx);
};

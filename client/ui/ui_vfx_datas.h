#pragma once

#include <string_view>

#include "engine/base/math.h"

namespace engine {
class Node;
}
namespace engine::ui {
class Graph;
}

// Places effects in windows, by their names. If `scale` is the number after `unit` in the effect's file, the lengths in
// that file are units of the window.
struct UIVfxDatas {
    // Creates an effect in the graph, in place of an earlier one. Returns null if there is no effect with this name.
    static engine::Node* Place(engine::ui::Graph* holder, std::string_view vfx, engine::Vec3 position, float scale = 1);
    // Creates an effect in the middle of the graph, unless the graph already has one.
    static void PlaceOnce(engine::ui::Graph* holder, std::string_view vfx, float scale = 1);
    // Like Place(), but removes the effect after some seconds.
    static void PlaceFor(double seconds, engine::ui::Graph* holder, std::string_view vfx, engine::Vec3 position,
                         float scale = 1);
    // Shows the shine of a legendary hero on a card. Removes it if `quality` is lower.
    static void ShowShine(engine::ui::Graph* holder, int quality);
    // Starts the trail of a flying item, in place of its last one. Call this when the item is visible and at its start:
    // the stars of a trail stay where the item was before.
    static void PlaceTrail(engine::ui::Graph* holder);
};

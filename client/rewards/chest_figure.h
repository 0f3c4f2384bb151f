#pragma once

namespace engine {
class Animator;
}
namespace engine::ui {
class Graph;
class Loader;
}  // namespace engine::ui

// The picture of a chest, which all windows use. It comes from the layout Box/chest, which has a page for each kind of
// chest, and clips to shake and open it.
struct ChestFigure {
    // Shows a closed chest that doesn't move.
    static void Show(engine::ui::Loader* place, int chestId);
    static void Shake(engine::ui::Loader* place);
    // Shows a chest as wide as the graph, standing on its lower edge. Returns the animator, which plays the chest's
    // clips.
    static engine::Animator* Place(engine::ui::Graph* holder, int chestId);
};

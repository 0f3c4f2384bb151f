#pragma once

namespace engine {
class Animator;
}
namespace engine::ui {
class Graph;
class Loader;
}  // namespace engine::ui

// A chest as players meet it everywhere: the drawing Box/chest, whose kind is one of its pages. It waits, shakes,
// trembles and opens.
struct ChestFigure {
    // Into a slot, closed and still.
    static void Show(engine::ui::Loader* place, int chestId);
    static void Shake(engine::ui::Loader* place);
    // Into a window, as wide as the graph and standing on its lower edge. The animator plays its clips.
    static engine::Animator* Place(engine::ui::Graph* holder, int chestId);
};

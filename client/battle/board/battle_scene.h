#pragma once

namespace engine {
class Node;
}

// The scene of all battles: its camera, the board with its backgrounds and pools, and the place of the battle's screen.
// It is built when the first battle begins, and stays.
engine::Node* makeBattleScene();

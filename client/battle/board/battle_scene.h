#pragma once

namespace engine {
class Node;
}

// Creates the scene for all battles: the camera, the board with its backgrounds and pools, and the panel for the
// battle's screen. It is created for the first battle, and reused.
engine::Node* makeBattleScene();

#pragma once

#include <string>

#include "client/battle/board/pieces_spawn.h"

namespace effects {

// Return an effect from the pool, or create it if the pool is empty. It becomes an active child of `parent`.
engine::Node* spawn(int id, FightRecType kind, const std::string& templateName, engine::Node* parent);
engine::Node* spawn(const std::string& templateName, engine::Node* parent);
// Restarts an effect, also while it is playing.
void replay(engine::Node* effect);
// Lays the effect's beam between two points. Returns false if the effect has no beam.
bool aimBeam(engine::Node* effect, engine::Vec3 from, engine::Vec3 to);
// Draws an effect above everything else on the board.
void drawOnTop(engine::Node* effect);
// Draws an effect above the heroes and their outline, but below their numbers. For effects that stay on a hero.
void drawAboveHeroes(engine::Node* effect);
// Returns the point of the scene that is seen at a base's picture in the UI, `distance` away from the camera.
engine::Vec3 basePosition(CampType camp, float distance);

}  // namespace effects

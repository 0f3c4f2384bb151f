#pragma once

#include <string>

#include "client/battle/board/pieces_spawn.h"

// Effects on the board.
namespace effects {

// From its pool, or made from its template when the pool is empty; below `parent` and showing.
engine::Node* take(int id, FightRecType kind, const std::string& templateName, engine::Node* parent);
// From its beginning, also when it shows already.
void replay(engine::Node* effect);
// Leads the effect's beam from one point to another; false when it has none.
bool lead(engine::Node* effect, engine::Vec3 from, engine::Vec3 to);
// Above everything on the board.
void raise(engine::Node* effect);
// Above heroes and their light line, below their numbers: what stays on somebody.
void lift(engine::Node* effect);

}  // namespace effects

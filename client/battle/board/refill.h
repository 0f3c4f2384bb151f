#pragma once

#include <functional>

#include "client/battle/board/piece_data.h"

// Fills the board's holes: cell by cell from the mover's base outward, the next piece of the column falls in, else a
// new one enters at the far end. Heroes fall with their pieces, also across the middle. The server fills its board in
// the same order, so `nextPiece` is asked in the order of its list.
void refill(Board& board, bool towardsViewer, const std::function<std::shared_ptr<pieceData>()>& nextPiece);

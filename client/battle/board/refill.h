#pragma once

#include <functional>

#include "client/battle/board/piece_data.h"

// Fills all empty cells of the board. Pieces fall towards the base of the player whose turn it is, and heroes fall with
// them, also across the middle. If no piece is left above a cell, `nextPiece` provides a new one. The order of the
// calls is the same as on the server, so `nextPiece` can return the pieces of the server's list in turn.
void refill(Board& board, bool towardsViewer, const std::function<std::shared_ptr<pieceData>()>& nextPiece);

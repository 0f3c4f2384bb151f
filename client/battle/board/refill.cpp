/*
 * Works in place from the mover's base outwards, so a cell that looks for a piece has only full
 * cells behind it.
 */
#include "client/battle/board/refill.h"

using board::columns;
using board::rows;

static std::shared_ptr<pieceData> takeNextPiece(std::array<std::shared_ptr<pieceData>, rows>& column, int y, int step) {
    // The nearest piece wins, which keeps the order within a column.
    for (int from = y + step; from >= 0 && from < rows; from += step)
        if (column[static_cast<size_t>(from)]) return std::move(column[static_cast<size_t>(from)]);
    return nullptr;
}

void refill(Board& board, bool towardsViewer, const std::function<std::shared_ptr<pieceData>()>& nextPiece) {
    for (int row = 0; row < rows; ++row) {
        for (int column = 0; column < columns; ++column) {
            const int x = towardsViewer ? column : columns - 1 - column, y = towardsViewer ? row : rows - 1 - row;
            std::shared_ptr<pieceData>& cell = board[static_cast<size_t>(x)][static_cast<size_t>(y)];
            if (cell) continue;
            // Moving the pointer out leaves null at its old cell, so a later row fills that gap in
            // turn.
            cell = takeNextPiece(board[static_cast<size_t>(x)], y, towardsViewer ? 1 : -1);
            if (!cell) cell = nextPiece();
            cell->setPoint(x, y);
        }
    }
}

#pragma once

// The board: each player owns half of its rows.
namespace board {
constexpr int columns = 5, rows = 10, half = rows / 2;

// Cells are also numbered, row after row.
constexpr int indexOf(int x, int y) {
    return x + columns * y;
}
constexpr int columnOf(int index) {
    return index % columns;
}
constexpr int rowOf(int index) {
    return index / columns;
}
}  // namespace board

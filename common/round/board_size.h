#pragma once

// The size of the board. Each player owns half of the rows.
namespace board {
constexpr int columns = 5, rows = 10, half = rows / 2;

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

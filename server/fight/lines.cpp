#include "server/fight/lines.h"

namespace fight {

static std::array<Cells, columns * rows> makeNeighbours() {
    std::array<Cells, columns * rows> all;
    for (int cell = 0; cell < columns * rows; ++cell) {
        const int x = cell % columns, y = cell / columns, floor = cell < half ? 0 : rows / 2;
        for (int row = std::max(y - 1, floor); row <= std::min(y + 1, floor + rows / 2 - 1); ++row)
            for (int column = std::max(x - 1, 0); column <= std::min(x + 1, columns - 1); ++column)
                if (row != y || column != x) all[static_cast<size_t>(cell)].add(row * columns + column);
    }
    return all;
}

const Cells& beside(int cell) {
    static const std::array<Cells, columns* rows> all = makeNeighbours();
    return all[static_cast<size_t>(cell)];
}

static bool fits(const State& state, int cell, int colour) {
    const int own = state.cells[static_cast<size_t>(cell)].colour;
    return own == wild || own == colour;
}

int lineColour(const State& state, const Cells& line) {
    for (const int cell : line)
        if (const int colour = state.cells[static_cast<size_t>(cell)].colour; colour != wild) return colour;
    return 1;
}

bool isLine(const Match& match, const State& state, const Cells& line) {
    if (static_cast<int>(line.size()) < match.shortestLine) return false;
    const int colour = lineColour(state, line);
    Cells before;
    for (const int cell : line) {
        if (cell >= half || before.has(cell) || !fits(state, cell, colour)) return false;
        if (!before.isEmpty() && !beside(before[before.size() - 1]).has(cell)) return false;
        before.add(cell);
    }
    return true;
}

static bool goesOn(const State& state, Cells& line, int colour, int length) {
    if (static_cast<int>(line.size()) >= length) return true;
    for (const int next : beside(line[line.size() - 1])) {
        if (!fits(state, next, colour) || line.has(next)) continue;
        line.add(next);
        if (goesOn(state, line, colour, length)) return true;
        line.cut(static_cast<int>(line.size()) - 1);
    }
    return false;
}

bool hasLine(const Match& match, const State& state, int from) {
    for (int cell = from; cell < from + half; ++cell)
        for (int colour = 1; colour <= 4; ++colour) {
            if (!fits(state, cell, colour)) continue;
            Cells line;
            line.add(cell);
            if (goesOn(state, line, colour, match.shortestLine)) return true;
        }
    return false;
}

}  // namespace fight

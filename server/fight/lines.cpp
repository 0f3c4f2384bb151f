/*
 * Decides which lines can be drawn: isValidLine checks a given line, and hasPossibleLine searches
 * a half for at least one. Both go from cell to cell through the table of neighbours and let a
 * wild cell fit any colour. Lines stay within one half, because the table has no neighbours across
 * the middle.
 */
#include "server/fight/lines.h"

namespace fight {

static std::array<CellList, columns * rows> makeNeighbours() {
    std::array<CellList, columns * rows> all;
    for (int cell = 0; cell < columns * rows; ++cell) {
        // `floor` is the first row of the cell's half, so cell 22 in row 4 gets neighbours from
        // rows 3 and 4 but not from row 5.
        const int x = cell % columns, y = cell / columns, floor = cell < half ? 0 : rows / 2;
        for (int row = std::max(y - 1, floor); row <= std::min(y + 1, floor + rows / 2 - 1); ++row)
            for (int column = std::max(x - 1, 0); column <= std::min(x + 1, columns - 1); ++column)
                if (row != y || column != x) all[static_cast<size_t>(cell)].add(row * columns + column);
    }
    return all;
}

const CellList& neighbours(int cell) {
    static const std::array<CellList, columns* rows> all = makeNeighbours();
    return all[static_cast<size_t>(cell)];
}

static bool canJoinLine(const FightState& state, int cell, int colour) {
    const int own = state.cells[static_cast<size_t>(cell)].colour;
    return own == wild || own == colour;
}

// The first cell that isn't wild decides: wild, 3, 2 gives 3, and isValidLine then refuses the 2.
// A line of only wild cells counts as colour 1.
int lineColour(const FightState& state, const CellList& line) {
    for (const int cell : line)
        if (const int colour = state.cells[static_cast<size_t>(cell)].colour; colour != wild) return colour;
    return 1;
}

bool isValidLine(const FightConstants& constants, const FightState& state, const CellList& line) {
    if (static_cast<int>(line.size()) < constants.shortestLine) return false;
    const int colour = lineColour(state, line);
    CellList before;
    for (const int cell : line) {
        if (cell >= half || before.contains(cell) || !canJoinLine(state, cell, colour)) return false;
        if (!before.isEmpty() && !neighbours(before[before.size() - 1]).contains(cell)) return false;
        before.add(cell);
    }
    return true;
}

// Searches depth first and needs a line with at least one cell. A dead end is removed before the
// next neighbour is tried; on success, the line keeps the added cells.
static bool canExtendLine(const FightState& state, CellList& line, int colour, int length) {
    if (static_cast<int>(line.size()) >= length) return true;
    for (const int next : neighbours(line[line.size() - 1])) {
        if (!canJoinLine(state, next, colour) || line.contains(next)) continue;
        line.add(next);
        if (canExtendLine(state, line, colour, length)) return true;
        line.truncate(static_cast<int>(line.size()) - 1);
    }
    return false;
}

bool hasPossibleLine(const FightConstants& constants, const FightState& state, int firstCell) {
    for (int cell = firstCell; cell < firstCell + half; ++cell)
        for (int colour = 1; colour <= 4; ++colour) {
            // A wild first cell passes for all four colours, a coloured one only for its own.
            if (!canJoinLine(state, cell, colour)) continue;
            CellList line;
            line.add(cell);
            if (canExtendLine(state, line, colour, constants.shortestLine)) return true;
        }
    return false;
}

}  // namespace fight

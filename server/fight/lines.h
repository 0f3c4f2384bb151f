#pragma once

#include <algorithm>
#include <array>

#include "server/fight/fight_constants.h"

namespace fight {

// A list of cells that needs no heap memory. Cells are numbered as in FightState::cells.
class CellList {
  public:
    void add(int cell) { m_cells[m_count++] = static_cast<int8_t>(cell); }
    void removeAt(size_t index) { m_cells[index] = m_cells[--m_count]; }
    void truncate(int count) { m_count = std::min(m_count, static_cast<size_t>(count)); }
    bool contains(int cell) const { return std::find(begin(), end(), cell) != end(); }
    bool isEmpty() const { return m_count == 0; }
    size_t size() const { return m_count; }
    int operator[](size_t index) const { return m_cells[index]; }
    int8_t* begin() { return m_cells.data(); }
    int8_t* end() { return m_cells.data() + m_count; }
    const int8_t* begin() const { return m_cells.data(); }
    const int8_t* end() const { return m_cells.data() + m_count; }

  private:
    std::array<int8_t, columns * rows> m_cells;
    size_t m_count = 0;
};

// Returns the cells around a cell in the same half, up to eight, ordered by row and then by column.
const CellList& neighbours(int cell);
// Returns whether the player whose turn it is may draw this line.
bool isValidLine(const FightConstants& constants, const FightState& state, const CellList& line);
int lineColour(const FightState& state, const CellList& line);
// Returns whether the half that begins at `firstCell` contains a possible line.
bool hasPossibleLine(const FightConstants& constants, const FightState& state, int firstCell);

}  // namespace fight

#pragma once

#include <algorithm>
#include <array>

#include "server/fight/match.h"

namespace fight {

// Some cells of the board, without memory of its own.
class Cells {
  public:
    void add(int cell) { m_cells[m_count++] = static_cast<int8_t>(cell); }
    void remove(size_t index) { m_cells[index] = m_cells[--m_count]; }
    void cut(int count) { m_count = std::min(m_count, static_cast<size_t>(count)); }
    bool has(int cell) const { return std::find(begin(), end(), cell) != end(); }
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

// The cells around one, in its own half: rows upward, then columns.
const Cells& beside(int cell);
// Whether the mover may draw this line; the player whose half begins at `from` can draw any.
bool isLine(const Match& match, const State& state, const Cells& line);
int lineColour(const State& state, const Cells& line);
bool hasLine(const Match& match, const State& state, int from);

}  // namespace fight

#pragma once

#include <deque>
#include <string>
#include <string_view>
#include <vector>

namespace engine {

// Reads a table text record by record. Cells are separated by ','; a cell in double quotes may hold commas, line breaks
// and doubled quotes; others are trimmed. Empty lines and lines that begin with '#' are skipped. Every record is as
// long as the first one, whose filled cells differ; anything else throws std::runtime_error with its line.
class CsvReader {
  public:
    // The text must outlive the reader.
    explicit CsvReader(std::string_view text);

    // False after the last record.
    bool next();
    // Valid until the next call of next().
    const std::vector<std::string_view>& cells() const { return m_cells; }
    int line() const { return m_line; }

  private:
    std::string_view quoted(size_t& at);
    void skipBreak(size_t& at);

    std::string_view m_text;
    size_t m_at = 0;
    int m_line = 0, m_nextLine = 1;
    size_t m_width = 0;
    std::vector<std::string_view> m_cells;
    std::deque<std::string> m_unquoted;  // cells whose doubled quotes had to be undone; the others point into the text
};

}  // namespace engine

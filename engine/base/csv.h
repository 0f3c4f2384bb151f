#pragma once

#include <deque>
#include <string>
#include <string_view>
#include <vector>

namespace engine {

// Reads CSV text record by record. Cells are separated by ','; a cell in double quotes may hold commas, line breaks and
// doubled quotes; other cells are trimmed. Empty lines and lines that begin with '#' are skipped. The first record
// holds the column names, which must differ unless empty, and all others must have as many cells. Errors throw
// std::runtime_error with the line number.
class CsvReader {
  public:
    // The text must outlive the reader.
    explicit CsvReader(std::string_view text);

    // Reads the next record. Returns false if there is none.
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
    std::deque<std::string> m_unquoted;  // cells with doubled quotes, unescaped; the others point into the text
};

}  // namespace engine

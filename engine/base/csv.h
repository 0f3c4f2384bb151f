#pragma once

#include <deque>
#include <string>
#include <string_view>
#include <vector>

namespace engine {

// Reads CSV text record by record. A cell in double quotes may hold commas, line breaks and quotes; each quote in it is
// written twice. Other cells are trimmed. Empty lines and lines that begin with '#' are skipped. The first record holds
// the column names, which must differ unless they are empty. Every record must have as many cells as the first. Errors
// throw std::runtime_error with the line number.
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
    std::string_view readQuotedCell(size_t& at);
    void skipLineBreak(size_t& at);

    std::string_view m_text;
    size_t m_at = 0;
    int m_line = 0, m_nextLine = 1;
    size_t m_columnCount = 0;
    std::vector<std::string_view> m_cells;
    std::deque<std::string> m_unquoted;  // texts of cells with doubled quotes; all other cells point into m_text
};

}  // namespace engine

/*
 * Splits CSV text into records without copying most cells. next() skips empty lines and comments,
 * then collects the cells of one record, leaving quoted ones to readQuotedCell(). Both move a
 * position through the text and pass line breaks through skipLineBreak(), which keeps the line
 * count right for error messages. The first record sets the column count that later ones are
 * checked against.
 */
#include "engine/base/csv.h"

#include <algorithm>
#include <cctype>
#include <stdexcept>

namespace engine {

static bool isSpace(char c) {
    return c == ' ' || c == '\t';
}
static bool isLineBreak(char c) {
    return c == '\n' || c == '\r';
}

[[noreturn]] static void fail(int line, const std::string& what) {
    throw std::runtime_error("line " + std::to_string(line) + ": " + what);
}

CsvReader::CsvReader(std::string_view text) : m_text(text) {
    // Removes the UTF-8 byte order mark, which would otherwise become part of the first column
    // name.
    if (m_text.starts_with("\xEF\xBB\xBF")) m_text.remove_prefix(3);
}

// Moves `at` past a line break, which is LF, CR or CR LF.
void CsvReader::skipLineBreak(size_t& at) {
    if (m_text[at] == '\r' && at + 1 < m_text.size() && m_text[at + 1] == '\n') ++at;
    ++at;
    ++m_nextLine;
}

// Reads a quoted cell. `at` begins after the opening quote and ends after the closing one.
std::string_view CsvReader::readQuotedCell(size_t& at) {
    const size_t begin = at;
    bool hasDoubledQuotes = false;
    while (at < m_text.size()) {
        // Line breaks inside quotes belong to the cell, but must still be counted for the records
        // that follow.
        if (isLineBreak(m_text[at])) {
            skipLineBreak(at);
            continue;
        }
        if (m_text[at++] != '"') continue;
        if (at < m_text.size() && m_text[at] == '"') {
            hasDoubledQuotes = true;
            ++at;
            continue;
        }
        // `at` is already one past the closing quote, hence the - 1.
        const std::string_view cell = m_text.substr(begin, at - 1 - begin);
        if (!hasDoubledQuotes) return cell;
        std::string plain;
        // Keeps the first quote of each pair and skips the second: a""b becomes a"b.
        for (size_t i = 0; i < cell.size(); ++i) {
            plain += cell[i];
            if (cell[i] == '"') ++i;
        }
        // A deque doesn't move its strings when it grows at the end, so views of earlier cells in
        // m_cells stay valid.
        return m_unquoted.emplace_back(std::move(plain));
    }
    fail(m_line, "a closing quote is missing");
}

// Ignores case, so "Id" and "ID" clash. The letters are compared as unsigned char because
// std::tolower() is undefined for negative values other than EOF.
static void checkHeadersAreUnique(const std::vector<std::string_view>& cells, int line) {
    const auto isSameLetter = [](unsigned char a, unsigned char b) { return std::tolower(a) == std::tolower(b); };
    for (size_t i = 0; i < cells.size(); ++i)
        for (size_t k = i + 1; k < cells.size(); ++k)
            if (!cells[i].empty() &&
                std::equal(cells[i].begin(), cells[i].end(), cells[k].begin(), cells[k].end(), isSameLetter))
                fail(line, "there are two columns \"" + std::string(cells[i]) + "\"");
}

bool CsvReader::next() {
    const char* const text = m_text.data();
    const size_t size = m_text.size();
    // Skip empty lines and comments.
    for (;;) {
        // Looks ahead with a copy of m_at, which moves on only past a skipped line. A '#' counts
        // as a comment only as the very first character; after a space it is data.
        size_t at = m_at;
        if (at < size && text[at] == '#')
            while (at < size && !isLineBreak(text[at])) ++at;
        while (at < size && isSpace(text[at])) ++at;
        if (at == size) return false;
        if (!isLineBreak(text[at])) break;
        skipLineBreak(at);
        m_at = at;
    }
    // Set before the cells are read, since quoted line breaks advance m_nextLine. Errors thus name
    // the line where the record begins.
    m_line = m_nextLine;
    m_cells.clear();
    m_unquoted.clear();
    for (size_t at = m_at;;) {
        while (at < size && isSpace(text[at])) ++at;
        if (at < size && text[at] == '"') {
            ++at;
            m_cells.push_back(readQuotedCell(at));
            while (at < size && isSpace(text[at])) ++at;
            if (at < size && text[at] != ',' && !isLineBreak(text[at]))
                fail(m_line, "a comma must follow a closing quote");
        } else {
            const size_t begin = at;
            while (at < size && text[at] != ',' && !isLineBreak(text[at])) ++at;
            size_t end = at;
            while (end > begin && isSpace(text[end - 1])) --end;
            m_cells.emplace_back(text + begin, end - begin);
        }
        if (at < size && text[at] == ',') {
            // The loop runs again even if nothing follows the comma, so "a," gives two cells, the
            // second one empty.
            ++at;
            continue;
        }
        if (at < size) skipLineBreak(at);
        m_at = at;
        break;
    }
    // Zero means that no header was read yet. A record has at least one cell, so this branch is
    // taken only once.
    if (m_columnCount == 0) {
        m_columnCount = m_cells.size();
        checkHeadersAreUnique(m_cells, m_line);
    } else if (m_cells.size() != m_columnCount) {
        fail(m_line, std::to_string(m_cells.size()) + " cells instead of " + std::to_string(m_columnCount));
    }
    return true;
}

}  // namespace engine

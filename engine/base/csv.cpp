#include "engine/base/csv.h"

#include <algorithm>
#include <cctype>
#include <stdexcept>

namespace engine {

static std::string_view trimmed(std::string_view text) {
    const auto isSpace = [](char c) { return c == ' ' || c == '\t' || c == '\r'; };
    while (!text.empty() && isSpace(text.front())) text.remove_prefix(1);
    while (!text.empty() && isSpace(text.back())) text.remove_suffix(1);
    return text;
}

[[noreturn]] static void fail(int line, const std::string& what) {
    throw std::runtime_error("line " + std::to_string(line) + ": " + what);
}

CsvReader::CsvReader(std::string_view text) : m_text(text) {
    if (m_text.starts_with("\xEF\xBB\xBF")) m_text.remove_prefix(3);
}

// From behind the opening quote to behind the closing one.
std::string_view CsvReader::quoted(size_t& at) {
    const size_t begin = at;
    bool doubled = false;
    for (; at < m_text.size(); ++at) {
        if (m_text[at] == '\n') ++m_nextLine;
        if (m_text[at] != '"') continue;
        if (at + 1 < m_text.size() && m_text[at + 1] == '"') {
            doubled = true;
            ++at;
            continue;
        }
        const std::string_view cell = m_text.substr(begin, at - begin);
        ++at;
        if (!doubled) return cell;
        std::string plain;
        for (size_t i = 0; i < cell.size(); ++i) {
            plain += cell[i];
            if (cell[i] == '"') ++i;
        }
        m_unquoted.push_back(std::move(plain));
        return m_unquoted.back();
    }
    fail(m_line, "a quote is never closed");
}

bool CsvReader::next() {
    // Skip what is no record.
    for (;;) {
        if (m_at >= m_text.size()) return false;
        const size_t end = std::min(m_text.find('\n', m_at), m_text.size());
        if (m_text[m_at] != '#' && !trimmed(m_text.substr(m_at, end - m_at)).empty()) break;
        m_at = end + 1;
        ++m_nextLine;
    }
    m_line = m_nextLine;
    m_cells.clear();
    m_unquoted.clear();
    m_unquoted.reserve(m_width + 256);  // the cells point into them
    for (;;) {
        size_t at = m_at;
        while (at < m_text.size() && (m_text[at] == ' ' || m_text[at] == '\t')) ++at;
        if (at < m_text.size() && m_text[at] == '"') {
            ++at;
            if (m_unquoted.size() == m_unquoted.capacity()) fail(m_line, "too many cells");
            m_cells.push_back(quoted(at));
            const size_t end = std::min(m_text.find_first_of(",\n", at), m_text.size());
            if (!trimmed(m_text.substr(at, end - at)).empty()) fail(m_line, "text behind a closed quote");
            m_at = end;
        } else {
            const size_t end = std::min(m_text.find_first_of(",\n", m_at), m_text.size());
            m_cells.push_back(trimmed(m_text.substr(m_at, end - m_at)));
            m_at = end;
        }
        if (m_at >= m_text.size()) break;
        const bool lineEnds = m_text[m_at++] == '\n';
        if (!lineEnds) continue;
        ++m_nextLine;
        break;
    }
    if (m_width == 0) {
        m_width = m_cells.size();
        for (size_t i = 0; i < m_cells.size(); ++i)
            for (size_t k = i + 1; k < m_cells.size(); ++k)
                if (m_cells[i].size() == m_cells[k].size() &&
                    std::equal(m_cells[i].begin(), m_cells[i].end(), m_cells[k].begin(),
                               [](unsigned char a, unsigned char b) { return std::tolower(a) == std::tolower(b); }))
                    fail(m_line, "column \"" + std::string(m_cells[i]) + "\" stands twice");
    } else if (m_cells.size() != m_width) {
        fail(m_line, std::to_string(m_cells.size()) + " cells instead of " + std::to_string(m_width));
    }
    return true;
}

}  // namespace engine

/*
 * Turns the text of a design table into rows that can be replaced while the game runs.
 * InitCSVConfig chooses the text, first the saved copy and then the built-in one, and gives it to
 * ReadText. ReadText builds a complete new set before it touches the current one, so invalid text
 * changes nothing. CheckText runs the same parser and throws the result away.
 */
#include "client/config/config_manager.h"

#include <stdexcept>

#include "client/config/csv_helper.h"
#include "client/core/file_utils.h"
#include "engine/base/log.h"
#include "engine/files/files.h"

using engine::Files;
using engine::Log;

RowTable::Rows RowTable::read(const std::string& text) const {
    Rows rows;
    readRows(text, m_kind.columns, [&] { return rows.all.emplace_back(m_kind.make(), m_kind.free).get(); });
    rows.inOrder.reserve(rows.all.size());
    rows.byKey.reserve(rows.all.size());
    for (const OwnedRow& row : rows.all) {
        // The key is read as raw memory, so the first column of every row class must be an int.
        const int key = *reinterpret_cast<const int*>(static_cast<const char*>(row.get()) + m_kind.columns[0].offset);
        // Rows with a key below 1, such as 0, stay owned but appear in no lookup or list.
        if (key < 1) continue;
        if (!rows.byKey.emplace(key, row.get()).second)
            throw std::runtime_error("there are two rows with the key " + std::to_string(key));
        rows.inOrder.push_back(row.get());
    }
    return rows;
}

void RowTable::ReadText(const std::string& text) {
    Rows rows = read(text);
    // Moving the vector leaves the rows at their addresses, so pointers that callers hold stay
    // valid.
    m_old.push_back(std::move(m_rows.all));
    m_rows = std::move(rows);
    // Must precede Loaded, which may build lookups from the new list.
    take(m_rows.inOrder);
    Loaded();
}

bool RowTable::CheckText(const std::string& text, std::string& fault) const {
    try {
        // An empty text is refused only if it would replace existing rows.
        if (read(text).inOrder.empty() && !m_rows.inOrder.empty()) throw std::runtime_error("the table has no rows");
        return true;
    } catch (const std::exception& error) {
        fault = error.what();
        return false;
    }
}

const void* RowTable::find(int key) const {
    const auto found = m_rows.byKey.find(key);
    return found == m_rows.byKey.end() ? nullptr : found->second;
}

void CsvConfigManagerBase::InitCSVConfig() {
    const std::string name = TableName();
    if (const auto text = CSVHelper::SavedText(name)) {
        try {
            ReadText(*text);
            md5 = FileUtils::GetStringMD5(*text);
            return;
        } catch (const std::exception& error) {
            Log::warning("table " + name + ": the saved copy can't be read and is renamed to .bad: " + error.what());
            const std::string saved = CSVHelper::SavedPath(name);
            // After the renaming, the next start doesn't try the broken copy again.
            Files::rename(saved, saved + ".bad");
        }
    }
    const auto text = engine::loadTextAsset("Config/" + name);
    if (!text) return Log::error("table " + name + " : " + name + "not found!!");
    try {
        ReadText(*text);
        md5 = FileUtils::GetStringMD5(*text);
    } catch (const std::exception& error) {
        Log::error("table " + name + ": " + error.what());
    }
}

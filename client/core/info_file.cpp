/*
 * Reads text files of settings into C++ objects, guided by tables of FieldReader entries. load()
 * fetches the text, and read() passes it line by line to a Reader, which finds the entry for each
 * name and lets it convert the words with a function such as the readValue() overloads. These
 * report bad input by throwing std::runtime_error, which read() turns into a fault with its line
 * number. One bad line therefore doesn't stop the lines after it.
 */
#include "client/core/info_file.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <sstream>
#include <stdexcept>

#include "engine/base/log.h"
#include "engine/files/assets.h"
#include "engine/render/picture.h"

namespace info {

// Guards the single-value fields: a name with nothing after it or with two values is an error.
static const std::string& singleWord(const Words& words) {
    if (words.size() != 1) throw std::runtime_error("this field needs exactly one value");
    return words[0];
}

static double toNumber(const std::string& word) {
    char* end = nullptr;
    const double value = std::strtod(word.c_str(), &end);
    // Each test catches something different: an empty word, where strtod() stops at once on the
    // closing zero; text left over, as in "12px"; and "inf", "nan" or a number too large for a
    // double.
    if (word.empty() || *end || !std::isfinite(value)) throw std::runtime_error("\"" + word + "\" is not a number");
    return value;
}

// Goes through double, so "1e3" is accepted as 1000 while 1.5 is refused. The limit of 1e9 keeps
// the cast within the range of int.
void readValue(const Words& words, int& field) {
    const double read = toNumber(singleWord(words));
    if (read != std::trunc(read) || std::abs(read) > 1e9)
        throw std::runtime_error("\"" + words[0] + "\" is not a whole number");
    field = static_cast<int>(read);
}

void readValue(const Words& words, float& field) {
    field = static_cast<float>(toNumber(singleWord(words)));
}

void readValue(const Words& words, std::string& field) {
    field = singleWord(words);
}

// The point must be written without blanks, since the line is split at blanks first: "0, 1.5, 0"
// would arrive as three words.
void readValue(const Words& words, engine::Vec3& field) {
    std::istringstream parts(singleWord(words));
    std::vector<float> all;
    for (std::string part; std::getline(parts, part, ',');) all.push_back(static_cast<float>(toNumber(part)));
    if (all.size() != 3) throw std::runtime_error("\"" + words[0] + "\" is not a point; write it like 0,1.5,0");
    field = {all[0], all[1], all[2]};
}

void readValue(const Words& words, std::shared_ptr<const engine::Picture>& field) {
    const std::string& name = singleWord(words);
    // Splits at the first slash: "icons/sword" is looked up as "icons" and "sword". Without a
    // slash, find() returns npos, and the minimum picks the last index instead, which leaves the
    // second part empty.
    const size_t slash = std::min(name.find('/'), name.size() - 1);
    field = engine::Pictures::find(name.substr(0, slash), name.substr(slash + 1));
    if (!field) throw std::runtime_error("there is no picture " + name);
}

// The result is the position in `names`, so the order of that list is part of its meaning.
int wordIndex(const Words& words, std::span<const char* const> names) {
    const std::string& word = singleWord(words);
    const auto found = std::ranges::find(names, word, [](const char* name) { return std::string_view(name); });
    if (found == names.end()) throw std::runtime_error("\"" + word + "\" is not a value of this field");
    return static_cast<int>(found - names.begin());
}

// Returns a reference into `fields`, and the Reader keeps pointers to such entries, so the table
// must outlive the reading.
static const FieldReader& findField(std::span<const FieldReader> fields, const std::string& name) {
    const auto found = std::ranges::find_if(fields, [&](const FieldReader& one) { return name == one.name; });
    if (found == fields.end()) throw std::runtime_error("there is no field " + name);
    return *found;
}

namespace {

// Handles one line at a time, but remembers the last list header and its columns, because the rows
// below it are understood through them. The owner is an untyped pointer that goes unchanged to the
// functions of the fields, so it must point to the type that the table was written for.
class Reader {
  public:
    Reader(std::span<const FieldReader> fields, void* owner) : m_fields(fields), m_owner(owner) {}

    // Reads a line. Fields and lists begin in the first column, and the rows of a list are indented.
    void readLine(const std::string& text) {
        std::istringstream cells(text.substr(0, text.find(';')));
        Words words;
        for (std::string word; cells >> word;) words.push_back(word);
        // Blank lines and lines with only a comment end here, before anything changes, so they may
        // stand between the rows of a list. After this, text[0] exists.
        if (words.empty()) return;
        if (std::isspace(static_cast<unsigned char>(text[0])))
            readRow(words);
        else if (words[0].back() == ':')
            readListHeader(words);
        else
            readField(words);
    }

  private:
    void readField(const Words& words) {
        const FieldReader& one = findField(m_fields, words[0]);
        // An entry without a read function describes a list, whose values come in rows.
        if (!one.read)
            throw std::runtime_error(words[0] + " is a list: write a colon after its name, and its rows below");
        one.read(m_owner, {words.begin() + 1, words.end()});
    }
    void readListHeader(const Words& words) {
        m_list = &findField(m_fields, words[0].substr(0, words[0].size() - 1));
        if (!m_list->record)
            throw std::runtime_error(words[0] + " is not the name of a list, so no colon may follow it");
        m_columns.clear();
        // The columns are kept as pointers for the rows to come, so record() must return a table
        // that lives on after the call.
        for (size_t i = 1; i < words.size(); ++i) m_columns.push_back(&findField(m_list->record(), words[i]));
    }
    void readRow(const Words& words) {
        if (!m_list) throw std::runtime_error("an indented line must follow the name of a list");
        // Checked before add(), so that a row with too few or too many values adds no record.
        if (words.size() != m_columns.size())
            throw std::runtime_error(std::to_string(words.size()) + " values in a row for a list with " +
                                     std::to_string(m_columns.size()) + " fields");
        void* record = m_list->add(m_owner);
        // A "-" keeps what add() put into the field. With the columns id and price, the row "7 -"
        // sets the id and leaves the price at its default.
        for (size_t i = 0; i < words.size(); ++i)
            if (words[i] != "-") m_columns[i]->read(record, {words[i]});
    }

    const std::span<const FieldReader> m_fields;
    void* const m_owner;
    const FieldReader* m_list = nullptr;
    std::vector<const FieldReader*> m_columns;
};

}  // namespace

// Returns the faults in the order of the lines, at most one for each line, and an empty list if
// there are none. Lines are counted from 1, blank ones included. Exceptions other than
// std::runtime_error end the reading and reach the caller.
std::vector<std::string> read(const std::string& text, std::span<const FieldReader> fields, void* owner) {
    std::vector<std::string> faults;
    Reader reader(fields, owner);
    std::istringstream lines(text);
    int lineNumber = 0;
    for (std::string line; std::getline(lines, line);) {
        ++lineNumber;
        try {
            reader.readLine(line);
        } catch (const std::runtime_error& error) {
            faults.push_back("line " + std::to_string(lineNumber) + ": " + error.what());
        }
    }
    return faults;
}

// A missing file is logged and leaves the owner unchanged. With faulty lines, the values from the
// good lines are still applied.
void load(const std::string& name, std::span<const FieldReader> fields, void* owner) {
    const auto text = engine::Assets::read("info/" + name + ".txt");
    if (!text) return engine::Log::error("info/" + name + ".txt is missing");
    for (const std::string& fault : read(*text, fields, owner)) engine::Log::error("info/" + name + ".txt, " + fault);
}

}  // namespace info

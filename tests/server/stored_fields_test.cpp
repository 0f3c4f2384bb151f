// Stored records contain no field names: their fields are read by position. stored_fields.txt lists these positions.
#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <map>
#include <sstream>

#include "server/handler.h"
#include "tools/source_dir.h"

namespace {

using engine::Field;
using FieldList = std::vector<std::string>;  // such as "text nickName"
using FieldsByRecord =
    std::map<std::string, FieldList>;  // by class name; a nested record has a name such as "OrderBook.items"

// The kind is the first word of each list entry, so a field that changes its type but keeps its
// name still differs from the stored list: "int level" isn't "text level".
std::string kindName(const Field& field) {
    switch (field.kind) {
        case Field::Int:
            return "int";
        case Field::Text:
            return "text";
        case Field::IntList:
            return "ints";
        case Field::TextList:
            return "texts";
        case Field::Record:
            return "record";
        case Field::RecordList:
            return "records";
    }
    return "";
}

// Walks an array of fields that ends with an entry without a name. A nested record takes an entry
// in its parent, such as "records items", and a list of its own under the longer name. The
// reference to the parent's list stays valid while the recursion inserts more, because a std::map
// doesn't move its elements.
void addFields(const std::string& name, const engine::RecordType& type, FieldsByRecord& fieldsByRecord) {
    FieldList& fieldList = fieldsByRecord[name];
    for (const Field* field = type.fields; field->name; ++field) {
        fieldList.push_back(kindName(*field) + " " + field->name);
        if (field->record) addFields(name + "." + field->name, field->record(), fieldsByRecord);
    }
}

FieldsByRecord currentFields() {
    FieldsByRecord fieldsByRecord;
    // Skip the records of tests, which no player has.
    for (const server::RegisteredBookClass* one = server::RegisteredBookClass::first; one; one = one->next)
        if (!std::string_view(one->type.name).starts_with("Trial"))
            addFields(one->type.name, one->type, fieldsByRecord);
    return fieldsByRecord;
}

std::string storedFieldsPath() {
    return sourceDir() + "/tests/server/stored_fields.txt";
}

// Reads lines such as "Name: int a, text b". A line without a colon is a record without fields. If
// the file can't be opened, the result is empty, and all current records count as new.
FieldsByRecord readStoredFields() {
    FieldsByRecord fieldsByRecord;
    std::ifstream lines(storedFieldsPath());
    for (std::string line; std::getline(lines, line);) {
        const size_t colon = line.find(": ");
        FieldList& fieldList = fieldsByRecord[line.substr(0, colon)];
        std::istringstream fields(colon == line.npos ? "" : line.substr(colon + 2));
        // Each field but the first has a space after its comma. The comparison gives 1 or 0, which
        // is the number of characters to drop.
        for (std::string field; std::getline(fields, field, ',');) fieldList.push_back(field.substr(field[0] == ' '));
    }
    return fieldsByRecord;
}

// Writes the format that readStoredFields reads. The map is sorted, so the lines keep a stable
// order and a new field changes only the line of its record.
void writeStoredFields(const FieldsByRecord& fieldsByRecord) {
    std::ofstream lines(storedFieldsPath());
    for (const auto& [name, fieldList] : fieldsByRecord) {
        lines << name;
        for (size_t i = 0; i < fieldList.size(); ++i) lines << (i == 0 ? ": " : ", ") << fieldList[i];
        lines << '\n';
    }
}

std::string fieldAt(const FieldList& fieldList, size_t position) {
    return position < fieldList.size() ? "\"" + fieldList[position] + "\"" : "nothing";
}

}  // namespace

// The stored list must be the beginning of the current one. With "int a, int b" stored, "int a,
// int b, text c" is valid, but "int a, text c, int b" fails at position 1.
TEST(StoredFields, KeepTheirPositionsInPlayersFiles) {
    const FieldsByRecord current = currentFields(), stored = readStoredFields();
    for (const auto& [name, fieldList] : stored) {
        const auto found = current.find(name);
        if (found == current.end()) {
            ADD_FAILURE() << name
                          << " no longer exists, but players' files may contain it. If it was renamed, its data "
                          << "would be lost: give it back its name. If it isn't needed any more, delete its line in "
                          << storedFieldsPath();
            continue;
        }
        for (size_t i = 0; i < fieldList.size(); ++i) {
            if (i < found->second.size() && found->second[i] == fieldList[i]) continue;
            ADD_FAILURE()
                << name << " has " << fieldAt(found->second, i) << " where players' files have "
                << fieldAt(fieldList, i)
                << ". Fields are read by position: add new ones at the end of FIELDS, and never remove one or "
                << "change its type. If it was only renamed, or if no player has it yet, correct "
                << storedFieldsPath();
            // One inserted or removed field shifts all that follow, so only the first difference
            // is reported.
            break;
        }
    }
    // Failures must end the test before the list can be written. Otherwise, the command for new
    // fields would also accept moved or removed ones.
    if (HasFailure() || current == stored) return;
    if (std::getenv("HALFBOARD_NEW_FIELDS")) return writeStoredFields(current);
    ADD_FAILURE() << "There are new fields, at valid positions. Add them to the list with this command:\n"
                  << "HALFBOARD_NEW_FIELDS=1 " << std::filesystem::read_symlink("/proc/self/exe").string()
                  << " --gtest_filter='StoredFields.*'";
}

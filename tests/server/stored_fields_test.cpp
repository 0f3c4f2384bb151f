// What players' files hold is read by the places of the fields. stored_fields.txt beside this knows what stands where.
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
using Shape = std::vector<std::string>;       // "text nickName"
using Shapes = std::map<std::string, Shape>;  // by class, and "OrderBook.items" for what is in one

std::string nameOfKind(const Field& field) {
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

void addShape(const std::string& name, const engine::RecordType& type, Shapes& shapes) {
    Shape& shape = shapes[name];
    for (const Field* field = type.fields; field->name; ++field) {
        shape.push_back(nameOfKind(*field) + " " + field->name);
        if (field->record) addShape(name + "." + field->name, field->record(), shapes);
    }
}

Shapes shapesNow() {
    Shapes shapes;
    // The tests have books of their own, and no player has them.
    for (const server::BookClass* one = server::BookClass::first; one; one = one->next)
        if (!std::string_view(one->type.name).starts_with("Trial")) addShape(one->type.name, one->type, shapes);
    return shapes;
}

std::string notes() {
    return sourceDir() + "/tests/server/stored_fields.txt";
}

Shapes shapesInFiles() {
    Shapes shapes;
    std::ifstream lines(notes());
    for (std::string line; std::getline(lines, line);) {
        const size_t colon = line.find(": ");
        Shape& shape = shapes[line.substr(0, colon)];
        std::istringstream fields(colon == line.npos ? "" : line.substr(colon + 2));
        for (std::string field; std::getline(fields, field, ',');) shape.push_back(field.substr(field[0] == ' '));
    }
    return shapes;
}

void noteShapes(const Shapes& shapes) {
    std::ofstream lines(notes());
    for (const auto& [name, shape] : shapes) {
        lines << name;
        for (size_t i = 0; i < shape.size(); ++i) lines << (i == 0 ? ": " : ", ") << shape[i];
        lines << '\n';
    }
}

std::string fieldAt(const Shape& shape, size_t place) {
    return place < shape.size() ? "\"" + shape[place] + "\"" : "nothing";
}

}  // namespace

TEST(StoredFields, StayWherePlayersFilesHaveThem) {
    const Shapes now = shapesNow(), stored = shapesInFiles();
    for (const auto& [name, shape] : stored) {
        const auto found = now.find(name);
        if (found == now.end()) {
            ADD_FAILURE() << name << " is gone, and players' files may have it. If it has another name now, they lose "
                          << "what is in it. If nobody needs it any more, take its line out of " << notes();
            continue;
        }
        for (size_t i = 0; i < shape.size(); ++i) {
            if (i < found->second.size() && found->second[i] == shape[i]) continue;
            ADD_FAILURE() << name << " has " << fieldAt(found->second, i) << " where players' files have "
                          << fieldAt(shape, i)
                          << ": they are read by places, so new fields go to the end of FIELDS, and none is taken out "
                          << "or becomes another kind. If it only has a new name, or no player has it yet, correct "
                          << notes();
            break;
        }
    }
    if (HasFailure() || now == stored) return;
    if (std::getenv("HALFBOARD_NEW_FIELDS")) return noteShapes(now);
    ADD_FAILURE() << "There are new fields, and they are where they belong. Note them for the next ones:\n"
                  << "HALFBOARD_NEW_FIELDS=1 " << std::filesystem::read_symlink("/proc/self/exe").string()
                  << " --gtest_filter='StoredFields.*'";
}

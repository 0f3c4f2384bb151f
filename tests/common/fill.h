/*
 * Fills a record by walking its table of fields, and calls itself for nested records. Numbers
 * outside lists are never zero if `next` starts above zero, and texts are never empty, so encoding
 * leaves out none of the fields.
 */
#pragma once

#include <string>
#include <vector>

#include "engine/base/fields.h"

// Fills all fields of a record with different values, including nested records. Lists get two elements. `next` is the
// next number to use.
inline void fill(const engine::RecordType& type, void* record, int& next) {
    for (const engine::Field* field = type.fields; field->name; ++field) {
        switch (field->kind) {
            case engine::Field::Int:
                // Alternates the sign: 1 stores 2, then 2 stores -3.
                field->setNumber(record, next++ % 2 ? next : -next);
                break;
            case engine::Field::Text:
                // Quote, backslash, line break and a character of three bytes exercise the
                // escaping.
                field->valueIn<std::string>(record) = "\"text\\ \xE5\x9B\xBE\n" + std::to_string(next++);
                break;
            case engine::Field::IntList:
                // The zero must survive inside a list.
                field->valueIn<std::vector<int>>(record) = {next++, 0};
                break;
            case engine::Field::TextList:
                field->valueIn<std::vector<std::string>>(record) = {"\"" + std::to_string(next++), ""};
                break;
            case engine::Field::Record:
                fill(field->record(), static_cast<char*>(record) + field->offset, next);
                break;
            case engine::Field::RecordList:
                for (int i = 0; i < 2; ++i)
                    fill(field->record(), field->list->append(static_cast<char*>(record) + field->offset), next);
                break;
        }
    }
}

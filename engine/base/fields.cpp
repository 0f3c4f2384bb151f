/*
 * Maps command ids to message types: each constructed MessageType enters itself, and the static
 * methods look it up.
 */
#include "engine/base/fields.h"

#include <map>

namespace engine {

static std::map<int, const MessageType*>& messageTypesByCommand() {
    // Created on first use, because other source files may register before this file's own statics
    // exist.
    static std::map<int, const MessageType*> all;
    return all;
}

MessageType::MessageType(int command, const RecordType& (*type)(), void* (*make)(), void (*free)(void*))
    : type(type), make(make), free(free) {
    // Keeps only the address, so the object must outlive all lookups. A later one with the same id
    // replaces it.
    messageTypesByCommand()[command] = this;
}

const MessageType* MessageType::find(int command) {
    const auto found = messageTypesByCommand().find(command);
    return found == messageTypesByCommand().end() ? nullptr : found->second;
}

std::vector<int> MessageType::commands() {
    std::vector<int> all;
    for (const auto& [command, entry] : messageTypesByCommand()) all.push_back(command);
    return all;
}

}  // namespace engine

#include "engine/base/fields.h"

#include <map>

namespace engine {

static std::map<int, const Announcement*>& announced() {
    static std::map<int, const Announcement*> all;
    return all;
}

Announcement::Announcement(int command, const RecordType& (*type)(), void* (*make)(), void (*free)(void*))
    : type(type), make(make), free(free) {
    announced()[command] = this;
}

const Announcement* Announcement::find(int command) {
    const auto found = announced().find(command);
    return found == announced().end() ? nullptr : found->second;
}

std::vector<int> Announcement::commands() {
    std::vector<int> all;
    for (const auto& [command, entry] : announced()) all.push_back(command);
    return all;
}

}  // namespace engine

#include "client/resources/script_source.h"

#include <algorithm>

#include "engine/files/files.h"

using engine::Files;

std::optional<std::string> ScriptSource::load(const std::string& module) {
    std::string path = module;
    std::ranges::replace(path, '.', '/');
    return Files::read(Files::contentFolder() + "/scripts/" + path + ".lua");
}

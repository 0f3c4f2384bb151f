#include "engine/files/assets.h"

#include <algorithm>
#include <utility>

#include "engine/files/archive.h"
#include "engine/files/files.h"

namespace engine {

static Assets::Source& source() {
    static Assets::Source one;
    return one;
}

static std::optional<std::vector<std::shared_ptr<Archive>>> archivesOf(const std::string& path) {
    return source() ? source()(path) : std::nullopt;
}

static std::string fileOf(const std::string& path) {
    return Files::contentFolder() + "/" + path;
}

static std::string nameOf(const std::string& path) {
    return path.substr(path.rfind('/') + 1);
}

void Assets::setSource(Source given) {
    source() = std::move(given);
}

bool Assets::exists(const std::string& path) {
    const auto archives = archivesOf(path);
    return archives ? !archives->empty() && archives->front()->has(nameOf(path)) : Files::exists(fileOf(path));
}

std::optional<std::string> Assets::read(const std::string& path) {
    return reader(path)();
}

std::function<std::optional<std::string>()> Assets::reader(const std::string& path) {
    const auto archives = archivesOf(path);
    if (!archives) return [file = fileOf(path)] { return Files::read(file); };
    if (archives->empty()) return [] { return std::nullopt; };
    return [archive = archives->front(), name = nameOf(path)] { return archive->read(name); };
}

std::vector<std::string> Assets::list(const std::string& folder, std::string_view pattern) {
    const auto archives = archivesOf(folder + "/");
    if (!archives) return Files::list(fileOf(folder), pattern);
    std::vector<std::string> names;
    for (const std::shared_ptr<Archive>& archive : *archives)
        for (const std::string& name : archive->names())
            if (Files::fits(name, pattern)) names.push_back(name);
    std::ranges::sort(names);
    return names;
}

}  // namespace engine

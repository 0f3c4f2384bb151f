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

static std::optional<std::shared_ptr<Archive>> archiveOf(const std::string& path) {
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
    const auto archive = archiveOf(path);
    return archive ? *archive && (*archive)->has(nameOf(path)) : Files::exists(fileOf(path));
}

std::optional<std::string> Assets::read(const std::string& path) {
    return reader(path)();
}

std::function<std::optional<std::string>()> Assets::reader(const std::string& path) {
    auto archive = archiveOf(path);
    if (!archive) return [file = fileOf(path)] { return Files::read(file); };
    if (!*archive) return [] { return std::nullopt; };
    return [archive = std::move(*archive), name = nameOf(path)] { return archive->read(name); };
}

std::vector<std::string> Assets::list(const std::string& folder, std::string_view pattern) {
    const auto archive = archiveOf(folder + "/");
    if (!archive) return Files::list(fileOf(folder), pattern);
    std::vector<std::string> names;
    if (*archive)
        for (const std::string& name : (*archive)->names())
            if (Files::fits(name, pattern)) names.push_back(name);
    std::ranges::sort(names);
    return names;
}

}  // namespace engine

#include "engine/files/assets.h"

#include <algorithm>
#include <utility>

#include "engine/files/archive.h"
#include "engine/files/files.h"

namespace engine {

static Assets::ArchiveFinder& archiveFinder() {
    static Assets::ArchiveFinder finder;
    return finder;
}

static std::optional<std::vector<std::shared_ptr<Archive>>> findArchives(const std::string& path) {
    return archiveFinder() ? archiveFinder()(path) : std::nullopt;
}

static std::string contentPath(const std::string& path) {
    return Files::contentFolder() + "/" + path;
}

static std::string fileName(const std::string& path) {
    return path.substr(path.rfind('/') + 1);
}

void Assets::setArchiveFinder(ArchiveFinder finder) {
    archiveFinder() = std::move(finder);
}

bool Assets::exists(const std::string& path) {
    const auto archives = findArchives(path);
    return archives ? !archives->empty() && archives->front()->has(fileName(path)) : Files::exists(contentPath(path));
}

std::optional<std::string> Assets::read(const std::string& path) {
    return reader(path)();
}

std::function<std::optional<std::string>()> Assets::reader(const std::string& path) {
    const auto archives = findArchives(path);
    if (!archives) return [file = contentPath(path)] { return Files::read(file); };
    if (archives->empty()) return [] { return std::nullopt; };
    return [archive = archives->front(), name = fileName(path)] { return archive->read(name); };
}

std::vector<std::string> Assets::list(const std::string& folder, std::string_view pattern) {
    const auto archives = findArchives(folder + "/");
    if (!archives) return Files::list(contentPath(folder), pattern);
    std::vector<std::string> names;
    for (const std::shared_ptr<Archive>& archive : *archives)
        for (const std::string& name : archive->names())
            if (Files::matchesPattern(name, pattern)) names.push_back(name);
    std::ranges::sort(names);
    return names;
}

}  // namespace engine

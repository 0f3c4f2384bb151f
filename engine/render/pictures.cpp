/*
 * Parses text atlases into maps of pictures and answers lookups by package and name from them.
 * find(), has() and preload() go through pictureAtlasOf(), which reads a package on first use and
 * keeps the result until it is unloaded. Pictures outside atlases take a separate path through
 * fromFile(), which shares a picture for as long as somebody holds it. A third map translates
 * registered ids to addresses with readable names.
 */
#include <map>
#include <sstream>

#include "engine/base/log.h"
#include "engine/files/assets.h"
#include "engine/files/files.h"
#include "engine/render/picture.h"

namespace engine {

namespace {

using PictureAtlas = std::map<std::string, std::shared_ptr<const Picture>, std::less<>>;

std::map<std::string, PictureAtlas, std::less<>>& pictureAtlases() {
    static std::map<std::string, PictureAtlas, std::less<>> all;
    return all;
}

// Returns the pictures of a package, or an empty atlas if it has none.
const PictureAtlas& pictureAtlasOf(std::string_view package) {
    const auto known = pictureAtlases().find(package);
    if (known != pictureAtlases().end()) return known->second;
    // The entry exists before the file is read. A package without an atlas, or with an unsafe
    // name, therefore keeps an empty one and isn't looked for again until it is unloaded.
    PictureAtlas& atlas = pictureAtlases()[std::string(package)];
    const std::string base = "atlas/" + std::string(package);
    const std::optional<std::string> text = Files::isSafeName(package) ? Assets::read(base + ".atlas") : std::nullopt;
    if (!text) return atlas;
    // Pictures with the same page number share one texture, so their page is loaded once.
    std::map<int, std::shared_ptr<Texture>> pages;
    std::istringstream lines(*text);
    for (std::string line; std::getline(lines, line);) {
        if (line.empty() || line[0] == '#') continue;
        std::istringstream cells(line);
        std::string name;
        int page = 0;
        Picture one;
        // For example, "face 2 10 20 64 32 128 64" is a rectangle of 64 by 32 pixels at (10, 20)
        // on page 2, shown at 128 by 64 design units.
        cells >> name >> page >> one.pixels.x >> one.pixels.y >> one.pixels.width >> one.pixels.height >> one.width >>
            one.height;
        if (!cells || one.pixels.width <= 0 || one.pixels.height <= 0) {
            Log::warningOnce("The atlas of " + std::string(package) + " has an invalid line: " + line);
            continue;
        }
        // The borders are optional. If the line ends here, these reads fail and leave zeros, so
        // the result isn't checked.
        cells >> one.left >> one.top >> one.right >> one.bottom;
        std::shared_ptr<Texture>& texture = pages[page];
        if (!texture) {
            // Page 2 of the package "hero" is "atlas/hero_2.page" if that exists, otherwise
            // "atlas/hero_2.png".
            const std::string file = base + "_" + std::to_string(page);
            texture = Texture::fromAssetLazily(file + (Assets::exists(file + ".page") ? ".page" : ".png"));
        }
        one.texture = texture;
        // If a name occurs twice, the later line wins.
        atlas[name] = std::make_shared<const Picture>(std::move(one));
    }
    return atlas;
}

std::map<std::string, std::string, std::less<>>& addressesById() {
    static std::map<std::string, std::string, std::less<>> all;
    return all;
}

}  // namespace

void Pictures::registerId(std::string_view package, std::string_view id, std::string_view name) {
    addressesById()["ui://" + std::string(id)] = "ui://" + std::string(package) + "/" + std::string(name);
}

// The result points into the map or to the caller's own characters, so it must not outlive either.
std::string_view Pictures::resolveAddress(std::string_view address) {
    const auto found = addressesById().find(address);
    return found == addressesById().end() ? address : std::string_view(found->second);
}

void Pictures::preload(std::string_view package, std::string_view beginning) {
    for (const auto& [name, picture] : pictureAtlasOf(package))
        if (name.starts_with(beginning)) picture->texture->preload();
}

// Pictures that are still held elsewhere survive with their textures, but the next find() reads
// the atlas again and makes new ones.
void Pictures::unloadPackage(std::string_view package) {
    const auto found = pictureAtlases().find(package);
    if (found != pictureAtlases().end()) pictureAtlases().erase(found);
}

void Pictures::unloadAll() {
    pictureAtlases().clear();
}

std::shared_ptr<const Picture> Pictures::find(std::string_view package, std::string_view name) {
    const PictureAtlas& atlas = pictureAtlasOf(package);
    const auto found = atlas.find(name);
    if (found != atlas.end()) return found->second;
    Log::warningOnce("There is no picture " + std::string(package) + "/" + std::string(name));
    return nullptr;
}

bool Pictures::has(std::string_view package, std::string_view name) {
    return pictureAtlasOf(package).contains(name);
}

std::shared_ptr<const Picture> Pictures::fromFile(const std::string& path) {
    // Weak pointers let a picture go with its last user. The next call then reads the file again.
    static std::map<std::string, std::weak_ptr<const Picture>> known;
    std::weak_ptr<const Picture>& entry = known[path];
    if (std::shared_ptr<const Picture> picture = entry.lock()) return picture;
    // The path may come from a table or a server, so make sure that it stays inside this folder.
    const std::string file = Files::contentFolder() + "/pictures/" + path + ".png";
    if (path.find("..") != std::string::npos || !Files::exists(file)) {
        Log::warningOnce("There is no picture file " + path);
        return nullptr;
    }
    const std::shared_ptr<Texture> texture = Texture::fromFile(file);
    if (!texture) return nullptr;
    Picture picture;
    picture.texture = texture;
    // One pixel counts as one design unit here, because there is no atlas line to give another
    // size.
    picture.width = static_cast<float>(texture->width());
    picture.height = static_cast<float>(texture->height());
    picture.pixels = {0, 0, picture.width, picture.height};
    const auto made = std::make_shared<const Picture>(std::move(picture));
    entry = made;
    return made;
}

}  // namespace engine

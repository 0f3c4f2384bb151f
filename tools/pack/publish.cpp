// publish <packed content> <folder of keys> <packaged> <version> [<address>]: makes, out of what `pack` made, an update
// for the app in the players' hands, in <packaged>/served, which the resource server serves. The address is where
// players ask for updates, "https://example.org/res/": it knows the last version that they have. With --anyway parts
// may be gone that the app looks for.
//
// publish --app <packed content> <folder of keys> <packaged>: makes that app's own content, in <packaged>/app: tables,
// texts and effects as files, the rest in bundles.
#include <algorithm>
#include <charconv>
#include <cstdio>
#include <filesystem>
#include <map>
#include <pugixml.hpp>
#include <set>
#include <sstream>
#include <stdexcept>

#include "client/core/game_config.h"
#include "common/bundles.h"
#include "engine/base/hash.h"
#include "engine/base/json.h"
#include "engine/files/archive.h"
#include "engine/files/files.h"
#include "engine/files/signature.h"
#include "engine/files/signed_text.h"
#include "engine/script/script.h"
#include "tools/pack/bound_parts.h"
#include "tools/pack/published.h"

namespace fs = std::filesystem;
using engine::Archive;
using engine::Files;
using engine::Json;

namespace {

std::string read(const fs::path& file) {
    const auto bytes = Files::read(file);
    return bytes ? *bytes : throw std::runtime_error(file.string() + " is missing");
}

void write(const fs::path& file, std::string_view bytes) {
    fs::create_directories(file.parent_path());
    if (!Files::write(file, bytes)) throw std::runtime_error("can't write " + file.string());
}

// Each byte below 16 has a single digit.
std::string shortMd5(std::string_view bytes) {
    const std::string whole = engine::md5(bytes);
    std::string text;
    for (size_t i = 0; i < whole.size(); i += 2) text += whole[i] == '0' ? whole.substr(i + 1, 1) : whole.substr(i, 2);
    return text;
}

struct Keys {
    explicit Keys(const fs::path& folder)
        : signing(read(folder / "signing.pem")),
          cipher(read(folder / "cipher_key")),
          publishing(read(folder / "publishing.pem")),
          believed(read(folder / "publishing_key")) {}
    std::string signing, cipher, publishing, believed;
    std::string sealed(const fs::path& folder, const std::string& asset) const {
        const std::string script = fs::path(asset).lexically_relative("scripts").replace_extension().generic_string();
        return engine::SignedText::make(Bundles::scriptHead(script) + read(folder / asset), cipher, signing);
    }
};

struct Content {
    std::map<std::string, std::vector<Archive::Entry>> bundles;  // by key
    std::map<std::string, std::string> patches;                  // by module
    std::vector<std::string> builtIn;
};

bool isPacked(const std::string& asset) {
    return asset.ends_with(".page") || asset.ends_with(".wav");
}

void checkScript(const fs::path& folder, const std::string& asset) {
    engine::Script::check(read(folder / asset), asset);
    const std::string place = fs::path(asset).parent_path().generic_string();
    if (asset.starts_with("scripts/luaHotfix/") && place != "scripts/luaHotfix/ui" &&
        place != "scripts/luaHotfix/controler")
        throw std::runtime_error(asset + ": the game looks for patches in luaHotfix/ui/ and luaHotfix/controler/ only");
}

void checkXml(const fs::path& folder, const std::string& asset) {
    const std::string text = read(folder / asset);
    const pugi::xml_parse_result result = pugi::xml_document().load_string(text.c_str());
    if (result) return;
    const auto line = std::count(text.begin(), text.begin() + result.offset, '\n') + 1;
    throw std::runtime_error(asset + ":" + std::to_string(line) + ": " + result.description());
}

Content gather(const fs::path& folder, const Keys& keys) {
    if (!fs::exists(folder)) throw std::runtime_error(folder.string() + " is missing: `ninja content` makes it");
    std::vector<std::string> assets;
    for (const fs::directory_entry& entry : fs::recursive_directory_iterator(folder))
        if (entry.is_regular_file()) assets.push_back(entry.path().lexically_relative(folder).generic_string());
    std::ranges::sort(assets);  // the same content makes the same bundles
    Content content;
    for (const std::string& asset : assets) {
        const fs::path path(asset);
        if (asset.starts_with('.') || path.filename().string().starts_with('.')) continue;
        if (asset.starts_with("scripts/")) checkScript(folder, asset);
        if (asset.ends_with(".xml")) checkXml(folder, asset);
        const std::string bundle = Bundles::holding(asset);
        if (bundle.empty()) {
            content.builtIn.push_back(asset);
        } else if (asset.starts_with("scripts/luaHotfix/")) {
            content.patches[path.lexically_relative("scripts").replace_extension().generic_string()] =
                keys.sealed(folder, asset);
        } else if (asset.starts_with("scripts/")) {
            content.bundles[Bundles::key(bundle)].push_back(
                {path.stem().string() + ".bytes", keys.sealed(folder, asset), false});
        } else {
            content.bundles[Bundles::key(bundle)].push_back(
                {path.filename().string(), read(folder / asset), !isPacked(asset)});
        }
    }
    return content;
}

// Writes the bundles and returns their list.
std::string writeBundles(const Content& content, const fs::path& folder) {
    Json list = Json::object();
    for (const auto& [key, entries] : content.bundles) {
        fs::create_directories((folder / key).parent_path());
        Archive::write(folder / key, entries);
        const std::string bytes = read(folder / key);
        Json about = Json::object();
        about.set("md5", shortMd5(bytes));
        about.set("crc", "0");
        about.set("hash", "");
        about.set("size", static_cast<int>(bytes.size()));
        list.set(key, std::move(about));
    }
    return list.dump();
}

// Returns the name of the archive that holds their list.
std::string writePatches(const Content& content, int version, const fs::path& folder) {
    Json list = Json::object();
    for (const auto& [module, bytes] : content.patches) {
        const std::string md5 = engine::md5(bytes);
        write(folder / (module + "_" + md5 + "_.bytes"), bytes);
        Json about = Json::object();
        about.set("h", md5);
        about.set("t", 2);
        list.set(module, std::move(about));
    }
    fs::create_directories(folder);
    const fs::path made = folder / "list.zip";
    Archive::write(made, {{"vtq_patch.txt", list.dump()}});
    const std::string name = "patches_" + std::to_string(version) + "_" + engine::md5(read(made)) + "_.zip";
    fs::rename(made, folder / name);
    return name;
}

// Players who have a version never take it again, nor a lower one.
int newVersion(const std::string& text, int last) {
    int version = 0;
    const auto read = std::from_chars(text.data(), text.data() + text.size(), version);
    const std::string next = "; take " + std::to_string(last + 1);
    if (read.ec != std::errc() || read.ptr != text.data() + text.size())
        throw std::runtime_error(text + " is no version: it is a number up to 2147483647" + next);
    if (version <= last)
        throw std::runtime_error("the version must be higher than the last one, " + std::to_string(last) + next);
    // Behind the highest number nothing could follow.
    constexpr int farthest = 10'000;
    if (version - last > farthest)
        throw std::runtime_error(text + " is too far from the last version, " + std::to_string(last) + next);
    return version;
}

// A line for each part that the app's classes look for in the layouts, and for each picture.
std::set<std::string> partsOf(const Content& content) {
    std::set<std::string> parts;
    for (const auto& [key, entries] : content.bundles)
        for (const Archive::Entry& entry : entries) {
            if (key.starts_with("UIRes/") && entry.name.ends_with(".xml"))
                for (const std::string& part : boundParts(entry.bytes))
                    parts.insert(key + " " + entry.name + ": " + part);
            if (!entry.name.ends_with(".atlas")) continue;
            std::istringstream lines(entry.bytes);
            for (std::string line; std::getline(lines, line);)
                if (!line.starts_with('#')) parts.insert(key + ": " + line.substr(0, line.find(' ')));
        }
    return parts;
}

void checkParts(const Content& content, const std::string& needed) {
    const std::set<std::string> parts = partsOf(content);
    std::string missing;
    int count = 0;
    constexpr int most = 10;
    std::istringstream lines(needed);
    for (std::string line; std::getline(lines, line);)
        if (!parts.contains(line) && ++count <= most) missing += "\n  " + line;
    if (count > most) missing += "\n  and " + std::to_string(count - most) + " more";
    if (count > 0)
        throw std::runtime_error(
            "parts of layouts or pictures that the app looks for are gone. Put them back, or add "
            "--anyway when you know that nobody uses them:" +
            missing);
}

// "{server}" stands for the address at which players ask. `list` is that of the bundles.
void announce(int version, const std::string& list, const std::string& patches, int highest, const Keys& keys,
              const fs::path& own) {
    const std::string address = "{server}" + Published::place(),
                      bundles = address + "bundles/" + std::to_string(version) + "/";
    Json file = Json::object();
    file.set("TargetVersion", version);
    file.set("ABFolderPath", bundles);
    file.set("ABMatchFilePath", bundles + "AB_matching.txt");
    file.set("ABMatchFileSignature", engine::Signature::make(list, keys.publishing));
    file.set("FixPath", address + "patches/");
    file.set("FixPatch", patches);
    file.set("Policy", GameConfig::BaseGameVersion);
    // Clients believe what is signed; what stands around it is for people and for the next update.
    const std::string text = Published::place() + "\n" + file.dump();
    file.set("Highest", highest);
    file.set("Signed", engine::toBase64(text));
    file.set("Signature", engine::Signature::make(text, keys.publishing));
    write(own / "channel.txt", file.dump());
}

// What was changed and stays behind, since updates don't bring it.
void tellOthers(const Content& content, const fs::path& from, const fs::path& app) {
    std::string tables, rest;
    for (const std::string& asset : content.builtIn) {
        if (Files::read(app / asset) == Files::read(from / asset)) continue;
        const bool isTable = asset.ends_with("_mobile.csv");
        (isTable ? tables : rest) += " " + asset;
    }
    if (!tables.empty()) std::printf("not in it, since players get them from the game server:%s\n", tables.c_str());
    if (!rest.empty()) std::printf("not in it, since they come with a new app:%s\n", rest.c_str());
}

// How much a player fetches who has the last version.
struct Difference {
    int bundles = 0;
    double megabytes = 0;
};
Difference difference(const std::string& list, const std::string& last) {
    std::string fault;
    const Json now = Json::parse(list, fault), before = Json::parse(last, fault);
    Difference all;
    for (const auto& [name, about] : now.members()) {
        const Json* known = before.find(name);
        if (known && known->dump() == about.dump()) continue;
        ++all.bundles;
        all.megabytes += about.find("size")->toInt().value_or(0) / 1e6;
    }
    return all;
}

void makeApp(const fs::path& from, const Keys& keys, const fs::path& out) {
    const fs::path own = out / "served" / Published::place();
    int highest = GameConfig::BaseGameVersion;
    if (fs::exists(own / "channel.txt")) highest = Published::in(out / "served", keys.believed).highest;
    const Content content = gather(from, keys);
    if (fs::exists(own / "bundles"))
        std::fprintf(stderr, "This is a new app: the updates up to %d in %s are taken back\n", highest, own.c_str());
    fs::remove_all(out / "app");
    fs::remove_all(own);  // other apps keep theirs
    const std::string list = writeBundles(content, out / "app/AssetBundle");
    for (const std::string& asset : content.builtIn) write(out / "app" / asset, read(from / asset));
    std::string parts;
    for (const std::string& part : partsOf(content)) parts += part + "\n";
    write(own / Published::ownBundles, list);
    write(own / Published::ownParts, parts);
    // Every app brings its own bundles along, so it has none to fetch.
    announce(GameConfig::BaseGameVersion, "", writePatches(content, GameConfig::BaseGameVersion, own / "patches"),
             highest, keys, own);
    write(out / "app" / Published::ownBundles, list);
}

void makeUpdate(const fs::path& from, const Keys& keys, const fs::path& out, const std::string& number,
                const std::string& address, bool anyway) {
    const fs::path own = out / "served" / Published::place();
    const Published here = Published::in(out / "served", keys.believed);
    Published last = address.empty() ? here : Published::at(address, keys.believed);
    if (!here.isOurs || !last.isOurs)
        throw std::runtime_error(
            "what players have was signed with other keys, so they wouldn't take this update. Name "
            "the folder of keys that their app was built with");
    const int version = newVersion(number, std::max(here.highest, last.highest));
    if (last.parts.empty()) last = here;
    if (last.parts.empty())
        throw std::runtime_error("the app that players have isn't known in " + own.string() +
                                 ": `ninja packaged` makes it");
    const Content content = gather(from, keys);
    if (!anyway) checkParts(content, last.parts);

    const fs::path bundles = own / "bundles" / std::to_string(version);
    const std::string list = writeBundles(content, bundles), patches = writePatches(content, version, own / "patches");
    const Difference changed = difference(list, last.bundles);
    const bool otherPatches = Published::hashIn(patches) != last.patches;
    tellOthers(content, from, out / "app");
    if (changed.bundles == 0 && !otherPatches) {
        fs::remove_all(bundles);
        std::error_code isNotEmpty;
        fs::remove(bundles.parent_path(), isNotEmpty);
        fs::remove(own / "patches" / patches);
        throw std::runtime_error(
            "nothing differs from what players have. `ninja content` takes in what was changed in "
            "content/; an app that was made since has it already");
    }
    write(bundles / "AB_matching.txt", list);
    announce(version, list, patches, version, keys, own);
    std::printf("version %d: players fetch %d bundles (%.1f MB)%s\n", version, changed.bundles, changed.megabytes,
                otherPatches ? " and patches" : "");
    if (!address.empty() && Published::at(address, keys.believed).version != version)
        std::printf("they get it once %s is copied to %s\n", (out / "served").c_str(), address.c_str());
}

}  // namespace

int main(int count, char** arguments) {
    std::vector<std::string> given(arguments + 1, arguments + count);
    const bool anyway = std::erase(given, "--anyway") > 0, isApp = std::erase(given, "--app") > 0;
    if (isApp ? given.size() != 3 : given.size() != 4 && given.size() != 5) {
        std::fprintf(stderr,
                     "usage: publish <packed content> <folder of keys> <packaged> <version> [<address>] [--anyway]\n"
                     "       publish --app <packed content> <folder of keys> <packaged>\n");
        return 2;
    }
    try {
        const Keys keys(given[1]);
        std::string address = given.size() > 4 ? given[4] : "";
        if (!address.empty() && !address.ends_with('/')) address += '/';
        if (isApp)
            makeApp(given[0], keys, given[2]);
        else
            makeUpdate(given[0], keys, given[2], given[3], address, anyway);
    } catch (const std::exception& fault) {
        std::fprintf(stderr, "%s\n", fault.what());
        return 1;
    }
    return 0;
}

// publish <packed content> <folder of keys> <output folder> [version]: makes what players get out of what `pack` made.
// <output>/app is the content of the installed app: tables, texts and effects as files, the rest in bundles.
// <output>/served is what the resource server serves: the version, the bundles and the script patches. With a version
// only that is made: it is what an app in the players' hands updates to.
#include <algorithm>
#include <charconv>
#include <cstdio>
#include <filesystem>
#include <map>
#include <stdexcept>

#include "client/core/game_config.h"
#include "common/bundles.h"
#include "engine/base/hash.h"
#include "engine/base/json.h"
#include "engine/device/device.h"
#include "engine/files/archive.h"
#include "engine/files/files.h"
#include "engine/files/signed_text.h"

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
    std::string signing, cipher;
    int version;
    std::string sealed(const fs::path& folder, const std::string& asset) const {
        const std::string script = fs::path(asset).lexically_relative("scripts").replace_extension().generic_string();
        return engine::SignedText::make(Bundles::scriptHead(script, version) + read(folder / asset), cipher, signing);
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

Content gather(const fs::path& folder, const Keys& keys) {
    std::vector<std::string> assets;
    for (const fs::directory_entry& entry : fs::recursive_directory_iterator(folder))
        if (entry.is_regular_file()) assets.push_back(entry.path().lexically_relative(folder).generic_string());
    std::ranges::sort(assets);  // the same content makes the same bundles
    Content content;
    for (const std::string& asset : assets) {
        const fs::path path(asset);
        if (asset.starts_with('.') || path.filename().string().starts_with('.')) continue;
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

// Each channel and each app has its own, so that none finds another's files under its numbers.
std::string place() {
    return "HotUpdate/" + GameConfig::Channel_Name + "/" + engine::Device::appVersion() + "/android/";
}

// Players who have a version never take it again, nor a lower one.
int newVersion(const std::string& text, const fs::path& served) {
    int version = 0;
    const auto read = std::from_chars(text.data(), text.data() + text.size(), version);
    if (read.ec != std::errc() || read.ptr != text.data() + text.size())
        throw std::runtime_error(text + " is no version: it is a number up to 2147483647");
    std::string fault;
    const Json last = Json::parse(Files::read(served / place() / "channel.txt").value_or("{}"), fault);
    const Json* number = last.find("TargetVersion");
    const int before = number ? number->toInt().value_or(0) : GameConfig::BaseGameVersion;
    if (version <= before)
        throw std::runtime_error("the version must be higher than the last one, " + std::to_string(before));
    return version;
}

// "{server}" stands for the address of the resource server, which fills it in.
void serve(const Content& content, int version, const fs::path& folder) {
    const std::string bundles = "bundles/" + std::to_string(version) + "/", address = "{server}" + place();
    const fs::path own = folder / place();
    // Every app brings its own bundles along.
    if (version > GameConfig::BaseGameVersion)
        write(own / bundles / "AB_matching.txt", writeBundles(content, own / bundles));
    Json file = Json::object();
    file.set("TargetVersion", version);
    file.set("ABFolderPath", address + bundles);
    file.set("ABMatchFilePath", address + bundles + "AB_matching.txt");
    file.set("FixPath", address + "patches/");
    file.set("FixPatch", writePatches(content, version, own / "patches"));
    file.set("Policy", GameConfig::BaseGameVersion);
    write(own / "channel.txt", file.dump());
}

void install(const Content& content, const fs::path& from, const fs::path& folder) {
    for (const std::string& asset : content.builtIn) write(folder / asset, read(from / asset));
    write(folder / "AB_matching.txt", writeBundles(content, folder / "AssetBundle"));
}

}  // namespace

int main(int count, char** arguments) {
    if (count != 4 && count != 5) {
        std::fprintf(stderr, "usage: publish <packed content> <folder of keys> <output folder> [version]\n");
        return 2;
    }
    const fs::path from = arguments[1], keys = arguments[2], out = arguments[3];
    try {
        const int version =
            count == 5 ? newVersion(arguments[4], out / "served") : static_cast<int>(GameConfig::BaseGameVersion);
        const Content content = gather(from, {read(keys / "signing.pem"), read(keys / "cipher_key"), version});
        if (count == 4) {
            fs::remove_all(out / "app");
            fs::remove_all(out / "served" / place());  // older apps keep theirs
            install(content, from, out / "app");
        }
        serve(content, version, out / "served");
    } catch (const std::exception& fault) {
        std::fprintf(stderr, "%s\n", fault.what());
        return 1;
    }
    return 0;
}

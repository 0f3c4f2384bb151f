// publish <packed content> <folder of keys> <output folder> [version]: makes what players get out of what `pack` made.
// <output>/app is the content of the installed app: tables, texts and effects as files, the rest in bundles.
// <output>/served is what the resource server serves: the version, the bundles and the script patches. With a version
// only that is made: it is what an app in the players' hands updates to.
#include <algorithm>
#include <cstdio>
#include <cstdlib>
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
    std::string sealed(const std::string& text) const { return engine::SignedText::make(text, cipher, signing); }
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
        if (entry.is_regular_file()) assets.push_back(fs::relative(entry.path(), folder).generic_string());
    std::ranges::sort(assets);  // the same content makes the same bundles
    Content content;
    for (const std::string& asset : assets) {
        if (asset.starts_with('.')) continue;
        const fs::path path(asset);
        const std::string bundle = Bundles::holding(asset);
        if (bundle.empty()) {
            content.builtIn.push_back(asset);
        } else if (asset.starts_with("scripts/luaHotfix/")) {
            content.patches[path.lexically_relative("scripts").replace_extension().generic_string()] =
                keys.sealed(read(folder / asset));
        } else if (asset.starts_with("scripts/")) {
            content.bundles[Bundles::key(bundle)].push_back(
                {path.stem().string() + ".bytes", keys.sealed(read(folder / asset)), false});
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

// "{server}" stands for the address of the resource server, which fills it in.
void serve(const Content& content, int version, const fs::path& folder) {
    const std::string number = std::to_string(version);
    // Every app brings its own bundles along.
    if (version > GameConfig::BaseGameVersion)
        write(folder / "bundles" / number / "AB_matching.txt", writeBundles(content, folder / "bundles" / number));
    Json file = Json::object();
    file.set("TargetVersion", version);
    file.set("ABFolderPath", "{server}bundles/" + number + "/");
    file.set("ABMatchFilePath", "{server}bundles/" + number + "/AB_matching.txt");
    file.set("FixPath", "{server}patches/");
    file.set("FixPatch", writePatches(content, version, folder / "patches"));
    file.set("Policy", GameConfig::BaseGameVersion);
    write(folder / "HotUpdate" / GameConfig::Channel_Name / engine::Device::appVersion() / "android/channel.txt",
          file.dump());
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
        const Content content = gather(from, {read(keys / "signing.pem"), read(keys / "cipher_key")});
        if (count == 5) {
            serve(content, std::atoi(arguments[4]), out / "served");
        } else {
            fs::remove_all(out);
            install(content, from, out / "app");
            serve(content, GameConfig::BaseGameVersion, out / "served");
        }
    } catch (const std::exception& fault) {
        std::fprintf(stderr, "%s\n", fault.what());
        return 1;
    }
    return 0;
}

// publish <packed content> <folder of keys> <output folder>: makes what players get out of what `pack` made.
// <output>/app is the content of the installed app: tables, texts and effects as files, the rest in bundles.
// <output>/served is what the resource server serves: the version, the bundles and the script patches.
//
// publish ... <version> [<address>] makes only that: it is what an app in the players' hands updates to. The address is
// where players ask for updates, "https://example.org/res/": it knows the last version that they have. With --anyway
// layouts may lack what the app needs.
#include <algorithm>
#include <charconv>
#include <chrono>
#include <cstdio>
#include <filesystem>
#include <map>
#include <set>
#include <stdexcept>

#include "client/core/game_config.h"
#include "common/bundles.h"
#include "engine/base/hash.h"
#include "engine/base/json.h"
#include "engine/base/loop.h"
#include "engine/device/device.h"
#include "engine/files/archive.h"
#include "engine/files/files.h"
#include "engine/files/signature.h"
#include "engine/files/signed_text.h"
#include "engine/http/http_client.h"
#include "tools/pack/bound_parts.h"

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
    std::string signing, cipher, publishing;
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

int versionIn(const std::string& file) {
    std::string fault;
    const Json last = Json::parse(file, fault);
    const Json* number = last.find("TargetVersion");
    return number ? number->toInt().value_or(0) : 0;
}

int versionAt(const std::string& address) {
    using namespace std::chrono;
    const std::string file = address + (address.ends_with('/') ? "" : "/") + place() + "channel.txt";
    const auto request = engine::HttpRequest::get(file);
    const auto patience = steady_clock::now() + seconds(30);
    while (request->state() == engine::HttpRequest::State::Running && steady_clock::now() < patience) {
        engine::HttpRequest::waitForAny(100);
        engine::Loop::at(engine::Phase::Requests).raise();  // it takes note of what has ended
    }
    constexpr int notFound = 404;  // nothing is published for this app yet
    if (request->status() == notFound) {
        std::fprintf(stderr, "nothing is published at %s yet\n", file.c_str());
        return 0;
    }
    if (request->state() != engine::HttpRequest::State::Done)
        throw std::runtime_error("the last version can't be asked for at " + file + ": " + request->error());
    const int version = versionIn(request->body());
    if (version == 0) throw std::runtime_error("there is no version file at " + file);
    return version;
}

// Players who have a version never take it again, nor a lower one.
int newVersion(const std::string& text, const fs::path& served, const std::string& address) {
    int version = 0;
    const auto read = std::from_chars(text.data(), text.data() + text.size(), version);
    if (read.ec != std::errc() || read.ptr != text.data() + text.size())
        throw std::runtime_error(text + " is no version: it is a number up to 2147483647");
    const int here = versionIn(Files::read(served / place() / "channel.txt").value_or("{}"));
    const int before =
        std::max({static_cast<int>(GameConfig::BaseGameVersion), here, address.empty() ? 0 : versionAt(address)});
    if (version <= before)
        throw std::runtime_error("the version must be higher than the last one, " + std::to_string(before));
    // Behind the highest number nothing could follow.
    constexpr int farthest = 10'000;
    if (version - before > farthest)
        throw std::runtime_error("that is too far from the last version, " + std::to_string(before));
    return version;
}

// Apps out there have classes that look for certain parts in their layouts.
void checkLayouts(const Content& content, const fs::path& app) {
    std::string missing;
    const auto bundles = fs::directory_iterator(app / "AssetBundle/UIRes");
    for (const fs::directory_entry& bundle : bundles) {
        std::string fault;
        const auto archive = Archive::open(bundle.path(), fault);
        if (!archive) throw std::runtime_error(bundle.path().string() + ": " + fault);
        const std::string key = "UIRes/" + bundle.path().filename().string();
        const auto next = content.bundles.find(key);
        for (const std::string& name : archive->names()) {
            if (!name.ends_with(".xml")) continue;
            std::set<std::string> parts = boundParts(archive->read(name).value_or(""));
            if (next != content.bundles.end())
                for (const Archive::Entry& entry : next->second)
                    if (entry.name == name)
                        for (const std::string& part : boundParts(entry.bytes)) parts.erase(part);
            for (const std::string& part : parts) missing += "\n  " + key + " " + name + ": " + part;
        }
    }
    if (!missing.empty()) throw std::runtime_error("these layouts lack what the app looks for in them:" + missing);
}

// "{server}" stands for the address at which players ask.
void serve(const Content& content, const Keys& keys, int version, const fs::path& folder) {
    const std::string bundles = "bundles/" + std::to_string(version) + "/", address = "{server}" + place();
    const fs::path own = folder / place();
    // Every app brings its own bundles along.
    const std::string list = version > GameConfig::BaseGameVersion ? writeBundles(content, own / bundles) : "";
    if (!list.empty()) write(own / bundles / "AB_matching.txt", list);
    Json file = Json::object();
    file.set("TargetVersion", version);
    file.set("ABFolderPath", address + bundles);
    file.set("ABMatchFilePath", address + bundles + "AB_matching.txt");
    file.set("ABMatchFileSignature", engine::Signature::make(list, keys.publishing));
    file.set("FixPath", address + "patches/");
    file.set("FixPatch", writePatches(content, version, own / "patches"));
    file.set("Policy", GameConfig::BaseGameVersion);
    // Clients believe what is signed; what stands around it is for people.
    const std::string text = place() + "\n" + file.dump();
    file.set("Signed", engine::toBase64(text));
    file.set("Signature", engine::Signature::make(text, keys.publishing));
    write(own / "channel.txt", file.dump());
}

void install(const Content& content, const fs::path& from, const fs::path& folder) {
    for (const std::string& asset : content.builtIn) write(folder / asset, read(from / asset));
    write(folder / "AB_matching.txt", writeBundles(content, folder / "AssetBundle"));
}

}  // namespace

int main(int count, char** arguments) {
    std::vector<std::string> given(arguments + 1, arguments + count);
    const bool anyway = std::erase(given, "--anyway") > 0;
    if (given.size() < 3 || given.size() > 5) {
        std::fprintf(stderr,
                     "usage: publish <packed content> <folder of keys> <output folder> [<version> [<address>]] "
                     "[--anyway]\n");
        return 2;
    }
    const fs::path from = given[0], folder = given[1], out = given[2];
    const bool isUpdate = given.size() > 3;
    try {
        const Keys keys{read(folder / "signing.pem"), read(folder / "cipher_key"), read(folder / "publishing.pem")};
        const int version = isUpdate ? newVersion(given[3], out / "served", given.size() > 4 ? given[4] : "")
                                     : static_cast<int>(GameConfig::BaseGameVersion);
        const Content content = gather(from, keys);
        if (isUpdate && !anyway) checkLayouts(content, out / "app");
        if (!isUpdate) {
            fs::remove_all(out / "app");
            fs::remove_all(out / "served" / place());  // older apps keep theirs
            install(content, from, out / "app");
        }
        serve(content, keys, version, out / "served");
    } catch (const std::exception& fault) {
        std::fprintf(stderr, "%s\n", fault.what());
        return 1;
    }
    return 0;
}

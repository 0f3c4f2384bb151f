// publish <packed content> <folder of keys> <packaged> <version> [<address>]: makes an update for installed apps from
// the output of `pack`. It is written to <packaged>/served, the folder that the resource server serves. <address> is
// the resource server's URL, such as "https://example.org/res/", to learn which version players have now. --anyway
// allows updates that lack parts of layouts or pictures that the app needs.
//
// publish --app <packed content> <folder of keys> <packaged>: makes the content of a new app, in <packaged>/app.
// Tables, texts and effects are plain files, the rest is in bundles.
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
#include "tools/pack/published.h"
#include "tools/pack/required_parts.h"

namespace fs = std::filesystem;
using engine::Archive;
using engine::Files;
using engine::Json;

namespace {

// A file that can't be read ends the whole run through the exception that main() prints, so
// callers need no checks of their own.
std::string readFile(const fs::path& file) {
    const auto bytes = Files::read(file);
    return bytes ? *bytes : throw std::runtime_error(file.string() + " is missing");
}

void writeFile(const fs::path& file, std::string_view bytes) {
    fs::create_directories(file.parent_path());
    if (!Files::write(file, bytes)) throw std::runtime_error("can't write " + file.string());
}

// Returns the MD5 as the client writes it: a byte below 16 has one digit.
std::string shortMd5(std::string_view bytes) {
    // Works on the hexadecimal text, two digits at a time, and drops a leading zero from each
    // pair: 0a1b00 becomes a1b0.
    const std::string whole = engine::md5(bytes);
    std::string text;
    for (size_t i = 0; i < whole.size(); i += 2) text += whole[i] == '0' ? whole.substr(i + 1, 1) : whole.substr(i, 2);
    return text;
}

// All four keys are read at construction, so a missing one stops the program before it writes or
// deletes output. `signing` and `cipher` are for scripts, `publishing` signs the channel file and
// the list of bundles, and `publicKey` checks what was published earlier.
struct Keys {
    explicit Keys(const fs::path& folder)
        : signing(readFile(folder / "signing.pem")),
          cipher(readFile(folder / "cipher_key")),
          publishing(readFile(folder / "publishing.pem")),
          publicKey(readFile(folder / "publishing_key")) {}
    std::string signing, cipher, publishing, publicKey;
    // The script is identified by its path without the first folder and the extension:
    // scripts/luaHotfix/ui/Shop.lua gives luaHotfix/ui/Shop. The head made from that path is
    // signed together with the source, so the text must be made again if a script moves.
    std::string signScript(const fs::path& folder, const std::string& asset) const {
        const std::string script = fs::path(asset).lexically_relative("scripts").replace_extension().generic_string();
        return engine::SignedText::make(Bundles::scriptHead(script) + readFile(folder / asset), cipher, signing);
    }
};

// The checked input, sorted by the way it reaches players: bundles and patches can be sent in an
// update, while `builtIn` has the paths of files that only makeApp() copies. The maps keep their
// keys in order, which keeps the lists made from them stable.
struct Content {
    std::map<std::string, std::vector<Archive::Entry>> bundles;  // by key
    std::map<std::string, std::string> patches;                  // by module
    std::vector<std::string> builtIn;
};

// Pages are already compressed with LZ4 by savePage(), so compressing them again would gain next
// to nothing.
bool isStoredUncompressed(const std::string& asset) {
    return asset.ends_with(".page") || asset.ends_with(".wav");
}

// The parent folder must match exactly, so a patch directly in luaHotfix/ or in a subfolder such
// as luaHotfix/ui/shop/ is refused too. Without this check it would be published and have no
// effect.
void checkScript(const fs::path& folder, const std::string& asset) {
    engine::Script::check(readFile(folder / asset), asset);
    const std::string place = fs::path(asset).parent_path().generic_string();
    if (asset.starts_with("scripts/luaHotfix/") && place != "scripts/luaHotfix/ui" &&
        place != "scripts/luaHotfix/controler")
        throw std::runtime_error(asset + ": the game looks for patches in luaHotfix/ui/ and luaHotfix/controler/ only");
}

void checkXml(const fs::path& folder, const std::string& asset) {
    const std::string text = readFile(folder / asset);
    const pugi::xml_parse_result result = pugi::xml_document().load_string(text.c_str());
    if (result) return;
    const auto line = std::count(text.begin(), text.begin() + result.offset, '\n') + 1;
    throw std::runtime_error(asset + ":" + std::to_string(line) + ": " + result.description());
}

// Reads, checks and signs everything in memory without writing. Callers run it before they delete
// or write content, so a faulty file leaves the earlier output as it was.
Content collectContent(const fs::path& folder, const Keys& keys) {
    if (!fs::exists(folder))
        throw std::runtime_error(folder.string() + " is missing. To create it, run `ninja content`");
    std::vector<std::string> assets;
    for (const fs::directory_entry& entry : fs::recursive_directory_iterator(folder))
        if (entry.is_regular_file()) assets.push_back(entry.path().lexically_relative(folder).generic_string());
    std::ranges::sort(assets);  // so that the same content always makes the same bundles
    Content content;
    for (const std::string& asset : assets) {
        const fs::path path(asset);
        // Skips the working folders of `pack`, .made and .drawn, as their paths begin with a dot,
        // and also hidden files within other folders.
        if (asset.starts_with('.') || path.filename().string().starts_with('.')) continue;
        if (asset.starts_with("scripts/")) checkScript(folder, asset);
        if (asset.ends_with(".xml")) checkXml(folder, asset);
        // An empty name means that no bundle holds the asset, so it becomes a plain file of the
        // app. This is tested first; patches come next, because their paths also begin with
        // scripts/ and the last script branch would put them in a bundle.
        const std::string bundle = Bundles::holding(asset);
        if (bundle.empty()) {
            content.builtIn.push_back(asset);
        } else if (asset.starts_with("scripts/luaHotfix/")) {
            content.patches[path.lexically_relative("scripts").replace_extension().generic_string()] =
                keys.signScript(folder, asset);
        } else if (asset.starts_with("scripts/")) {
            // The entry keeps only the stem of the name: Shop.lua becomes Shop.bytes. The last
            // value is false, so that the signed text is stored without compression.
            content.bundles[Bundles::key(bundle)].push_back(
                {path.stem().string() + ".bytes", keys.signScript(folder, asset), false});
        } else {
            content.bundles[Bundles::key(bundle)].push_back(
                {path.filename().string(), readFile(folder / asset), !isStoredUncompressed(asset)});
        }
    }
    return content;
}

// Returns the JSON list of the bundles.
std::string writeBundles(const Content& content, const fs::path& folder) {
    Json list = Json::object();
    for (const auto& [key, entries] : content.bundles) {
        // A key can contain folders, as those that begin with UIRes/ do, so the parent must exist
        // before the archive is written.
        fs::create_directories((folder / key).parent_path());
        Archive::write(folder / key, entries);
        // The file is read back so that the MD5 and the size describe exactly the bytes that will
        // be downloaded.
        const std::string bytes = readFile(folder / key);
        Json entry = Json::object();
        entry.set("md5", shortMd5(bytes));
        // These two fields are the same for all bundles, so difference() can tell a changed bundle
        // only by its MD5 and size.
        entry.set("crc", "0");
        entry.set("hash", "");
        entry.set("size", static_cast<int>(bytes.size()));
        list.set(key, std::move(entry));
    }
    return list.dump();
}

// Returns the name of the archive that lists the patches.
std::string writePatches(const Content& content, int version, const fs::path& folder) {
    Json list = Json::object();
    for (const auto& [module, bytes] : content.patches) {
        // This is the full MD5 with two digits per byte, unlike the one for bundles. As it is part
        // of the file name, a changed patch gets a new file and the one that earlier lists refer
        // to stays in place.
        const std::string md5 = engine::md5(bytes);
        writeFile(folder / (module + "_" + md5 + "_.bytes"), bytes);
        Json entry = Json::object();
        entry.set("h", md5);
        entry.set("t", 2);
        list.set(module, std::move(entry));
    }
    // Needed when there are no patches, because then writeFile() hasn't created the folder. An
    // archive with an empty list is still made.
    fs::create_directories(folder);
    // The final name contains the MD5 of the finished archive, so it is written under a temporary
    // name first and then renamed.
    const fs::path made = folder / "list.zip";
    Archive::write(made, {{"vtq_patch.txt", list.dump()}});
    const std::string name = "patches_" + std::to_string(version) + "_" + engine::md5(readFile(made)) + "_.zip";
    fs::rename(made, folder / name);
    return name;
}

// Parses and checks the number of a new version. It must be higher than the last one, as apps ignore others.
int parseNewVersion(const std::string& text, int last) {
    int version = 0;
    // from_chars doesn't throw and stops at the first character that isn't part of the number. The
    // check of `ptr` therefore refuses 12a, and `ec` refuses an empty text or 3000000000, which
    // doesn't fit an int.
    const auto read = std::from_chars(text.data(), text.data() + text.size(), version);
    const std::string next = "; take " + std::to_string(last + 1) + " instead";
    if (read.ec != std::errc() || read.ptr != text.data() + text.size())
        throw std::runtime_error(text + " is not a version. A version is a number up to 2147483647" + next);
    if (version <= last)
        throw std::runtime_error("the version must be higher than the last one, " + std::to_string(last) + next);
    // A version near the largest integer would leave no numbers for later updates.
    constexpr int largestStep = 10'000;
    // With 41 as the last version, 42 to 10041 are accepted and 10042 is refused. The test above
    // has already made sure that the difference is positive.
    if (version - last > largestStep)
        throw std::runtime_error(text + " is too far above the last version, " + std::to_string(last) + next);
    return version;
}

// Returns a line for each layout child that the app's classes look up, and for each picture.
std::set<std::string> contentParts(const Content& content) {
    // Both kinds of lines begin with the key of the bundle, so a part that moves to another bundle
    // counts as missing. makeApp() stores these lines and checkParts() compares them as text, so a
    // change of their form would make updates for existing apps fail.
    std::set<std::string> parts;
    for (const auto& [key, entries] : content.bundles)
        for (const Archive::Entry& entry : entries) {
            if (key.starts_with("UIRes/") && entry.name.ends_with(".xml"))
                for (const std::string& part : boundParts(entry.bytes))
                    parts.insert(key + " " + entry.name + ": " + part);
            if (!entry.name.ends_with(".atlas")) continue;
            // The first word of each line in an atlas is the picture's name. Lines with # are
            // skipped, as the head that `pack` writes isn't a picture.
            std::istringstream lines(entry.bytes);
            for (std::string line; std::getline(lines, line);)
                if (!line.starts_with('#')) parts.insert(key + ": " + line.substr(0, line.find(' ')));
        }
    return parts;
}

// `needed` has one part per line, as makeApp() wrote them. Parts that are new in the content are
// fine; only those that have disappeared are faults.
void checkParts(const Content& content, const std::string& needed) {
    const std::set<std::string> parts = contentParts(content);
    std::string missing;
    int count = 0;
    // All missing parts are counted but only the first ten are named: 13 missing parts give ten
    // lines and "and 3 more".
    constexpr int most = 10;
    std::istringstream lines(needed);
    for (std::string line; std::getline(lines, line);)
        if (!parts.contains(line) && ++count <= most) missing += "\n  " + line;
    if (count > most) missing += "\n  and " + std::to_string(count - most) + " more";
    if (count > 0)
        throw std::runtime_error(
            "parts of layouts or pictures that the installed app needs are missing. Restore them, or add "
            "--anyway if you are sure that the app never uses them:" +
            missing);
}

// Writes channel.txt, which tells the app about the newest version. The app replaces "{server}" by the resource
// server's URL. `list` is the list of the bundles.
void writeChannelFile(int version, const std::string& list, const std::string& patches, int highest, const Keys& keys,
                      const fs::path& channelFolder) {
    // The bundles of each version have their own folder, so an update doesn't overwrite files that
    // players of an earlier one may still be downloading. Patches share one folder, as their names
    // contain their MD5.
    const std::string address = "{server}" + Published::appFolder(),
                      bundles = address + "bundles/" + std::to_string(version) + "/";
    Json file = Json::object();
    file.set("TargetVersion", version);
    file.set("ABFolderPath", bundles);
    file.set("ABMatchFilePath", bundles + "AB_matching.txt");
    // Signs the exact text of the list, so AB_matching.txt must be written from the same string,
    // byte for byte.
    file.set("ABMatchFileSignature", engine::Signature::make(list, keys.publishing));
    file.set("FixPath", address + "patches/");
    file.set("FixPatch", patches);
    file.set("Policy", GameConfig::BaseGameVersion);
    // The app reads only the signed text. The fields beside it are for people and for the next update.
    const std::string text = Published::appFolder() + "\n" + file.dump();
    // Fields set from here on are outside the signed text, which was dumped just before. A field
    // that the app must read has to be set above that dump.
    file.set("Highest", highest);
    // The signature covers the plain text, not its base64 form, so a reader must decode it before
    // checking.
    file.set("Signed", engine::toBase64(text));
    file.set("Signature", engine::Signature::make(text, keys.publishing));
    writeFile(channelFolder / "channel.txt", file.dump());
}

// Prints the changed files that updates don't contain.
void printUnpublishedChanges(const Content& content, const fs::path& from, const fs::path& app) {
    std::string tables, rest;
    for (const std::string& asset : content.builtIn) {
        // A file that is absent from the app's folder differs as well, so new files are reported.
        // Deleted ones aren't, because the loop sees only the present content.
        if (Files::read(app / asset) == Files::read(from / asset)) continue;
        const bool isTable = asset.ends_with("_mobile.csv");
        (isTable ? tables : rest) += " " + asset;
    }
    if (!tables.empty())
        std::printf("not in this update, because players get them from the game server:%s\n", tables.c_str());
    if (!rest.empty()) std::printf("not in this update, because only a new app can change them:%s\n", rest.c_str());
}

// The size of an update for players who have the previous version.
struct Difference {
    int bundles = 0;
    double megabytes = 0;
};
// Compares two lists of bundles by name. Bundles that are new or whose entry differs in any field
// count with their full size; those that were removed don't count.
Difference difference(const std::string& list, const std::string& last) {
    std::string fault;
    const Json now = Json::parse(list, fault), before = Json::parse(last, fault);
    Difference all;
    for (const auto& [name, entry] : now.members()) {
        const Json* known = before.find(name);
        if (known && known->dump() == entry.dump()) continue;
        ++all.bundles;
        // Megabytes are decimal: a bundle of 2500000 bytes adds 2.5.
        all.megabytes += entry.find("size")->toInt().value_or(0) / 1e6;
    }
    return all;
}

// Starts a new series of updates for this app version. It replaces the app and its channel folder,
// and leaves a description of the app's bundles and parts there, against which makeUpdate()
// compares later content.
void makeApp(const fs::path& from, const Keys& keys, const fs::path& out) {
    const fs::path channelFolder = out / "served" / Published::appFolder();
    // The highest number so far must be read before the folder is deleted. If updates went up to
    // 57, the new channel file starts again at the base version but keeps 57 as its highest, so
    // the next update must be 58 or more.
    int highest = GameConfig::BaseGameVersion;
    if (fs::exists(channelFolder / "channel.txt"))
        highest = Published::fromFolder(out / "served", keys.publicKey).highest;
    const Content content = collectContent(from, keys);
    if (fs::exists(channelFolder / "bundles"))
        std::fprintf(stderr, "The updates up to %d in %s were deleted, because the new app replaces them\n", highest,
                     channelFolder.c_str());
    // Deletion comes only after collectContent() has accepted all files, so a faulty script or
    // layout doesn't cost the previous app.
    fs::remove_all(out / "app");
    fs::remove_all(channelFolder);  // only this app version's folder
    const std::string list = writeBundles(content, out / "app/AssetBundle");
    for (const std::string& asset : content.builtIn) writeFile(out / "app" / asset, readFile(from / asset));
    std::string parts;
    for (const std::string& part : contentParts(content)) parts += part + "\n";
    writeFile(channelFolder / Published::appBundles, list);
    writeFile(channelFolder / Published::appParts, parts);
    // The app already contains its bundles, so the list of bundles to download is empty.
    writeChannelFile(GameConfig::BaseGameVersion, "",
                     writePatches(content, GameConfig::BaseGameVersion, channelFolder / "patches"), highest, keys,
                     channelFolder);
    writeFile(out / "app" / Published::appBundles, list);
}

// Order matters here: signatures, version and parts are checked before anything is written, and
// the channel file comes last, because it directs apps to the other files.
void makeUpdate(const fs::path& from, const Keys& keys, const fs::path& out, const std::string& number,
                const std::string& address, bool allowsMissingParts) {
    const fs::path channelFolder = out / "served" / Published::appFolder();
    const Published local = Published::fromFolder(out / "served", keys.publicKey);
    // `local` is what this machine made last, `last` is what players have. They differ if an
    // update was made but not yet copied to the server.
    Published last = address.empty() ? local : Published::fromServer(address, keys.publicKey);
    if (!local.hasOurSignature || !last.hasOurSignature)
        throw std::runtime_error(
            "the players' current version was signed with other keys, so their app would reject this update. "
            "Use the folder of keys that their app was built with");
    // Takes the higher of both, so that a number isn't used twice: with 12 made here and 10 on the
    // server, the new version must be at least 13.
    const int version = parseNewVersion(number, std::max(local.highest, last.highest));
    // Without a description of the app from the server, the local state becomes the base for all
    // comparisons below.
    if (last.parts.empty()) last = local;
    if (last.parts.empty())
        throw std::runtime_error(channelFolder.string() +
                                 " doesn't describe the app that players have. To create it, run `ninja packaged`");
    const Content content = collectContent(from, keys);
    if (!allowsMissingParts) checkParts(content, last.parts);

    const fs::path bundles = channelFolder / "bundles" / std::to_string(version);
    const std::string list = writeBundles(content, bundles),
                      patches = writePatches(content, version, channelFolder / "patches");
    const Difference changed = difference(list, last.bundles);
    // The name of the patch archive contains the version and so differs each time. Only the hash
    // tells whether the patches have changed.
    const bool hasNewPatches = Published::patchesHash(patches) != last.patches;
    printUnpublishedChanges(content, from, out / "app");
    // Whether there is anything new is known only after the bundles are written, so they are
    // removed again here.
    if (changed.bundles == 0 && !hasNewPatches) {
        fs::remove_all(bundles);
        std::error_code isNotEmpty;
        // This call isn't recursive: it removes the folder of all versions only if it is empty,
        // and the error is ignored when other versions are still in it.
        fs::remove(bundles.parent_path(), isNotEmpty);
        // Only the list is removed. The patch files stay, since an earlier list may name the same
        // ones.
        fs::remove(channelFolder / "patches" / patches);
        throw std::runtime_error(
            "no changes to publish: players have all of this already. After editing content/, run "
            "`ninja content` first");
    }
    // The channel file is written after the list that it points to. The version is passed twice,
    // as in an update the target is also the highest number.
    writeFile(bundles / "AB_matching.txt", list);
    writeChannelFile(version, list, patches, version, keys, channelFolder);
    std::printf("version %d: players will download %d bundles (%.1f MB)%s\n", version, changed.bundles,
                changed.megabytes, hasNewPatches ? " and patches" : "");
    // Asks the server again: if it serves this very folder, it already reports the new version and
    // no copying is needed.
    if (!address.empty() && Published::fromServer(address, keys.publicKey).version != version)
        std::printf("To publish it, copy %s to %s\n", (out / "served").c_str(), address.c_str());
}

}  // namespace

int main(int count, char** arguments) {
    std::vector<std::string> values(arguments + 1, arguments + count);
    // The options are removed wherever they stand, so the remaining values keep fixed positions.
    // Both are erased before the count is checked, which is 3 for an app and 4 or 5 for an update.
    const bool allowsMissingParts = std::erase(values, "--anyway") > 0, isApp = std::erase(values, "--app") > 0;
    if (isApp ? values.size() != 3 : values.size() != 4 && values.size() != 5) {
        std::fprintf(stderr,
                     "usage: publish <packed content> <folder of keys> <packaged> <version> [<address>] [--anyway]\n"
                     "       publish --app <packed content> <folder of keys> <packaged>\n");
        return 2;
    }
    try {
        const Keys keys(values[1]);
        std::string address = values.size() > 4 ? values[4] : "";
        // File names are appended directly to the address, so it must end with a slash. An empty
        // one stays empty, which makeUpdate() takes as no server.
        if (!address.empty() && !address.ends_with('/')) address += '/';
        if (isApp)
            makeApp(values[0], keys, values[2]);
        else
            makeUpdate(values[0], keys, values[2], values[3], address, allowsMissingParts);
    } catch (const std::exception& fault) {
        // Faults found anywhere above end here with exit code 1, while wrong usage gives 2, so
        // that a build script can tell them apart.
        std::fprintf(stderr, "%s\n", fault.what());
        return 1;
    }
    return 0;
}

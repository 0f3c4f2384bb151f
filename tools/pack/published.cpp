/*
 * Collects what a channel currently offers its players into one value. Both public readers hand
 * read() a function that returns a file's text or nothing, so the same steps serve a local folder
 * and a web server. The version file is read first, because its number decides which bundle list
 * to load.
 */
#include "tools/pack/published.h"

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <stdexcept>

#include "engine/base/hash.h"
#include "engine/base/json.h"
#include "engine/base/loop.h"
#include "engine/device/device.h"
#include "engine/files/files.h"
#include "engine/files/signature.h"
#include "engine/http/http_client.h"

using engine::Json;

std::string Published::appFolder() {
    return "HotUpdate/" + GameConfig::Channel_Name + "/" + engine::Device::appVersion() + "/android/";
}

std::string Published::patchesHash(const std::string& archive) {
    // Takes the text between the last two underscores: "patches_21_ab12_.zip" gives "ab12". A name
    // without underscores gives an empty hash.
    const size_t end = archive.rfind('_'), begin = archive.rfind('_', end - 1);
    return end == archive.npos || begin == archive.npos ? "" : archive.substr(begin + 1, end - begin - 1);
}

Published Published::read(const std::string& where, const std::string& publicKey, const ReadFile& readFile) {
    const std::string name = appFolder() + "channel.txt";
    const auto text = readFile(name);
    Published current;
    // Having published nothing is a normal state: the defaults stay, with the base version and
    // empty lists.
    if (!text) {
        std::fprintf(stderr, "nothing has been published at %s yet\n", (where + name).c_str());
        return current;
    }
    std::string fault;
    const Json file = Json::parse(*text, fault);
    const auto value = [&](const char* key) {
        const Json* found = file.find(key);
        return found ? *found : Json();
    };
    // A missing or unreadable number becomes 0, which the next line rejects.
    current.version = value("TargetVersion").toInt().value_or(0);
    if (current.version == 0) throw std::runtime_error(where + name + " is not a valid version file");
    // If version 9 was withdrawn in favour of 7, a `Highest` of 9 still counts; without that
    // entry, the version itself does.
    current.highest = std::max(current.version, value("Highest").toInt().value_or(0));
    // The result is only stored, so a foreign signature doesn't stop the reading.
    current.hasOurSignature = engine::Signature::verify(engine::fromBase64(value("Signed").text()).value_or(""),
                                                        value("Signature").text(), publicKey);
    current.patches = patchesHash(value("FixPatch").text());
    const std::string updated = appFolder() + "bundles/" + std::to_string(current.version) + "/AB_matching.txt";
    current.bundles =
        readFile(current.version > GameConfig::BaseGameVersion ? updated : appFolder() + appBundles).value_or("");
    current.parts = readFile(appFolder() + appParts).value_or("");
    return current;
}

static std::optional<std::string> download(const std::string& file) {
    using namespace std::chrono;
    const auto request = engine::HttpRequest::get(file);
    const auto deadline = steady_clock::now() + seconds(30);
    // A request that still runs after 30 seconds leaves the loop and normally ends in the
    // exception below.
    while (request->state() == engine::HttpRequest::State::Running && steady_clock::now() < deadline) {
        engine::HttpRequest::waitForAny(100);
        engine::Loop::at(engine::Phase::Requests).raise();  // updates request->state()
    }
    constexpr int notFound = 404;
    // Comes before the state check, so that a missing file gives nothing instead of an error,
    // whichever state the request ended in.
    if (request->status() == notFound) return std::nullopt;
    if (request->state() != engine::HttpRequest::State::Done)
        throw std::runtime_error("the current version couldn't be read from " + file + ": " + request->error());
    return request->body();
}

Published Published::fromFolder(const std::filesystem::path& served, const std::string& publicKey) {
    return read(served.string() + "/", publicKey,
                [&](const std::string& name) { return engine::Files::read(served / name); });
}

Published Published::fromServer(const std::string& address, const std::string& publicKey) {
    return read(address, publicKey, [&](const std::string& name) { return download(address + name); });
}

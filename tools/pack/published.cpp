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

std::string Published::place() {
    return "HotUpdate/" + GameConfig::Channel_Name + "/" + engine::Device::appVersion() + "/android/";
}

std::string Published::hashIn(const std::string& archive) {
    const size_t end = archive.rfind('_'), begin = archive.rfind('_', end - 1);
    return end == archive.npos || begin == archive.npos ? "" : archive.substr(begin + 1, end - begin - 1);
}

Published Published::read(const std::string& where, const std::string& believed, const Get& get) {
    const std::string name = place() + "channel.txt";
    const auto text = get(name);
    Published last;
    if (!text) {
        std::fprintf(stderr, "nothing is at %s yet\n", (where + name).c_str());
        return last;
    }
    std::string fault;
    const Json file = Json::parse(*text, fault);
    const auto value = [&](const char* key) {
        const Json* found = file.find(key);
        return found ? *found : Json();
    };
    last.version = value("TargetVersion").toInt().value_or(0);
    if (last.version == 0) throw std::runtime_error("there is something else than a version file at " + where + name);
    last.highest = std::max(last.version, value("Highest").toInt().value_or(0));
    last.isOurs = engine::Signature::fits(engine::fromBase64(value("Signed").text()).value_or(""),
                                          value("Signature").text(), believed);
    last.patches = hashIn(value("FixPatch").text());
    const std::string updated = place() + "bundles/" + std::to_string(last.version) + "/AB_matching.txt";
    last.bundles = get(last.version > GameConfig::BaseGameVersion ? updated : place() + ownBundles).value_or("");
    last.parts = get(place() + ownParts).value_or("");
    return last;
}

static std::optional<std::string> download(const std::string& file) {
    using namespace std::chrono;
    const auto request = engine::HttpRequest::get(file);
    const auto patience = steady_clock::now() + seconds(30);
    while (request->state() == engine::HttpRequest::State::Running && steady_clock::now() < patience) {
        engine::HttpRequest::waitForAny(100);
        engine::Loop::at(engine::Phase::Requests).raise();  // it takes note of what has ended
    }
    constexpr int notFound = 404;
    if (request->status() == notFound) return std::nullopt;
    if (request->state() != engine::HttpRequest::State::Done)
        throw std::runtime_error("the last version can't be asked for at " + file + ": " + request->error());
    return request->body();
}

Published Published::in(const std::filesystem::path& served, const std::string& believed) {
    return read(served.string() + "/", believed,
                [&](const std::string& name) { return engine::Files::read(served / name); });
}

Published Published::at(const std::string& address, const std::string& believed) {
    return read(address, believed, [&](const std::string& name) { return download(address + name); });
}

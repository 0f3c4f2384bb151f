#pragma once

#include <filesystem>
#include <functional>
#include <optional>
#include <string>

#include "client/core/game_config.h"

// What players have: the last update, or the app as it came. The resource server has it, in a folder for each app.
struct Published {
    int version = GameConfig::BaseGameVersion;
    int highest = version;         // also of what was taken back since
    std::string bundles, patches;  // the list of them; the hash of theirs
    std::string parts;             // that the app looks for in its bundles; empty where nothing is published
    bool isOurs = true;            // signed with these keys

    // `believed` is the public half of the key that signs updates. Both throw std::runtime_error when it can't be told.
    static Published in(const std::filesystem::path& served, const std::string& believed);
    // `address` is where players ask for updates, with a "/" at the end.
    static Published at(const std::string& address, const std::string& believed);

    // Each channel and each app has its own, so that none finds another's files under its numbers.
    static std::string place();
    // What stands there for the next update: the list of the app's own bundles, and what it looks for in them.
    static constexpr const char *ownBundles = "AB_matching.txt", *ownParts = "parts.txt";
    // In the name of an archive of patches, "patches_2108260101_<hash>_.zip".
    static std::string hashIn(const std::string& archive);

  private:
    // A file below the resource server's address, or none.
    using Get = std::function<std::optional<std::string>(const std::string& name)>;
    static Published read(const std::string& where, const std::string& believed, const Get& get);
};

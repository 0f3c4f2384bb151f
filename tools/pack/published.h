#pragma once

#include <filesystem>
#include <functional>
#include <optional>
#include <string>

#include "client/core/game_config.h"

// The version that players have: the last update, or the content of the installed app. Read from the resource server or
// from its folder.
struct Published {
    int version = GameConfig::BaseGameVersion;
    int highest = version;         // the highest version ever published, even if it was withdrawn
    std::string bundles, patches;  // the list of bundles; the hash in the patches archive's name
    std::string parts;             // layout children and pictures that the app needs; empty if nothing is published
    bool hasOurSignature = true;   // whether it is signed with these keys

    // `publicKey` checks the signature. Both functions throw std::runtime_error if the version can't be read.
    static Published fromFolder(const std::filesystem::path& served, const std::string& publicKey);
    // `address` is the resource server's URL, with a "/" at the end.
    static Published fromServer(const std::string& address, const std::string& publicKey);

    // Returns the folder of this channel and app version on the resource server, so that apps can't mix up their files.
    static std::string appFolder();
    // Files in this folder that describe the app's own content, for comparison with the next update.
    static constexpr const char *appBundles = "AB_matching.txt", *appParts = "parts.txt";
    // Returns the hash in an archive's name, such as "patches_2108260101_<hash>_.zip".
    static std::string patchesHash(const std::string& archive);

  private:
    // Returns the content of a file on the resource server, or nothing if there is none.
    using ReadFile = std::function<std::optional<std::string>(const std::string& name)>;
    static Published read(const std::string& where, const std::string& publicKey, const ReadFile& readFile);
};

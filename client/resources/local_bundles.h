#pragma once

#include <string>
#include <string_view>
#include <vector>

// An entry in a list of bundles.
struct ABFileData {
    std::string FileName;  // the bundle's key, such as "UIRes/loadingui.kelx"
    int Size = 0;
    std::string Md5;  // as FileUtils::GetFileHash() returns it
    bool operator==(const ABFileData&) const = default;
};

// The bundles in the data folder. Those of a new version are downloaded into a second folder, and moved to the first
// one when all have arrived. The list of bundles is deleted before the first file changes, and written after the last
// one. Without the list, the app uses its own bundles, so an interrupted update never mixes two versions.
struct LocalBundles {
    // Returns the version of the bundles, or 0 if they are incomplete or made for another app.
    static int version();
    // Parses a list of bundles, and skips invalid entries. Throws std::runtime_error if the text is no such list.
    static std::vector<ABFileData> parseList(const std::string& list);

    // Returns the names of the bundles that are now in use from a folder such as "Musics/".
    static std::vector<std::string> listNames(std::string_view folder);

    // Copies one of the app's own bundles into the data folder. Call commitVersion() after the last one.
    static bool saveBundle(const std::string& name, std::string_view bytes);
    // Records that these files are the bundles of a version, and deletes all others.
    static void commitVersion(const std::vector<ABFileData>& files, int version);

    // Saves the list of the next version, before its bundles are downloaded. Returns false if that fails.
    static bool saveNextList(const std::string& list);
    static bool hasRoom(const std::vector<ABFileData>& files);
    // Returns the path to which a bundle of the next version is downloaded.
    static std::string downloadPath(const std::string& name);
    // Returns whether one of the two folders has the bundle. Deletes an outdated download.
    static bool hasBundle(const ABFileData& file);
    // Moves the downloaded bundles to the current ones, and returns whether that worked. If not, the app uses its own
    // bundles.
    static bool installDownloads(int version);

    // Marks the bundles in the data folder as broken, so that the next start uses the app's own.
    static void markAsBroken();

    // beginStart() runs at the start of the game, hasStarted() when the game is able to load another update. If
    // hasStarted() is missing twice in a row, the app uses its own bundles, and refuses that version for the day.
    static void beginStart();
    static void hasStarted();
    // Throws std::runtime_error if a version must not be installed: it is outdated, or the game couldn't start with it.
    static void checkVersion(int version);
};

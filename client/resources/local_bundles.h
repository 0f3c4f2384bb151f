#pragma once

#include <string>
#include <string_view>
#include <vector>

// A bundle as a list of bundles names it.
struct ABFileData {
    std::string FileName;  // its key
    int Size = 0;
    std::string Md5;  // in the short form
};

// The bundles in the data folder. Those of a new version gather beside them and take their place together. Their list
// stands among them only while they are whole: whenever the program ends, players have one version or the app's own.
struct LocalBundles {
    // 0 when they aren't whole, or were made for another app.
    static int version();
    // The files below the folder that a list names. Throws std::runtime_error for what is no list.
    static std::vector<ABFileData> read(const std::string& list);

    // Those of a folder, "Musics/", that serve now.
    static std::vector<std::string> names(std::string_view folder);

    // Puts one of the app's own bundles here. settle() follows when all are.
    static bool save(const std::string& name, std::string_view bytes);
    // These are the bundles of that version; others go.
    static void settle(const std::vector<ABFileData>& files, int version);

    // The list of the next version waits for its bundles. False when the data folder can't take them.
    static bool await(const std::string& list);
    static bool hasRoom(const std::vector<ABFileData>& files);
    // Where such a bundle waits.
    static std::string waiting(const std::string& name);
    // Whether the bundle needn't be fetched: it waits, or is here already. What waits for another version goes.
    static bool has(const ABFileData& file);
    // All that the list names is here or waits. False when the data folder didn't take it: the app's own serve.
    static bool takeOver(int version);

    // One of them is broken: the next start doesn't use them.
    static void distrust();

    // Around what a start does before it could ask for better bundles. When two in a row don't get that far, the app's
    // own serve, and the version that did this isn't taken again for a day; a later one is.
    static void beginStart();
    static void hasStarted();
    // Throws std::runtime_error when an announced version must not be taken: it is older than one that was announced
    // before, or players couldn't start with it.
    static void checkAge(int version);
};

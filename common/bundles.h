#pragma once

#include <string>
#include <string_view>

// Assigns the game's content to bundles: files that a server publishes, so that their content can change without a new
// version of the app. Bundles hold layouts, pictures, sounds, translated layouts, data assets and scripts. Tables,
// texts and effects are built into the app.
struct Bundles {
    // Returns the bundle that contains an asset, or an empty text if the asset is built into the app. For
    // "ui/LoadingUI/package.xml" it returns "UIRes/LoadingUI".
    // Sounds are grouped by the first two letters of their names, so that a new sound is a small download: "Musics/pi"
    // contains "sounds/pick_01.wav". For the folder "sounds/" it returns "Musics/", with which the names of all these
    // bundles begin.
    static std::string holding(std::string_view asset);
    // Returns the path of a bundle's file below the folder of all bundles: "UIRes/loadingui.kelx" for
    // "UIRes/LoadingUI". The list of bundles also uses this path as the bundle's name.
    static std::string key(std::string_view name);
    // Returns whether a script is a patch that replaces methods of C++ classes. Patches are published as single files,
    // not in bundles. `script` is its path below the folder of scripts, without the extension.
    static bool isPatch(std::string_view script);
    // Returns a Lua comment with the script's path. Each published script begins with this comment. The signature
    // covers both, so that a server can't deliver one signed script in place of another.
    static std::string scriptHead(std::string_view script);
};

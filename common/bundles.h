#pragma once

#include <string>
#include <string_view>

// Which parts of the content travel in bundles, so that they can change without a new app: layouts, pictures, sounds,
// translated layouts, data assets and scripts. Tables, texts and effects are built into the app.
struct Bundles {
    // "UIRes/LoadingUI" for "ui/LoadingUI/package.xml"; empty for what is built in. Sounds travel with those whose
    // names begin alike, "Musics/pi" for "sounds/pick_01.wav", so that a new one costs players little: "sounds/" gives
    // "Musics/", the folder of them all.
    static std::string holding(std::string_view asset);
    // A bundle's file below the folder of all bundles, and its name in their list: "UIRes/loadingui.kelx".
    static std::string key(std::string_view name);
    // Patches of classes travel by themselves. `script` is the path below the folder of scripts, without ending.
    static bool isPatch(std::string_view script);
    // Stands before the text of each script that players get, and is signed with it: so none can be served in another's
    // place.
    static std::string scriptHead(std::string_view script);
};

#pragma once

#include <string>
#include <string_view>

// Which parts of the content travel in bundles, so that they can change without a new app: layouts, pictures, sounds,
// translated layouts, data assets and scripts. Tables, texts and effects are built into the app.
struct Bundles {
    // "UIRes/LoadingUI" for "ui/LoadingUI/package.xml"; empty for what is built in.
    static std::string holding(std::string_view asset);
    // A bundle's file below the folder of all bundles, and its name in their list: "UIRes/loadingui.kelx".
    static std::string key(std::string_view name);
};

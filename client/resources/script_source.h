#pragma once

#include <optional>
#include <string>

// Loads the text of script modules, such as "Manager.GameStart", or "luaHotfix/ui/MailView" for a patch. If the game
// runs from the source tree, it reads content/scripts/. Players' apps read the bundles and the downloaded patches, and
// accept only scripts that this project has signed.
struct ScriptSource {
    // Returns nullopt if there is no such module. Throws std::runtime_error if it is damaged or not signed by us.
    static std::optional<std::string> load(const std::string& module);
    // Returns the text of a published script, or throws like load(). `path` is the module's name with slashes.
    static std::string open(const std::string& bytes, const std::string& path);
};

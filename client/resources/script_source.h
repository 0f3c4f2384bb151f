#pragma once

#include <optional>
#include <string>

// Where the script environment gets the text of its modules: "Manager.GameStart", or "luaHotfix/ui/MailView" for a
// patch. A game that runs from the checkout reads content/scripts/, with dots as slashes and ".lua" behind. What
// players get comes from the bundles and from the downloaded patches, and is handed out only when this project signed
// it.
struct ScriptSource {
    // None when there is no such module. Throws std::runtime_error with the reason when there is one that isn't whole
    // or isn't ours.
    static std::optional<std::string> load(const std::string& module);
    // The text of a script as players get it; throws likewise. `path` is the module's with slashes.
    static std::string open(const std::string& bytes, const std::string& path);
};

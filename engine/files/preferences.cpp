#include <map>
#include <variant>

#include "engine/base/json.h"
#include "engine/base/log.h"
#include "engine/files/files.h"

namespace engine {

namespace {

struct PreferenceCache {
    std::map<std::string, std::variant<int, std::string>, std::less<>> values;
    bool loaded = false;
};
PreferenceCache cache;

std::string preferencesFile() {
    return Files::persistentFolder() + "/preferences.json";
}

void loadPreferences() {
    if (cache.loaded) return;
    cache.loaded = true;
    const auto text = Files::read(preferencesFile());
    if (!text) return;
    std::string fault;
    const Json all = Json::parse(*text, fault);
    if (!fault.empty() || !all.isObject()) {
        Log::warning("the preferences are damaged and were reset; the damaged file is now " + preferencesFile() +
                     ".bad");
        Files::rename(preferencesFile(), preferencesFile() + ".bad");
        return;
    }
    for (const auto& [key, value] : all.members()) {
        if (value.isText())
            cache.values[key] = value.text();
        else
            cache.values[key] = value.toInt().value_or(0);
    }
}

void savePreferences() {
    Json all = Json::object();
    for (const auto& [key, value] : cache.values) {
        if (const int* number = std::get_if<int>(&value))
            all.set(key, *number);
        else
            all.set(key, std::get<std::string>(value));
    }
    Files::write(preferencesFile(), all.dump(), true);
}

}  // namespace

int Preferences::getInt(std::string_view key, int fallback) {
    loadPreferences();
    const auto found = cache.values.find(key);
    const int* value = found == cache.values.end() ? nullptr : std::get_if<int>(&found->second);
    return value ? *value : fallback;
}

std::optional<std::string> Preferences::getText(std::string_view key) {
    loadPreferences();
    const auto found = cache.values.find(key);
    const std::string* value = found == cache.values.end() ? nullptr : std::get_if<std::string>(&found->second);
    return value ? std::optional(*value) : std::nullopt;
}

void Preferences::setInt(std::string_view key, int value) {
    loadPreferences();
    cache.values[std::string(key)] = value;
    savePreferences();
}

void Preferences::setText(std::string_view key, std::string_view value) {
    loadPreferences();
    cache.values[std::string(key)] = std::string(value);
    savePreferences();
}

bool Preferences::has(std::string_view key) {
    loadPreferences();
    return cache.values.contains(key);
}

void Preferences::remove(std::string_view key) {
    loadPreferences();
    const auto found = cache.values.find(key);
    if (found == cache.values.end()) return;
    cache.values.erase(found);
    savePreferences();
}

void Preferences::clear() {
    cache.values.clear();
    cache.loaded = true;
    savePreferences();
}

void Preferences::reload() {
    cache = {};
}

}  // namespace engine

#include <map>
#include <variant>

#include "engine/base/json.h"
#include "engine/base/log.h"
#include "engine/files/files.h"

namespace engine {

namespace {

struct Store {
    std::map<std::string, std::variant<int, std::string>, std::less<>> values;
    bool loaded = false;
};
Store store;

std::string file() {
    return Files::persistentFolder() + "/preferences.json";
}

void load() {
    if (store.loaded) return;
    store.loaded = true;
    const auto text = Files::read(file());
    if (!text) return;
    std::string fault;
    const Json all = Json::parse(*text, fault);
    if (!fault.empty() || !all.isObject()) {
        Log::warning("the preferences can't be read and begin anew; the old ones are in " + file() + ".bad");
        Files::rename(file(), file() + ".bad");
        return;
    }
    for (const auto& [key, value] : all.members()) {
        if (value.isText())
            store.values[key] = value.text();
        else
            store.values[key] = value.toInt().value_or(0);
    }
}

void save() {
    Json all = Json::object();
    for (const auto& [key, value] : store.values) {
        if (const int* number = std::get_if<int>(&value))
            all.set(key, *number);
        else
            all.set(key, std::get<std::string>(value));
    }
    Files::write(file(), all.dump(), true);
}

}  // namespace

int Preferences::getInt(std::string_view key, int fallback) {
    load();
    const auto found = store.values.find(key);
    const int* value = found == store.values.end() ? nullptr : std::get_if<int>(&found->second);
    return value ? *value : fallback;
}

std::optional<std::string> Preferences::getText(std::string_view key) {
    load();
    const auto found = store.values.find(key);
    const std::string* value = found == store.values.end() ? nullptr : std::get_if<std::string>(&found->second);
    return value ? std::optional(*value) : std::nullopt;
}

void Preferences::setInt(std::string_view key, int value) {
    load();
    store.values[std::string(key)] = value;
    save();
}

void Preferences::setText(std::string_view key, std::string_view value) {
    load();
    store.values[std::string(key)] = std::string(value);
    save();
}

bool Preferences::has(std::string_view key) {
    load();
    return store.values.contains(key);
}

void Preferences::remove(std::string_view key) {
    load();
    const auto found = store.values.find(key);
    if (found == store.values.end()) return;
    store.values.erase(found);
    save();
}

void Preferences::clear() {
    store.values.clear();
    store.loaded = true;
    save();
}

void Preferences::reload() {
    store = {};
}

}  // namespace engine

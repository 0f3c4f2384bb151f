// Small classes and functions that only scripts use.
#include "client/core/for_scripts.h"
#include "engine/scene/behaviour.h"
#include "engine/scene/node.h"

// Returns the text that a table holds under a key, or nullopt.
static std::optional<std::string> textOfKey(const ScriptTable& ht, const std::string& key) {
    const engine::ScriptValue value = ht.table[key.c_str()];
    return value ? std::optional(value.as<std::string>()) : std::nullopt;
}
OFFER_AS("NewExtensions::GetHDString", &textOfKey);
OFFER_AS("UIHepler::GetString", &textOfKey);

struct DelayEvents {};
OFFER_AS("DelayEvents::new", [] { return std::make_shared<DelayEvents>(); });

struct csvConfigData {
    std::string cfgName, md5;
};
OFFER_AS("csvConfigData::new", [] { return std::make_shared<csvConfigData>(); });
OFFER_FIELD(csvConfigData::cfgName);
OFFER_FIELD(csvConfigData::md5);

struct DataLoader : engine::Behaviour {};
OFFER_AS("DataLoader::add", [](engine::Node& node) { return node.addBehaviour<DataLoader>(); });

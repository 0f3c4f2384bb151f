// Small things that no other code asks for.
#include "client/core/for_scripts.h"
#include "engine/scene/node.h"

// The text of what a table has under a key; none when it has nothing there.
static std::optional<std::string> textUnder(const ScriptTable& ht, const std::string& key) {
    const engine::ScriptValue value = ht.table[key.c_str()];
    return value ? std::optional(value.as<std::string>()) : std::nullopt;
}
OFFER_AS("NewExtensions::GetHDString", &textUnder);
OFFER_AS("UIHepler::GetString", &textUnder);

struct DelayEvents {};
OFFER_AS("DelayEvents::new", [] { return std::make_shared<DelayEvents>(); });

struct csvConfigData {
    std::string cfgName, md5;
};
OFFER_AS("csvConfigData::new", [] { return std::make_shared<csvConfigData>(); });
OFFER_FIELD(csvConfigData::cfgName);
OFFER_FIELD(csvConfigData::md5);

struct DataLoader : engine::Behaviour {};
OFFER_AS("DataLoader::add", [](engine::Node& node) { return node.add<DataLoader>(); });

/*
 * Resolves language ids and device language names to the short code and text table of a language,
 * and switches the game to another language. A device name leads through cfgList to a language id,
 * and the id through languageconfigManager to its row. New text is parsed completely before it
 * replaces cfgList.
 */
#include "client/config/language_config.h"

#include "client/config/csv_config_proxy.h"
#include "client/core/event_ctrl.h"
#include "client/core/for_scripts.h"
#include "client/core/game_config.h"
#include "client/core/game_event_type.h"
#include "client/core/helper.h"

std::string languageconfigManager::GetLanguagePath(int id) const {
    const languageconfig* row = GetConfig(id);
    return row ? row->patch : "";
}

// A row with the patch "en" gives "en_str_mobile", the name under which
// StrConfigManager::Translate() looks for the table.
std::string languageconfigManager::GetLanguageCfgNameById(int id) const {
    const languageconfig* row = GetConfig(id);
    return row ? row->patch + "_str_mobile" : "";
}

SystemLanguageConfigManager& SystemLanguageConfigManager::Instance() {
    (void)&ScriptedSingle<SystemLanguageConfigManager>::registered;
    static SystemLanguageConfigManager* instance = nullptr;
    if (!instance) {
        instance = new SystemLanguageConfigManager;
        // The pointer is already set here, so a call of Instance() during the loading gets this
        // object and doesn't create a second one.
        instance->InitCSVConfig();
    }
    return *instance;
}

int SystemLanguageConfigManager::GetCurrLanguageId(const std::string& name) const {
    const SystemLanguageConfig* row = GetConfig(name);
    return row ? row->languageID : -1;
}

const SystemLanguageConfig* SystemLanguageConfigManager::GetConfig(const std::string& name) const {
    // The name has to match exactly. If two rows have the same name, the first one counts.
    for (const std::unique_ptr<SystemLanguageConfig>& row : cfgList)
        if (row->language == name) return row.get();
    return nullptr;
}

std::vector<const SystemLanguageConfig*> SystemLanguageConfigManager::GetAllConfig() const {
    std::vector<const SystemLanguageConfig*> all;
    for (const std::unique_ptr<SystemLanguageConfig>& row : cfgList) all.push_back(row.get());
    return all;
}

std::string SystemLanguageConfigManager::GetLanguagePath(const std::string& name) const {
    return languageconfigManager::Instance().GetLanguagePath(GetCurrLanguageId(name));
}

static std::vector<std::unique_ptr<SystemLanguageConfig>> readLanguages(const std::string& text) {
    std::vector<std::unique_ptr<SystemLanguageConfig>> rows;
    readRows(text, SystemLanguageConfig::columns(),
             [&] { return rows.emplace_back(std::make_unique<SystemLanguageConfig>()).get(); });
    // Rows without a device language can't be found by name, so they don't count as rows in
    // CheckText() either.
    std::erase_if(rows, [](const auto& row) { return row->language.empty(); });
    return rows;
}

void SystemLanguageConfigManager::ReadText(const std::string& text) {
    // If the parsing throws, cfgList keeps its rows. Otherwise the old list moves to m_old; only
    // the unique_ptrs move, so pointers to its rows stay valid.
    m_old.push_back(std::exchange(cfgList, readLanguages(text)));
}

bool SystemLanguageConfigManager::CheckText(const std::string& text, std::string& fault) const {
    try {
        // An empty table is refused only if it would replace existing rows.
        if (readLanguages(text).empty() && !cfgList.empty()) throw std::runtime_error("the table has no rows");
        return true;
    } catch (const std::exception& error) {
        fault = error.what();
        return false;
    }
}

void SystemLanguageConfigManager::ChangeLanguage(int languageId) {
    // The id has to change before the event, because Translate() chooses its table by
    // GameConfig::LanguageId and listeners may ask for texts at once.
    GameConfig::LanguageId = languageId;
    storedLanguage.set(languageId);
    CsvConfigProxy::inst().ReloadCsvFile(languageconfigManager::Instance().GetLanguageCfgNameById(languageId));
    EventCtrl::inst().TriggerEvent(GameEventType::EVENT_LANGUAGE_CHANGED);
}

OFFER_VALUE_AS("languageconfigManager::LANGUAGE_CONFIG_NAME", [] { return "str_mobile"; });
OFFER(languageconfigManager::GetLanguagePath);
OFFER(languageconfigManager::GetLanguageCfgNameById);
OFFER(SystemLanguageConfigManager::GetConfig);
OFFER(SystemLanguageConfigManager::GetAllConfig);
OFFER(SystemLanguageConfigManager::GetCurrLanguageId);
OFFER(SystemLanguageConfigManager::GetLanguagePath);
OFFER(SystemLanguageConfigManager::ChangeLanguage);

// Scripts can call stringToList() on rows of both tables.
static std::vector<std::string> stringToList(std::string_view text) {
    return Helper::StrToStrArray(text, ':');
}
OFFER_AS("translationConfig::stringToList", &stringToList);
OFFER_AS("StrConfig::stringToList", &stringToList);

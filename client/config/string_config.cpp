/*
 * Turns text ids and source texts into texts in the player's language. An id leads to a source
 * text, and Translate() searches for that text in the table of the current language. Line breaks
 * are converted both in the source texts and in the keys of the translations, or the two would not
 * match.
 */
#include "client/config/string_config.h"

#include "client/config/csv_config_proxy.h"
#include "client/config/language_config.h"
#include "client/core/for_scripts.h"
#include "client/core/game_config.h"

// Tables write line breaks as \n.
static std::string withLineBreaks(std::string text) {
    // The two characters become one, and ++at continues behind the new line break.
    for (size_t at = 0; (at = text.find("\\n", at)) != std::string::npos; ++at) text.replace(at, 2, 1, '\n');
    return text;
}

std::string stringTableconfigManager::GetString(int id) const {
    const StringTableConfig* row = GetConfig(id);
    // An unknown id 42 gives "42". Values are inserted only after the translation, so the keys of
    // the language tables contain the placeholders.
    return row ? StrConfigManager::Translate(withLineBreaks(row->val)) : std::to_string(id);
}

// The result refers to `key` or to an entry of the map. It must not outlive `key`, nor the next
// ReadText(), which replaces the map.
const std::string& StrConfigManager::GetString(const std::string& key) const {
    const auto found = cfgList.find(key);
    return found == cfgList.end() ? key : found->second;
}

std::string StrConfigManager::Translate(std::string_view text) {
    // The table of the current language. It is looked up again only if the language or the tables have changed.
    static const StrConfigManager* table = nullptr;
    static int language = 0, generation = -1;
    const CsvConfigProxy& proxy = CsvConfigProxy::inst();
    if (language != GameConfig::LanguageId || generation != proxy.generation()) {
        language = GameConfig::LanguageId;
        generation = proxy.generation();
        // The cast gives null if there is no such table or if it has another type; texts then stay
        // untranslated.
        table = dynamic_cast<const StrConfigManager*>(
            proxy.GetCfgManangerByName(languageconfigManager::Instance().GetLanguageCfgNameById(language)));
    }
    if (table)
        if (const auto found = table->cfgList.find(text); found != table->cfgList.end()) return found->second;
    return std::string(text);
}

namespace {
struct TranslationRow {
    std::string key;
    std::string value;

    COLUMNS(TranslationRow, COLUMN("key", key), COLUMN("value", value))
};
}  // namespace

StrConfigManager::Translations StrConfigManager::readTranslations(const std::string& text) {
    std::vector<TranslationRow> rows;
    // Each pointer is valid only until the next row is added, because the vector may move its
    // rows.
    readRows(text, TranslationRow::columns(), [&] { return &rows.emplace_back(); });
    Translations translations;
    translations.reserve(rows.size());
    for (TranslationRow& row : rows) {
        if (row.key.empty()) continue;
        // Keys are compared after the conversion of line breaks. A second row with the same key
        // makes the whole table invalid, and CheckText() reports the text of the exception.
        const auto [entry, isNew] =
            translations.try_emplace(withLineBreaks(std::move(row.key)), withLineBreaks(std::move(row.value)));
        if (!isNew) throw std::runtime_error("there are two rows with the text \"" + entry->first + "\"");
    }
    return translations;
}

void StrConfigManager::ReadText(const std::string& text) {
    // An exception leaves the old translations in place, because the assignment comes after the
    // parsing.
    cfgList = readTranslations(text);
}

bool StrConfigManager::CheckText(const std::string& text, std::string& fault) const {
    try {
        if (readTranslations(text).empty() && !cfgList.empty()) throw std::runtime_error("the table has no rows");
        return true;
    } catch (const std::exception& error) {
        fault = error.what();
        return false;
    }
}

using Value = engine::FormatValue;
OFFER_METHOD("stringTableconfigManager::GetString",
             [](const stringTableconfigManager& texts, int id) { return texts.GetString(id); });
// Offers the template for exactly four values, under the same name as the form without values.
OFFER_METHOD("stringTableconfigManager::GetString",
             [](const stringTableconfigManager& texts, int id, Value first, Value second, Value third, Value fourth) {
                 return texts.GetString(id, first, second, third, fourth);
             });

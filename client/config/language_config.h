#pragma once

#include <string>

#include "client/config/config_manager.h"
#include "client/core/game_config.h"
#include "engine/files/preference.h"

// The language that the player has chosen, or else that of their device.
constexpr engine::Preference<int> storedLanguage{"GameLanguage", GameConfig::DefaultLanguageId};

struct languageconfig {
    int id = 0;
    std::string language;  // name of the language in that language
    std::string patch;     // short code; the text tables have it in their names

    COLUMNS(languageconfig, COLUMN("id(k:u)", id), COLUMN("language(v:s)", language), COLUMN("patch(v:s)", patch))
};

class languageconfigManager : public ConfigManager<languageconfigManager, languageconfig> {
  public:
    static constexpr const char* CONFIG_NAME = "language_mobile";

    // Returns an empty text for an unknown language.
    std::string GetLanguagePath(int id) const;
    std::string GetLanguageCfgNameById(int id) const;
};

struct SystemLanguageConfig {
    std::string language;  // name of the language on the device
    int languageID = 0;
    std::string details;

    COLUMNS(SystemLanguageConfig, COLUMN("language(v:s)", language), COLUMN("languageID(v:u)", languageID),
            COLUMN("details(v:s)", details))
};

// Maps the languages of devices to those of the game, to choose the first language.
class SystemLanguageConfigManager : public CsvConfigManagerBase {
  public:
    static SystemLanguageConfigManager& Instance();

    int GetCurrLanguageId(const std::string& name) const;  // returns -1 if the name is unknown
    const SystemLanguageConfig* GetConfig(const std::string& name) const;
    std::vector<const SystemLanguageConfig*> GetAllConfig() const;
    std::string GetLanguagePath(const std::string& name) const;  // returns an empty text if the name is unknown
    // Changes the language and returns to the loading screen, because all windows have to be created again.
    void ChangeLanguage(int languageId);

    void ReadText(const std::string& text) override;
    bool CheckText(const std::string& text, std::string& fault) const override;
    const char* TableName() const override { return "systemlanguage_mobile"; }

  private:
    using Rows = std::vector<std::unique_ptr<SystemLanguageConfig>>;
    Rows cfgList;
    std::vector<Rows> m_old;  // rows of earlier versions, because scripts may still use them
};

struct translationConfig {
    int ID = 0;
    std::string file;
    std::vector<std::string> field;

    COLUMNS(translationConfig, COLUMN("id(k:u)", ID), COLUMN("file(v:s)", file), COLUMN("field(list:s)", field))
};

// Lists the columns of the other tables that have to be translated.
class translationconfigManager : public ConfigManager<translationconfigManager, translationConfig> {
  public:
    static constexpr const char* CONFIG_NAME = "translation_mobile";
};

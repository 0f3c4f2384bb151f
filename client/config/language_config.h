#pragma once

#include <string>

#include "client/config/config_manager.h"
#include "client/core/game_config.h"
#include "engine/files/preference.h"

// The player's choice, or that of his device.
constexpr engine::Preference<int> storedLanguage{"GameLanguage", GameConfig::DefaultLanguageId};

struct languageconfig {
    int id = 0;
    std::string language;  // its own name
    std::string patch;     // short code, in the names of its text tables

    COLUMNS(languageconfig, COLUMN("id(k:u)", id), COLUMN("language(v:s)", language), COLUMN("patch(v:s)", patch))
};

class languageconfigManager : public ConfigManager<languageconfigManager, languageconfig> {
  public:
    static constexpr const char* CONFIG_NAME = "language_mobile";

    // Empty for an unknown language.
    std::string GetLanguagePath(int id) const;
    std::string GetLanguageCfgNameById(int id) const;
};

struct SystemLanguageConfig {
    std::string language;  // the device's name for it
    int languageID = 0;
    std::string details;

    COLUMNS(SystemLanguageConfig, COLUMN("language(v:s)", language), COLUMN("languageID(v:u)", languageID),
            COLUMN("details(v:s)", details))
};

// Which language a device starts with.
class SystemLanguageConfigManager : public CsvConfigManagerBase {
  public:
    static SystemLanguageConfigManager& Instance();

    int GetCurrLanguageId(const std::string& name) const;  // -1 for an unknown one
    const SystemLanguageConfig* GetConfig(const std::string& name) const;
    std::vector<const SystemLanguageConfig*> GetAllConfig() const;
    std::string GetLanguagePath(const std::string& name) const;  // empty for an unknown one
    // Everything is built anew in the other language: the player goes through the loading screen again.
    void ChangeLanguage(int languageId);

    void ReadText(const std::string& text) override;
    bool CheckText(const std::string& text, std::string& fault) const override;
    const char* TableName() const override { return "systemlanguage_mobile"; }

  private:
    using Rows = std::vector<std::unique_ptr<SystemLanguageConfig>>;
    Rows cfgList;
    std::vector<Rows> m_old;  // scripts may hold rows of these
};

struct translationConfig {
    int ID = 0;
    std::string file;
    std::vector<std::string> field;

    COLUMNS(translationConfig, COLUMN("id(k:u)", ID), COLUMN("file(v:s)", file), COLUMN("field(list:s)", field))
};

// Which columns of which tables are translated, for those who write them.
class translationconfigManager : public ConfigManager<translationconfigManager, translationConfig> {
  public:
    static constexpr const char* CONFIG_NAME = "translation_mobile";
};

#pragma once

#include <string>
#include <vector>

#include "client/config/config_manager.h"

struct Forbiddenconfig {
    int ID = 0;
    std::string ForbidenWords;

    COLUMNS(Forbiddenconfig, COLUMN("id(k:u)", ID), COLUMN("forbiden_words(v:s)", ForbidenWords))
};

class ForbiddenConfigManager : public ConfigManager<ForbiddenConfigManager, Forbiddenconfig> {
  public:
    static constexpr const char* CONFIG_NAME = "forbidenWords_mobile";

    // Blanks and '&' between letters don't hide a word.
    bool GetSensitiveContent(std::string_view text) const;
    // The text with the first forbidden word masked by '*'; empty when there is none.
    std::string GetGuildSensitiveContent(std::string_view text) const;
};

struct PhraseConfig {
    int id = 0;
    std::string phrase;

    COLUMNS(PhraseConfig, COLUMN("id(k:u)", id), COLUMN("phrase(v:s)", phrase))
};

class PhraseConfigManager : public ConfigManager<PhraseConfigManager, PhraseConfig> {
  public:
    static constexpr const char* CONFIG_NAME = "phrase_mobile";

    const PhraseConfig* GetConfigByIndex(int index) const;
};

struct tipsconfig {
    int ID = 0;
    std::string tips;

    COLUMNS(tipsconfig, COLUMN("ID(k:u)", ID), COLUMN("tips(v:s)", tips))
};

class tipsconfigManager : public ConfigManager<tipsconfigManager, tipsconfig> {
  public:
    static constexpr const char* CONFIG_NAME = "tips_mobile";
};

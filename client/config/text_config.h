#pragma once

#include <string>

#include "client/config/config_manager.h"
#include "common/tables/text_rows.h"

class ForbiddenConfigManager : public ConfigManager<ForbiddenConfigManager, Forbiddenconfig> {
  public:
    static constexpr const char* CONFIG_NAME = "forbidenWords_mobile";

    // Blanks and '&' between letters don't hide a word.
    bool GetSensitiveContent(std::string_view text) const;
    // The text with the first forbidden word masked by '*'; empty when there is none.
    std::string GetGuildSensitiveContent(std::string_view text) const;
};

class PhraseConfigManager : public ConfigManager<PhraseConfigManager, PhraseConfig> {
  public:
    static constexpr const char* CONFIG_NAME = "phrase_mobile";

    const PhraseConfig* GetConfigByIndex(int index) const;
};

class tipsconfigManager : public ConfigManager<tipsconfigManager, tipsconfig> {
  public:
    static constexpr const char* CONFIG_NAME = "tips_mobile";
};

#pragma once

#include <string>

#include "client/config/config_manager.h"
#include "common/tables/text_rows.h"

class ForbiddenConfigManager : public ConfigManager<ForbiddenConfigManager, Forbiddenconfig> {
  public:
    static constexpr const char* CONFIG_NAME = "forbidenWords_mobile";

    // Returns whether the text contains a forbidden word. Finds it even with blanks or '&' between the letters.
    bool GetSensitiveContent(std::string_view text) const;
    // Returns the text with the first forbidden word replaced by '*', or an empty text if there is none.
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

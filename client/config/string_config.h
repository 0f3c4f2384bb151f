#pragma once

#include <string>
#include <string_view>
#include <unordered_map>

#include "client/config/config_manager.h"
#include "engine/base/format.h"

struct StringTableConfig {
    int ID = 0;
    std::string val;  // the text as it was written; the language tables translate it
    std::string describe;

    COLUMNS(StringTableConfig, COLUMN("id(k:u)", ID), COLUMN("val(v:s)", val), COLUMN("describe(v:s)", describe))
};

// Display texts by id.
class stringTableconfigManager : public ConfigManager<stringTableconfigManager, StringTableConfig> {
  public:
    static constexpr const char* CONFIG_NAME = "stringtable_mobile";

    // In the player's language; the id's digits when there is no such text.
    std::string GetString(int id) const;
    template <class... Args>
    std::string GetString(int id, const Args&... args) const {
        return engine::format(GetString(id), args...);
    }
};

// The translations into one language, by the text as it was written.
class StrConfigManager : public CsvConfigManagerBase {
  public:
    explicit StrConfigManager(std::string name) : fileName(std::move(name)) {}

    // The text itself when the table lacks it.
    const std::string& GetString(const std::string& key) const;
    // Through the table of the player's language.
    static std::string Translate(std::string_view text);

    void ReadText(const std::string& text) override;
    bool CheckText(const std::string& text, std::string& fault) const override;
    const char* TableName() const override { return fileName.c_str(); }

  private:
    // Finds a text without a copy of it.
    struct TextHash {
        using is_transparent = void;
        size_t operator()(std::string_view text) const { return std::hash<std::string_view>()(text); }
    };
    using Translations = std::unordered_map<std::string, std::string, TextHash, std::equal_to<>>;
    static Translations readTranslations(const std::string& text);

    std::string fileName;
    Translations cfgList;
};

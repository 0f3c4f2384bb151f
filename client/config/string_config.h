#pragma once

#include <string>
#include <string_view>
#include <unordered_map>

#include "client/config/config_manager.h"
#include "engine/base/format.h"

struct StringTableConfig {
    int ID = 0;
    std::string val;  // source text, which the language tables translate
    std::string describe;

    COLUMNS(StringTableConfig, COLUMN("id(k:u)", ID), COLUMN("val(v:s)", val), COLUMN("describe(v:s)", describe))
};

// Display texts by id.
class stringTableconfigManager : public ConfigManager<stringTableconfigManager, StringTableConfig> {
  public:
    static constexpr const char* CONFIG_NAME = "stringtable_mobile";

    // Returns the text in the player's language, or the id's digits if there is no such text.
    std::string GetString(int id) const;
    template <class... Args>
    std::string GetString(int id, const Args&... args) const {
        return engine::format(GetString(id), args...);
    }
};

// The translations into one language, by source text.
class StrConfigManager : public CsvConfigManagerBase {
  public:
    explicit StrConfigManager(std::string name) : fileName(std::move(name)) {}

    // Returns `key` itself if there is no translation.
    const std::string& GetString(const std::string& key) const;
    // Translates a source text into the player's language.
    static std::string Translate(std::string_view text);

    void ReadText(const std::string& text) override;
    bool CheckText(const std::string& text, std::string& fault) const override;
    const char* TableName() const override { return fileName.c_str(); }

  private:
    // Lets the map search for a string_view without copying it.
    struct TextHash {
        using is_transparent = void;
        size_t operator()(std::string_view text) const { return std::hash<std::string_view>()(text); }
    };
    using Translations = std::unordered_map<std::string, std::string, TextHash, std::equal_to<>>;
    static Translations readTranslations(const std::string& text);

    std::string fileName;
    Translations cfgList;
};

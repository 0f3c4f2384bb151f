#pragma once

#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "client/config/config_manager.h"
#include "client/core/system_registry.h"
#include "client/net/ask_again.h"
#include "common/messages/tables.h"

struct GC_Ping_Rspd;

// Keeps all design tables by name and brings them up to date: the ping reply lists the server's tables, those that
// differ are asked for, saved and read anew; then the login may go on.
class CsvConfigProxy : public Singleton<CsvConfigProxy>, public IModleProx {
  public:
    void OnEnter() override { AddListeners(); }
    void Forget() override {}  // tables are for all players

    // Null for an unknown name.
    CsvConfigManagerBase* GetCfgManangerByName(const std::string& name) const;
    std::vector<std::string> TableNames() const;
    void ReloadCsvFile(const std::string& name);
    void UpdateConfig(const std::vector<ConfigFile>& list);
    // Grows whenever a table was read anew or added.
    int generation() const { return m_generation; }

  protected:
    void init() override;

  private:
    void AddListeners();
    void initAllCSVConfig();
    void AddLanguages();
    void pingRspd(const GC_Ping_Rspd& reply);
    void LoadCsvRspd(const GC_Load_Csv_Rspd& reply);
    void UpdateCsvRqst();
    void SaveServerConfig(const std::string& fileName, const std::string& fileContent);

    std::map<std::string, CsvConfigManagerBase*> csvDict;
    std::vector<std::shared_ptr<CsvConfigManagerBase>> m_languages;
    std::vector<std::string> updateFlieList;
    AskAgain m_tables;
    int m_generation = 0;
};

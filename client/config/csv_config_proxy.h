#pragma once

#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "client/config/config_manager.h"
#include "client/core/system_registry.h"
#include "client/net/repeated_request.h"
#include "common/messages/tables.h"

struct GC_Ping_Rspd;

// Holds all design tables by name and updates them before the login. The server's reply to the ping lists its tables.
// The client requests those that differ, saves them and reads them again.
class CsvConfigProxy : public Singleton<CsvConfigProxy>, public IModleProx {
  public:
    void OnEnter() override { AddListeners(); }
    void Forget() override {}  // tables are the same for all players

    // Returns null if there is no such table.
    CsvConfigManagerBase* GetCfgManangerByName(const std::string& name) const;
    std::vector<std::string> TableNames() const;
    void ReloadCsvFile(const std::string& name);
    void UpdateConfig(const std::vector<ConfigFile>& list);
    // Returns a number that increases whenever a table is read again or added. Shows whether a cached lookup is
    // outdated.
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
    RepeatedRequest m_tables;
    int m_generation = 0;
};

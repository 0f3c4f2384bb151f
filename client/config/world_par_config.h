#pragma once

#include <string>

#include "client/config/config_manager.h"
#include "common/messages/tables.h"
#include "common/tables/parameter.h"

struct WorldParconfig {
    int ID = 0;
    int val = 0;
    std::string desc;

    COLUMNS(WorldParconfig, COLUMN("id(k:u)", ID), COLUMN("val(v:u)", val), COLUMN("desc(v:s)", desc))
};

// The world parameters: prices, limits and other numbers of the game. The server sends them at each login, and they are
// never stored. Before the first login, all are 0.
class WorldParconfigManager {
  public:
    static WorldParconfigManager& Instance();

    int GetValue(int id) const;
    const WorldParconfig* GetConfig(int id) const;
    std::vector<const WorldParconfig*> GetAllConfig() const;
    // Replaces all values by those of a table text. Existing rows keep their addresses, because callers may still use
    // them. If the text is invalid, throws std::runtime_error and changes nothing.
    void InitConfigByStr(const std::string& text);
    void UpdateWorldValue(const std::vector<WorldParItem>& items);

  private:
    using Rows = std::unordered_map<int, WorldParconfig>;
    Rows cfgList;
    std::vector<Rows::node_type> m_old;  // rows that aren't in the latest table
};

inline int valueOf(Parameter parameter) {
    return WorldParconfigManager::Instance().GetValue(static_cast<int>(parameter));
}

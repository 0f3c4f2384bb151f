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

// The game's tuning numbers. They come from the server at every login and are never stored; before that all are 0.
class WorldParconfigManager {
  public:
    static WorldParconfigManager& Instance();

    int GetValue(int id) const;
    const WorldParconfig* GetConfig(int id) const;
    std::vector<const WorldParconfig*> GetAllConfig() const;
    // Replaces all by those of a table text, each row in its place, since others may hold it; throws
    // std::runtime_error, and changes nothing, when it can't be read.
    void InitConfigByStr(const std::string& text);
    void UpdateWorldValue(const std::vector<WorldParItem>& items);

  private:
    using Rows = std::unordered_map<int, WorldParconfig>;
    Rows cfgList;
    std::vector<Rows::node_type> m_old;  // rows that a later table left out
};

// What a named one is now.
inline int valueOf(Parameter which) {
    return WorldParconfigManager::Instance().GetValue(static_cast<int>(which));
}

/*
 * Keeps a table of numbers by id, which is replaced as a whole from a text or changed value by
 * value. Both ways write into the existing rows, so a pointer from GetConfig() or GetAllConfig()
 * sees later values. Rows that drop out of the table move to m_old instead of being freed.
 */
#include "client/config/world_par_config.h"

#include <algorithm>
#include <iterator>
#include <stdexcept>

#include "client/core/logger.h"

WorldParconfigManager& WorldParconfigManager::Instance() {
    (void)&ScriptedSingle<WorldParconfigManager>::registered;
    static WorldParconfigManager* instance = new WorldParconfigManager;
    return *instance;
}

// An unknown id is logged and gives 0, like a stored 0. Use GetConfig() to tell them apart.
int WorldParconfigManager::GetValue(int id) const {
    if (const WorldParconfig* row = GetConfig(id)) return row->val;
    engine::Log::info("worldpar 没有key = " + std::to_string(id));
    return 0;
}

const WorldParconfig* WorldParconfigManager::GetConfig(int id) const {
    const auto found = cfgList.find(id);
    return found == cfgList.end() ? nullptr : &found->second;
}

std::vector<const WorldParconfig*> WorldParconfigManager::GetAllConfig() const {
    std::vector<const WorldParconfig*> all;
    for (const auto& [id, row] : cfgList) all.push_back(&row);
    // The map has no fixed order, so sort by ID.
    std::ranges::sort(all, {}, &WorldParconfig::ID);
    return all;
}

void WorldParconfigManager::InitConfigByStr(const std::string& text) {
    // If the column of values is missing, all prices would be 0.
    if (text.substr(0, text.find('\n')).find("val(") == std::string::npos)
        throw std::runtime_error("the column \"val\" is missing");
    // Each row is allocated separately, so its address stays the same while the vector grows.
    std::vector<std::unique_ptr<WorldParconfig>> rows;
    readRows(text, WorldParconfig::columns(),
             [&] { return rows.emplace_back(std::make_unique<WorldParconfig>()).get(); });
    // Rows with an ID of 0 or less are skipped. All checks come before the first change to
    // cfgList.
    std::unordered_map<int, WorldParconfig> values;
    for (const std::unique_ptr<WorldParconfig>& row : rows)
        if (row->ID > 0 && !values.emplace(row->ID, *row).second)
            throw std::runtime_error("there are two rows with the key " + std::to_string(row->ID));
    if (values.empty() && !cfgList.empty()) throw std::runtime_error("the table has no rows");
    for (auto row = cfgList.begin(); row != cfgList.end();) {
        // Get the next row first, because extract() invalidates the iterator. The extracted node
        // keeps the row at its address.
        const auto next = std::next(row);
        if (!values.contains(row->first)) m_old.push_back(cfgList.extract(row));
        row = next;
    }
    for (auto& [id, row] : values) cfgList[id] = std::move(row);
}

void WorldParconfigManager::UpdateWorldValue(const std::vector<WorldParItem>& items) {
    for (const WorldParItem& item : items) {
        // try_emplace leaves an existing row as it is, including its desc. A new row gets an empty
        // desc.
        const auto [row, isNew] = cfgList.try_emplace(item.id, WorldParconfig{item.id, item.value, {}});
        if (isNew) {
            Logger::LogFormat("WP中没有 - id = {0}的值", item.id);
        } else if (row->second.val != item.value) {
            row->second.val = item.value;
            Logger::LogFormat("update WP id = {0} , value = {1} ", item.id, item.value);
        }
    }
}

OFFER(WorldParconfigManager::GetValue);
OFFER(WorldParconfigManager::GetConfig);
OFFER(WorldParconfigManager::UpdateWorldValue);
OFFER(WorldParconfigManager::GetAllConfig);
OFFER(WorldParconfigManager::InitConfigByStr);

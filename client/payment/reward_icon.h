#pragma once

#include "client/config/item_config.h"
#include "client/ui/ui_hepler.h"
#include "engine/toolkit/loader.h"

// Shows a reward's icon in a cell. `kinds` is the cell's controller with a page for each kind of reward.
template <class Cell, class Kinds>
void ShowRewardIcon(Cell& cell, const Kinds& kinds, int itemId) {
    constexpr int gold = 2, gems = 3;
    const Itemconfig* row = ItemconfigManager::Instance().GetConfig(itemId);
    const E_ItemType type = row ? row->type : E_ItemType::NONE;
    enum Kind { Chest, Gems, Gold, Avatar, Other };
    Kind kind = type == E_ItemType::CHEST ? Chest : type == E_ItemType::HEAD_PORTRAIT ? Avatar : Other;
    if (itemId == gold || itemId == gems) kind = itemId == gold ? Gold : Gems;
    kinds->setSelectedIndex(kind);
    ui::Loader* icon = kind == Chest ? cell.m_chestIcon : kind == Avatar ? cell.m_headIcon : cell.m_otherIcon;
    if (kind != Gold && kind != Gems) icon->setUrl(UIHepler::GetItemSmallIcon(itemId));
}

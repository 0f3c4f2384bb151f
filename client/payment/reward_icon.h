#pragma once

#include "client/config/item_config.h"
#include "client/ui/ui_hepler.h"
#include "engine/toolkit/loader.h"

// A reward's picture, in cells that have a place and a page for each kind: chest, gems, gold, avatar and other.
template <class Cell, class Kinds>
void ShowRewardIcon(Cell& cell, const Kinds& kinds, int itemId) {
    constexpr int gold = 2, gems = 3;
    const Itemconfig* row = ItemconfigManager::Instance().GetConfig(itemId);
    const E_ItemType type = row ? row->type : E_ItemType::NONE;
    enum Kind { Chest, Gems, Gold, Avatar, Other };
    Kind kind = type == E_ItemType::CHEST ? Chest : type == E_ItemType::HEAD_PORTRAIT ? Avatar : Other;
    if (itemId == gold || itemId == gems) kind = itemId == gold ? Gold : Gems;
    kinds->setSelectedIndex(kind);
    ui::Loader* place = kind == Chest ? cell.m_chestIcon : kind == Avatar ? cell.m_headIcon : cell.m_otherIcon;
    if (kind != Gold && kind != Gems) place->setUrl(UIHepler::GetItemSmallIcon(itemId));
}

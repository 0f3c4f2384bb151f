#pragma once

#include <algorithm>
#include <deque>
#include <optional>
#include <set>
#include <vector>

#include "client/core/system_registry.h"
#include "common/messages/rewards.h"

// Whether the items come out of a chest one by one, or are all listed together.
enum class E_ItemShowType { OpenChest = 0, ShowAll = 1 };

struct OpenBoxModel {
    E_ItemShowType type = E_ItemShowType::OpenChest;
    std::vector<OneItem> itemList;  // in the order to show them
    int chestId = 0;
};

// The rewards that OpenBoxView is showing, and those that it shows later.
class OpenBoxProxy : public Singleton<OpenBoxProxy>, public IModleProx {
  public:
    std::optional<OpenBoxModel> data;
    std::deque<OpenBoxModel> later;
    std::deque<OpenBoxModel> ofRanks;  // chests for new ranks; the lobby presents the rank first
    std::set<int> newItems;            // those of all these items that the player has never had before
    std::deque<int> notes;             // new items that NewItemTipView presents later

    void OnEnter() override {}
    void Forget() override { *this = OpenBoxProxy(); }
    // Returns whether the item is in a chest that is shown later.
    bool Waits(int itemId) const {
        const auto holds = [itemId](const OpenBoxModel& chest) {
            return std::ranges::count(chest.itemList, itemId, &OneItem::itemId) > 0;
        };
        return std::ranges::any_of(later, holds) || std::ranges::any_of(ofRanks, holds);
    }
    // Returns how many of this item are in chests that are shown later.
    int Unseen(int itemId) const {
        int count = 0;
        for (const std::deque<OpenBoxModel>* chests : {&later, &ofRanks})
            for (const OpenBoxModel& chest : *chests)
                for (const OneItem& item : chest.itemList) count += item.itemId == itemId ? item.count : 0;
        return count;
    }
    void SetItems(std::vector<OneItem> items, int boxId, E_ItemShowType type) {
        data = OpenBoxModel{type, std::move(items), boxId};
    }
};

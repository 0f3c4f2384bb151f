#pragma once

#include <algorithm>
#include <deque>
#include <optional>
#include <set>
#include <vector>

#include "client/core/system_registry.h"
#include "common/messages/rewards.h"

// Out of a chest, card by card, or all at once.
enum class E_ItemShowType { OpenChest = 0, ShowAll = 1 };

struct OpenBoxModel {
    E_ItemShowType type = E_ItemShowType::OpenChest;
    std::vector<OneItem> itemList;  // in the order to show them
    int chestId = 0;
};

// What the reward reveal shows, and what came while it did.
class OpenBoxProxy : public Singleton<OpenBoxProxy>, public IModleProx {
  public:
    std::optional<OpenBoxModel> data;
    std::deque<OpenBoxModel> later;
    std::deque<OpenBoxModel> ofRanks;  // chests of new ranks, which the lobby celebrates first
    std::set<int> newItems;            // of what the reveal shows, what the player never had before
    std::deque<int> notes;             // of new things, which wait until the player has seen his new rank

    void OnEnter() override {}
    void Forget() override {
        data.reset();
        later.clear();
        ofRanks.clear();
        newItems.clear();
        notes.clear();
    }
    // It lies in a chest that is still to be revealed.
    bool Waits(int itemId) const {
        const auto holds = [itemId](const OpenBoxModel& chest) {
            return std::ranges::count(chest.itemList, itemId, &OneItem::itemId) > 0;
        };
        return std::ranges::any_of(later, holds) || std::ranges::any_of(ofRanks, holds);
    }
    // So many lie in chests that are still to be revealed.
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

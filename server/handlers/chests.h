#pragma once

#include <vector>

#include "common/messages/lobby.h"
#include "server/handlers/rewards.h"

namespace server {

struct ChestSlot {
    int chestId = 0;  // 0 for an empty slot
    int readyAt = 0;  // Unix second at which the chest is unlocked; 0 while nobody has started to unlock it
    int spedUp = 0;
    int queued = 0;  // 1: starts to unlock as soon as the current one is done
    FIELDS(ChestSlot, chestId, readyAt, spedUp, queued)
};

// The chest in the first slot of each new player.
constexpr int starterChest = 10113;

// The chests that a player has won and not opened yet.
struct ChestBook {
    std::vector<ChestSlot> slots;
    int fastUntil = 0;  // Unix second until which chests unlock faster after a new rank
    int freeAt = 0;     // Unix second at which the last unlocking ended or will end
    FIELDS(ChestBook, slots, fastUntil, freeAt)

    void initialize(Context& context);
    // Returns the slot whose chest is unlocking now, or null.
    ChestSlot* findUnlockingSlot(const Context& context);
};

// Starts to unlock the queued chest if no other chest is unlocking. Counts its time from the end of the last unlocking,
// which may be long before this request.
void startQueuedChest(Context& context, ChestBook& book);
// Puts a chest into a free slot. Returns false if there is none.
bool addChest(Context& context, const Player& player, int chestId);
// Returns how long this chest takes to unlock for this player, with their talents and bonuses.
int secondsToUnlock(Context& context, const std::string& playerId, int chestId);
int keysToOpen(Context& context, int chestId);
// Returns how many gems it costs to skip a waiting time. The price is per ten minutes, rounded up.
int gemsToSkipWait(Context& context, int seconds);
std::vector<ChestListItem> chestsForClient(Context& context, const ChestBook& book);
void sendChests(Context& context);

}  // namespace server

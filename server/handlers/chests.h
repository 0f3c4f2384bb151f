#pragma once

#include <vector>

#include "common/messages/lobby.h"
#include "server/handler.h"

namespace server {

struct ChestSlot {
    int chestId = 0;  // 0: the slot is empty
    int readyAt = 0;  // Unix second; 0 before the unlocking has begun
    int spedUp = 0;
    int queued = 0;  // unlocks when the one before it is ready
    FIELDS(ChestSlot, chestId, readyAt, spedUp, queued)
};

// The chests that a player has won and not opened yet.
struct ChestBook {
    std::vector<ChestSlot> slots;
    int fastUntil = 0;  // Unix second until which chests unlock faster, after a new rank
    FIELDS(ChestBook, slots, fastUntil)

    void begin(Visit& visit);
};

// False when all slots are taken.
bool addChest(Visit& visit, const Player& whose, int chestId);
// Seconds that this kind of chest takes to unlock, and the keys that open it at once.
int unlockSeconds(Visit& visit, const ChestBook& book, int chestId);
int keysFor(Visit& visit, int chestId);
// Gives what is in such a chest, and names it for the reveal.
std::vector<OneItem> openChest(Visit& visit, Player& whose, int chestId);
std::vector<ChestListItem> chestList(Visit& visit, const ChestBook& book);

}  // namespace server

#pragma once

#include <vector>

#include "common/messages/lobby.h"
#include "server/handlers/rewards.h"

namespace server {

struct ChestSlot {
    int chestId = 0;  // 0: the slot is empty
    int readyAt = 0;  // Unix second; 0 before the unlocking has begun
    int spedUp = 0;
    int queued = 0;  // unlocks when the one before it is ready
    FIELDS(ChestSlot, chestId, readyAt, spedUp, queued)
};

// The one that a new player finds.
constexpr int firstChest = 10113;

// The chests that a player has won and not opened yet.
struct ChestBook {
    std::vector<ChestSlot> slots;
    int fastUntil = 0;  // Unix second until which chests unlock faster, after a new rank
    int freeAt = 0;     // Unix second at which the last unlocking ended, or will
    FIELDS(ChestBook, slots, fastUntil, freeAt)

    void begin(Context& context);
    // Null when none unlocks.
    ChestSlot* unlocking(const Context& context);
};

// The next in line begins when the one before it ended, whoever looked then.
void followQueue(Context& context, ChestBook& book);
// False when all slots are taken.
bool addChest(Context& context, const Player& whose, int chestId);
// Seconds that this kind of chest takes to unlock, and the keys that open it at once.
int unlockSeconds(Context& context, const std::string& playerId, int chestId);
int keysFor(Context& context, int chestId);
// Gems that open a chest at once: a price for each started ten minutes.
int gemsToOpen(Context& context, int seconds);
std::vector<ChestListItem> chestList(Context& context, ChestBook& book);

GC_Chest_Info_Rspd chestInfo(Context& context);

}  // namespace server

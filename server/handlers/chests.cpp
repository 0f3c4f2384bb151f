/*
 * Keeps the chests a player has won and works out their waiting times and prices. No timer runs: a
 * slot's fields tell whether it is empty, waiting, queued, unlocking or unlocked, and readyAt is
 * compared with the current second whenever somebody asks. sendChests starts a queued chest before
 * it lists the slots, so the client sees the chest that has taken over. Talents shorten the wait
 * of chests that haven't started, while a new rank ends the current waits and makes chests faster
 * for some hours.
 */
#include "server/handlers/chests.h"

#include <algorithm>
#include <map>

#include "common/tables/item_rows.h"
#include "server/handlers/adverts.h"
#include "server/handlers/items.h"
#include "server/handlers/talents.h"

namespace server {

static constexpr Parameter percentFasterAfterNewRank{50114}, gemsForTenMinutes{30003}, hoursFasterAfterNewRank{50115},
    starterChestMinutes{50111};
// The material is added to these ids: iron has material 1, so its minutes are parameter 50105 and
// its keys parameter 50108.
static constexpr int woodenChestMinutesParameter = 50104,
                     woodenChestKeysParameter = 50107;  // parameters for wooden chests; those for iron and gold follow

static constexpr int chestSlotCount = 4;

// Returns 0 for wood, 1 for iron and 2 for gold: the tens digit of the id. Returns -1 for the starter chest.
static int chestMaterial(int chestId) {
    // 10201 / 10 = 1020, and its last digit 0 means wood. The starter chest 10113 would give 1 and
    // pass for iron, so it is sorted out first.
    return chestId == starterChest ? -1 : chestId / 10 % 10;
}

void ChestBook::initialize(Context& context) {
    slots.resize(chestSlotCount);
    // readyAt is the current second, neither 0 nor in the future, so the starter chest counts as
    // unlocked from the beginning.
    slots[0] = {starterChest, context.seconds()};
}

ChestSlot* ChestBook::findUnlockingSlot(const Context& context) {
    // A waiting chest has readyAt 0 and never matches. A chest whose second has just come no
    // longer matches either, so the next one can start.
    const auto unlocking =
        std::ranges::find_if(slots, [&](const ChestSlot& slot) { return slot.readyAt > context.seconds(); });
    return unlocking == slots.end() ? nullptr : &*unlocking;
}

void startQueuedChest(Context& context, ChestBook& book) {
    const auto next = std::ranges::find(book.slots, 1, &ChestSlot::queued);
    if (next == book.slots.end() || book.findUnlockingSlot(context)) return;
    next->queued = 0;
    // If the last unlocking ended at second 1000 and this chest takes 3600, it is ready at 4600,
    // even if the player only returns at 5000. After a new rank, freeAt can still lie in the
    // future although no chest is unlocking. The minimum then starts the chest now.
    next->readyAt = book.freeAt =
        std::min(book.freeAt, context.seconds()) + secondsToUnlock(context, context.player->id, next->chestId);
}

bool addChest(Context& context, const Player& player, int chestId) {
    std::vector<ChestSlot>& slots = context.editBook<ChestBook>(player.id).slots;
    // The first empty slot is overwritten as a whole, so nothing of the previous chest's times or
    // queue mark remains.
    const auto free = std::ranges::find(slots, 0, &ChestSlot::chestId);
    if (free == slots.end()) return false;
    *free = {chestId};
    return true;
}

int secondsToUnlock(Context& context, const std::string& playerId, int chestId) {
    const int material = chestMaterial(chestId);
    const int minutes = context.tables.parameter(material < 0 ? starterChestMinutes
                                                              : Parameter{woodenChestMinutesParameter + material});
    const bool isFast = context.readBook<ChestBook>(playerId).fastUntil > context.seconds();
    const int seconds = minutes * 60 * (isFast ? 100 - context.tables.parameter(percentFasterAfterNewRank) : 100) / 100;
    return seconds - seconds * totalTalentEffect(context, playerId, TalentEffect::ChestSpeed) / 100;
}

int keysToOpen(Context& context, int chestId) {
    // The starter chest has material -1, which is raised to 0, so it costs as many keys as a
    // wooden one.
    return context.tables.parameter(Parameter{woodenChestKeysParameter + std::max(chestMaterial(chestId), 0)});
}

int gemsToSkipWait(Context& context, int seconds) {
    // Adding 599 rounds up: 600 seconds are one unit, 601 seconds are two.
    return seconds < 1 ? 0 : (seconds + 599) / 600 * context.tables.parameter(gemsForTenMinutes);
}

std::vector<ChestListItem> chestsForClient(Context& context, const ChestBook& book) {
    const bool hasAdverts = advertsLeft(context, context.player->id, EAdType::ChestSpeedUp) > 0 &&
                            advertsLeft(context, context.player->id, EAdType::ChestOpen) > 0;
    std::vector<ChestListItem> list;
    for (const ChestSlot& slot : book.slots) {
        // Empty slots get an item too, so that positions in the list match the slot numbers.
        ChestListItem& item = list.emplace_back();
        if (slot.chestId == 0) continue;
        item.chestId = slot.chestId;
        item.isUnlock = slot.readyAt != 0;
        // A chest that hasn't started shows its full duration under the current bonuses. Once
        // started, its end is fixed and later bonuses don't move it.
        item.cdTime = slot.readyAt != 0 ? std::max(slot.readyAt - context.seconds(), 0)
                                        : secondsToUnlock(context, context.player->id, slot.chestId);
        item.canAd = hasAdverts && item.isUnlock && item.cdTime > 0;
        item.speedUp = slot.spedUp;
        item.queuing = slot.queued;
        item.costKey = keysToOpen(context, slot.chestId);
    }
    return list;
}

void sendChests(Context& context) {
    ChestBook& book = context.editBook<ChestBook>();
    startQueuedChest(context, book);
    GC_Chest_Info_Rspd& reply = context.reply<GC_Chest_Info_Rspd>();
    reply.chestList = chestsForClient(context, book);
    reply.rankUpSpeedRemainTime = std::max(book.fastUntil - context.seconds(), 0);
    reply.keyCount = context.player->chestKeys;
    reply.keyOpening = 1;
}

static void answerChestRequest(Context& context, const CG_Chest_Info_Rqst& request) {
    sendChests(context);
}
static const RegisterHandler<&answerChestRequest> answerChestRequestHandler;

// Some talents let chests unlock faster, which also lowers their price.
static void sendChestsAfterTalentChange(Context& context, const Player&) {
    sendChests(context);
}
static const AtTalentsChanged sendChestsAfterTalentChangeHook{&sendChestsAfterTalentChange};

// A new rank unlocks all of the player's chests. For some hours, their next chests then unlock faster.
static void unlockChestsAtNewRank(Context& context, Player& player) {
    ChestBook& book = context.editBook<ChestBook>(player.id);
    std::string unlocked;
    for (size_t i = 0; i < book.slots.size(); ++i) {
        ChestSlot& slot = book.slots[i];
        // Chests that are already unlocked keep their time and aren't reported as news.
        if (slot.chestId == 0 || (slot.readyAt != 0 && slot.readyAt <= context.seconds())) continue;
        slot.readyAt = context.seconds();
        slot.queued = 0;
        // If the chests in slots 0 and 2 are unlocked, the client receives "0,2".
        unlocked += (unlocked.empty() ? "" : ",") + std::to_string(i);
    }
    // This comes before the early return, because the faster hours also begin for a player without
    // a waiting chest.
    book.fastUntil = context.seconds() + context.tables.parameter(hoursFasterAfterNewRank) * 3600;
    if (unlocked.empty()) return;
    GC_Server_Event_Rspd& event = context.pushTo<GC_Server_Event_Rspd>(player.id);
    event.eventType = EServerEventType::RankUpUnlockChest;
    event.eventData = unlocked;
}
static const AtNewRank unlockChestsAtNewRankHook{&unlockChestsAtNewRank};

// The debug command "chest 10201" puts this chest into a free slot.
static void runChestCommand(Context& context, const std::string& name, int chestId, bool& isHandled) {
    if (name == "chest" && context.tables.hasRow("chest_mobile", chestId))
        isHandled = addChest(context, *context.player, chestId);
}
static const DebugCommand runChestCommandHook{&runChestCommand};

}  // namespace server

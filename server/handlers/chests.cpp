#include "server/handlers/chests.h"

#include <algorithm>
#include <map>

#include "common/tables/item_rows.h"
#include "server/handlers/adverts.h"
#include "server/handlers/items.h"
#include "server/handlers/talents.h"

namespace server {

static constexpr Parameter percentFaster{50114}, gemsForTenMinutes{30003}, hoursFaster{50115}, minutesOfTheFirst{50111};
static constexpr int minutesOfWood = 50104, keysForWood = 50107;  // then those of iron and gold

static constexpr int slotCount = 4;

// Chests won in fights are numbered 102xy: x is 0 for wood, 1 for iron, 2 for gold. The first one is a present.
static int materialOf(int chestId) {
    return chestId == firstChest ? -1 : chestId / 10 % 10;
}

void ChestBook::begin(Context& context) {
    slots.resize(slotCount);
    slots[0] = {firstChest, context.seconds()};
}

ChestSlot* ChestBook::unlocking(const Context& context) {
    const auto busy =
        std::ranges::find_if(slots, [&](const ChestSlot& slot) { return slot.readyAt > context.seconds(); });
    return busy == slots.end() ? nullptr : &*busy;
}

void followQueue(Context& context, ChestBook& book) {
    const auto next = std::ranges::find(book.slots, 1, &ChestSlot::queued);
    if (next == book.slots.end() || book.unlocking(context)) return;
    next->queued = 0;
    next->readyAt = book.freeAt =
        std::min(book.freeAt, context.seconds()) + unlockSeconds(context, context.player->id, next->chestId);
}

bool addChest(Context& context, const Player& whose, int chestId) {
    std::vector<ChestSlot>& slots = context.book<ChestBook>(whose.id).slots;
    const auto free = std::ranges::find(slots, 0, &ChestSlot::chestId);
    if (free == slots.end()) return false;
    *free = {chestId};
    return true;
}

int unlockSeconds(Context& context, const std::string& playerId, int chestId) {
    const int material = materialOf(chestId);
    const int minutes =
        context.tables.parameter(material < 0 ? minutesOfTheFirst : Parameter{minutesOfWood + material});
    const bool isFast = context.readBook<ChestBook>(playerId).fastUntil > context.seconds();
    const int seconds = minutes * 60 * (isFast ? 100 - context.tables.parameter(percentFaster) : 100) / 100;
    return seconds - seconds * talentValue(context, playerId, TalentEffect::ChestSpeed) / 100;
}

int keysFor(Context& context, int chestId) {
    return context.tables.parameter(Parameter{keysForWood + std::max(materialOf(chestId), 0)});
}

int gemsToOpen(Context& context, int seconds) {
    return seconds < 1 ? 0 : (seconds + 599) / 600 * context.tables.parameter(gemsForTenMinutes);
}

std::vector<ChestListItem> chestList(Context& context, ChestBook& book) {
    followQueue(context, book);
    const bool adverts = advertsLeft(context, context.player->id, EAdType::ChestSpeedUp) > 0 &&
                         advertsLeft(context, context.player->id, EAdType::ChestOpen) > 0;
    std::vector<ChestListItem> list;
    for (const ChestSlot& slot : book.slots) {
        ChestListItem& item = list.emplace_back();
        if (slot.chestId == 0) continue;
        item.chestId = slot.chestId;
        item.isUnlock = slot.readyAt != 0;
        item.cdTime = slot.readyAt != 0 ? std::max(slot.readyAt - context.seconds(), 0)
                                        : unlockSeconds(context, context.player->id, slot.chestId);
        item.canAd = adverts && item.isUnlock && item.cdTime > 0;
        item.speedUp = slot.spedUp;
        item.queuing = slot.queued;
        item.costKey = keysFor(context, slot.chestId);
    }
    return list;
}

GC_Chest_Info_Rspd chestInfo(Context& context) {
    ChestBook& book = context.book<ChestBook>();
    GC_Chest_Info_Rspd reply;
    reply.chestList = chestList(context, book);
    reply.rankUpSpeedRemainTime = std::max(book.fastUntil - context.seconds(), 0);
    reply.keyCount = context.player->chestKeys;
    reply.keyOpening = 1;
    return reply;
}

static void sendChests(Context& context, const CG_Chest_Info_Rqst& request) {
    context.reply<GC_Chest_Info_Rspd>() = chestInfo(context);
}
static const Handles<&sendChests> info;

// A new rank unlocks every chest that waits, and for a while the next ones unlock faster.
static void celebrateRank(Context& context, Player& whose) {
    ChestBook& book = context.book<ChestBook>(whose.id);
    std::string unlocked;
    for (size_t i = 0; i < book.slots.size(); ++i) {
        ChestSlot& slot = book.slots[i];
        if (slot.chestId == 0 || (slot.readyAt != 0 && slot.readyAt <= context.seconds())) continue;
        slot.readyAt = context.seconds();
        slot.queued = 0;
        unlocked += (unlocked.empty() ? "" : ",") + std::to_string(i);
    }
    book.fastUntil = context.seconds() + context.tables.parameter(hoursFaster) * 3600;
    if (unlocked.empty()) return;
    GC_Server_Event_Rspd& event = context.pushTo<GC_Server_Event_Rspd>(whose.id);
    event.eventType = EServerEventType::RankUpUnlockChest;
    event.eventData = unlocked;
}
static const AtNewRank celebration{&celebrateRank};

// "chest 10201"
static void findChest(Context& context, const std::string& name, int chestId, bool& known) {
    if (name == "chest" && context.tables.hasRow("chest_mobile", chestId))
        known = addChest(context, *context.player, chestId);
}
static const DebugCommand finding{&findChest};

}  // namespace server

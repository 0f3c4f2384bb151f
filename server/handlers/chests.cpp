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

void ChestBook::begin(Visit& visit) {
    slots.resize(slotCount);
    slots[0] = {firstChest, visit.seconds()};
}

ChestSlot* ChestBook::unlocking(const Visit& visit) {
    const auto busy =
        std::ranges::find_if(slots, [&](const ChestSlot& slot) { return slot.readyAt > visit.seconds(); });
    return busy == slots.end() ? nullptr : &*busy;
}

void followQueue(Visit& visit, ChestBook& book) {
    const auto next = std::ranges::find(book.slots, 1, &ChestSlot::queued);
    if (next == book.slots.end() || book.unlocking(visit)) return;
    next->queued = 0;
    next->readyAt = book.freeAt =
        std::min(book.freeAt, visit.seconds()) + unlockSeconds(visit, visit.player->id, next->chestId);
}

bool addChest(Visit& visit, const Player& whose, int chestId) {
    std::vector<ChestSlot>& slots = visit.book<ChestBook>(whose.id).slots;
    const auto free = std::ranges::find(slots, 0, &ChestSlot::chestId);
    if (free == slots.end()) return false;
    *free = {chestId};
    return true;
}

int unlockSeconds(Visit& visit, const std::string& playerId, int chestId) {
    const int material = materialOf(chestId);
    const int minutes = visit.tables.parameter(material < 0 ? minutesOfTheFirst : Parameter{minutesOfWood + material});
    const bool isFast = visit.look<ChestBook>(playerId).fastUntil > visit.seconds();
    const int seconds = minutes * 60 * (isFast ? 100 - visit.tables.parameter(percentFaster) : 100) / 100;
    return seconds - seconds * talentValue(visit, playerId, TalentEffect::ChestSpeed) / 100;
}

int keysFor(Visit& visit, int chestId) {
    return visit.tables.parameter(Parameter{keysForWood + std::max(materialOf(chestId), 0)});
}

int gemsToOpen(Visit& visit, int seconds) {
    return seconds < 1 ? 0 : (seconds + 599) / 600 * visit.tables.parameter(gemsForTenMinutes);
}

std::vector<ChestListItem> chestList(Visit& visit, ChestBook& book) {
    followQueue(visit, book);
    const bool adverts = advertsLeft(visit, visit.player->id, EAdType::ChestSpeedUp) > 0 &&
                         advertsLeft(visit, visit.player->id, EAdType::ChestOpen) > 0;
    std::vector<ChestListItem> list;
    for (const ChestSlot& slot : book.slots) {
        ChestListItem& item = list.emplace_back();
        if (slot.chestId == 0) continue;
        item.chestId = slot.chestId;
        item.isUnlock = slot.readyAt != 0;
        item.cdTime = slot.readyAt != 0 ? std::max(slot.readyAt - visit.seconds(), 0)
                                        : unlockSeconds(visit, visit.player->id, slot.chestId);
        item.canAd = adverts && item.isUnlock && item.cdTime > 0;
        item.speedUp = slot.spedUp;
        item.queuing = slot.queued;
        item.costKey = keysFor(visit, slot.chestId);
    }
    return list;
}

GC_Chest_Info_Rspd chestInfo(Visit& visit) {
    ChestBook& book = visit.book<ChestBook>();
    GC_Chest_Info_Rspd reply;
    reply.chestList = chestList(visit, book);
    reply.rankUpSpeedRemainTime = std::max(book.fastUntil - visit.seconds(), 0);
    reply.keyCount = visit.player->chestKeys;
    reply.keyOpening = 1;
    return reply;
}

static void sendChests(Visit& visit, const CG_Chest_Info_Rqst& request) {
    visit.answer<GC_Chest_Info_Rspd>() = chestInfo(visit);
}
static const Handles<&sendChests> info;

// A new rank unlocks every chest that waits, and for a while the next ones unlock faster.
static void celebrateRank(Visit& visit, Player& whose) {
    ChestBook& book = visit.book<ChestBook>(whose.id);
    std::string unlocked;
    for (size_t i = 0; i < book.slots.size(); ++i) {
        ChestSlot& slot = book.slots[i];
        if (slot.chestId == 0 || (slot.readyAt != 0 && slot.readyAt <= visit.seconds())) continue;
        slot.readyAt = visit.seconds();
        slot.queued = 0;
        unlocked += (unlocked.empty() ? "" : ",") + std::to_string(i);
    }
    book.fastUntil = visit.seconds() + visit.tables.parameter(hoursFaster) * 3600;
    if (unlocked.empty()) return;
    GC_Server_Event_Rspd& event = visit.tell<GC_Server_Event_Rspd>(whose.id);
    event.eventType = EServerEventType::RankUpUnlockChest;
    event.eventData = unlocked;
}
static const AtNewRank celebration{&celebrateRank};

// "chest 10201"
static void findChest(Visit& visit, const std::string& name, int chestId, bool& known) {
    if (name == "chest" && visit.tables.hasRow("chest_mobile", chestId))
        known = addChest(visit, *visit.player, chestId);
}
static const DebugCommand finding{&findChest};

}  // namespace server

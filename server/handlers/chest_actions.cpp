// What players do with their chests: begin to unlock one, line up the next, open it in time or before it.
#include <algorithm>

#include "server/handlers/adverts.h"
#include "server/handlers/chests.h"

namespace server {

static constexpr Parameter minutesOfAVideo{50110};

// Null for an empty place or one that isn't there. Whoever is next in line has begun.
static ChestSlot* slotAt(Visit& visit, int place) {
    followQueue(visit, visit.book<ChestBook>());
    std::vector<ChestSlot>& slots = visit.book<ChestBook>().slots;
    const bool exists = place >= 0 && place < static_cast<int>(slots.size());
    ChestSlot* slot = exists ? &slots[static_cast<size_t>(place)] : nullptr;
    return slot && slot->chestId != 0 ? slot : nullptr;
}

// A refusal tells how things stand, too.
template <class Reply>
static void refuse(Visit& visit, EServerError code, std::string_view why) {
    visit.refuse<Reply>(code, why).chestList = chestList(visit, visit.book<ChestBook>());
}

static void unlock(Visit& visit, const CG_Chest_Unlock_Rqst& request) {
    using Reply = GC_Chest_Unlock_Rspd;
    ChestBook& book = visit.book<ChestBook>();
    ChestSlot* slot = slotAt(visit, request.chestIdx);
    if (!slot) return refuse<Reply>(visit, EServerError::Refused, "There is no such chest here");
    if (slot->readyAt == 0) {
        if (book.unlocking(visit)) return refuse<Reply>(visit, EServerError::Refused, "Another chest is unlocking");
        slot->readyAt = book.freeAt = visit.seconds() + unlockSeconds(visit, visit.player->id, slot->chestId);
        slot->spedUp = book.fastUntil > visit.seconds();
    }
    visit.answer<Reply>().chestList = chestList(visit, book);
}
static const Handles<&unlock> unlocking;

static void queue(Visit& visit, const CG_Chest_Queue_Rqst& request) {
    using Reply = GC_Chest_Queue_Rspd;
    ChestBook& book = visit.book<ChestBook>();
    ChestSlot* slot = slotAt(visit, request.chestIdx);
    bool privileged = false;
    AskPrivilege::run(visit, *visit.player, privileged);
    if (!privileged) return refuse<Reply>(visit, EServerError::Refused, "Chests only line up with a month card");
    if (!slot || slot->readyAt != 0) return refuse<Reply>(visit, EServerError::Refused, "There is no such chest here");
    for (ChestSlot& other : book.slots) other.queued = 0;
    slot->queued = 1;
    if (!book.unlocking(visit)) book.freeAt = visit.seconds();
    Reply& reply = visit.answer<Reply>();
    reply.chestIdx = request.chestIdx;
    reply.chestList = chestList(visit, book);
}
static const Handles<&queue> queuing;

// Empties the place and gives what was in it.
template <class Reply>
static void open(Visit& visit, ChestSlot& slot, int place) {
    ChestBook& book = visit.book<ChestBook>();
    const int chest = slot.chestId;
    // The next one needn't wait for a time that was bought.
    if (slot.readyAt > visit.seconds()) book.freeAt = visit.seconds();
    slot = {};
    Reply& reply = visit.answer<Reply>();
    reply.chestIdx = place;
    reply.chestId = chest;
    reply.chestList = chestList(visit, book);
    reply.itemList = openChest(visit, *visit.player, chest);
}

static void openInTime(Visit& visit, const CG_Chest_Open_Rqst& request) {
    using Reply = GC_Chest_Open_Rspd;
    ChestSlot* slot = slotAt(visit, request.chestIdx);
    if (!slot) return refuse<Reply>(visit, EServerError::Refused, "There is no such chest here");
    // The player sees a countdown of his own, which may be ahead by a moment.
    constexpr int ahead = 2;
    const int left = slot->readyAt == 0 ? unlockSeconds(visit, visit.player->id, slot->chestId)
                                        : slot->readyAt - visit.seconds() - ahead;
    const bool ready = slot->readyAt != 0 && left <= 0;
    if (!ready && request.useGem != 1) return refuse<Reply>(visit, EServerError::Refused, "This chest isn't ready yet");
    if (!ready && !visit.change(Amount::Gem, -gemsToOpen(visit, left)))
        return refuse<Reply>(visit, EServerError::TooPoor, "Not enough gems");
    open<Reply>(visit, *slot, request.chestIdx);
}
static const Handles<&openInTime> opening;

static void openWithKeys(Visit& visit, const CG_Chest_KeyOpen_Rqst& request) {
    using Reply = GC_Chest_KeyOpen_Rspd;
    ChestSlot* slot = slotAt(visit, request.chestIdx);
    if (!slot) return refuse<Reply>(visit, EServerError::Refused, "There is no such chest here");
    const bool ready = slot->readyAt != 0 && slot->readyAt <= visit.seconds();
    if (!ready && !visit.change(Amount::ChestKey, -keysFor(visit, slot->chestId)))
        return refuse<Reply>(visit, EServerError::TooPoor, "Not enough keys");
    open<Reply>(visit, *slot, request.chestIdx);
}
static const Handles<&openWithKeys> keyOpening;

// An advert takes an hour off the chest that unlocks. In its last hour it opens at once.
static void hurry(Visit& visit, EAdType type) {
    if (type != EAdType::ChestSpeedUp && type != EAdType::ChestOpen) return;
    ChestBook& book = visit.book<ChestBook>();
    ChestSlot* slot = book.unlocking(visit);
    if (!slot) return;
    const int hour = visit.tables.parameter(minutesOfAVideo) * 60;
    const int chest = slot->chestId;
    const bool opens = type == EAdType::ChestOpen && slot->readyAt - visit.seconds() <= hour;
    if (opens) {
        *slot = {};
        book.freeAt = visit.seconds();
    } else {
        slot->readyAt = book.freeAt = std::max(slot->readyAt - hour, visit.seconds());
        slot->spedUp = 1;
    }
    visit.answer<GC_Chest_Info_Rspd>() = chestInfo(visit);
    if (!opens) return;
    GC_Chest_RewardList_Rspd& reveal = visit.answer<GC_Chest_RewardList_Rspd>();
    reveal.chestId = chest;
    reveal.itemList = openChest(visit, *visit.player, chest);
}
static const AtAdvert chestAdvert{&hurry};

}  // namespace server

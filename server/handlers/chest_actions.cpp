// What players do with their chests: begin to unlock one, line up the next, open it in time or before it.
#include <algorithm>

#include "server/handlers/adverts.h"
#include "server/handlers/chests.h"

namespace server {

static constexpr Parameter minutesOfAVideo{50110};

// Null for an empty place or one that isn't there. Whoever is next in line has begun.
static ChestSlot* slotAt(Context& context, int place) {
    followQueue(context, context.book<ChestBook>());
    std::vector<ChestSlot>& slots = context.book<ChestBook>().slots;
    const bool exists = place >= 0 && place < static_cast<int>(slots.size());
    ChestSlot* slot = exists ? &slots[static_cast<size_t>(place)] : nullptr;
    return slot && slot->chestId != 0 ? slot : nullptr;
}

// A refusal tells how things stand, too.
template <class Reply>
static void refuse(Context& context, EServerError code, std::string_view why) {
    context.refuse<Reply>(code, why).chestList = chestList(context, context.book<ChestBook>());
}

static void unlock(Context& context, const CG_Chest_Unlock_Rqst& request) {
    using Reply = GC_Chest_Unlock_Rspd;
    ChestBook& book = context.book<ChestBook>();
    ChestSlot* slot = slotAt(context, request.chestIdx);
    if (!slot) return refuse<Reply>(context, EServerError::Refused, "There is no such chest here");
    if (slot->readyAt == 0) {
        if (book.unlocking(context)) return refuse<Reply>(context, EServerError::Refused, "Another chest is unlocking");
        slot->readyAt = book.freeAt = context.seconds() + unlockSeconds(context, context.player->id, slot->chestId);
        slot->spedUp = book.fastUntil > context.seconds();
    }
    context.reply<Reply>().chestList = chestList(context, book);
}
static const Handles<&unlock> unlocking;

static void queue(Context& context, const CG_Chest_Queue_Rqst& request) {
    using Reply = GC_Chest_Queue_Rspd;
    ChestBook& book = context.book<ChestBook>();
    ChestSlot* slot = slotAt(context, request.chestIdx);
    bool privileged = false;
    AskPrivilege::run(context, *context.player, privileged);
    if (!privileged) return refuse<Reply>(context, EServerError::Refused, "Chests only line up with a month card");
    if (!slot || slot->readyAt != 0)
        return refuse<Reply>(context, EServerError::Refused, "There is no such chest here");
    for (ChestSlot& other : book.slots) other.queued = 0;
    slot->queued = 1;
    if (!book.unlocking(context)) book.freeAt = context.seconds();
    Reply& reply = context.reply<Reply>();
    reply.chestIdx = request.chestIdx;
    reply.chestList = chestList(context, book);
}
static const Handles<&queue> queuing;

// Empties the place and gives what was in it.
template <class Reply>
static void open(Context& context, ChestSlot& slot, int place) {
    ChestBook& book = context.book<ChestBook>();
    const int chest = slot.chestId;
    // The next one needn't wait for a time that was bought.
    if (slot.readyAt > context.seconds()) book.freeAt = context.seconds();
    slot = {};
    Reply& reply = context.reply<Reply>();
    reply.chestIdx = place;
    reply.chestId = chest;
    reply.chestList = chestList(context, book);
    reply.itemList = openChest(context, *context.player, chest);
}

static void openInTime(Context& context, const CG_Chest_Open_Rqst& request) {
    using Reply = GC_Chest_Open_Rspd;
    ChestSlot* slot = slotAt(context, request.chestIdx);
    if (!slot) return refuse<Reply>(context, EServerError::Refused, "There is no such chest here");
    // The player sees a countdown of his own, which may be ahead by a moment.
    constexpr int ahead = 2;
    const int left = slot->readyAt == 0 ? unlockSeconds(context, context.player->id, slot->chestId)
                                        : slot->readyAt - context.seconds() - ahead;
    const bool ready = slot->readyAt != 0 && left <= 0;
    if (!ready && request.useGem != 1)
        return refuse<Reply>(context, EServerError::Refused, "This chest isn't ready yet");
    if (!ready && !context.change(Amount::Gem, -gemsToOpen(context, left)))
        return refuse<Reply>(context, EServerError::TooPoor, "Not enough gems");
    open<Reply>(context, *slot, request.chestIdx);
}
static const Handles<&openInTime> opening;

static void openWithKeys(Context& context, const CG_Chest_KeyOpen_Rqst& request) {
    using Reply = GC_Chest_KeyOpen_Rspd;
    ChestSlot* slot = slotAt(context, request.chestIdx);
    if (!slot) return refuse<Reply>(context, EServerError::Refused, "There is no such chest here");
    const bool ready = slot->readyAt != 0 && slot->readyAt <= context.seconds();
    if (!ready && !context.change(Amount::ChestKey, -keysFor(context, slot->chestId)))
        return refuse<Reply>(context, EServerError::TooPoor, "Not enough keys");
    open<Reply>(context, *slot, request.chestIdx);
}
static const Handles<&openWithKeys> keyOpening;

// An advert takes an hour off the chest that unlocks. In its last hour it opens at once.
static void hurry(Context& context, EAdType type) {
    if (type != EAdType::ChestSpeedUp && type != EAdType::ChestOpen) return;
    ChestBook& book = context.book<ChestBook>();
    ChestSlot* slot = book.unlocking(context);
    if (!slot) return;
    const int hour = context.tables.parameter(minutesOfAVideo) * 60;
    const int chest = slot->chestId;
    const bool opens = type == EAdType::ChestOpen && slot->readyAt - context.seconds() <= hour;
    if (opens) {
        *slot = {};
        book.freeAt = context.seconds();
    } else {
        slot->readyAt = book.freeAt = std::max(slot->readyAt - hour, context.seconds());
        slot->spedUp = 1;
    }
    context.reply<GC_Chest_Info_Rspd>() = chestInfo(context);
    if (!opens) return;
    GC_Chest_RewardList_Rspd& reveal = context.reply<GC_Chest_RewardList_Rspd>();
    reveal.chestId = chest;
    reveal.itemList = openChest(context, *context.player, chest);
}
static const AtAdvert chestAdvert{&hurry};

}  // namespace server

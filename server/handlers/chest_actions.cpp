// Requests for the chests that a player has won: unlocking, queuing and opening them.
#include <algorithm>

#include "server/handlers/adverts.h"
#include "server/handlers/chests.h"
#include "server/handlers/subscriptions.h"

namespace server {

static constexpr Parameter minutesSavedPerAdvert{50110};

// Starts the queued chest if its turn has come, and returns the player's chests.
static ChestBook& updateChests(Context& context) {
    ChestBook& book = context.editBook<ChestBook>();
    startQueuedChest(context, book);
    return book;
}

static ChestSlot* findFilledSlot(ChestBook& book, int index) {
    const bool exists = index >= 0 && index < static_cast<int>(book.slots.size());
    ChestSlot* slot = exists ? &book.slots[static_cast<size_t>(index)] : nullptr;
    return slot && slot->chestId != 0 ? slot : nullptr;
}

// Adds the current chests to the error reply, as the client may show outdated ones.
template <class Reply>
static void refuseWithChests(Context& context, EServerError code, std::string_view why) {
    context.addRefusal<Reply>(code, why).chestList = chestsForClient(context, context.editBook<ChestBook>());
}

static void startUnlockingChest(Context& context, const CG_Chest_Unlock_Rqst& request) {
    using Reply = GC_Chest_Unlock_Rspd;
    ChestBook& book = updateChests(context);
    ChestSlot* slot = findFilledSlot(book, request.chestIdx);
    if (!slot) return refuseWithChests<Reply>(context, EServerError::Refused, "There is no such chest here");
    if (slot->readyAt == 0) {
        if (book.findUnlockingSlot(context))
            return refuseWithChests<Reply>(context, EServerError::Refused, "Another chest is unlocking");
        slot->readyAt = book.freeAt = context.seconds() + secondsToUnlock(context, context.player->id, slot->chestId);
        slot->spedUp = book.fastUntil > context.seconds();
    }
    context.reply<Reply>().chestList = chestsForClient(context, book);
}
static const RegisterHandler<&startUnlockingChest> startUnlockingChestHandler;

static void queueChest(Context& context, const CG_Chest_Queue_Rqst& request) {
    using Reply = GC_Chest_Queue_Rspd;
    ChestBook& book = updateChests(context);
    ChestSlot* slot = findFilledSlot(book, request.chestIdx);
    if (!isSubscriber(context, context.player->id))
        return refuseWithChests<Reply>(context, EServerError::Refused, "You need a month card to queue chests");
    if (!slot || slot->readyAt != 0)
        return refuseWithChests<Reply>(context, EServerError::Refused, "There is no such chest here");
    for (ChestSlot& other : book.slots) other.queued = 0;
    slot->queued = 1;
    if (!book.findUnlockingSlot(context)) book.freeAt = context.seconds();
    startQueuedChest(context, book);
    Reply& reply = context.reply<Reply>();
    reply.chestIdx = request.chestIdx;
    reply.chestList = chestsForClient(context, book);
}
static const RegisterHandler<&queueChest> queueChestHandler;

template <class Reply>
static void openChestInSlot(Context& context, ChestSlot& slot, int index) {
    ChestBook& book = context.editBook<ChestBook>();
    const int chest = slot.chestId;
    // If the chest was opened before it was ready, the queued one can start now.
    if (slot.readyAt > context.seconds()) book.freeAt = context.seconds();
    slot = {};
    startQueuedChest(context, book);
    Reply& reply = context.reply<Reply>();
    reply.chestIdx = index;
    reply.chestId = chest;
    reply.chestList = chestsForClient(context, book);
    reply.itemList = openChest(context, *context.player, chest);
}

static void openReadyChestOrPayGems(Context& context, const CG_Chest_Open_Rqst& request) {
    using Reply = GC_Chest_Open_Rspd;
    ChestBook& book = updateChests(context);
    ChestSlot* slot = findFilledSlot(book, request.chestIdx);
    if (!slot) return refuseWithChests<Reply>(context, EServerError::Refused, "There is no such chest here");
    // The client's own countdown may end a moment earlier than the server's.
    constexpr int tolerance = 2;
    const int secondsLeft = slot->readyAt == 0 ? secondsToUnlock(context, context.player->id, slot->chestId)
                                               : slot->readyAt - context.seconds() - tolerance;
    const bool isReady = slot->readyAt != 0 && secondsLeft <= 0;
    if (!isReady && request.useGem != 1)
        return refuseWithChests<Reply>(context, EServerError::Refused, "This chest isn't ready yet");
    // For some hours after a new rank, chests unlock faster and cost less. Refuse a price that the player saw then.
    const bool areFastHoursOver = slot->readyAt == 0 && book.fastUntil <= context.seconds();
    if (areFastHoursOver && refuseIfOutdated<Reply>(context, request, book.fastUntil)) return;
    if (!isReady && !context.change(Amount::Gem, -gemsToSkipWait(context, secondsLeft)))
        return refuseWithChests<Reply>(context, EServerError::TooPoor, "Not enough gems");
    openChestInSlot<Reply>(context, *slot, request.chestIdx);
}
static const RegisterHandler<&openReadyChestOrPayGems> openReadyChestOrPayGemsHandler;

static void openChestWithKeys(Context& context, const CG_Chest_KeyOpen_Rqst& request) {
    using Reply = GC_Chest_KeyOpen_Rspd;
    ChestSlot* slot = findFilledSlot(updateChests(context), request.chestIdx);
    if (!slot) return refuseWithChests<Reply>(context, EServerError::Refused, "There is no such chest here");
    const bool isReady = slot->readyAt != 0 && slot->readyAt <= context.seconds();
    if (!isReady && !context.change(Amount::ChestKey, -keysToOpen(context, slot->chestId)))
        return refuseWithChests<Reply>(context, EServerError::TooPoor, "Not enough keys");
    openChestInSlot<Reply>(context, *slot, request.chestIdx);
}
static const RegisterHandler<&openChestWithKeys> openChestWithKeysHandler;

// An advert shortens the current unlocking by a fixed time. If no more than this time is left, an advert of the type
// ChestOpen opens the chest at once, even if it has become ready during the advert and another one unlocks now.
static void speedUpChestAfterAdvert(Context& context, const CG_Ad_End_Rqst& request) {
    const bool isForOpening = request.adType == EAdType::ChestOpen;
    if (!isForOpening && request.adType != EAdType::ChestSpeedUp) return;
    ChestBook& book = context.editBook<ChestBook>();
    ChestSlot* slot = isForOpening ? findFilledSlot(book, request.chestIdx) : book.findUnlockingSlot(context);
    if (!slot || slot->readyAt == 0) return;
    const int advertSeconds = context.tables.parameter(minutesSavedPerAdvert) * 60;
    const int chest = slot->chestId;
    const bool opens = isForOpening && slot->readyAt - context.seconds() <= advertSeconds;
    if (opens) {
        if (slot->readyAt > context.seconds()) book.freeAt = context.seconds();
        *slot = {};
    } else {
        slot->readyAt = book.freeAt = std::max(slot->readyAt - advertSeconds, context.seconds());
        slot->spedUp = 1;
    }
    sendChests(context);
    if (!opens) return;
    GC_Chest_RewardList_Rspd& reveal = context.reply<GC_Chest_RewardList_Rspd>();
    reveal.chestId = chest;
    reveal.itemList = openChest(context, *context.player, chest);
}
static const AtAdvertEndRequest speedUpChestAfterAdvertHook{&speedUpChestAfterAdvert};

}  // namespace server

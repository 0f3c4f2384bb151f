#include <algorithm>

#include "common/wire/codec.h"
#include "server/handlers/player_data.h"
#include "server/match/room.h"

// Requests during a fight: the board as the player sees it, the newest batch of events, moves, emotes and giving up.
namespace server {

static constexpr Parameter roundsBeforeGivingUp{50015};

static Room* roomOf(Context& context, const std::string& key) {
    Room* room = roomsOf(context).find(key, context.player->id);
    if (room) room->seen(room->seatOf(context.player->id), context.now);
    return room;
}

// Replies that the rival never came: the fight doesn't count, and the client looks for another one.
template <class T>
static void replyNobodyCame(Context& context) {
    context.reply<T>().errorCode = static_cast<int>(EFightError::NobodyCame);
}

template <class T>
static void refuseInFight(Context& context) {
    context.reply<T>().errorCode = static_cast<int>(EFightError::No);
}

static FightUser fightUserOf(Context& context, const Room& room, int seat) {
    const Seat& who = room.seats[seat];
    return {.userId = who.fighter.userId,
            .nickName = who.nickName,
            .head = who.head,
            .hp = room.fight->baseHp(seat),
            .maxHp = room.fight->baseMaxHp(seat),
            .activePassport = hasPass(context, who.fighter.userId),
            .heroList = room.fight->heroes(seat),
            .headFrame = who.headFrame};
}

// Whether the client shows the result in a challenge's window instead of the usual one.
static bool isChallenge(EMatchType type) {
    return (type >= EMatchType::Challenge && type <= EMatchType::ExtraTime) || type >= EMatchType::Activity1;
}

// Returns a new player's opening fight, or null if they have played it. It needs no search for a rival, so the client
// has no room key for it.
static Room* openingFight(Context& context) {
    if (guideStep(context) >= afterOpening) return nullptr;
    for (const auto& room : roomsOf(context).rooms)
        if (room->isOpening && room->runs() && room->seatOf(context.player->id) >= 0) return room.get();
    Search search{.playerId = context.player->id};
    Room& room = openRoom(context, search, nullptr);
    room.isOpening = true;
    return &room;
}

static void sendBoard(Context& context, const CG_Fight_Data_Rqst& request) {
    Room* room = roomOf(context, request.roomKey);
    if (!room) room = openingFight(context);
    if (!room) {
        // The client leaves this fight and won't ask for its result, so pay the rewards now.
        settleAll(context);
        return refuseInFight<GC_Fight_Data_Rspd>(context);
    }
    if (room->state == RoomState::Void) return replyNobodyCame<GC_Fight_Data_Rspd>(context);
    const int seat = room->seatOf(context.player->id);
    room->loaded(context, seat);
    GC_Fight_Data_Rspd& reply = context.reply<GC_Fight_Data_Rspd>();
    reply.roundData = room->record(context.now);
    reply.userList = {fightUserOf(context, *room, 0), fightUserOf(context, *room, 1)};
    reply.slotList = room->fight->slots(seat);
    reply.isTraining = room->type == EMatchType::Training;
    reply.isChallenge = isChallenge(room->type);
    reply.matchType = room->type;
    reply.chooseHeroData = room->draftAt(context.now);
    reply.friendFight = room->isFriendly;
    // The board alone doesn't end the fight: report the batch before, so that the client requests the last one.
    if (room->isOver()) --reply.roundData.roundEventId;
}
static const Handles<&sendBoard> board;

static void addRivalsEmote(const Room& room, int seat, int heard, GC_Fight_Refresh_Rspd& reply) {
    const Seat &mine = room.seats[seat], &rival = room.seats[1 - seat];
    reply.chatId = std::max({heard, mine.chatId, rival.chatId});
    if (rival.chatId <= heard) return;
    reply.chatUserId = rival.fighter.userId;
    reply.emoji = rival.emoji;
}

// For a fight that the server no longer has: it ended long ago, or couldn't be restored after a restart. Sends its
// stored end, or one without a winner if there is none.
static void endMissingFight(Context& context, const CG_Fight_Refresh_Rqst& request) {
    GC_Fight_Refresh_Rspd& reply = context.reply<GC_Fight_Refresh_Rspd>();
    reply.roundId = request.roundId;
    reply.roundData.roundId = request.roundId;
    reply.roundData.roundEventId = request.roundEventId;
    reply.roundData.roundState = ERoundState::RoundEnd;
    reply.roundEventList = {{ERoundEventType::GameOver, Codec::Encode(RoundEvent_GameOver())}};
    if (const FightOutcome* fight = outcomeOf(context, context.player->id, request.roomKey))
        reply.roundEventList = {fight->end};
}

static void sendFightEvents(Context& context, const CG_Fight_Refresh_Rqst& request) {
    Room* room = roomOf(context, request.roomKey);
    if (!room) return endMissingFight(context, request);
    if (room->state == RoomState::Void) return replyNobodyCame<GC_Fight_Refresh_Rspd>(context);
    const int seat = room->seatOf(context.player->id);
    room->heard(seat, request.roundEventId, context.now);
    GC_Fight_Refresh_Rspd& reply = context.reply<GC_Fight_Refresh_Rspd>();
    reply.roundData = room->record(context.now);
    reply.roundId = reply.roundData.roundId;
    reply.roundEventList = room->eventsAfter(seat, request.roundEventId, context.now);
    addRivalsEmote(*room, seat, request.chatId, reply);
}
static const Handles<&sendFightEvents> news;

static void noteRoundEnd(Context& context, const CG_Fight_RoundEnd_Rqst& request) {
    if (Room* room = roomOf(context, request.roomKey)) room->played(room->seatOf(context.player->id), context.now);
    context.reply<GC_Fight_RoundEnd_Rspd>();
}
static const Handles<&noteRoundEnd> roundEnd;

static void drawLine(Context& context, const CG_Fight_RoundMove_Rqst& request) {
    Room* room = roomOf(context, request.roomKey);
    if (!room || request.roundId != room->fight->roundId()) return refuseInFight<GC_Fight_RoundMove_Rspd>(context);
    const int seat = room->seatOf(context.player->id);
    switch (room->play(context, seat, request.moveList)) {
        case fight::Refusal::None:
            break;
        case fight::Refusal::NoLine:
            // The client has disabled its input and enables it only after it has loaded the board again.
            context.reply<GC_Fight_RoundMove_Rspd>().errorCode = static_cast<int>(EFightError::Reload);
            return;
        default:
            return refuseInFight<GC_Fight_RoundMove_Rspd>(context);
    }
    GC_Fight_RoundMove_Rspd& reply = context.reply<GC_Fight_RoundMove_Rspd>();
    reply.roundData = room->record(context.now);
    reply.roundEventList = room->eventsAfter(seat, reply.roundData.roundEventId - 1, context.now);
}
static const Handles<&drawLine> move;

// A fight that is over counts as running until the player has seen its result, so that the client returns to it.
static void sendWhetherFightRuns(Context& context, const CG_Fight_Query_Rqst& request) {
    const Room* room = roomOf(context, request.roomKey);
    context.reply<GC_Fight_Query_Rspd>().isFighting =
        room && (room->runs() || (room->isOver() && !room->seats[room->seatOf(context.player->id)].knowsResult));
}
static const Handles<&sendWhetherFightRuns> query;

static void closeTraining(Context& context, const CG_Fight_Close_Rqst& request) {
    const Room* room = roomOf(context, request.roomKey);
    if (room && room->type == EMatchType::Training) closeRoom(context, *room);
    context.reply<GC_Fight_Close_Rspd>();
}
static const Handles<&closeTraining> close;

static void giveUp(Context& context, const CG_Fight_GiveUp_Rqst& request) {
    Room* room = roomOf(context, request.roomKey);
    const int seat = room ? room->seatOf(context.player->id) : -1;
    const bool may = room && room->state == RoomState::Drawing && room->fight->mover() == seat &&
                     room->fight->roundId() >= context.tables.parameter(roundsBeforeGivingUp);
    if (!may) return refuseInFight<GC_Fight_GiveUp_Rspd>(context);
    room->giveUp(context, seat);
    context.reply<GC_Fight_GiveUp_Rspd>();
}
static const Handles<&giveUp> surrender;

static void sendEmote(Context& context, const CG_Fight_Chat_Rqst& request) {
    constexpr int emotes = 4;
    constexpr int64_t emotePause = 3'000;
    Room* room = roomOf(context, request.roomKey);
    const bool known = (request.emoji >= 1 && request.emoji <= emotes) ||
                       (request.emoji >= 1000 && context.tables.hasRow("phrase_mobile", request.emoji));
    if (!room || !known) return refuseInFight<GC_Fight_Chat_Rspd>(context);
    Seat& mine = room->seats[room->seatOf(context.player->id)];
    if (context.now - mine.chatAt < emotePause) return refuseInFight<GC_Fight_Chat_Rspd>(context);
    mine.chatAt = context.now;
    mine.emoji = request.emoji;
    // Ids must grow across fights and restarts: a client asks for emotes after the last id it knows.
    int& last = roomsOf(context).lastChat;
    mine.chatId = last = std::max(last + 1, context.seconds());
    context.reply<GC_Fight_Chat_Rspd>().emoji = request.emoji;
}
static const Handles<&sendEmote> chat;

static void sendDraft(Context& context, const CG_Fight_ChooseHeroData_Rqst& request) {
    const Room* room = roomOf(context, request.roomKey);
    if (!room) return refuseInFight<GC_Fight_ChooseHeroData_Rspd>(context);
    context.reply<GC_Fight_ChooseHeroData_Rspd>().chooseHeroData = room->draftAt(context.now);
}
static const Handles<&sendDraft> draft;

static void chooseHero(Context& context, const CG_Fight_ChooseHero_Rqst& request) {
    Room* room = roomOf(context, request.roomKey);
    if (!room || !room->choose(context, room->seatOf(context.player->id), request.colour, request.heroId))
        return refuseInFight<GC_Fight_ChooseHero_Rspd>(context);
    context.reply<GC_Fight_ChooseHero_Rspd>().chooseHeroData = room->draftAt(context.now);
}
static const Handles<&chooseHero> choice;

// The debug commands "win" and "lose" end the player's fight. The client expects no reply.
static void endFightByDebugCommand(Context& context, const CG_Fight_GmCmd_Rqst& request) {
    if (!context.options.debug || (request.cmd != "win" && request.cmd != "lose")) return;
    for (const auto& room : roomsOf(context).rooms)
        if (const int seat = room->seatOf(context.player->id); seat >= 0 && room->state == RoomState::Drawing)
            room->giveUp(context, request.cmd == "win" ? 1 - seat : seat);
}
static const Handles<&endFightByDebugCommand> fightDebugCommands;

}  // namespace server

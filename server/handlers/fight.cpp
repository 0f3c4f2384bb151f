#include <algorithm>

#include "common/wire/codec.h"
#include "server/handlers/player_data.h"
#include "server/handlers/season_pass.h"
#include "server/match/room.h"

// Requests during a fight: loading the board, receiving events, drawing lines, sending emotes and giving up.
namespace server {

static constexpr Parameter roundsBeforeGivingUp{50015};

static Room* findRoomAndNoteRequest(Context& context, const std::string& key) {
    Room* room = allRooms(context).find(key, context.player->id);
    if (room) room->noteRequest(room->seatOf(context.player->id), context.now);
    return room;
}

// Tells the client that the rival never came. The fight doesn't count, and the client looks for another rival.
template <class T>
static void replyRivalNeverCame(Context& context) {
    context.reply<T>().errorCode = static_cast<int>(EFightError::NobodyCame);
}

template <class T>
static void refuseFightRequest(Context& context) {
    context.reply<T>().errorCode = static_cast<int>(EFightError::No);
}

static FightUser fightUserOf(Context& context, const Room& room, int seat) {
    const Seat& player = room.seats[seat];
    return {.userId = player.participant.userId,
            .nickName = player.nickName,
            .head = player.head,
            .hp = room.fight->baseHp(seat),
            .maxHp = room.fight->baseMaxHp(seat),
            .activePassport = hasSeasonPass(context, player.participant.userId),
            .heroList = room.fight->heroes(seat),
            .headFrame = player.headFrame};
}

// Returns whether the client shows the result in the window for challenges.
static bool isShownAsChallenge(EMatchType type) {
    return (type >= EMatchType::Challenge && type <= EMatchType::ExtraTime) || type >= EMatchType::Activity1;
}

// Returns the player's opening fight, the first one of the tutorial, or null if they have finished it. This fight needs
// no search for a rival, so the client has no room key for it.
static Room* findOrStartOpeningFight(Context& context) {
    if (tutorialStep(context) >= stepAfterOpeningFight) return nullptr;
    for (const auto& room : allRooms(context).rooms)
        if (room->isOpening && room->isRunning() && room->seatOf(context.player->id) >= 0) return room.get();
    FightSearch search{.playerId = context.player->id};
    Room& room = createRoom(context, search, nullptr);
    room.isOpening = true;
    return &room;
}

static void sendBoard(Context& context, const CG_Fight_Data_Rqst& request) {
    Room* room = findRoomAndNoteRequest(context, request.roomKey);
    if (!room) room = findOrStartOpeningFight(context);
    if (!room) {
        // The client leaves this fight without requesting its result, so pay all rewards now.
        payUnpaidRewardsOfPlayer(context);
        return refuseFightRequest<GC_Fight_Data_Rspd>(context);
    }
    if (room->state == RoomState::Cancelled) return replyRivalNeverCame<GC_Fight_Data_Rspd>(context);
    const int seat = room->seatOf(context.player->id);
    room->noteBoardLoaded(context, seat);
    GC_Fight_Data_Rspd& reply = context.reply<GC_Fight_Data_Rspd>();
    reply.roundData = room->roundData(context.now);
    reply.userList = {fightUserOf(context, *room, 0), fightUserOf(context, *room, 1)};
    reply.slotList = room->fight->slots(seat);
    reply.isTraining = room->type == EMatchType::Training;
    reply.isChallenge = isShownAsChallenge(room->type);
    reply.matchType = room->type;
    reply.chooseHeroData = room->draftAt(context.now);
    reply.friendFight = room->isFriendly;
    // The client ends a fight only when it receives the last batch of events. Report the batch before as the newest, so
    // that the client requests the last one.
    if (room->isOver()) --reply.roundData.roundEventId;
}
static const RegisterHandler<&sendBoard> sendBoardHandler;

static void fillRivalsEmote(const Room& room, int seat, int lastChatId, GC_Fight_Refresh_Rspd& reply) {
    const Seat &mine = room.seats[seat], &rival = room.seats[1 - seat];
    reply.chatId = std::max({lastChatId, mine.chatId, rival.chatId});
    if (rival.chatId <= lastChatId) return;
    reply.chatUserId = rival.participant.userId;
    reply.emoji = rival.emoji;
}

// Sends the stored end of a fight whose room no longer exists. If no end is stored, the fight ends without a winner.
static void sendEndOfMissingFight(Context& context, const CG_Fight_Refresh_Rqst& request) {
    GC_Fight_Refresh_Rspd& reply = context.reply<GC_Fight_Refresh_Rspd>();
    reply.roundId = request.roundId;
    reply.roundData.roundId = request.roundId;
    reply.roundData.roundEventId = request.roundEventId;
    reply.roundData.roundState = ERoundState::RoundEnd;
    reply.roundEventList = {{ERoundEventType::GameOver, Codec::Encode(RoundEvent_GameOver())}};
    if (const FightOutcome* fight = findOutcome(context, context.player->id, request.roomKey))
        reply.roundEventList = {fight->end};
}

static void sendFightEvents(Context& context, const CG_Fight_Refresh_Rqst& request) {
    Room* room = findRoomAndNoteRequest(context, request.roomKey);
    if (!room) return sendEndOfMissingFight(context, request);
    if (room->state == RoomState::Cancelled) return replyRivalNeverCame<GC_Fight_Refresh_Rspd>(context);
    const int seat = room->seatOf(context.player->id);
    room->noteRefresh(seat, request.roundEventId, context.now);
    GC_Fight_Refresh_Rspd& reply = context.reply<GC_Fight_Refresh_Rspd>();
    reply.roundData = room->roundData(context.now);
    reply.roundId = reply.roundData.roundId;
    reply.roundEventList = room->eventsAfter(seat, request.roundEventId, context.now);
    fillRivalsEmote(*room, seat, request.chatId, reply);
}
static const RegisterHandler<&sendFightEvents> sendFightEventsHandler;

static void notePlaybackEnd(Context& context, const CG_Fight_RoundEnd_Rqst& request) {
    if (Room* room = findRoomAndNoteRequest(context, request.roomKey))
        room->notePlayback(room->seatOf(context.player->id), context.now);
    context.reply<GC_Fight_RoundEnd_Rspd>();
}
static const RegisterHandler<&notePlaybackEnd> notePlaybackEndHandler;

static void playLine(Context& context, const CG_Fight_RoundMove_Rqst& request) {
    Room* room = findRoomAndNoteRequest(context, request.roomKey);
    if (!room || request.roundId != room->fight->roundId()) return refuseFightRequest<GC_Fight_RoundMove_Rspd>(context);
    const int seat = room->seatOf(context.player->id);
    switch (room->play(context, seat, request.moveList)) {
        case fight::Refusal::None:
            break;
        case fight::Refusal::NoLine:
            // The client took this line for a valid one, so let it load the board again.
            context.reply<GC_Fight_RoundMove_Rspd>().errorCode = static_cast<int>(EFightError::Reload);
            return;
        default:
            return refuseFightRequest<GC_Fight_RoundMove_Rspd>(context);
    }
    GC_Fight_RoundMove_Rspd& reply = context.reply<GC_Fight_RoundMove_Rspd>();
    reply.roundData = room->roundData(context.now);
    reply.roundEventList = room->eventsAfter(seat, reply.roundData.roundEventId - 1, context.now);
}
static const RegisterHandler<&playLine> playLineHandler;

// A finished fight counts as running until the player has seen the result, so that the client returns to it.
static void sendFightStatus(Context& context, const CG_Fight_Query_Rqst& request) {
    const Room* room = findRoomAndNoteRequest(context, request.roomKey);
    context.reply<GC_Fight_Query_Rspd>().isFighting =
        room && (room->isRunning() || (room->isOver() && !room->seats[room->seatOf(context.player->id)].knowsResult));
}
static const RegisterHandler<&sendFightStatus> sendFightStatusHandler;

static void closeTrainingFight(Context& context, const CG_Fight_Close_Rqst& request) {
    const Room* room = findRoomAndNoteRequest(context, request.roomKey);
    if (room && room->type == EMatchType::Training) deleteRoom(context, *room);
    context.reply<GC_Fight_Close_Rspd>();
}
static const RegisterHandler<&closeTrainingFight> closeTrainingFightHandler;

static void giveUpFight(Context& context, const CG_Fight_GiveUp_Rqst& request) {
    Room* room = findRoomAndNoteRequest(context, request.roomKey);
    // Players can give up only in their own turn, but the request may arrive when this turn has just ended.
    const bool canGiveUp = room && (room->state == RoomState::Turn || room->state == RoomState::Playback) &&
                           room->fight->roundId() >= context.tables.parameter(roundsBeforeGivingUp);
    if (!canGiveUp) return refuseFightRequest<GC_Fight_GiveUp_Rspd>(context);
    room->giveUp(context, room->seatOf(context.player->id));
    context.reply<GC_Fight_GiveUp_Rspd>();
}
static const RegisterHandler<&giveUpFight> giveUpFightHandler;

static void storeEmote(Context& context, const CG_Fight_Chat_Rqst& request) {
    constexpr int emotes = 4;
    // Clients wait three seconds. The server allows less, because the first of two requests may take longer to arrive.
    constexpr int64_t emotePause = 1'000;
    Room* room = findRoomAndNoteRequest(context, request.roomKey);
    const bool isValidEmote = (request.emoji >= 1 && request.emoji <= emotes) ||
                              (request.emoji >= 1000 && context.tables.hasRow("phrase_mobile", request.emoji));
    if (!room || !isValidEmote) return refuseFightRequest<GC_Fight_Chat_Rspd>(context);
    Seat& mine = room->seats[room->seatOf(context.player->id)];
    if (context.now - mine.chatAt < emotePause) return refuseFightRequest<GC_Fight_Chat_Rspd>(context);
    mine.chatAt = context.now;
    mine.emoji = request.emoji;
    // Clients request emotes after the last id they know, so ids must grow even across fights and restarts.
    int& last = allRooms(context).lastChatId;
    mine.chatId = last = std::max(last + 1, context.seconds());
    context.reply<GC_Fight_Chat_Rspd>().emoji = request.emoji;
}
static const RegisterHandler<&storeEmote> storeEmoteHandler;

static void sendDraft(Context& context, const CG_Fight_ChooseHeroData_Rqst& request) {
    const Room* room = findRoomAndNoteRequest(context, request.roomKey);
    if (!room) return refuseFightRequest<GC_Fight_ChooseHeroData_Rspd>(context);
    context.reply<GC_Fight_ChooseHeroData_Rspd>().chooseHeroData = room->draftAt(context.now);
}
static const RegisterHandler<&sendDraft> sendDraftHandler;

static void chooseDraftHero(Context& context, const CG_Fight_ChooseHero_Rqst& request) {
    Room* room = findRoomAndNoteRequest(context, request.roomKey);
    if (!room || !room->chooseHero(context, room->seatOf(context.player->id), request.colour, request.heroId))
        return refuseFightRequest<GC_Fight_ChooseHero_Rspd>(context);
    context.reply<GC_Fight_ChooseHero_Rspd>().chooseHeroData = room->draftAt(context.now);
}
static const RegisterHandler<&chooseDraftHero> chooseDraftHeroHandler;

// The debug commands "win" and "lose" end the player's fight. The client expects no reply.
static void endFightByDebugCommand(Context& context, const CG_Fight_GmCmd_Rqst& request) {
    if (!context.options.debug || (request.cmd != "win" && request.cmd != "lose")) return;
    for (const auto& room : allRooms(context).rooms)
        if (const int seat = room->seatOf(context.player->id); seat >= 0 && room->state == RoomState::Turn)
            room->giveUp(context, request.cmd == "win" ? 1 - seat : seat);
}
static const RegisterHandler<&endFightByDebugCommand> endFightByDebugCommandHandler;

}  // namespace server

#include <algorithm>

#include "common/wire/codec.h"
#include "server/handlers/player_data.h"
#include "server/match/room.h"

// Requests during a fight: the board as the player sees it, the newest batch of events, moves, emotes and giving up.
namespace server {

static constexpr Parameter roundsBeforeGivingUp{50015};

static Room* roomOf(Visit& visit, const std::string& key) {
    Room* room = roomsOf(visit).find(key, visit.player->id);
    if (room) room->seen(room->seatOf(visit.player->id), visit.now);
    return room;
}

// Replies that the rival never came: the fight doesn't count, and the client looks for another one.
template <class T>
static void replyNobodyCame(Visit& visit) {
    visit.answer<T>().errorCode = static_cast<int>(EFightError::NobodyCame);
}

template <class T>
static void refuseInFight(Visit& visit) {
    visit.answer<T>().errorCode = static_cast<int>(EFightError::No);
}

static FightUser fightUserOf(Visit& visit, const Room& room, int seat) {
    const Seat& who = room.seats[seat];
    return {.userId = who.fighter.userId,
            .nickName = who.nickName,
            .head = who.head,
            .hp = room.fight->baseHp(seat),
            .maxHp = room.fight->baseMaxHp(seat),
            .activePassport = hasPass(visit, who.fighter.userId),
            .heroList = room.fight->heroes(seat),
            .headFrame = who.headFrame};
}

// Whether the client shows the result in a challenge's window instead of the usual one.
static bool isChallenge(EMatchType type) {
    return (type >= EMatchType::Challenge && type <= EMatchType::ExtraTime) || type >= EMatchType::Activity1;
}

// Returns a new player's opening fight, or null if they have played it. It needs no search for a rival, so the client
// has no room key for it.
static Room* openingFight(Visit& visit) {
    if (guideStep(visit) >= afterOpening) return nullptr;
    for (const auto& room : roomsOf(visit).rooms)
        if (room->isOpening && room->runs() && room->seatOf(visit.player->id) >= 0) return room.get();
    Search search{.playerId = visit.player->id};
    Room& room = openRoom(visit, search, nullptr);
    room.isOpening = true;
    return &room;
}

static void sendBoard(Visit& visit, const CG_Fight_Data_Rqst& request) {
    Room* room = roomOf(visit, request.roomKey);
    if (!room) room = openingFight(visit);
    if (!room) {
        // The client leaves this fight and won't ask for its result, so pay the rewards now.
        settleAll(visit);
        return refuseInFight<GC_Fight_Data_Rspd>(visit);
    }
    if (room->state == RoomState::Void) return replyNobodyCame<GC_Fight_Data_Rspd>(visit);
    const int seat = room->seatOf(visit.player->id);
    room->loaded(visit, seat);
    GC_Fight_Data_Rspd& reply = visit.answer<GC_Fight_Data_Rspd>();
    reply.roundData = room->record(visit.now);
    reply.userList = {fightUserOf(visit, *room, 0), fightUserOf(visit, *room, 1)};
    reply.slotList = room->fight->slots(seat);
    reply.isTraining = room->type == EMatchType::Training;
    reply.isChallenge = isChallenge(room->type);
    reply.matchType = room->type;
    reply.chooseHeroData = room->draftAt(visit.now);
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
static void endMissingFight(Visit& visit, const CG_Fight_Refresh_Rqst& request) {
    GC_Fight_Refresh_Rspd& reply = visit.answer<GC_Fight_Refresh_Rspd>();
    reply.roundId = request.roundId;
    reply.roundData.roundId = request.roundId;
    reply.roundData.roundEventId = request.roundEventId;
    reply.roundData.roundState = ERoundState::RoundEnd;
    reply.roundEventList = {{ERoundEventType::GameOver, Codec::Encode(RoundEvent_GameOver())}};
    if (const FightOutcome* fight = outcomeOf(visit, visit.player->id, request.roomKey))
        reply.roundEventList = {fight->end};
}

static void sendFightEvents(Visit& visit, const CG_Fight_Refresh_Rqst& request) {
    Room* room = roomOf(visit, request.roomKey);
    if (!room) return endMissingFight(visit, request);
    if (room->state == RoomState::Void) return replyNobodyCame<GC_Fight_Refresh_Rspd>(visit);
    const int seat = room->seatOf(visit.player->id);
    room->heard(seat, request.roundEventId, visit.now);
    GC_Fight_Refresh_Rspd& reply = visit.answer<GC_Fight_Refresh_Rspd>();
    reply.roundData = room->record(visit.now);
    reply.roundId = reply.roundData.roundId;
    reply.roundEventList = room->eventsAfter(seat, request.roundEventId, visit.now);
    addRivalsEmote(*room, seat, request.chatId, reply);
}
static const Handles<&sendFightEvents> news;

static void noteRoundEnd(Visit& visit, const CG_Fight_RoundEnd_Rqst& request) {
    if (Room* room = roomOf(visit, request.roomKey)) room->played(room->seatOf(visit.player->id), visit.now);
    visit.answer<GC_Fight_RoundEnd_Rspd>();
}
static const Handles<&noteRoundEnd> roundEnd;

static void drawLine(Visit& visit, const CG_Fight_RoundMove_Rqst& request) {
    Room* room = roomOf(visit, request.roomKey);
    if (!room || request.roundId != room->fight->roundId()) return refuseInFight<GC_Fight_RoundMove_Rspd>(visit);
    const int seat = room->seatOf(visit.player->id);
    switch (room->play(visit, seat, request.moveList)) {
        case fight::Refusal::None:
            break;
        case fight::Refusal::NoLine:
            // The client has disabled its input and enables it only after it has loaded the board again.
            visit.answer<GC_Fight_RoundMove_Rspd>().errorCode = static_cast<int>(EFightError::Reload);
            return;
        default:
            return refuseInFight<GC_Fight_RoundMove_Rspd>(visit);
    }
    GC_Fight_RoundMove_Rspd& reply = visit.answer<GC_Fight_RoundMove_Rspd>();
    reply.roundData = room->record(visit.now);
    reply.roundEventList = room->eventsAfter(seat, reply.roundData.roundEventId - 1, visit.now);
}
static const Handles<&drawLine> move;

// A fight that is over counts as running until the player has seen its result, so that the client returns to it.
static void sendWhetherFightRuns(Visit& visit, const CG_Fight_Query_Rqst& request) {
    const Room* room = roomOf(visit, request.roomKey);
    visit.answer<GC_Fight_Query_Rspd>().isFighting =
        room && (room->runs() || (room->isOver() && !room->seats[room->seatOf(visit.player->id)].knowsResult));
}
static const Handles<&sendWhetherFightRuns> query;

static void closeTraining(Visit& visit, const CG_Fight_Close_Rqst& request) {
    const Room* room = roomOf(visit, request.roomKey);
    if (room && room->type == EMatchType::Training) closeRoom(visit, *room);
    visit.answer<GC_Fight_Close_Rspd>();
}
static const Handles<&closeTraining> close;

static void giveUp(Visit& visit, const CG_Fight_GiveUp_Rqst& request) {
    Room* room = roomOf(visit, request.roomKey);
    const int seat = room ? room->seatOf(visit.player->id) : -1;
    const bool may = room && room->state == RoomState::Drawing && room->fight->mover() == seat &&
                     room->fight->roundId() >= visit.tables.parameter(roundsBeforeGivingUp);
    if (!may) return refuseInFight<GC_Fight_GiveUp_Rspd>(visit);
    room->giveUp(visit, seat);
    visit.answer<GC_Fight_GiveUp_Rspd>();
}
static const Handles<&giveUp> surrender;

static void sendEmote(Visit& visit, const CG_Fight_Chat_Rqst& request) {
    constexpr int emotes = 4;
    constexpr int64_t emotePause = 3'000;
    Room* room = roomOf(visit, request.roomKey);
    const bool known = (request.emoji >= 1 && request.emoji <= emotes) ||
                       (request.emoji >= 1000 && visit.tables.hasRow("phrase_mobile", request.emoji));
    if (!room || !known) return refuseInFight<GC_Fight_Chat_Rspd>(visit);
    Seat& mine = room->seats[room->seatOf(visit.player->id)];
    if (visit.now - mine.chatAt < emotePause) return refuseInFight<GC_Fight_Chat_Rspd>(visit);
    mine.chatAt = visit.now;
    mine.emoji = request.emoji;
    // Ids must grow across fights and restarts: a client asks for emotes after the last id it knows.
    int& last = roomsOf(visit).lastChat;
    mine.chatId = last = std::max(last + 1, visit.seconds());
    visit.answer<GC_Fight_Chat_Rspd>().emoji = request.emoji;
}
static const Handles<&sendEmote> chat;

static void sendDraft(Visit& visit, const CG_Fight_ChooseHeroData_Rqst& request) {
    const Room* room = roomOf(visit, request.roomKey);
    if (!room) return refuseInFight<GC_Fight_ChooseHeroData_Rspd>(visit);
    visit.answer<GC_Fight_ChooseHeroData_Rspd>().chooseHeroData = room->draftAt(visit.now);
}
static const Handles<&sendDraft> draft;

static void chooseHero(Visit& visit, const CG_Fight_ChooseHero_Rqst& request) {
    Room* room = roomOf(visit, request.roomKey);
    if (!room || !room->choose(visit, room->seatOf(visit.player->id), request.colour, request.heroId))
        return refuseInFight<GC_Fight_ChooseHero_Rspd>(visit);
    visit.answer<GC_Fight_ChooseHero_Rspd>().chooseHeroData = room->draftAt(visit.now);
}
static const Handles<&chooseHero> choice;

// The debug commands "win" and "lose" end the player's fight. The client expects no reply.
static void endFightByDebugCommand(Visit& visit, const CG_Fight_GmCmd_Rqst& request) {
    if (!visit.options.debug || (request.cmd != "win" && request.cmd != "lose")) return;
    for (const auto& room : roomsOf(visit).rooms)
        if (const int seat = room->seatOf(visit.player->id); seat >= 0 && room->state == RoomState::Drawing)
            room->giveUp(visit, request.cmd == "win" ? 1 - seat : seat);
}
static const Handles<&endFightByDebugCommand> fightDebugCommands;

}  // namespace server

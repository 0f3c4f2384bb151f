#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "common/messages/fight.h"
#include "server/fight/bot.h"
#include "server/fight/fight.h"
#include "server/handler.h"
#include "server/match/fight_type.h"

namespace server {

// Whether a player has joined the fight.
enum class Presence {
    Invited,  // the client has received the fight's key
    Loading,  // the client has loaded the board, but sent no request since
    Present,
};

// One of the two players of a fight.
struct Seat {
    fight::FightParticipant participant;
    std::string nickName;
    int head = 0, headFrame = 0, cup = 0;
    int botRank = 0;  // above 0: the server plays for this player, as well as players of this rank do
    FightEntry entry;

    Presence presence = Presence::Invited;
    int64_t seenAt = 0;               // time of the player's last request
    int sentBatch = 0;                // number of the newest batch of events that was sent to the player
    std::optional<int64_t> playedAt;  // when the client finished playing back the newest batch; empty: not yet
    bool sawBoard = false;  // the client loaded the board after the fight's end, so it needs only the last event
    bool isRivalShownGone = false;  // the client shows a notice that the rival is gone

    int chatId = 0, emoji = 0;
    int64_t chatAt = 0;

    bool knowsResult = false;
    bool givesUp = false;  // the player has given up, which takes effect when the next turn begins

    bool isBot() const { return botRank > 0; }
};

enum class RoomState {
    Loading,   // not both players have loaded the board
    Drafting,  // the players choose heroes
    Playback,  // the clients play back the newest batch
    Turn,      // the player whose turn it is can draw a line
    Over,
    Cancelled,  // a player never joined, so the fight doesn't count
};

// A room: two players and their fight. `fight` contains the board and the rules. The room adds the time limits and what
// the clients know. Times are in Unix milliseconds. Rooms are stored, so fights continue after a restart.
struct Room {
    std::string key;
    EMatchType type = EMatchType::Fight;
    bool isFriendly = false;
    bool isOpening = false;  // the tutorial's first fight, which the client plays without the server
    std::shared_ptr<const fight::Rulebook> rules;
    std::unique_ptr<fight::Fight> fight;

    // The fight type can change these in `prepareRoom`.
    Seat seats[2];
    int turnSeconds = 0;
    bool ignoresTalents = false;  // for fights in which both players are equally strong
    int rounds = 0;        // after these rounds, the base with the larger share of its hit points wins; 0: as usual
    ChooseHeroData draft;  // if it is active, the players choose heroes before the fight
    int draftPower = 0;    // power of each drafted hero

    RoomState state = RoomState::Loading;
    int64_t since = 0;  // when this state began
    std::string botMove;
    bool isSettled = false;  // the rewards of both players are paid
    bool isEndStored = false;

    bool isOver() const { return state == RoomState::Over; }
    bool isRunning() const { return state < RoomState::Over; }
    int seatOf(const std::string& playerId) const;  // -1 if the player isn't in this room
    // Carries out all changes whose time has come, such as the end of a turn.
    void advance(Context& context);

    fight::Refusal play(Context& context, int seat, const std::string& line);
    // Ends the fight as a defeat. While the clients play back a batch, this waits until they have seen it.
    void giveUp(Context& context, int seat);
    // Returns false if the player can't choose now, or if the hero isn't one of the two.
    bool chooseHero(Context& context, int seat, int colour, int heroId);
    ChooseHeroData draftAt(int64_t now) const;
    // Ends the fight without a result, because a player left before loading the board.
    void cancel(Context& context);

    // Runs at any request about this fight.
    void noteRequest(int seat, int64_t now);
    // The next three run when a client has loaded the board, requests new events, or has played back the newest batch.
    void noteBoardLoaded(Context& context, int seat);
    void noteRefresh(int seat, int seenBatch, int64_t now);
    void notePlayback(int seat, int64_t now);
    // Returns the events that the client needs next: the newest batch if it has all earlier ones, or an event that
    // tells whether the rival is gone or has come back. Returns nothing if there is no news, or if the client has
    // missed a batch and must load the board again.
    std::vector<RoundEvent> eventsAfter(int seat, int seenBatch, int64_t now);
    RoundData roundData(int64_t now) const;

    // Stores the room in the database, under a number that no other room uses.
    void store(Context& context);
    int storageIndex = -1;
    bool isStored = true;
    int64_t storedAt = 0;

  private:
    bool advanceOnce(Context& context);
    void setState(RoomState next, int64_t at);
    void beginWhenLoaded(int64_t at);
    void finishBatch(Context& context, int64_t at);
    bool hasMissingPlayer(int64_t now) const;
    int64_t playbackEndsAt(const Seat& seat) const;
    int64_t goneAt(const Seat& seat) const;
    int64_t turnEndsAt() const;
    void endDraft(int64_t at);
};

// A player who searches for a fight.
struct FightSearch {
    std::string key, playerId;
    EMatchType type = EMatchType::Fight;
    FightEntry entry;
    int64_t since = 0, lastRequestAt = 0;
    std::string chosenRivalKey;  // key of the search of the best opponent, who must choose this one, too
    std::string roomKey;         // set when a rival is found
};

// All fights on this server, and all players who search for one.
struct Rooms {
    std::vector<std::unique_ptr<Room>> rooms;
    std::vector<FightSearch> searches;
    std::shared_ptr<const fight::Rulebook> rules;
    std::string rulesHash;  // hash of the tables that `rules` was made from
    int lastRoomNumber = 0, lastChatId = 0;

    // Returns null if the player has no room with this key.
    Room* find(const std::string& key, const std::string& playerId);
    Room* findRunningRoom(const std::string& playerId);
};

Rooms& allRooms(Context& context);
void deleteRoom(Context& context, const Room& room);
// Returns the current rules. Running fights keep the rules with which they began.
std::shared_ptr<const fight::Rulebook> currentRulebook(Context& context);
// Creates a room for two players, or for one player and a simulated opponent if `second` is null.
Room& createRoom(Context& context, FightSearch& first, FightSearch* second);
Seat createSeat(Context& context, const FightSearch& search);
// Returns the seat of a simulated opponent of similar strength: a resident (residents.h) or a bot for this fight only.
Seat createBotSeat(Context& context, const FightSearch& search);
// Returns the lowest level at which the hero has this power. If no level is enough, returns the highest one.
int levelForPower(const fight::Rulebook& rules, int heroId, int power);

// Changes a participant before the fight, for example because of the player's talents.
using AdjustParticipant = Hook<struct ParticipantAdjusted, Context&, const Room&, fight::FightParticipant&>;

}  // namespace server

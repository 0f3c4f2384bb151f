#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "common/messages/fight.h"
#include "server/fight/bot.h"
#include "server/fight/fight.h"
#include "server/handler.h"
#include "server/match/kind.h"

namespace server {

// How far somebody has come into his fight.
enum class Presence {
    Invited,  // he was told of it
    Loading,  // he fetched the board, and may never have seen it
    Here,
};

// One of the two who fight.
struct Seat {
    fight::Fighter fighter;
    std::string nickName;
    int head = 0, headFrame = 0, cup = 0;
    int botRank = 0;  // above 0: nobody sits there, and the server draws as players of this rank do
    Entry entry;

    Presence presence = Presence::Invited;
    int64_t seenAt = 0;               // his last request
    int sentBatch = 0;                // the newest batch that went out to him
    std::optional<int64_t> playedAt;  // when he had played it
    bool sawBoard = false;            // he loaded the board after the end, and needs only to hear that it is over
    bool missesRival = false;         // he was told that the other one has gone

    int chatId = 0, emoji = 0;
    int64_t chatAt = 0;

    bool knowsResult = false;

    bool isBot() const { return botRank > 0; }
};

enum class RoomState {
    Filling,   // not both have their board yet
    Choosing,  // heroes are drafted
    Playing,   // the newest batch is watched
    Drawing,   // the mover's time runs
    Over,
    Void,  // somebody never came: nobody has fought, and nobody pays
};

// Two players and their fight. The rules are the fight's; here are its clock, its connections and what each may see.
// Times are Unix milliseconds. The server keeps rooms in its file and goes on with them when it starts anew.
struct Room {
    std::string key;
    EMatchType type = EMatchType::Fight;
    bool isFriendly = false;
    bool isOpening = false;  // played by the client alone; it needs only the board
    std::shared_ptr<const fight::Rulebook> rules;
    std::unique_ptr<fight::Fight> fight;

    // What a kind of fight changes before it begins.
    Seat seats[2];
    int turnSeconds = 0;
    int rounds = 0;        // after so many the better one wins; 0: as in any fight
    ChooseHeroData draft;  // the fight waits while somebody chooses his heroes
    int draftPower = 0;    // of every hero in it

    RoomState state = RoomState::Filling;
    int64_t since = 0;  // in this state
    std::string botMove;
    bool isSettled = false;  // also for those who never asked
    bool isEndKept = false;

    bool isOver() const { return state == RoomState::Over; }
    bool runs() const { return state < RoomState::Over; }
    int seatOf(const std::string& playerId) const;  // -1 for anybody else
    // Does all that is due until now.
    void pass(Context& context);

    fight::Refusal play(Context& context, int seat, const std::string& line);
    void giveUp(Context& context, int seat);
    // False when it isn't his colour, or not one of the two heroes.
    bool choose(Context& context, int seat, int colour, int heroId);
    ChooseHeroData draftAt(int64_t now) const;
    // Somebody goes before he has seen the board.
    void leaveEmpty(Context& context);

    // He asks for anything here.
    void seen(int seat, int64_t now);
    // He loaded the board, or asks for news of it.
    void loaded(Context& context, int seat);
    void heard(int seat, int seenBatch, int64_t now);
    void played(int seat, int64_t now);
    // The newest batch for a client that has seen those before `seenBatch`, or that his rival has gone or come back.
    // Empty when there is nothing new, or he must load the board.
    std::vector<RoundEvent> eventsAfter(int seat, int seenBatch, int64_t now);
    RoundData record(int64_t now) const;

    // Writes down how it stands. `place` is its own among the rooms that are kept.
    void keep(Context& context);
    int place = -1;
    bool isKept = true;
    int64_t keptAt = 0;

  private:
    bool step(Context& context);
    void enter(RoomState next, int64_t at);
    void beginIfFilled(int64_t at);
    void batchMade(Context& context, int64_t at);
    bool isDeserted(int64_t now) const;
    int64_t readyAt(const Seat& seat) const;
    int64_t silentAt(const Seat& seat) const;
    int64_t turnEnds() const;
    void endDraft(int64_t at);
};

// Who looks for a fight.
struct Search {
    std::string key, playerId;
    EMatchType type = EMatchType::Fight;
    Entry entry;
    int64_t since = 0, askedAt = 0;
    std::string chosen;   // the search that he would like to meet; once the other one comes for him, they fight
    std::string roomKey;  // once a rival is found
};

// All fights on this server, and who looks for one.
struct Rooms {
    std::vector<std::unique_ptr<Room>> rooms;
    std::vector<Search> searches;
    std::shared_ptr<const fight::Rulebook> rules;
    std::string rulesFrom;  // the tables that they were read from
    int lastKey = 0, lastChat = 0;

    // Null for a key that isn't his.
    Room* find(const std::string& key, const std::string& playerId);
    // The fight in which he is; null without one.
    Room* runningOf(const std::string& playerId);
};

Rooms& roomsOf(Context& context);
void closeRoom(Context& context, const Room& room);
// The tables as they are now; fights that run keep theirs.
std::shared_ptr<const fight::Rulebook> rulebook(Context& context);
// Two who found each other get a room, or one and a bot, with what this kind of fight gives them.
Room& openRoom(Context& context, Search& first, Search* second);
Seat seatFor(Context& context, const Search& search);
// Somebody to fight with who is no person, fit for this player.
Seat botFor(Context& context, const Search& search);
// The level at which a hero has this power, or his highest.
int levelWithPower(const fight::Rulebook& rules, int heroId, int power);

// What a feature changes of a player before he fights, such as his talents.
using FighterPart = Hook<struct FighterParts, Context&, const Room&, fight::Fighter&>;

}  // namespace server

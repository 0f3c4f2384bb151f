#pragma once

#include <memory>
#include <string>
#include <vector>

#include "common/messages/fight.h"
#include "server/fight/bot.h"
#include "server/fight/fight.h"
#include "server/handler.h"

namespace server {

// One of the two who fight.
struct Seat {
    fight::Fighter fighter;
    std::string nickName;
    int head = 0, headFrame = 0, cup = 0;
    int botRank = 0;  // above 0: nobody sits there, and the server draws as players of this rank do

    int64_t seenAt = 0;     // his last request
    int sentBatch = 0;      // the newest batch that went out to him
    int64_t playedAt = 0;   // when he had played it; 0: not yet
    bool hasLeft = false;   // he looks for another fight
    bool sawBoard = false;  // he loaded the board after the end, and needs only to hear that it is over

    int chatId = 0, emoji = 0;
    int64_t chatAt = 0;

    bool knowsResult = false;

    bool isBot() const { return botRank > 0; }
};

// Two players and their fight. The rules are the fight's; here are its clock, its connections and what each may see.
// Times are Unix milliseconds.
struct Room {
    std::string key;
    EMatchType type = EMatchType::Fight;
    bool isFriendly = false;
    bool isOpening = false;             // played by the client alone; it needs only the board
    int trialHero = 0, trialStage = 0;  // of a hero's trial
    int turnSeconds = 0;
    Seat seats[2];
    std::shared_ptr<const fight::Rulebook> rules;
    std::unique_ptr<fight::Fight> fight;

    ChooseHeroData draft;  // the fight waits while somebody chooses his heroes
    int64_t draftEnds = 0;
    int draftPower = 0;  // of every hero in it

    int64_t batchAt = 0;  // when the newest batch was made
    int64_t turnAt = 0;   // since when the mover may draw; 0 while batches are played
    fight::BotMove botMove;
    int64_t endedAt = 0;
    bool isNoted = false;    // how it ended is saved
    bool isSettled = false;  // also for those who never asked

    bool isOver() const { return endedAt != 0; }
    int seatOf(const std::string& playerId) const;  // -1 for anybody else
    // Does all that is due until now.
    void pass(Visit& visit);

    fight::Refusal play(Visit& visit, int seat, const std::string& line);
    void giveUp(Visit& visit, int seat);
    // False when it isn't his colour, or not one of the two heroes.
    bool choose(int seat, int colour, int heroId, int64_t now);
    ChooseHeroData draftAt(int64_t now) const;
    // The newest batch for a client that has seen those before `seenBatch`; empty when it has it, or must load the
    // board.
    std::vector<RoundEvent> eventsAfter(int seat, int seenBatch);
    RoundData record(int64_t now) const;
    void played(int seat, int64_t now);

  private:
    bool step(Visit& visit);
    void batchMade(Visit& visit, int64_t at);
    int64_t readyAt(const Seat& seat) const;
    void endDraft(int64_t at);
    void seeThatItsEndIsNoted(Visit& visit);
};

// All fights on this server, and who looks for one.
struct Search {
    std::string key, playerId;
    EMatchType type = EMatchType::Fight;
    int heroId = 0;
    std::vector<int> heroes;  // instead of his line-up
    int64_t since = 0, askedAt = 0;
    std::string roomKey;  // once a rival is found
};
struct Rooms {
    std::vector<std::unique_ptr<Room>> rooms;
    std::vector<Search> searches;
    std::shared_ptr<const fight::Rulebook> rules;
    std::string rulesFrom;  // the tables that they were read from
    int lastKey = 0, lastChat = 0;

    // Null for a key that isn't his.
    Room* find(const std::string& key, const std::string& playerId);
};

Rooms& roomsOf(Visit& visit);
// The tables as they are now; fights that run keep theirs.
std::shared_ptr<const fight::Rulebook> rulebook(Visit& visit);
// Two who found each other get a room, or one and a bot, with what this kind of match gives them to fight with.
Room& openRoom(Visit& visit, Search& first, Search* second);
// The level at which a hero has this power, or his highest.
int levelWithPower(const fight::Rulebook& rules, int heroId, int power);
// The row of a hero's trial in its table; 0 when he has none.
int trialRow(Visit& visit, int heroId, int stage);
// Two friends who agreed on a fight: both ask with this key.
std::string inviteToFight(Visit& visit, const std::string& playerId, const std::string& friendId);

// How a fight ended for one of the two. It is saved with the last blow, so that what he won waits for him even when the
// server starts anew before he asks.
struct FightOutcome {
    std::string room;
    EMatchType type = EMatchType::Fight;
    int cupsAhead = 0;  // of his rival
    int trialHero = 0, trialStage = 0;
    RoundEvent end;  // the last thing that his client plays
    int isSettled = 0;
    GC_Fight_Result_Rspd result;  // who won; with the rewards once it is settled
    FIELDS(FightOutcome, room, type, cupsAhead, trialHero, trialStage, end, isSettled, result)
};
void noteEnd(Visit& visit, const Room& room);
// Null for a room where no fight of his has ended.
FightOutcome* outcomeOf(Visit& visit, const std::string& playerId, const std::string& room);
// Pays what it brings, once.
void settle(Visit& visit, const std::string& playerId, FightOutcome& fight);
void settleAll(Visit& visit);

// For all who count fights: tasks, challenges, guilds. A training counts for nobody.
struct FightEnd {
    const FightOutcome& fight;
    Player& player;
};
using AtFightEnd = Joint<struct FightEnded, Visit&, const FightEnd&>;
// What a feature changes of a player before he fights, such as his talents.
using FighterPart = Joint<struct FighterParts, Visit&, const Room&, fight::Fighter&>;

}  // namespace server

#pragma once

#include <string>
#include <vector>

#include "server/match/outcome.h"

// A kind of fight makes itself known in a file of its own, and no other file names it:
//
//     static std::string mayEnter(Context& context, Entry& entry) {
//         SpotBook& book = context.book<SpotBook>();
//         if (book.ticketsAt(entry.spot) == 0) return "You have no ticket left";
//         entry.heroes = book.team;
//         return "";
//     }
//     static const FightKind<EMatchType::GuildTeamBattle> spots{
//         {.mayEnter = &mayEnter, .prepare = &strengthen, .ended = &countDamage}};
//
// What isn't given happens as in any fight.
namespace server {

// With what somebody looks for a fight. His client names the hero and the spot; `mayEnter` checks them and adds the
// rest.
struct Entry {
    int heroId = 0;           // on trial
    int spot = 0;             // of a team battle, from 1
    std::vector<int> heroes;  // instead of his line-up: `mayEnter` gets them as they were asked for
    int stage = 0;            // how far he has come: the nearest meet first, and his rival can be as strong as that
    int pool = 0;             // only players with the same number meet
    FIELDS(Entry, heroId, spot, heroes, stage, pool)
};

struct KindOfFight {
    // Why context.player can't, in English and with a line in server/data/refusals.csv; empty when he can.
    std::string (*mayEnter)(Context& context, Entry& entry) = nullptr;
    // Changes what both fight with, before the board is laid out: see Room. Friendly fights of this kind come here,
    // too.
    void (*prepare)(Context& context, Room& room) = nullptr;
    // It is over, for each of the two. What he books here is saved with the last blow, so nobody escapes it by closing
    // the game. But his client still plays that blow: whatever shows on the screen waits for `pay`. Not for friendly
    // fights.
    void (*ended)(Context& context, Player& player, const FightOutcome& fight) = nullptr;
    // He asks for the result, or comes back later. What it brings goes into `fight.result`. Not for friendly fights.
    void (*pay)(Context& context, Player& player, FightOutcome& fight) = nullptr;
    // Whenever he asks for the result: news that the windows around it need, and which arrive before it. Not for
    // friendly fights.
    void (*tell)(Context& context, const FightOutcome& fight) = nullptr;
    bool isAlone = false;  // for one player: a bot comes at once

    // Null when there is no such kind.
    static const KindOfFight* find(EMatchType type);
};

struct KindEntry {
    KindEntry(EMatchType first, EMatchType last, const KindOfFight& kind)
        : first(first), last(last), kind(kind), next(s_first) {
        s_first = this;
    }
    const EMatchType first, last;
    const KindOfFight kind;
    const KindEntry* const next;
    inline static const KindEntry* s_first = nullptr;
};

template <EMatchType First, EMatchType Last = First>
struct FightKind : KindEntry {
    explicit FightKind(const KindOfFight& kind) : KindEntry(First, Last, kind) {}
};

// He is in a fight, or looks for one.
bool isBusy(Context& context, const std::string& playerId);
// This hero of his fights, or waits for a rival.
bool isFighting(Context& context, const std::string& playerId, int heroId);
// Two friends who agreed on a fight of this kind: both clients ask for their rival with this key. Empty when one of
// them is busy.
std::string inviteToFight(Context& context, const std::string& playerId, const std::string& friendId,
                          EMatchType type = EMatchType::Fight);
// He has agreed to the fight with this key, and hasn't come to it yet.
bool isExpected(Context& context, const std::string& playerId, const std::string& key);

}  // namespace server

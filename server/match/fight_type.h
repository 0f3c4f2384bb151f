#pragma once

#include <string>
#include <vector>

#include "server/match/outcome.h"

// A type of fight, such as a challenge. Each type is registered in its own file:
//
//     static std::string checkMirrorEntry(Context& context, FightEntry& entry) {
//         MirrorBook& book = context.editBook<MirrorBook>();
//         if (book.tickets == 0) return "You have no ticket left";
//         entry.heroes = book.team;
//         return "";
//     }
//     static const RegisterFightType<EMatchType::Mirror> mirror{
//         {.checkEntry = &checkMirrorEntry, .prepareRoom = &addBonus, .onEnd = &countWin}};
//
// All callbacks are optional.
namespace server {

// The parameters with which a player enters a fight. The client sends the hero, the spot and the team. `checkEntry`
// checks them and sets the others.
struct FightEntry {
    int heroId = 0;           // the hero of a hero trial
    int spot = 0;             // the camp or castle in a team battle: see guild/team_battle.h
    std::vector<int> heroes;  // team for this fight; empty: the player's usual team
    int stage = 0;            // the player's progress, for the choice of opponents
    int pool = 0;             // players meet only if they have the same number
    FIELDS(FightEntry, heroId, spot, heroes, stage, pool)
};

struct FightType {
    // Returns why context.player can't fight, in English, or an empty text if they can. The reasons are translated by
    // server/data/refusals.csv.
    std::string (*checkEntry)(Context& context, FightEntry& entry) = nullptr;
    // Changes the players' seats before the board is created, for example their heroes. Runs for friendly fights, too.
    void (*prepareRoom)(Context& context, Room& room) = nullptr;
    // Runs for each player when the fight ends. The changes are saved together with the last move, so a player can't
    // prevent them by closing the game. The client is still playing back this move, so give visible rewards in
    // `payReward`. Doesn't run for friendly fights.
    void (*onEnd)(Context& context, Player& player, const FightOutcome& fight) = nullptr;
    // Adds the rewards to `fight.result` when the player requests the result, or later. Not for friendly fights.
    void (*payReward)(Context& context, Player& player, FightOutcome& fight) = nullptr;
    // Runs each time the player requests the result. Pushes that are added here reach the client before the result.
    // Doesn't run for friendly fights.
    void (*onResultRequest)(Context& context, const FightOutcome& fight) = nullptr;
    bool isSinglePlayer = false;  // the opponent is always a bot

    // Returns null if this type isn't registered.
    static const FightType* find(EMatchType type);
};

struct RegisteredFightType {
    RegisteredFightType(EMatchType first, EMatchType last, const FightType& fightType)
        : first(first), last(last), fightType(fightType), next(s_first) {
        s_first = this;
    }
    const EMatchType first, last;
    const FightType fightType;
    const RegisteredFightType* const next;
    inline static const RegisteredFightType* s_first = nullptr;
};

template <EMatchType First, EMatchType Last = First>
struct RegisterFightType : RegisteredFightType {
    explicit RegisterFightType(const FightType& fightType) : RegisteredFightType(First, Last, fightType) {}
};

// Returns whether the player is in a fight or searches for one.
bool isFightingOrSearching(Context& context, const std::string& playerId);
// Returns whether the player fights with this hero, or searches for a fight with it.
bool isHeroFighting(Context& context, const std::string& playerId, int heroId);
// Creates a friendly fight and returns its key, which both clients need to load it. Returns an empty text if one of the
// players is already in a fight.
std::string createFriendlyFight(Context& context, const std::string& playerId, const std::string& friendId,
                                EMatchType type = EMatchType::Fight);
// Returns whether the player can still join the friendly fight with this key.
bool canJoinFriendlyFight(Context& context, const std::string& playerId, const std::string& key);

}  // namespace server

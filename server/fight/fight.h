#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "common/enums.h"
#include "common/messages/fight.h"
#include "common/round/round_events.h"
#include "server/fight/rulebook.h"

// A fight: its board and its rules, without a clock or a connection. The two players are 0 and 1. The "mover" is the
// player whose turn it is. Each turn creates a batch of events, which clients play back:
//
//     Fight fight(rules, {.seed = 7, .participants = {ann, ben}});
//     if (fight.play(fight.mover(), "0_0,1_0,2_0") == Refusal::None) send(fight.roundData(), fight.events());
//
// The same setup and moves give the same fight on every machine.
namespace fight {

struct FightConstants;
struct FightState;

struct FightParticipant {
    std::string userId;
    std::vector<OneHero> heroes;  // one of each colour; Fight sets their `combat`
    int level = 1;                // the player's level, which determines the base's hit points
    int baseHp = 0;               // hit points of the base; 0: determined by the level
    std::map<int, int> talents;   // level by talent id
    int strikePercent = 100;      // attack strength; below 100 for a weak training partner
};

struct FightSetup {
    uint64_t seed = 0;
    EMatchType kind = EMatchType::Fight;  // only the type ExtraTime has other rules: the fight begins with extra time
    FightParticipant participants[2];
    int rounds = 0;  // after these rounds, the base with more hit points for its size wins; 0: as usual
};

enum class Refusal { None, FightIsOver, NotYourTurn, NoLine };

class Fight {
  public:
    Fight(std::shared_ptr<const Rulebook> rules, FightSetup setup);
    // Restores a fight from the moves that moves() returned.
    Fight(std::shared_ptr<const Rulebook> rules, FightSetup setup, const std::vector<std::string>& moves);
    ~Fight();

    // The next three functions create a new batch of events, or change nothing and return the reason.
    Refusal play(int player,
                 const std::string& line);  // cells such as "0_0,1_0,2_1", as this player sees them
    Refusal missTurn();                     // the mover's time is up
    Refusal giveUp(int player);

    // Returns the newest batch, for both players. Positions are as the player who made the move sees them.
    const std::vector<RoundEvent>& events() const { return m_events; }
    // Returns the numbers of the round and the batch, and whose turn it is. The caller adds the time left.
    RoundData roundData() const;

    int roundId() const;
    int mover() const;  // the player whose turn it is: 0 or 1
    bool isOver() const { return m_winner >= 0; }
    int winner() const { return m_winner; }  // -1 while the fight goes on

    // Returns all 50 cells as this player sees them: the player's own half is in rows 0 to 4.
    std::vector<FightSlot> slots(int player) const;
    int baseHp(int player) const;  // may exceed the maximum, and be below 0 at the end
    int baseMaxHp(int player) const;
    const std::vector<OneHero>& heroes(int player) const { return m_setup.participants[player].heroes; }

    const FightSetup& setup() const { return m_setup; }
    const std::vector<std::string>& moves() const { return m_moves; }
    const Rulebook& rules() const { return *m_rules; }
    // Used by bots to simulate moves.
    const FightState& state() const { return *m_state; }
    const FightConstants& constants() const { return *m_constants; }

  private:
    void addGameOver(int winner, EForfeit forfeit);
    void finishBatch(int winner);

    std::shared_ptr<const Rulebook> m_rules;
    FightSetup m_setup;
    std::shared_ptr<const FightConstants> m_constants;
    std::unique_ptr<FightState> m_state;
    std::vector<RoundEvent> m_events;
    std::vector<std::string> m_moves;
    int m_batches = 0, m_missed[2] = {}, m_winner = -1;
};

}  // namespace fight

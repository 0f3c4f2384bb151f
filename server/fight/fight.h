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

// The rules of a fight, without a clock or a connection:
//
//     Fight fight(rules, {.seed = 7, .fighters = {ann, ben}});
//     if (fight.play(fight.mover(), "0_0,1_0,2_0") == Refusal::None) send(fight.record(), fight.events());
//
// The same setup and the same moves make the same fight on every machine.
namespace fight {

struct Match;
struct State;

struct Fighter {
    std::string userId;
    std::vector<OneHero> heroes;  // one of each colour; `combat` is worked out
    int level = 1;                // the player's: it gives the base its hit points
    int baseHp = 0;               // instead of those, where a kind of match has its own
    std::map<int, int> talents;   // level by id
    int strikePercent = 100;      // below 100 for a partner who is there to be beaten
};

struct Setup {
    uint64_t seed = 0;
    EMatchType kind = EMatchType::Fight;  // ExtraTime begins with it; who fights with which heroes is the caller's part
    Fighter fighters[2];
    int rounds = 0;  // after so many the base with the larger share wins; 0: as the tables have it
};

enum class Refusal { None, FightIsOver, NotYourTurn, NoLine };

class Fight {
  public:
    Fight(std::shared_ptr<const Rulebook> rules, Setup setup);
    // The same fight after these moves, as moves() gave them.
    Fight(std::shared_ptr<const Rulebook> rules, Setup setup, const std::vector<std::string>& moves);
    ~Fight();

    // Each makes a new batch of events, or changes nothing and says why.
    Refusal play(int player, const std::string& line);  // "0_0,1_0,2_1", as that player sees the board
    Refusal missTurn();                                 // of the mover, whose time is up
    Refusal giveUp(int player);

    // The newest batch: what both players get, in the frame of the one who moved. Empty before the first move.
    const std::vector<RoundEvent>& events() const { return m_events; }
    // Numbers and mover after that batch. The state is RoundPrepare or RoundEnd; clocks are the caller's part.
    RoundData record() const;

    int roundId() const;
    int mover() const;  // 0 or 1: whose turn it is
    bool isOver() const { return m_winner >= 0; }
    int winner() const { return m_winner; }  // -1 while the fight goes on

    // All 50 cells as this player sees them, his own half in rows 0 to 4.
    std::vector<FightSlot> slots(int player) const;
    int baseHp(int player) const;  // may be above the maximum, and below 0 at the end
    int baseMaxHp(int player) const;
    const std::vector<OneHero>& heroes(int player) const { return m_setup.fighters[player].heroes; }

    const Setup& setup() const { return m_setup; }
    const std::vector<std::string>& moves() const { return m_moves; }
    const Rulebook& rules() const { return *m_rules; }
    // For those who think ahead.
    const State& state() const { return *m_state; }
    const Match& match() const { return *m_match; }

  private:
    void tellEnd(int winner, EForfeit forfeit);
    void end(int winner);

    std::shared_ptr<const Rulebook> m_rules;
    Setup m_setup;
    std::shared_ptr<const Match> m_match;
    std::unique_ptr<State> m_state;
    std::vector<RoundEvent> m_events;
    std::vector<std::string> m_moves;
    int m_batches = 0, m_missed[2] = {}, m_winner = -1;
};

}  // namespace fight

#pragma once

#include <array>
#include <set>
#include <string>
#include <vector>

#include "common/messages/fight.h"
#include "common/round/round_events.h"

// What a player's screen makes of the events of a fight. It knows the records and nothing of the rules.
class Playback {
  public:
    Playback(std::string userId, const std::vector<FightSlot>& slots, int ownBase, int rivalBase);

    struct Piece {
        bool isThere = false;
        int colour = 0, skill = 0, hero = 0, hp = 0, tonic = 0;
        std::set<int> buffs;
        bool operator==(const Piece&) const = default;
    };

    // `mover`: whose turn it was when the batch was made.
    void play(const std::vector<RoundEvent>& events, const std::string& mover);

    // Cells as this player sees them, x + 5y.
    std::array<Piece, 50> board;
    int ownBase, rivalBase;
    std::set<int> ownBuffs, rivalBuffs;
    std::string nextMover, winner;
    // Whatever a client would stumble over.
    std::vector<std::string> faults;

  private:
    void play(const RoundEvent& event);
    Piece& at(const std::string& xy);
    Piece& heroAt(const std::string& xy);
    void remove(const std::string& xy);
    void removeAll(const std::string& cells);
    void hurt(const std::string& xy, int amount, bool isFatal);
    void hitBase(int amount);
    void blow(const std::string& from, const std::string& to, int amount, bool isFatal, int base, int shield, int back);
    void addBuff(Bearer target, const std::string& xy, int buff);
    void fill(const RoundEvent_SpriteFill& record);
    void place(const FightSlot& slot);
    void fault(const std::string& what) { faults.push_back(std::string(RoundEventName(m_event)) + ": " + what); }

    std::string m_userId;
    bool m_isOwnTurn = false;
    ERoundEventType m_event{};
    Piece m_nowhere;
};

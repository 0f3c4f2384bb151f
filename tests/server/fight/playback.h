#pragma once

#include <array>
#include <set>
#include <string>
#include <vector>

#include "common/messages/fight.h"
#include "common/round/round_events.h"

// The state of a fight as a client shows it, made from the events alone. It doesn't know the rules, so a test can
// compare it with the real fight.
class Playback {
  public:
    Playback(std::string userId, const std::vector<FightSlot>& slots, int ownBase, int rivalBase);

    struct Piece {
        bool isThere = false;
        int colour = 0, skill = 0, hero = 0, hp = 0, tonicHp = 0;
        std::set<int> buffs;
        bool operator==(const Piece&) const = default;
    };

    // Plays a batch of events, which happened in the turn of the player `mover`.
    void play(const std::vector<RoundEvent>& events, const std::string& mover);

    // The cell x_y of this player's view is at index x + 5 * y.
    std::array<Piece, 50> board;
    int ownBase, rivalBase;
    std::set<int> ownBuffs, rivalBuffs;
    std::string nextMover, winner;
    // Events that a client couldn't show.
    std::vector<std::string> faults;

  private:
    void play(const RoundEvent& event);
    Piece& pieceAt(const std::string& xy);
    Piece& heroAt(const std::string& xy);
    void removePiece(const std::string& xy);
    void removePieces(const std::string& cells);
    void damageHero(const std::string& xy, int amount, bool isFatal);
    void hitBase(int amount);
    void applyAttack(const std::string& from, const std::string& to, int amount, bool isFatal, int base, int shield,
                     int back);
    void addBuff(Bearer target, const std::string& xy, int buff);
    void refillBoard(const RoundEvent_SpriteFill& record);
    void placePiece(const FightSlot& slot);
    void addFault(const std::string& problem) {
        faults.push_back(std::string(RoundEventName(m_event)) + ": " + problem);
    }

    std::string m_userId;
    bool m_isOwnTurn = false;
    ERoundEventType m_event{};
    Piece m_noPiece;
};

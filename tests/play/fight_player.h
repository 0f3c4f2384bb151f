#pragma once

#include <string>
#include <vector>

#include "tests/play/practice.h"

// Plays whole fights through the game's own screens, with the longest line that it sees, and holds the client's board
// against the server's after every round.
class FightPlayer {
  public:
    explicit FightPlayer(Practice& game) : m_game(game) {}

    // From the search to the board. False when no fight begins.
    bool findRival();
    // To the result. False when the fight stands still for too long.
    bool playToEnd();
    // One line in the player's turn, or one turn of the rival's.
    bool playRound();
    // "x_y,x_y,..."; empty when no three pieces fit.
    std::string longestLine() const;

    int rounds = 0, reloads = 0, compared = 0;
    std::vector<std::string> differences;

  private:
    void compare();
    Practice& m_game;
};

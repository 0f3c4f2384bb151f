#pragma once

#include <random>
#include <string>
#include <vector>

#include "common/enums.h"
#include "tests/play/practice.h"

// What the client's board has otherwise than it should: in its model, and in what the cells show of it.
std::vector<std::string> boardDifferences(Practice& game, const server::Server::Board& there);

// Whether the board takes a line of the player now.
bool mayDraw();

// From the end of a fight back to the lobby.
void leaveFight(Practice& game);

// Plays whole fights through the game's own screens and holds the client's board against the server's after every
// round. It draws the longest line that it sees; with a seed, any line.
class FightPlayer {
  public:
    explicit FightPlayer(Practice& game, unsigned seed = 0) : m_game(game), m_anyLine(seed > 0), m_choice(seed) {}

    // From the search to the board. False when no fight begins.
    bool findRival(EMatchType type = EMatchType::Fight);
    // To the result. False when the fight stands still for too long.
    bool playToEnd();
    // One line in the player's turn, or one turn of the rival's.
    bool playRound();
    // "x_y,x_y,..."; empty when no three pieces fit.
    std::string longestLine() const;
    std::string anyLine();
    // A whole one, and back to the lobby.
    bool playFight(EMatchType type);

    // One that drops, delays, repeats and garbles.
    static server::Misbehaviour badNetwork(unsigned seed);

    int fights = 0, rounds = 0, compared = 0;
    // How often a board was asked for again.
    int reloads() const;
    std::vector<std::string> differences;

  private:
    void compare();
    Practice& m_game;
    const bool m_anyLine;
    std::mt19937 m_choice;
};

#pragma once

#include <random>
#include <string>
#include <vector>

#include "common/enums.h"
#include "tests/play/test_game.h"

// Compares the client's board with the server's, both the model and what the cells show. Returns a line of text for
// each difference.
std::vector<std::string> findBoardDifferences(TestGame& game, const server::Server::Board& expected);

bool canDraw();

// Lets the server end the fight. `outcome` is "win" or "lose". Works only during a turn.
void forceOutcome(const char* outcome);

// Closes the result of a finished fight.
void returnToLobby(TestGame& game);

// Plays fights through the game's screens. Before each turn it compares the client's board with the server's. It draws
// the longest possible line, or random lines if it gets a seed.
class FightBot {
  public:
    explicit FightBot(TestGame& game, unsigned seed = 0) : m_game(game), m_drawsRandomLines(seed > 0), m_random(seed) {}

    // Searches for a rival and waits for the board. Returns false if no fight begins.
    bool findRival(EMatchType type = EMatchType::Fight);
    // Returns false if the fight makes no progress for too long.
    bool playToEnd();
    // Waits for the next turn, and draws a line if it is the player's. Returns false if no turn comes.
    bool playRound();
    // The cells of the line as "x_y,x_y,...". Empty if no three pieces can be connected.
    std::string longestLine() const;
    std::string randomLine();
    // Plays a whole fight and returns to the lobby.
    bool playFight(EMatchType type);

    // Faults that lose, delay, repeat and damage a few per cent of the replies.
    static server::InjectedFaults badNetwork(unsigned seed);

    int fights = 0, rounds = 0, comparedBoards = 0;
    // How often the client had to load a board again in the middle of a fight.
    int countBoardReloads() const;
    std::vector<std::string> differences;

  private:
    void compareBoards();
    TestGame& m_game;
    const bool m_drawsRandomLines;
    std::mt19937 m_random;
};

#pragma once

#include <sys/types.h>

#include <functional>
#include <string>
#include <vector>

#include "tests/play/test_game.h"

// Runs the games of other players against the server of a test, each in its own process. All games, the test's
// included, advance their clocks together.
class OtherClients {
  public:
    OtherClients();
    ~OtherClients();
    OtherClients(const OtherClients&) = delete;

    struct Player {
        std::string folder;                   // where the player's data is stored
        std::function<bool(TestGame&)> play;  // plays the game, and returns whether everything worked. The process then
                                              // ends without closing the game
        int startAfter = -1;                  // the index of a player who must end first; -1: none
    };
    // Adds a player and returns their index. Call this before the test's own game starts.
    int add(Player player);
    // Options for the test's own game, which runs the server.
    TestGame::Options hostOptions(TestGame::Options options = {});
    // Lets the players begin. Call this once the test's own game has started.
    void start(TestGame& game);

    bool hasEnded(int index) const;
    // Waits for the player's process to end. Returns what `play` returned, or false if it crashed.
    bool hasSucceeded(int index);

  private:
    struct Shared;
    void runPlayer(int index, const Player& player);
    void waitForPlayers();
    void waitForHost(int index);
    Shared* m_shared;
    std::vector<pid_t> m_processes;
    std::vector<int> m_startAfter;
};

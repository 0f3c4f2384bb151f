#pragma once

#include <memory>
#include <string>
#include <vector>

#include "server/fight/fight.h"
#include "tests/play/fight_bot.h"

// A fight in which the test chooses the lines of both players, to show any hero, skill or situation. The rules run in
// the test, which hands their results to the client as if they were the server's replies.
class ScriptedFight {
  public:
    // Call this in the lobby. `setup.participants[0]` is the player of the game. `moves` are played before the board
    // appears.
    ScriptedFight(TestGame& game, std::shared_ptr<const fight::Rulebook> rules, fight::FightSetup setup,
                  const std::vector<std::string>& moves = {});
    ~ScriptedFight() { returnToLobby(m_game); }

    const fight::Fight& fight() const { return *m_fight; }
    bool isOwnTurn() const { return m_fight->mover() == 0; }
    // Plays a line for the player whose turn it is, in the coordinates that this player sees. The game's own player
    // draws it by pointer. Returns false if the rules refuse the line.
    bool playLine(const std::string& line, const std::function<void()>& afterEach = {});
    // Waits until the client has played back all events, then opens the next turn. Returns false if that takes too
    // long.
    bool waitForPlayback();
    // Sends the events of the last line to the client, as the reply to a refresh request.
    void sendEvents();
    // Returns a line of text for each difference between the client's board and the rules.
    std::vector<std::string> findDifferences();

  private:
    void openTurn();
    TestGame& m_game;
    std::unique_ptr<fight::Fight> m_fight;
};

#pragma once

#include <functional>
#include <string>
#include <vector>

#include "tests/play/test_game.h"

// Plays the tutorial as a new player who does only what they are shown: taps where a hand or a highlight points, and
// draws the line that a hand draws on the board.
class TutorialBot {
  public:
    explicit TutorialBot(TestGame& game) : m_game(game) {}

    // Plays until `goal` returns true. Returns false if nothing on the screen shows how to go on; `stuckReason` then
    // holds the reason.
    bool playUntil(const std::function<bool()>& goal);

    // Called before each action, with the path of the widget to tap, or "line". Also called once the bot has read a
    // hint in the rival's turn.
    std::function<void(const std::string& step)> onStep;
    std::string stuckReason;
    int taps = 0, lines = 0;

  private:
    bool actOnce();
    std::string nextTap() const;
    bool drawShownLine();
    bool readHintInRivalsTurn();

    TestGame& m_game;
    std::string m_lastHint;
};

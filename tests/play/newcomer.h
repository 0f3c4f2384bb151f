#pragma once

#include <functional>
#include <string>
#include <vector>

#include "tests/play/practice.h"

// Somebody who has never seen the game, reads no menu and does only what he is shown: where a hand points he taps, what
// a hand draws he draws.
class Newcomer {
  public:
    explicit Newcomer(Practice& game) : m_game(game) {}

    // Until it holds. False, with the reason in `stuck`, when nothing tells him how to go on.
    bool playUntil(const std::function<bool()>& goal);

    // Called before he acts, with the path of what he taps, or "line", and when he has read what the rival's turn is.
    std::function<void(const std::string& step)> onStep;
    std::string stuck;
    int taps = 0, lines = 0;

  private:
    bool act();
    std::string nextTap() const;
    bool drawWhatTheHandDraws();
    bool readWhileTheRivalThinks();

    Practice& m_game;
    std::string m_read;
};

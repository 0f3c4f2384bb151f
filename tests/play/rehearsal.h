#pragma once

#include <memory>
#include <string>
#include <vector>

#include "server/fight/fight.h"
#include "tests/play/fight_player.h"

// A fight between two players who both draw what the rehearsal says. The rules run here, and the client on the screen
// hears of them as if the server had answered; it hears nothing else. So any hero, skill and moment can be shown.
class Rehearsal {
  public:
    // The game stands in the lobby. `setup.fighters[0]` is its player. With moves the curtain rises after them.
    Rehearsal(Practice& game, std::shared_ptr<const fight::Rulebook> rules, fight::Setup setup,
              const std::vector<std::string>& moves = {});
    ~Rehearsal() { leaveFight(m_game); }

    const fight::Fight& fight() const { return *m_fight; }
    bool isOwnTurn() const { return m_fight->mover() == 0; }
    // The line of whoever's turn it is, as he sees the board, drawn by the finger when it is the player's. Returns when
    // its first event begins.
    bool draw(const std::string& line, const std::function<void()>& afterEach = {});
    // Until all that it brings has been seen. False when that takes too long.
    bool watch();
    // The last line's events, as the server answers whoever asks for news.
    void tellNews();
    // What the screen has otherwise than the rules.
    std::vector<std::string> differences();

  private:
    void openTurn();
    Practice& m_game;
    std::unique_ptr<fight::Fight> m_fight;
};

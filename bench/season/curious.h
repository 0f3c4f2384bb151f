#pragma once

#include <functional>
#include <map>
#include <random>
#include <set>
#include <string>
#include <vector>

#include "tests/play/fight_player.h"

namespace engine::ui {
class Component;
}

// A player who taps whatever can be tapped, soonest what he knows least, and plays each fight that this leads to.
class Curious {
  public:
    // `memory` is a file of what he has tapped so far, in this start of the game and earlier ones.
    Curious(Practice& game, unsigned seed, std::string memory);

    // One tap, one press of the back key, or a whole fight.
    void step();
    // From wherever he is to the quiet lobby, by what a player has: buttons and the back key. False: he finds no way.
    bool goHome();
    // A ranked fight, from the lobby's button to its result.
    void battle();
    // Goes after each red point and does what he finds there.
    void followRedPoints();
    // Those that show now, by the path of each.
    static std::vector<std::string> redPoints();
    void remember() const;

    // What is wrong, in words; a picture of the screen belongs to it.
    std::function<void(const std::string& what)> fault;
    int fights = 0, wins = 0, taps = 0;

  private:
    struct Place {
        engine::ui::Widget* widget;
        std::string path;  // rows of a list share one
    };
    static void collect(engine::ui::Component& parent, const std::string& path, std::vector<Place>& all);
    // What a tap would reach now, within the window that is called so; empty: all.
    std::vector<Place> places(const std::string& window = "") const;
    bool tapSomething(const std::string& window = "");
    bool takeSomething();
    void leaveTopmost();
    std::string fightButton() const;
    void playFight();
    void raiseHeroes();
    bool isOut();
    void comeBackIn();
    double between(double least, double most);

    Practice& m_game;
    FightPlayer m_fighter;
    std::mt19937 m_dice;
    const std::string m_memory;
    std::map<std::string, int> m_tapped;
};

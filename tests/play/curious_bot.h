#pragma once

#include <functional>
#include <map>
#include <random>
#include <set>
#include <string>
#include <vector>

#include "tests/play/fight_bot.h"

namespace engine::ui {
class Component;
}

// A bot that taps any button it finds, preferably those that it has tapped least often. It plays each fight that this
// starts.
class CuriousBot {
  public:
    // `memory` is a file that counts the taps on each button, over several starts of the game. Without it, the bot
    // forgets them at the end.
    CuriousBot(TestGame& game, unsigned seed, std::string memory = "");

    // Taps something, presses the back key, types, scrolls, or plays a whole fight.
    void step();
    // Taps a button that shows a price. Returns false if there is none.
    bool tapPrice();
    // Returns to the lobby and closes its windows, by means that players have: buttons and the back key. Returns false
    // if that fails.
    bool returnToLobby();
    // Plays a ranked fight, from the lobby's button to its result.
    void playRankedFight();
    // Follows each badge and claims what it finds there. Reports badges that lead to nothing.
    void followBadges();
    // Returns the paths of all badges that are shown now.
    static std::vector<std::string> badgePaths();
    void saveMemory() const;

    // Called with a description of each fault. The caller takes a screenshot.
    std::function<void(const std::string& what)> reportFault;
    std::function<void(const engine::ui::Widget& button)> beforeTap;
    int fights = 0, wins = 0, taps = 0;

  private:
    struct TapTarget {
        engine::ui::Widget* widget;
        std::string path;  // with "*" for list rows, which share one path
    };
    static void findTapTargets(engine::ui::Component& parent, const std::string& path, std::vector<TapTarget>& all);
    // Returns everything that can be tapped now.
    std::vector<TapTarget> tapTargets() const;
    bool tapSomething();
    bool tapOneOf(std::vector<TapTarget> all);
    bool claimSomething();
    void closeTopWindow();
    std::string fightButton() const;
    void playFight();
    void levelUpTeam();
    bool isLoggedOut();
    void logInAgain();
    double randomBetween(double least, double most);

    TestGame& m_game;
    FightBot m_fighter;
    std::mt19937 m_dice;
    const std::string m_memory;
    std::map<std::string, int> m_tapped;
};

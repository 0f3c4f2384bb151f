#pragma once

#include <functional>
#include <string>
#include <vector>

#include "tests/play/test_game.h"

// The windows of one feature, for screenshots (tools/windows) and measurements (bench/evening). Each feature defines
// them in its own file here:
//
//     static const FeatureWindows mail({"mail 3"}, {{"mail", showWindow("MailView")}});
//
// The first list holds the server's debug commands that give the player what these windows show.
class FeatureWindows {
  public:
    struct Window {
        std::string name;
        std::function<void(TestGame&)> open;
        double settleSeconds = 1.5;  // until animations have ended and the screenshot is taken
    };
    FeatureWindows(std::vector<std::string> debugCommands, std::vector<Window> windows);

    std::vector<std::string> debugCommands;
    std::vector<Window> windows;
    // Runs all features' debug commands, closes the windows that they cause, and returns all windows.
    static std::vector<Window> prepareAll(TestGame& game);
    // Closes all windows above the lobby, or above the login screen.
    static void closeAll(TestGame& game);

  private:
    static std::vector<const FeatureWindows*>& all();
};

// Items that several windows show.
constexpr int pip = 20002, goldenChest = 10221;

// For Window::open: shows a window by its class, taps widgets one after another, or does nothing.
std::function<void(TestGame&)> showWindow(const char* window);
std::function<void(TestGame&)> tapAll(std::vector<const char*> widgets);
inline void doNothing(TestGame&) {}

// Gives up the fight that screenshots named "fight-..." may have left running.
void leaveFight(TestGame& game);

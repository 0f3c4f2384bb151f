#pragma once

#include <set>
#include <string>
#include <vector>

namespace engine::ui {
class Widget;
}

// Returns the text that a widget shows, with the values of its variables.
std::string shownText(const engine::ui::Widget& widget);
// Returns the window or page that a widget belongs to.
const engine::ui::Widget* windowOf(const engine::ui::Widget& widget);
// Returns the price that a button shows beside a picture of gold, gems or guild coins, or 0 if it shows none.
int priceOn(const engine::ui::Widget& button);

// Checks that a player pays what they were shown, and that no purchase fails silently:
// - Each payment needs a tap of its own, in a window that showed this sum.
// - After a tap on a price that the player can afford, they pay it, or see a tip or another window.
class ShownPrices {
  public:
    // Call this before each tap of the player.
    void recordTap(const engine::ui::Widget& button);
    // Call this after each frame.
    void onFrame();
    // Returns what was wrong with the taps since the last call. Call this when no request waits for its reply.
    std::vector<std::string> findFaults();

    int payments = 0;  // how many have been checked

  private:
    struct Tap {
        std::string button;
        double time = 0;
        int openings = 0;         // how many windows had been opened before
        int price = 0;            // on the button; 0 if there is none
        std::set<int> numbers;    // in the whole window
        bool isDone = false;      // has changed the player's amounts
        bool isAnswered = false;  // the player has seen an effect
    };
    void noteNewWindow();
    bool findCause(int sum);
    std::string describeRound(const std::vector<int>& changes) const;

    std::vector<Tap> m_taps;
    std::set<std::string> m_windows;  // the open ones
    int m_openings = 0;
    int64_t m_day = 0;
};

#pragma once

#include <iosfwd>
#include <map>
#include <string>
#include <vector>

#include "tests/play/test_game.h"

// Amounts by item id: gold, gems, runes, experience and all items. Hero ids count the hero's cards.
using Amounts = std::map<int, int>;

// Returns what the player owns on the server, which may be more than the client knows.
Amounts readOwnedAmounts(TestGame& game);
// Returns by how much each amount has changed.
Amounts difference(const Amounts& now, const Amounts& before);

// Returns all numbers in the text of a widget, or none if the widget isn't shown.
std::vector<int> numbersOn(const TestGame& game, const std::string& path);

// A part of a window that shows an item: the names of its picture and of the number beside it.
struct Cell {
    std::string picture = {};  // empty: the picture is in the text, before the number
    std::string number = {};   // empty: one item
    int item = 0;              // set this if the text names the item instead of showing a picture
    std::string percent = {};  // name of a text such as "+25%", which adds to the number
    bool isMaximum = false;    // the window says "up to" this number
};

// The items that an offer on the screen promises to the player. The price counts as a negative number of items.
class Promise {
  public:
    // The lines of BoxInfoView, which shows what is in a chest.
    static inline const std::vector<Cell> chestContents = {
        {"list/0/icon", "list/0/count"}, {"list/1/icon", "list/1/count"}, {"list/2/icon", "list/2/count"},
        {"list/3/icon", "list/3/count"}, {"list/4/icon", "list/4/count"}, {"list/5/icon", "list/5/count"},
        {"list/6/icon", "list/6/count"}, {"list/7/icon", "list/7/count"}};

    // Adds what these cells show, multiplied by `times`. Ignores hidden cells. Taps chests to read what is inside.
    // `place` is the path of the window, or of a row in it.
    void add(TestGame& game, const std::string& place, const std::vector<Cell>& cells, int times = 1);
    void subtract(TestGame& game, const std::string& place, const std::vector<Cell>& price) {
        add(game, place, price, -1);
    }
    // Returns the differences between the promise and what the player has received.
    std::vector<std::string> findFaults(Amounts received) const;
    bool operator==(const Promise&) const = default;
    friend void PrintTo(const Promise& promise, std::ostream* out);

  private:
    struct Range {
        int least = 0, most = 0;
        std::string text() const;
        bool operator==(const Range&) const = default;
    };
    static Range readNumber(const std::string& text);
    std::map<int, Range> m_items;
    Amounts m_betterCards;  // the least numbers of rare and of legendary cards, by item id
};

#pragma once

#include <deque>
#include <functional>
#include <string>

#include "client/core/singleton.h"
#include "engine/toolkit/widget.h"

// Shows short notices that float over everything and vanish by themselves.
class FloatTipsController : public Singleton<FloatTipsController> {
  public:
    // Texts that appear one every half second, beside the direct tips.
    std::deque<std::string> tipsQueue;
    // What a tip may cover instead of the middle of the screen, if there is something better to see.
    std::function<const ui::Widget*()> FreePlace;

    // Replaces the tip on screen.
    void ShowTips(const std::string& text);
    // Why the server said no, as its reply's message tells; also when that is empty.
    void ShowRefusal(const std::string& message);
    void ShowView();
    void ClearTipsItem();
    // There is something to read.
    bool IsTipShowing() const;
};

#pragma once

#include <functional>
#include <string>
#include <vector>

#include "client/core/singleton.h"
#include "engine/toolkit/widget.h"

// Shows short notices that float over everything and vanish by themselves.
class FloatTipsController : public Singleton<FloatTipsController> {
  public:
    // Waiting texts. One appears every half second, besides the tips from ShowTips(). Only scripts fill this list.
    std::vector<std::string> tipsQueue;
    // Returns a widget that tips may cover instead of the middle of the screen, or null. May be empty.
    std::function<const ui::Widget*()> FreePlace;

    // Replaces the tip on screen.
    void ShowTips(const std::string& text);
    // Shows the message of an error reply, or a general text if the message is empty.
    void ShowRefusal(const std::string& message);
    void ShowView();
    void ClearTipsItem();
    bool IsTipShowing() const;
};

#pragma once

#include <functional>
#include <string>
#include <vector>

#include "client/core/system_registry.h"

// A window that opens by itself in the lobby, once, when its condition is true.
struct AutoPopViewData {
    std::string type;  // window class
    std::function<bool()> checkPop;
    std::function<bool()> popView;  // returns whether the window has opened; if empty, `type` is opened

    bool CheckPopView() const { return checkPop && checkPop(); }
    bool PopView() const;
};

// Opens notices, offers and invitations in the lobby, one after another. Each call of CheckPopView() opens the first
// window whose condition is true. The lobby calls it while no other window is open.
class AutoPopViewSys : public TSingletonHotfix<AutoPopViewSys>, public IGameSystem {
  public:
    // The order in the queue. Windows about things that end soon come first.
    enum Order { SeasonStart, SeasonEnd, FirstCharge, LimitedCharge, ExtraGem, InviteJoinGuild, ChallengeJoin };

    std::function<bool()> MayPop;    // returns false during the tutorial; empty: always true
    std::function<bool()> MayOffer;  // the same for offers and invitations, which also wait for chests

    void OnEnter() override {}
    void Add(Order order, AutoPopViewData data);
    void CheckPopView();

  private:
    std::vector<std::pair<Order, AutoPopViewData>> autoViewQueue;
};

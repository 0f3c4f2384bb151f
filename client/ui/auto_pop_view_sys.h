#pragma once

#include <functional>
#include <string>
#include <vector>

#include "client/core/system_registry.h"

// A window that opens by itself in the lobby, once, when its condition holds.
struct AutoPopViewData {
    std::string type;  // window class
    std::function<bool()> checkPop;
    std::function<bool()> popView;  // none: the window simply shows

    bool CheckPopView() const { return checkPop && checkPop(); }
    bool PopView() const;
};

// Opens notices, offers and invitations in the lobby one after another: each check opens the first whose condition
// holds. The lobby checks while the player has nothing else before him. Features add their windows with Add.
class AutoPopViewSys : public TSingletonHotfix<AutoPopViewSys>, public IGameSystem {
  public:
    // Places in the queue: what is over soon comes first.
    enum Order { SeasonStart, SeasonEnd, FirstCharge, LimitedCharge, ExtraGem, InviteJoinGuild, ChallengeJoin };

    std::function<bool()> MayPop;    // false while the tutorial has the lobby to itself; none: always
    std::function<bool()> MayOffer;  // the same for offers and invitations, which also wait for chests

    void OnEnter() override {}
    void Add(Order order, AutoPopViewData data);
    void CheckPopView();

  private:
    std::vector<std::pair<Order, AutoPopViewData>> autoViewQueue;
};

#pragma once

#include <string_view>
#include <vector>

#include "client/core/singleton.h"

namespace engine::ui {
class Widget;
}

// Where an amount came from.
enum class ECoinSource {
    FightWin = 1,
    Subscription = 2,
    Talent = 4,
    Base = 8,
    BaseLimit = 16,
    WinningStreak = 32,
    MachDamage = 64
};

struct DetailItem {
    ECoinSource source;
    int count;
};

// Opens a small tip beside a tapped amount that lists where it came from.
class RewardDetailController : public Singleton<RewardDetailController> {
  public:
    std::vector<DetailItem> items;

    // `detail` is "source_count,source_count"; items of another form are skipped.
    void ShowRewardDetail(int rewardId, int allDetail, std::string_view detail, engine::ui::Widget* tapped);

  private:
    int _rewardId = 0;
};

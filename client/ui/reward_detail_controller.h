#pragma once

#include <string_view>
#include <vector>

#include "client/core/singleton.h"
#include "common/messages/fight.h"

namespace engine::ui {
class Widget;
}

struct DetailItem {
    ECoinSource source;
    int count;
};

// Opens a small tip beside a tapped amount that lists where it came from.
class RewardDetailController : public Singleton<RewardDetailController> {
  public:
    std::vector<DetailItem> items;

    // `detail` lists the sources as "source_count,source_count". Parts in another format are skipped.
    void ShowRewardDetail(int rewardId, int allDetail, std::string_view detail, engine::ui::Widget* tapped);

  private:
    int _rewardId = 0;
};

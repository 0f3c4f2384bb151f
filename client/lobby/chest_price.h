#pragma once

#include "client/config/world_par_config.h"

// Gems that open a chest at once: a price for each started ten minutes.
inline int gemsToOpenNow(int seconds) {
    constexpr Parameter priceOfTenMinutes{30003};
    return seconds < 1 ? 0 : (seconds + 599) / 600 * valueOf(priceOfTenMinutes);
}

#pragma once

#include "client/config/world_par_config.h"

// Returns the price in gems to open a chest immediately: a price for each 10 minutes that are left, rounded up.
inline int gemsToOpenNow(int seconds) {
    constexpr Parameter priceOfTenMinutes{30003};
    return seconds < 1 ? 0 : (seconds + 599) / 600 * valueOf(priceOfTenMinutes);
}

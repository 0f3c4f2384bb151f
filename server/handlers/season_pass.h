#pragma once

#include "server/handler.h"

namespace server {

// The current season in Unix seconds. Seasons begin on a Monday and follow each other without a gap.
int seasonBegin(Context& context);
int seasonEnd(Context& context);

}  // namespace server

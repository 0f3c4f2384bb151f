#pragma once

#include "server/handler.h"

namespace server {

// The Unix second at which the present season began: a Monday. The next one follows at once.
int seasonBegin(Context& context);
int seasonEnd(Context& context);

}  // namespace server

#pragma once

#include "server/handler.h"

namespace server {

// The Unix second at which the present season began: a Monday. The next one follows at once.
int seasonBegin(Visit& visit);
int seasonEnd(Visit& visit);

}  // namespace server

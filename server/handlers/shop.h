#pragma once

#include "common/messages/shop.h"
#include "server/handler.h"

namespace server {

// The whole catalogue for the player who asks, in one answer. Whoever sells something adds it; what nobody adds isn't
// on sale.
void tellShop(Visit& visit);
using ShopPart = Joint<struct ShopParts, Visit&, GC_Shop_Data_Rspd&>;

}  // namespace server

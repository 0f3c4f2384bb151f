#include "server/handlers/shop.h"

namespace server {

void tellShop(Visit& visit) {
    ShopPart::fill(visit, visit.answer<GC_Shop_Data_Rspd>());
}

static void sendShop(Visit& visit, const CG_Shop_Data_Rqst& request) {
    tellShop(visit);
}
static const Handles<&sendShop> data;

}  // namespace server

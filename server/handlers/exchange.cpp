// Gems for gold and runes, at the rates that the client offers.
#include <algorithm>

#include "common/messages/shop.h"
#include "server/handlers/player_data.h"

namespace server {

static constexpr Parameter goldForAGem{10043}, gemsForARune{30001};

static void buyGold(Visit& visit, const CG_Item_GemBuyCoin_Rqst& request) {
    using Reply = GC_Item_GemBuyCoin_Rspd;
    if (request.gem <= 0 || !visit.change(Amount::Gem, -request.gem)) {
        visit.refuse<Reply>(EServerError::TooPoor, "Not enough gems").coin = visit.player->coin;
        return;
    }
    const int64_t gold = int64_t{request.gem} * visit.tables.parameter(goldForAGem);
    visit.change(Amount::Coin, static_cast<int>(std::min<int64_t>(gold, INT32_MAX)));
    Reply& reply = visit.answer<Reply>();
    reply.buyType = request.buyType;
    reply.buyArgs = request.buyArgs;
    reply.coin = visit.player->coin;
}
static const Handles<&buyGold> gold;

static void buyRunes(Visit& visit, const CG_Item_GemBuyRune_Rqst& request) {
    using Reply = GC_Item_GemBuyRune_Rspd;
    const struct {
        Amount colour;
        int count;
    } wishes[] = {{Amount::SpriteGreen, request.spriteGreen},
                  {Amount::SpriteRed, request.spriteRed},
                  {Amount::SpriteBlue, request.spriteBlue},
                  {Amount::SpriteYellow, request.spriteYellow}};
    constexpr int mostAtOnce = 10'000;
    int sum = 0;
    for (const auto& [colour, count] : wishes) {
        if (count < 0 || count > mostAtOnce) {
            visit.refuse<Reply>(EServerError::Refused, "The request can't be read");
            return;
        }
        sum += count;
    }
    if (!visit.change(Amount::Gem, -sum * visit.tables.parameter(gemsForARune))) {
        visit.refuse<Reply>(EServerError::TooPoor, "Not enough gems");
        return;
    }
    for (const auto& [colour, count] : wishes) visit.change(colour, count);
    visit.answer<Reply>();
}
static const Handles<&buyRunes> runes;

}  // namespace server

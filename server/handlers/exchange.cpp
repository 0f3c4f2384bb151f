// Exchanges gems for gold and runes.
#include <algorithm>

#include "common/messages/shop.h"
#include "server/handlers/player_data.h"

namespace server {

static constexpr Parameter goldPerGem{10043}, gemsPerRune{30001};

static void exchangeGemsForGold(Context& context, const CG_Item_GemBuyCoin_Rqst& request) {
    using Reply = GC_Item_GemBuyCoin_Rspd;
    // A negative number of gems would turn the payment into a gain, so it is refused before change
    // is called.
    if (request.gem <= 0 || !context.change(Amount::Gem, -request.gem)) {
        context.addRefusal<Reply>(EServerError::TooPoor, "Not enough gems").coin = context.player->coin;
        return;
    }
    // Calculated in 64 bits and then cut to the largest int: 3,000,000 gems at a rate of 1000
    // would be 3 billion gold, but a 32-bit int ends at 2,147,483,647.
    const int64_t gold = int64_t{request.gem} * context.tables.parameter(goldPerGem);
    context.change(Amount::Coin, static_cast<int>(std::min<int64_t>(gold, INT32_MAX)));
    Reply& reply = context.reply<Reply>();
    reply.buyType = request.buyType;
    reply.buyArgs = request.buyArgs;
    reply.coin = context.player->coin;
}
static const RegisterHandler<&exchangeGemsForGold> exchangeGemsForGoldHandler;

static void exchangeGemsForRunes(Context& context, const CG_Item_GemBuyRune_Rqst& request) {
    using Reply = GC_Item_GemBuyRune_Rspd;
    const struct {
        Amount colour;
        int count;
    } purchases[] = {{Amount::SpriteGreen, request.spriteGreen},
                     {Amount::SpriteRed, request.spriteRed},
                     {Amount::SpriteBlue, request.spriteBlue},
                     {Amount::SpriteYellow, request.spriteYellow}};
    // With four colours, the sum stays at 40,000 or less.
    constexpr int largestCount = 10'000;
    int sum = 0;
    for (const auto& [colour, count] : purchases) {
        // A negative count of one colour would lower the price of the others.
        if (count < 0 || count > largestCount)
            return context.refuse<Reply>(EServerError::Refused, "The request can't be read");
        sum += count;
    }
    // One payment covers all colours and comes before the first rune is handed out, so a refusal
    // leaves the player's amounts as they were.
    if (!context.change(Amount::Gem, -sum * context.tables.parameter(gemsPerRune)))
        return context.refuse<Reply>(EServerError::TooPoor, "Not enough gems");
    for (const auto& [colour, count] : purchases) context.change(colour, count);
    context.reply<Reply>();
}
static const RegisterHandler<&exchangeGemsForRunes> exchangeGemsForRunesHandler;

}  // namespace server

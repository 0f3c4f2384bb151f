// Message boxes that offer to buy missing gold or runes with gems.
#include <algorithm>
#include <cmath>

#include "client/config/text_id.h"
#include "client/config/world_par_config.h"
#include "client/core/helper.h"
#include "client/net/net_manager.h"
#include "client/player/game_data_porx.h"
#include "client/shop/shop_proxy.h"
#include "client/shop/shop_sys.h"
#include "client/ui/msg_box_controller.h"
#include "common/messages/shop.h"

// The two rates run in opposite directions. The first is the gold that one gem buys, so the
// missing gold is divided by it. The second is the gems that one rune costs, so the missing runes
// are multiplied by it.
static constexpr Parameter goldPerGem{10043}, gemsPerRune{30001};

static const TextId tooLittleGold = 95021, goldForGems = 95022, tooFewRunes = 95023, runesForGems = 95024,
                    tooFewGems = 95025;

static std::string gemPriceText(int gems) {
    return ShopProxy::inst().PriceText(E_CurrencyType::GEMS, gems);
}

void MsgBoxController::ShowGemBuyCoinTips(EGemBuyCoin type, int coinCount, std::function<void()> callBack) {
    // Until the last exchange and purchase are answered, the shown amounts are wrong. The player could pay for the same
    // twice, or buy too little.
    NetManager& net = NetManager::inst();
    if (net.MustWaitFor(CG_Item_GemBuyCoin_Rqst::wCmd) || net.MustWaitFor(CG_Shop_Buy_Rqst::wCmd)) return;
    const int rate = valueOf(goldPerGem);
    if (rate <= 0) return;  // still unknown
    const gameData& player = gameDataPorx::inst()._data;
    // `coinCount` is the whole sum needed, not the missing part. Rounds up, because gems can't be
    // split: with 1000 needed, 250 owned and a rate of 100, 7.5 becomes 8 gems, and the box offers
    // 800 gold.
    const int gems =
        static_cast<int>(std::ceil(static_cast<float>(coinCount - player.coin) / static_cast<float>(rate)));
    if (player.gems < gems) return ShopSys::inst().SeekGems(E_ShopOrderType::GOLD);
    ShowMsgBox({.title = tooLittleGold,
                .content = goldForGems(gemPriceText(gems), Helper::GetMoneyStr(gems * rate)),
                .btnText = MsgBoxContent::ok,
                .okBtnClick = [=] { ShopSys::inst().GemByCoin(type, gems, callBack); },
                .allCancel = true});
}

void MsgBoxController::ShowGemBuyRuneTips(int red, int yellow, int blue, int green, std::function<void()> callBack,
                                          std::function<void()> hideCallBack) {
    if (NetManager::inst().MustWaitFor(CG_Item_GemBuyRune_Rqst::wCmd)) return;
    const int rate = valueOf(gemsPerRune);
    if (rate <= 0) return;
    const gameData& player = gameDataPorx::inst()._data;
    // Each colour is cut off at 0 by itself, so spare runes of one colour don't make up for
    // another. With 5 red needed and 2 owned, and 4 blue needed and 10 owned, 3 runes are missing.
    red = std::max(0, red - player.runeData.spriteRed);
    yellow = std::max(0, yellow - player.runeData.spriteYellow);
    blue = std::max(0, blue - player.runeData.spriteBlue);
    green = std::max(0, green - player.runeData.spriteGreen);
    const int missing = red + yellow + blue + green, cost = rate * missing;
    const bool affordable = cost <= player.gems;
    // Copies everything, including `affordable`, so the button does what the text of the box has
    // announced.
    const auto buy = [=] {
        // GemByRune gets green before yellow, unlike the parameters of this method. All four are
        // ints, so the compiler would not notice a swap.
        if (affordable) return ShopSys::inst().GemByRune(red, green, blue, yellow, callBack);
        if (hideCallBack) hideCallBack();
        ShopSys::inst().SeekGems(E_ShopOrderType::GEMS);
    };
    ShowMsgBox({.title = tooFewRunes,
                .content = (affordable ? runesForGems : tooFewGems)(gemPriceText(cost), missing),
                .btnText = MsgBoxContent::ok,
                .okBtnClick = buy,
                .allCancel = true});
}

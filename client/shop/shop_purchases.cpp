// Purchases that cost gold, gems or real money, and the server's replies.
#include <utility>

#include "client/account/account_prox.h"
#include "client/account/sdk_manager.h"
#include "client/config/item_config.h"
#include "client/config/text_id.h"
#include "client/lobby/main_view.h"
#include "client/net/net_manager.h"
#include "client/payment/maze_pass_view.h"
#include "client/player/game_data_porx.h"
#include "client/shop/shop_avatar_info_view.h"
#include "client/shop/shop_info_view.h"
#include "client/shop/shop_proxy.h"
#include "client/shop/shop_sys.h"
#include "client/ui/float_tips_controller.h"
#include "client/ui/ui_hepler.h"
#include "client/ui/ui_window_manager.h"
#include "common/messages/lobby.h"
#include "common/messages/payment.h"
#include "common/messages/player.h"

static const TextId thanks = 98001;

// ---- For gold and gems

void ShopSys::BuyCommodity(int shopId, E_ShopBuyType type, int itemId, E_CurrencyType currency, int price, bool) {
    if (!gameDataPorx::inst().CheckCurrencyCount(currency, price)) {
        if (currency == E_CurrencyType::GEMS) SeekGems(E_ShopOrderType::GEMS);
        if (currency == E_CurrencyType::GOLD) SeekGems(E_ShopOrderType::GOLD);
        return HidePurchaseWindow();
    }
    CG_Shop_Buy_Rqst request;
    request.shopType = type;
    request.shopId = shopId;
    request.itemId = itemId;
    // The request names cards only by position, and those of the fortune chest not at all. The start time tells the
    // server which cards the player saw.
    const std::optional<CardShopData>& cards = ShopProxy::inst().shopDatas.cardShopData;
    if ((type == E_ShopBuyType::CARD || type == E_ShopBuyType::FORTUNE) && cards) request.lastTs = cards->startTime;
    if (!request.Send(0)) return;
    m_isBuying = true;
    m_bought = currView;
}

// Runs when replies may have been lost. The reloaded shop shows whether a purchase succeeded. The purchase's window
// closes, so that the player doesn't buy twice.
void ShopSys::CatchUp() {
    if (!AccountProx::inst().haveplayerAccount()) return;
    ShopProxy::inst().GetShopData();
    if (NetManager::inst().isQueued(CG_Shop_Buy_Rqst::wCmd)) return;  // the reply is still to come
    if (std::exchange(m_isBuying, false)) CloseBoughtOffer();
}

void ShopSys::ShopBuyRspd(const GC_Shop_Buy_Rspd& reply) {
    m_isBuying =
        NetManager::inst().isQueued(CG_Shop_Buy_Rqst::wCmd);  // the player may have bought something else since
    if (reply.errorCode != 0) return;
    std::optional<DailyFortuneData>& fortune = ShopProxy::inst().shopDatas.dailyFortuneData;
    const ShopInfoData& shown = ShopProxy::inst().shopInfoData;  // the player may have opened another offer since
    switch (reply.shopType) {
        case E_ShopBuyType::GOLD:
            return HideShopInfoView(false);
        case E_ShopBuyType::CARD:
            if (ShopInfoView* view = uiWindowManager::inst().Showing<ShopInfoView>();
                view && !reply.itemList.empty() && reply.itemList[0].itemId == shown.itemId)
                view->PlayBuyCardAni(reply.itemList[0].itemId, reply.itemList[0].count);
            return;
        case E_ShopBuyType::FORTUNE:
            if (fortune && fortune->opening) ++fortune->buyCount;
            [[fallthrough]];
        case E_ShopBuyType::BOX:
        case E_ShopBuyType::RECOMMEND_BOX:
        case E_ShopBuyType::PIG_BOX:
            if (reply.itemList.empty()) return;
            CloseBoughtOffer();
            return ShowOpenChest(reply.itemList, reply.itemId);
        case E_ShopBuyType::GEMS:
        case E_ShopBuyType::HEAD:
        case E_ShopBuyType::MYSTICAL:
            break;
    }
}

void ShopSys::PiggyDataRspd(const GC_Shop_PiggyData_Rspd& reply) {
    if (reply.errorCode == 0) HidePiggyInfoView();
}

void ShopSys::OpenFreeChest(int slot) {
    CG_Shop_FreeChest_Rqst{.chestId = slot}.Send(0);
}

void ShopSys::ShopFreeChestRspd(const GC_Shop_FreeChest_Rspd& reply) {
    CheckShopRedPoint();
}

void ShopSys::UnlockHeadRspd(const GC_User_UnlockHead_Rspd& reply) {
    if (reply.errorCode != 0) return;
    const int bought = reply.head != 0 ? reply.head : reply.headFrame;
    if (ShopAvatarInfoView* view = uiWindowManager::inst().Showing<ShopAvatarInfoView>()) view->HideIfItShows(bought);
    FloatTipsController::inst().ShowTips(thanks);
}

// ---- For money

void ShopSys::RechargeBuy(int shopId, E_OrderFrom from) {
    CG_Pay_Order_Rqst{.shopId = shopId, .platform = EPlatform::Quell, .orderFrom = from}.Send(3);
}

void ShopSys::PayOrderRspd(const GC_Pay_Order_Rspd& reply) {
    if (reply.errorCode != 0) return;
    SDKManager::inst().Recharge(AccountProx::inst().getUId(), reply.gameOrderId, reply.productId, reply.shopType,
                                reply.amount, UIHepler::GetString(reply.productName), reply.payType);
}

void ShopSys::PayBalanceRspd(const GC_Pay_Balance_Rspd& reply) {
    CheckPayBalanceRqst();  // sends the request if it had to wait for this reply
    if (reply.errorCode != 0 || (reply.purchase.empty() && reply.shopId == 0)) return;
    // If the goods were late, the player may have ordered them again. Don't ask them to pay a second time.
    NetManager::inst().Withdraw<CG_Pay_Order_Rqst>([&](const auto& order) { return order.shopId == reply.shopId; });
    FloatTipsController::inst().ShowTips(thanks);
    const ShopConfig* row = ShopConfigManager::Instance().GetConfig(reply.shopId);
    if (!row) return;
    switch (static_cast<E_ShopType>(row->shop_type)) {
        case E_ShopType::GEMS:  // the lobby's gem counter changes, and the pack on the shop page lights up
            ShopProxy::inst().LastBuyShopId = reply.shopId;
            ShopProxy::inst().LastBuyShopType = E_ShopBuyType::GEMS;
            return RefreshShopView();
        case E_ShopType::HERO_FLASH_UPGRAD:  // nothing to show: the hero's window opens
            return;
        case E_ShopType::MAZE_PASS:
            uiWindowManager::inst().ForceClose<MazePassView>();
            RefreshShopView();
            break;
        case E_ShopType::BASE_LEVEL:
            RefreshShopView();
            m_IsBuyBaseLevelPackge = true;
            if (MainView* frame = uiWindowManager::inst().Showing<MainView>();
                frame && !uiWindowManager::inst().HasPlayerMovedOn())
                frame->ChangeUIView(E_MainViewRelevanceView::BATTLE_MAIN);
            break;
        default:
            break;
    }
    // If the items came in a chest, ShopProxy has already shown them.
    if (reply.chestId == 0) ShowGotItems(reply.itemList);
}

void ShopSys::CheckPayBalanceRqst() {
    // While a payment is being confirmed, wait for its reply: PayBalanceRspd() then calls this function again.
    if (checkPayBalanceFlag || NetManager::inst().isQueued(CG_Pay_Balance_Rqst::wCmd)) return;
    checkPayBalanceFlag = true;
    CG_Pay_Balance_Rqst{.platform = EPlatform::Quell}.Send(0);
}

// ---- Buying gold and runes with gems

void ShopSys::GemByCoin(EGemBuyCoin type, int gems, const std::function<void()>& callBack) {
    if (CG_Item_GemBuyCoin_Rqst{.gem = gems, .buyType = type}.Send(0)) m_afterCoin = callBack;
}

void ShopSys::GemByRune(int red, int green, int blue, int yellow, const std::function<void()>& callBack) {
    const CG_Item_GemBuyRune_Rqst request{
        .spriteGreen = green, .spriteRed = red, .spriteBlue = blue, .spriteYellow = yellow};
    if (request.Send(0)) m_afterRune = callBack;
}

static void finishExchange(std::function<void()>& next, const HttpMsgRspdBase& reply) {
    const std::function<void()> action = std::exchange(next, {});
    if (reply.errorCode == 0 && action) action();
}

void ShopSys::GemBuyCoinRspd(const GC_Item_GemBuyCoin_Rspd& reply) {
    finishExchange(m_afterCoin, reply);
}

void ShopSys::GemBuyRuneRspd(const GC_Item_GemBuyRune_Rspd& reply) {
    finishExchange(m_afterRune, reply);
}

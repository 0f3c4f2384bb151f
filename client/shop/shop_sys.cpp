#include "client/shop/shop_sys.h"

#include <algorithm>
#include <utility>

#include "client/config/item_config.h"
#include "client/config/text_id.h"
#include "client/config/world_par_config.h"
#include "client/core/event_ctrl.h"
#include "client/core/game_event_type.h"
#include "client/lobby/battle_main_sys.h"
#include "client/lobby/main_view.h"
#include "client/rewards/box_info_view.h"
#include "client/rewards/open_box_proxy.h"
#include "client/rewards/open_box_view.h"
#include "client/shop/shop_proxy.h"
#include "client/ui/float_tips_controller.h"
#include "client/ui/ui_window_manager.h"
#include "common/messages/shop.h"
#include "engine/base/clock.h"

void ShopSys::OnEnter() {
    m_listening.to(this, &ShopSys::GemBuyCoinRspd);
    m_listening.to(this, &ShopSys::GemBuyRuneRspd);
    m_listening.to(GameEventType::TIME_KEEPING_SECOND_EVENT, this, &ShopSys::ShowNextGift);
}

// Where else a thing comes from, until there is a shop.
static std::string otherWay(E_ShopOrderType tab) {
    static const TextId gemsFromTrials = 50011, goldFromFights = 50012, cardsFromChests = 50013;
    constexpr Parameter rankOfTrials{12004};
    if (tab == E_ShopOrderType::GEMS) return gemsFromTrials(valueOf(rankOfTrials));
    return tab == E_ShopOrderType::GOLD ? goldFromFights : cardsFromChests;
}

void ShopSys::ShopSkipToView(E_ShopOrderType tab, E_ShopSkipFrom from) {
    if (!uiWindowManager::IsBuilt("ShopView")) return FloatTipsController::inst().ShowTips(otherWay(tab));
    if (MainView* frame = uiWindowManager::inst().Showing<MainView>())
        frame->ChangeUIView(E_MainViewRelevanceView::SHOP);
}

void ShopSys::SeekGems(E_ShopOrderType tab) {
    static const TextId tooFewGems = 100602, tooLittleGold = 95021;
    if (uiWindowManager::IsBuilt("ShopView")) return ShopSkipToView(tab, E_ShopSkipFrom::NONE);
    const std::string missing = tab == E_ShopOrderType::GOLD ? tooLittleGold : tooFewGems;
    FloatTipsController::inst().ShowTips(missing + "\n" + otherWay(tab));
}

void ShopSys::ShowVipInfoView(E_OrderFrom from) {
    orderFrom = from;
    uiWindowManager::inst().ShowWindow("VipInfoView");
}

void ShopSys::ShowMonthCardView(E_OrderFrom from) {
    orderFrom = from;
    uiWindowManager::inst().ShowWindow("MonthCardInfoView");
}

void ShopSys::ShowPiggyInfoView() {
    uiWindowManager::inst().ShowWindow("PiggyInfoView");
}

// ---- Rewards

// One after the other: whoever opens two chests at once sees both. Neither a fight nor the way into one is interrupted.
static bool isBusy() {
    uiWindowManager& windows = uiWindowManager::inst();
    return windows.IsAlreadyShowed<OpenBoxView>() || windows.IsAlreadyShowed("MatchingBattleView") ||
           BattleMainSys::inst().m_IsInbattle;
}

static void reveal(const OpenBoxModel& gift) {
    OpenBoxProxy& gifts = OpenBoxProxy::inst();
    if (gift.itemList.empty()) return;
    if (isBusy()) return gifts.later.push_back(gift);
    gifts.SetItems(gift.itemList, gift.chestId, gift.type);
    uiWindowManager::inst().ShowWindow<OpenBoxView>();
}

// Over a bad network an answer may come twice at once; its chest was opened once.
static bool isToldTwice(const std::vector<OneItem>& items, int chestId) {
    static int64_t frame = -1;
    static OpenBoxModel last;
    const int64_t now = engine::Clock::frame();
    const bool isSame = std::exchange(frame, now) == now && last.chestId == chestId &&
                        std::ranges::equal(last.itemList, items, [](const OneItem& one, const OneItem& other) {
                            return one.itemId == other.itemId && one.count == other.count;
                        });
    last = {E_ItemShowType::OpenChest, items, chestId};
    return isSame;
}

void ShopSys::ShowOpenChest(const std::vector<OneItem>& items, int chestId) {
    if (!isToldTwice(items, chestId)) reveal({E_ItemShowType::OpenChest, items, chestId});
}

void ShopSys::ShowGotItems(const std::vector<OneItem>& items) {
    reveal({E_ItemShowType::ShowAll, items});
}

void ShopSys::HideOpenBoxView() {
    uiWindowManager::inst().HideWindow<OpenBoxView>();
    uiWindowManager::inst().ShowWindow<MainView>();
    if (OpenBoxProxy::inst().later.empty()) return BattleMainSys::inst().ShowGetAsset();
    ShowNextGift();
}

void ShopSys::ShowNextGift() {
    std::deque<OpenBoxModel>& later = OpenBoxProxy::inst().later;
    uiWindowManager& windows = uiWindowManager::inst();
    if (later.empty() || isBusy() || !windows.IsAlreadyShowed<MainView>()) return;
    if (windows.IsAlreadyShowed("GameOverView")) return;
    const OpenBoxModel next = later.front();
    later.pop_front();
    reveal(next);
}

void ShopSys::ShowBoxInfoView(int chestId, bool isBuy, E_CurrencyType currencyType, int price,
                              const std::function<void()>& buyCallback) {
    const chestConfig* row = ChestconfigManager::Instance().GetConfig(chestId);
    if (!row) return;
    BoxInfoData info;
    info.itemId = row->ID;
    info.minGold = row->gold_min;
    info.maxGold = row->gold_max;
    info.minGems = info.maxGems = row->gem;
    info.cardCount = row->sum;
    info.rareCardCount = row->contain_q2;
    info.taleCardCount = row->contain_q3;
    info.isBuy = isBuy;
    info.currencyType = currencyType;
    info.price = price;
    info.BuyCallback = buyCallback;
    ShowBoxInfoView(info);
}

void ShopSys::ShowBoxInfoView(const BoxInfoData& info) {
    ShopProxy::inst().boxInfoData = info;
    uiWindowManager::inst().ShowWindow<BoxInfoView>();
}

void ShopSys::HideBoxInfoView(bool dispose) {
    uiWindowManager::inst().HideWindow<BoxInfoView>(dispose);
}

// ---- Gems for gold and runes

void ShopSys::GemByCoin(EGemBuyCoin type, int gems, const std::function<void()>& callBack) {
    m_afterCoin = callBack;
    CG_Item_GemBuyCoin_Rqst request;
    request.gem = gems;
    request.buyType = type;
    request.Send(0);
}

void ShopSys::GemByRune(int red, int green, int blue, int yellow, const std::function<void()>& callBack) {
    m_afterRune = callBack;
    CG_Item_GemBuyRune_Rqst request;
    request.spriteRed = red;
    request.spriteGreen = green;
    request.spriteBlue = blue;
    request.spriteYellow = yellow;
    request.Send(0);
}

static void goOn(std::function<void()>& next, const HttpMsgRspdBase& reply) {
    const std::function<void()> action = std::exchange(next, {});
    if (reply.errorCode != 0) return FloatTipsController::inst().ShowRefusal(reply.message);
    if (action) action();
}

void ShopSys::GemBuyCoinRspd(const GC_Item_GemBuyCoin_Rspd& reply) {
    goOn(m_afterCoin, reply);
}

void ShopSys::GemBuyRuneRspd(const GC_Item_GemBuyRune_Rspd& reply) {
    goOn(m_afterRune, reply);
}

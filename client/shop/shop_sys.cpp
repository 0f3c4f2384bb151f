/*
 * Runs the shop's page, the windows of single offers and the display of received items. ShopProxy
 * holds the data; the code here reads it, or fills in what a window needs just before showing it.
 * currView is the offer window opened last, and m_bought the one from which a purchase was sent,
 * so a late reply closes the right window. Received items go through showItemsOrPostpone(), which
 * shows them at once or queues them in OpenBoxProxy::later. ShowNextGift() empties that queue one
 * gift at a time, on a timer event or when the player closes the previous gift.
 */
#include "client/shop/shop_sys.h"

#include <algorithm>

#include "client/activities/activity_proxy.h"
#include "client/config/item_config.h"
#include "client/config/text_id.h"
#include "client/core/event_ctrl.h"
#include "client/core/game_event_type.h"
#include "client/core/time_utils.h"
#include "client/lobby/base_level_views.h"
#include "client/lobby/battle_main_sys.h"
#include "client/lobby/main_view.h"
#include "client/net/net_manager.h"
#include "client/payment/fast_payment_view.h"
#include "client/payment/maze_pass_info_view.h"
#include "client/payment/month_card_info_view.h"
#include "client/payment/vip_info_view.h"
#include "client/player/game_data_porx.h"
#include "client/rewards/box_info_view.h"
#include "client/rewards/chest_cards.h"
#include "client/rewards/chest_contents.h"
#include "client/rewards/open_box_proxy.h"
#include "client/rewards/open_box_view.h"
#include "client/shop/buy_item_sure_view.h"
#include "client/shop/daily_fortune_info_view.h"
#include "client/shop/piggy_info_view.h"
#include "client/shop/shop_avatar_info_view.h"
#include "client/shop/shop_info_view.h"
#include "client/shop/shop_proxy.h"
#include "client/shop/shop_view.h"
#include "client/tasks/task_status_change_view.h"
#include "client/ui/float_tips_controller.h"
#include "client/ui/ui_window_manager.h"
#include "common/messages/lobby.h"
#include "common/messages/payment.h"
#include "common/messages/shop.h"
#include "engine/toolkit/root.h"

void ShopSys::OnEnter() {
    m_listening.to(this, &ShopSys::ShopBuyRspd);
    m_listening.to(this, &ShopSys::PiggyDataRspd);
    m_listening.to(this, &ShopSys::ShopFreeChestDataRspd);
    m_listening.to(this, &ShopSys::ShopDataRspd);
    m_listening.to(this, &ShopSys::ShopFreeChestRspd);
    m_listening.to(this, &ShopSys::ShopCardRefreshRspd);
    m_listening.to(this, &ShopSys::PayOrderRspd);
    m_listening.to(this, &ShopSys::PayBalanceRspd);
    m_listening.to(this, &ShopSys::GemBuyCoinRspd);
    m_listening.to(this, &ShopSys::GemBuyRuneRspd);
    m_listening.to(this, &ShopSys::UnlockHeadRspd);
    m_listening.to(GameEventType::TIME_KEEPING_SECOND_EVENT, this, &ShopSys::ShowNextGift);
    m_listening.to(GameEventType::TIME_KEEPING_SECOND_EVENT, this, &ShopSys::LookForBaskets);
    m_listening.to(GameEventType::EVENT_LOTTERY_FREE_UPDATE, this, &ShopSys::CheckShopRedPoint);
    m_listening.to(NetManager::inst().CatchUpHandler, this, &ShopSys::CatchUp);
}

void ShopSys::Forget() {
    // Drops the pending actions, so that a reply which arrives after the reset can't run an action
    // of the previous session.
    m_afterCoin = m_afterRune = {};
    skipShopFrom = E_ShopSkipFrom::NONE;
    orderFrom = m_pageOrigin = E_OrderFrom::NONE;
    pagePosition = 0;
    m_IsBuyBaseLevelPackge = checkPayBalanceFlag = m_isBuying = false;
}

// ---- The shop page

// Closes the windows that would cover the shop.
static void hideDialogs() {
    // Hiding a window may change the root's children, so the loop runs over a copy of the list.
    const std::vector<engine::ui::Widget*> shown = engine::ui::Root::inst().children();
    for (engine::ui::Widget* one : shown) {
        auto* window = dynamic_cast<FeatureWindow*>(one);
        // Widgets that aren't feature windows count as layer 0. The next test must reject them
        // before it uses the null pointer, so Layer::Frame must not be negative.
        const int layer = window ? window->sortingOrder() : 0;
        // The frame's own layer is excluded, because the shop page is shown inside MainView.
        // Layers above Progress stay open too.
        if (layer > static_cast<int>(Layer::Frame) && layer <= static_cast<int>(Layer::Progress)) window->Hide();
    }
}

void ShopSys::ShopSkipToView(E_ShopOrderType tab, E_ShopSkipFrom from) {
    uiWindowManager& windows = uiWindowManager::inst();
    MainView* frame = windows.Showing<MainView>();
    // The shop is a page of MainView, so without that window there is nothing to switch, and the
    // stored tab and origin stay unchanged.
    if (!frame) return;
    // Set the tab before the page is shown, because the page scrolls to it on opening.
    ShopProxy::inst().shopType = tab;
    skipShopFrom = from;
    // Only a jump to the gems tab marks later orders as caused by a lack of gems. A jump to GOLD
    // clears an earlier mark.
    m_pageOrigin = tab == E_ShopOrderType::GEMS ? E_OrderFrom::Gems_LackGemsSkip : E_OrderFrom::NONE;
    // A page that is already open won't read shopType by opening, so it has to be told about the
    // new tab.
    if (windows.IsAlreadyShowed<ShopView>()) TabSought.raise();
    frame->ChangeUIView(E_MainViewRelevanceView::SHOP);  // also if the page is shown, because it may be sliding out
    // Close the dialogs last. If the lobby were still open, its next notice would open and cover the shop.
    hideDialogs();
}

// Undoes what ShopSkipToView() stored. Otherwise the next visit would scroll to the old tab, and
// its orders would carry the old origin.
void ShopSys::LeaveShopPage() {
    ShopProxy::inst().shopType = E_ShopOrderType::MAZE_PASS;
    skipShopFrom = E_ShopSkipFrom::NONE;
    m_pageOrigin = E_OrderFrom::NONE;
}

// The page's origin counts only while the page is shown. Offers opened in windows of their own
// keep theirs in orderFrom.
E_OrderFrom ShopSys::GetShopOrderFrom() const {
    return uiWindowManager::inst().IsAlreadyShowed<ShopView>() ? m_pageOrigin : E_OrderFrom::NONE;
}

// Serves gold as well as gems: the GOLD tab gets the tip about gold, and other tabs the one about
// gems.
void ShopSys::SeekGems(E_ShopOrderType tab) {
    static const TextId tooFewGems = 100602, tooLittleGold = 95021;
    FloatTipsController::inst().ShowTips(tab == E_ShopOrderType::GOLD ? tooLittleGold : tooFewGems);
    ShopSkipToView(tab, E_ShopSkipFrom::NONE);
}

void ShopSys::RefreshShopView() {
    EventCtrl::inst().TriggerEvent(GameEventType::EVENT_SHOPDATA_REFRESH);
}

// The badge adds the free lottery draws to the waiting free chests. Two draws and one full slot
// give 3.
void ShopSys::CheckShopRedPoint() {
    const FreeChestData freeChests = ShopProxy::inst().shopDatas.freeChestData.value_or(FreeChestData());
    // A negative count is raised to 0, so that it can't cancel out a waiting chest: -1 draws and
    // one chest still give 1.
    int count = std::max(ActivityProxy::inst().challengeActivityData.lotteryFreeCount, 0);
    if (freeChests.opening) count += freeChests.chest1 + freeChests.chest2;
    EventCtrl::inst().TriggerEvent(GameEventType::EVENT_SHOWRED, MainUIType::ShopUI, count > 0, count);
}

// Reloads the shop as soon as a free chest is ready, so that the badge appears.
void ShopSys::LookForBaskets() {
    const std::optional<FreeChestData>& freeChests = ShopProxy::inst().shopDatas.freeChestData;
    // With both slots full there is no chest to wait for.
    const bool hasEmptySlot = freeChests && !(freeChests->chest1 && freeChests->chest2);
    // A time of 0 means that no chest is due. The comparison is strict: for a time of 1000, the
    // reload starts at 1001.
    const bool isChestReady = hasEmptySlot && freeChests->time != 0 && TimeUtils::ServerTime() > freeChests->time;
    if (isChestReady && uiWindowManager::inst().IsAlreadyShowed<MainView>()) ShopProxy::inst().GetShopData();
}

// The badge is computed from shopDatas and not from the reply, so ShopProxy must have stored the
// reply before this runs.
void ShopSys::ShopDataRspd(const GC_Shop_Data_Rspd& reply) {
    CheckShopRedPoint();
}

void ShopSys::ShopFreeChestDataRspd(const GC_Shop_FreeChestData_Rspd& reply) {
    CheckShopRedPoint();
}

// ---- Windows for single offers

// Opens an offer's window and remembers it, so that HidePurchaseWindow() can close it.
template <class Window>
void ShopSys::ShowPurchaseWindow() {
    // Hiding the window first makes one that is already open start afresh.
    uiWindowManager::inst().HideWindow<Window>();
    // ShowWindow() may return null, so users of currView must test it.
    currView = uiWindowManager::inst().ShowWindow<Window>();
}

// Also closes the windows of ShowShopInfoView() and ShowBoxInfoView(), which set currView
// themselves. Clearing currView makes a second call harmless.
void ShopSys::HidePurchaseWindow() {
    if (currView) uiWindowManager::inst().HideWindow(currView->name);
    currView = nullptr;
}

// Closes the window of a purchase, but not that of another offer which the player has opened since.
void ShopSys::CloseBoughtOffer() {
    if (m_bought) m_bought->Hide();
    m_bought = nullptr;
}

void ShopSys::ShowShopInfoView(int shopId, int itemId, E_ShopOrderType type, int count, int price,
                               E_CurrencyType currency, int pos) {
    // Stored before the window opens, so that the window can read it. ShopBuyRspd() also compares
    // itemId with the bought card, to play the animation only if that card is still shown. The
    // values follow the order of the struct's fields.
    ShopProxy::inst().shopInfoData = {shopId, itemId, type, count, price, currency, pos};
    currView = uiWindowManager::inst().ShowWindow<ShopInfoView>();
}

void ShopSys::HideShopInfoView(bool dispose) {
    uiWindowManager::inst().HideWindow<ShopInfoView>(dispose);
}

// This window isn't kept in currView, so HidePurchaseWindow() doesn't close it. UnlockHeadRspd()
// does so if the window shows the avatar that was bought.
void ShopSys::ShowShopAvatarInfoView(const ShopHeadItem& head) {
    if (ShopAvatarInfoView* view = uiWindowManager::inst().ShowWindow<ShopAvatarInfoView>()) view->SetData(head);
}

void ShopSys::ShowSureBuyItemView(int itemid, int count, int currencyType, int currencyValue,
                                  const std::function<void()>& buy, bool isSpecial) {
    // Closes an earlier question first, so that its item and callback don't mix with the new ones.
    uiWindowManager::inst().HideWindow<BuyItemSureView>();
    if (BuyItemSureView* view = uiWindowManager::inst().ShowWindow<BuyItemSureView>())
        view->SetData(itemid, count, currencyType, currencyValue, buy, isSpecial);
}

void ShopSys::ShowFastPaymentView() {
    uiWindowManager::inst().ShowWindow<FastPaymentView>();
}

void ShopSys::ShowPiggyInfoView() {
    ShowPurchaseWindow<PiggyInfoView>();
}

void ShopSys::HidePiggyInfoView() {
    uiWindowManager::inst().HideWindow<PiggyInfoView>();
}

void ShopSys::ShowDailyFortuneInfoView() {
    ShowPurchaseWindow<DailyFortuneInfoView>();
}

// Opens an offer's window and notes where the player came from. Does nothing if the window is already open.
template <class Window>
static void showOffer(E_OrderFrom& origin, E_OrderFrom from) {
    // Returning before the assignment lets an open window keep the origin with which it was
    // opened.
    if (uiWindowManager::inst().IsAlreadyShowed<Window>()) return;
    // Set before the window opens, so that the origin is already there when the window first needs
    // it.
    origin = from;
    uiWindowManager::inst().ShowWindow<Window>();
}

void ShopSys::ShowMazePassInfoView(E_OrderFrom from) {
    showOffer<MazePassInfoView>(orderFrom, from);
}

void ShopSys::HideMazePassInfoView() {
    uiWindowManager::inst().ForceClose<MazePassInfoView>();
}

void ShopSys::ShowVipInfoView(E_OrderFrom from) {
    showOffer<VipInfoView>(orderFrom, from);
}

void ShopSys::ShowMonthCardView(E_OrderFrom from) {
    showOffer<MonthCardInfoView>(orderFrom, from);
}

// Lists all levels with their gifts, at the right edge of the screen and slightly above `posY`.
void ShopSys::PopBaseLevelDeatilView(float posY) {
    constexpr float gap = 30;
    auto* view = uiWindowManager::inst().ShowWindow<BaseLevelDeatilTipView>();
    // The position depends on the size of the content, so a window without content stays where it
    // is.
    if (!view || !view->contentPane()) return;
    // A pane 750 wide and a view 300 wide give x = 450. A posY of 500 becomes 470.
    view->setPosition(view->contentPane()->width() - view->width(), posY - gap);
}

void ShopSys::PiggyBankStatusChange() {
    std::optional<PiggyChestData>& bank = ShopProxy::inst().shopDatas.piggyChestData;
    // Needs an open bank with a change that hasn't been handled yet. A bank that was already full
    // has no gain to show.
    if (!bank || !bank->opening || !bank->changeValue || bank->oldProgress == bank->progressMax) return;
    // Clears the mark, so that the same change isn't shown again when the next gift is closed.
    bank->changeValue = false;
    // Progress within one bank only grows, so a drop means that a new bank has begun. Going from
    // 40 to 55 shows a line; going from 300 to 0 doesn't.
    const bool isNew = bank->progress < bank->oldProgress;
    if (!isNew && !uiWindowManager::inst().IsAlreadyShowed<TaskStatusChangeView>())
        if (auto* line = uiWindowManager::inst().ShowWindow<TaskStatusChangeView>(Layer::Level))
            line->SetPiggyBankValueData(bank->level, bank->progress, bank->oldProgress, bank->progressMax);
}

// ---- Rewards

// Returns whether new items can't be shown yet, because other items are on display or the player is in a fight.
static bool isItemDisplayBlocked() {
    // The windows given as strings are matched by name, so the compiler won't notice if one of
    // them is renamed.
    uiWindowManager& windows = uiWindowManager::inst();
    return windows.IsAlreadyShowed<OpenBoxView>() || windows.IsAlreadyShowed("MatchingBattleView") ||
           windows.IsAlreadyShowed("FriendlyBattleOverView") || windows.IsAlreadyShowed("ChallengeWinView") ||
           !windows.IsAlreadyShowed<MainView>() || BattleMainSys::inst().m_IsInbattle;
}

// The common way for received items to reach the screen. Empty lists are dropped, so no empty
// window opens, and blocked gifts join the end of the queue.
static void showItemsOrPostpone(const OpenBoxModel& gift) {
    OpenBoxProxy& gifts = OpenBoxProxy::inst();
    if (gift.itemList.empty()) return;
    if (isItemDisplayBlocked()) return gifts.later.push_back(gift);
    // OpenBoxView takes its content from OpenBoxProxy, so the items must be set before it is
    // shown.
    gifts.SetItems(gift.itemList, gift.chestId, gift.type);
    uiWindowManager::inst().ShowWindow<OpenBoxView>();
}

void ShopSys::ShowOpenChest(const std::vector<OneItem>& items, int chestId) {
    showItemsOrPostpone({chestId == 0 ? E_ItemShowType::ShowAll : E_ItemShowType::OpenChest, items, chestId});
}

// Takes one chest per call. The result tells whether there was a chest, not whether it is on
// screen: a postponed one also returns true.
bool ShopSys::OpenRankChest() {
    std::deque<OpenBoxModel>& chests = OpenBoxProxy::inst().ofRanks;
    if (chests.empty()) return false;
    // Copied, because pop_front() destroys the element.
    const OpenBoxModel next = chests.front();
    chests.pop_front();
    showItemsOrPostpone(next);
    return true;
}

void ShopSys::ShowGotItems(const std::vector<OneItem>& items) {
    showItemsOrPostpone({E_ItemShowType::ShowAll, items});
}

void ShopSys::HideOpenBoxView() {
    // The order matters: ShowNextGift() would keep waiting if OpenBoxView were still shown or
    // MainView were not.
    uiWindowManager::inst().HideWindow<OpenBoxView>();
    uiWindowManager::inst().ShowWindow<MainView>();
    // The next gift follows at once instead of at the next timer event. The steps below wait until
    // the last gift is closed.
    if (!OpenBoxProxy::inst().later.empty()) return ShowNextGift();
    gameDataPorx::inst().changed.raise();  // shows the new amounts of gold and gems
    BattleMainSys::inst().ShowGetAsset();
    PiggyBankStatusChange();
}

void ShopSys::ShowNextGift() {
    std::deque<OpenBoxModel>& later = OpenBoxProxy::inst().later;
    uiWindowManager& windows = uiWindowManager::inst();
    // Test this before taking a gift out. Otherwise showItemsOrPostpone() would put it back at the
    // end, and the waiting gifts A, B would become B, A.
    if (later.empty() || isItemDisplayBlocked()) return;
    // This window holds back only postponed gifts, since isItemDisplayBlocked() doesn't test for
    // it.
    if (windows.IsAlreadyShowed("GameOverView")) return;
    const OpenBoxModel next = later.front();
    later.pop_front();
    showItemsOrPostpone(next);
}

void ShopSys::ShowBoxInfoView(int chestId, bool isBuy, E_CurrencyType currencyType, int price,
                              const std::function<void()>& buyCallback) {
    const chestConfig* row = ChestconfigManager::Instance().GetConfig(chestId);
    // An id without a config row opens no window.
    if (!row) return;
    BoxInfoData info;
    info.itemId = row->ID;
    info.minGold = row->gold_min;
    info.maxGold = row->gold_max;
    // The config has a single gem amount, so both ends of the range are the same.
    info.minGems = info.maxGems = row->gem;
    info.cardCount = cardsInChest(*row);
    const GuaranteedCards cards = GuaranteedCards::In(*row);
    info.rareCardCount = cards.rare;
    info.taleCardCount = cards.legend;
    info.isBuy = isBuy;
    info.currencyType = currencyType;
    info.price = price;
    info.BuyCallback = buyCallback;
    ShowBoxInfoView(info);
}

// Stores a copy, including the buy callback, before the window opens. Setting currView lets a
// purchase from this window close it later.
void ShopSys::ShowBoxInfoView(const BoxInfoData& info) {
    ShopProxy::inst().boxInfoData = info;
    currView = uiWindowManager::inst().ShowWindow<BoxInfoView>();
}

void ShopSys::HideBoxInfoView(bool dispose) {
    uiWindowManager::inst().HideWindow<BoxInfoView>(dispose);
}

/*
 * Keeps the shop page in step with the data in ShopProxy: a full redraw updates the banners,
 * decides for each kind of offer whether it is open, and creates, orders or drops its tab. Replies
 * and events that concern one kind redraw just that tab, unless the tab has to appear or
 * disappear. Tabs live in `items` and can exist before they are in the list, because loading
 * builds some in advance. A request to scroll to a tab stays pending in `isSkip` until that tab is
 * in the list. The scroll position outlives the page in ShopSys.
 */
#include "client/shop/shop_view.h"

#include <algorithm>
#include <array>

#include "client/activities/activity_proxy.h"
#include "client/config/text_id.h"
#include "client/core/count_down.h"
#include "client/core/game_event_type.h"
#include "client/core/helper.h"
#include "client/guide/guide_sys.h"
#include "client/heroes/hero_proxy.h"
#include "client/player/game_data_porx.h"
#include "client/shop/fortune_cards.h"
#include "client/shop/shop_proxy.h"
#include "client/shop/shop_sys.h"
#include "client/shop/shop_tabs.h"
#include "client/ui/loading_sys.h"
#include "client/ui/msg_box_controller.h"
#include "client/ui/ui_vfx_datas.h"
#include "client/ui/ui_window_manager.h"
#include "common/messages/account.h"
#include "common/messages/activities.h"
#include "common/messages/lobby.h"
#include "engine/base/log.h"
#include "engine/toolkit/scroll_pane.h"
#include "ui_packages/ShopUI/UI_baseLevelCom.h"
#include "ui_packages/ShopUI/UI_dailyCardCom.h"
#include "ui_packages/ShopUI/UI_DailyFortune.h"

using ShopUI::UI_DailyFortune;
using Kind = E_ShopOrderType;

REGISTER_WINDOW(ShopView, Layer::Page);
static const bool shopIsOnTab = LobbyPage::Register(E_MainViewRelevanceView::SHOP, [] { return "ShopView"; });

static constexpr Kind none = Kind::MAZE_PASS;  // no tab is requested

// ---- Tabs

template <class Tab>
static std::unique_ptr<ShopItemBase> createTab(Kind type) {
    // Create the layout first, so that a missing one ends in null before there is a tab. The tab
    // must have its layout before anything asks for gcom() or redraws it.
    auto* layout = Tab::Layout::CreateInstance();
    if (!layout) return nullptr;
    std::unique_ptr<ShopItemBase> tab = std::make_unique<Tab>();
    tab->init(layout, type);
    return tab;
}

// Returns null if the layout is missing, and for the level package, which has a banner instead of a tab.
static std::unique_ptr<ShopItemBase> createTabOfKind(Kind type) {
    // The position in this array is the value of the kind, so the order must match
    // E_ShopOrderType. A new kind before BASELEVEL needs its creator at the same position. Without
    // one, the array would end in a null pointer, which the call below doesn't check for.
    static constexpr std::array<std::unique_ptr<ShopItemBase> (*)(Kind), static_cast<size_t>(Kind::BASELEVEL)>
        creators = {&createTab<freeBoxUI>,    &createTab<mazePassUI>, &createTab<RankBoxUI>,  &createTab<SupplyGiftUI>,
                    &createTab<CardShopUI>,   &createTab<BoxShopUI>,  &createTab<LuckyXYUI>,  &createTab<AvatarShopUI>,
                    &createTab<PigBoxShopUI>, &createTab<GemsShopUI>, &createTab<GoldShopUI>, &createTab<vipPassUI>,
                    &createTab<MonthCardUI>};
    const size_t index = static_cast<size_t>(type);
    // BASELEVEL and the values after it have no creator and give null instead of reading past the
    // end.
    return index < creators.size() ? creators[index](type) : nullptr;
}

// Decides whether a kind gets a tab. The rank package has an extra condition: once it is bought up
// to its limit, it counts as closed even if ShopProxy would still show it. With a limit of 1, the
// first purchase (1 >= 1) removes the tab.
static bool isOpen(Kind type) {
    const std::optional<RankChestData>& promotion = ShopProxy::inst().shopDatas.rankChestData;
    const bool isBought = type == Kind::RECOMMEND_BOX && promotion && promotion->buyCount >= promotion->butCountLimit;
    return ShopProxy::inst().CheckShopItemShow(type) && !isBought;
}

// Returns the tab of this kind and creates it on first use. `items` keeps ownership, so the
// pointer is good only until the tab is removed.
ShopItemBase* ShopView::TabOf(Kind type) {
    PATCHABLE(ShopView::TabOf, type);
    std::unique_ptr<ShopItemBase>& tab = items[type];
    if (!tab) tab = createTabOfKind(type);
    // `items[type]` above has added an entry even if the creation failed. Erase it, because the
    // loops over `items` use their tabs without a check for null. After that `tab` refers to
    // nothing, so the return line looks the kind up again.
    if (!tab) items.erase(type);
    return items.contains(type) ? items[type].get() : nullptr;
}

void ShopView::RemoveItem(Kind type) {
    PATCHABLE(ShopView::RemoveItem, type);
    items.erase(type);
}

void ShopView::ClearTypeItem() {
    PATCHABLE(ShopView::ClearTypeItem);
    items.clear();
}

// Adds tabs for new offers, removes the tabs of closed offers, and redraws all.
void ShopView::PlaceTabs() {
    PATCHABLE(ShopView::PlaceTabs);
    ui::List& tabList = *mContentPane()->m_content->m_ShopList;
    // Counts the placed tabs only, so closed kinds leave no gap. If kinds 0 and 2 are open and 1
    // is not, kind 2 goes to position 1.
    int position = 0;
    for (int kind = 0; kind < static_cast<int>(Kind::Num); ++kind) {
        const auto type = static_cast<Kind>(kind);
        ShopItemBase* tab = isOpen(type) ? TabOf(type) : nullptr;
        if (!tab) {
            RemoveItem(type);
            continue;
        }
        // A tab that is already in its place stays untouched. Otherwise it is inserted here, ahead
        // of the tabs of later kinds.
        if (tabList.childAt(position) != tab->gcom()) tabList.addChildAt(tab->gcom(), position);
        ++position;
        // Each tab is drawn in a call of its own, so that an error in one doesn't keep the others
        // from being placed.
        engine::tryOrLog("a shop tab", [&] { tab->RefreshGCom(); });
    }
    constexpr float bottomSpace = 24;  // space below the last tab
    tabList.resizeToFit();
    // Fit the list to its tabs before adding the space. Otherwise the 24 would pile up with each
    // redraw: content of 1000 has to give 1024 every time.
    tabList.setHeight(tabList.height() + bottomSpace);
    mContentPane()->m_content->m_hasStalls.show(position > 0);
}

void ShopView::RefreshItem() {
    PATCHABLE_AS(void(ShopView::*)(), ShopView::RefreshItem);
    // A hidden page can skip this, since OnShown redraws everything.
    if (!isShowing()) return;
    ShopUI::UI_ShopUICom& page = *mContentPane()->m_content;
    ui::ScrollPane& pane = *page.scrollPane();
    // Remember the visible tabs and their offsets. After the redraw, scroll back to the first that still exists.
    const auto top = [&](const ui::Widget& tab) { return page.m_ShopList->y() + tab.y(); };
    // Holds each tab that ends below the upper edge of the view, with the distance from the tab's
    // top to that edge. At position 500, a tab at 400 with a height of 300 is kept with 100. At
    // position 0 nothing is kept, so the page stays at its top.
    std::vector<std::pair<engine::Ref<ui::Widget>, float>> visibleTabs;
    page.ensureBounds();
    for (ui::Widget* tab : page.m_ShopList->children())
        if (pane.posY() > 0 && top(*tab) + tab->height() > pane.posY())
            visibleTabs.emplace_back(tab, pane.posY() - top(*tab));
    RefreshFortuneChest();
    PlaceTabs();
    // The tabs may have moved or changed their height. Their new positions can be read only after
    // the layout is up to date.
    page.ensureBounds();
    const auto firstKept =
        std::ranges::find_if(visibleTabs, [&](const auto& tab) { return static_cast<bool>(tab.first); });
    // If the tab from 400 is now at 450, the page goes to 450 + 100 = 550 and the tab stays where
    // the player saw it. For a tab that began below the edge the distance is negative, which works
    // the same way when the tabs above it are gone.
    if (firstKept != visibleTabs.end())
        pane.correctPosition(engine::Vec2{0, top(*firstKept->first) + firstKept->second});
    // A requested tab takes precedence over the old position. Once the page has scrolled there,
    // `isSkip` is false and later redraws leave the player's position alone.
    if (ShopProxy::inst().shopType != none) skipToView(ShopProxy::inst().shopType, false);
}

void ShopView::RefreshItem(Kind type) {
    PATCHABLE_AS(void(ShopView::*)(Kind), ShopView::RefreshItem, type);
    const auto tab = items.find(type);
    if (!isShowing()) return;
    // If this tab appears or disappears, the other tabs move, so redraw all.
    if ((tab != items.end()) != isOpen(type)) return RefreshItem();
    if (tab != items.end()) tab->second->RefreshGCom();
}

void ShopView::UpdateRemainTime() {
    PATCHABLE(ShopView::UpdateRemainTime);
    for (const auto& [type, tab] : items) tab->UpdateRemainTime();
}

// Builds one tab per frame, so that the loading screen stays animated.
engine::Routine ShopView::preLoadCom(int loadingview) {
    PATCHABLE_ROUTINE(ShopView::preLoadCom, loadingview);
    constexpr Kind frequentTabs[] = {Kind::CARD,    Kind::BOX,  Kind::LuckyXY, Kind::AVATAR,
                                     Kind::PIG_BOX, Kind::GEMS, Kind::GOLD};
    // Starting at 30 percent, the step is (100 - 30) / 7 = 10 and the bar shows 30, 40 and so on
    // up to 90. The division rounds down, so the bar can't pass 100.
    const int step = (100 - loadingview) / static_cast<int>(std::size(frequentTabs));
    for (int done = 0; const Kind type : frequentTabs) {
        // A tab without a layout costs neither a frame nor a step of the bar. The others are built
        // whether or not their offer is open. PlaceTabs later puts them in the list or removes
        // them.
        if (!TabOf(type)) continue;
        LoadingSys::inst().SetLoadingValue(static_cast<float>(loadingview + step * done++), true);
        co_await engine::NextFrame();
    }
}

// ---- Scrolling to a tab

void ShopView::skipToView(Kind shopType, bool ani) {
    PATCHABLE(ShopView::skipToView, shopType, ani);
    const auto tab = items.find(shopType);
    // A tab without a parent was built in advance but isn't in the list yet, so there is nothing
    // to scroll to. Returning before `isSkip` is cleared keeps the request alive for the next full
    // redraw.
    if (!isSkip || tab == items.end() || !tab->second->gcom()->parent()) return;
    isSkip = false;
    ui::Component& page = *mContentPane()->m_content;
    page.ensureBounds();
    page.scrollPane()->scrollToView(tab->second->gcom(), ani, true);
}

void ShopView::skipToTop() {
    PATCHABLE(ShopView::skipToTop);
    mContentPane()->m_content->scrollPane()->scrollTop();
}

void ShopView::TabSought() {
    PATCHABLE(ShopView::TabSought);
    // An earlier scroll has cleared the flag, so set it again for the new request. This scroll is
    // animated because the page is already open, whereas a redraw jumps to the tab.
    isSkip = true;
    skipToView(ShopProxy::inst().shopType, true);
}

// ---- Opening and closing

void ShopView::OnInit() {
    isBase = true;
    mContentPane()->m_content->m_ShopList->setOpaque(false);
    mContentPane()->onSwipe.set({this, &ShopView::OnSwipeGesture});
}

void ShopView::AddListeners() {
    // RefreshItem is overloaded, so the cast has to pick the version that redraws all tabs.
    m_listening.to(GameEventType::EVENT_SHOPDATA_REFRESH, this,
                   static_cast<void (ShopView::*)()>(&ShopView::RefreshItem));
    m_listening.to(GameEventType::TIME_KEEPING_SECOND_EVENT, this, &ShopView::UpdateRemainTime);
    m_listening.to(GameEventType::EVENT_CHALLENGE_UPDATE, this, &ShopView::LotteryRefresh);
    m_listening.to(GameEventType::EVENT_LOTTERY_FREE_UPDATE, this, &ShopView::LotteryRefresh);
    m_listening.to(ShopSys::inst().TabSought, this, &ShopView::TabSought);
    // These listeners name no event. The type of the handler's parameter selects the message.
    m_listening.to(this, &ShopView::ShopBuyRspd);
    m_listening.to(this, &ShopView::PiggyDataRspd);
    m_listening.to(this, &ShopView::ShopFreeChestDataRspd);
    m_listening.to(this, &ShopView::ShopCardRefreshRspd);
    m_listening.to(this, &ShopView::UnlockHeadRspd);
    m_listening.to(this, &ShopView::ActivityDataRspd);
    m_listening.to(this, &ShopView::AdEndRspd);
    m_listening.to(heroProxy::inst().changed, this, &ShopView::HeroesChanged);
}

void ShopView::OnShown() {
    LoadVfx();
    ShopProxy::inst().GetShopData();
    RefreshItem();
    // Restore the position only if no tab is requested, or it would undo the scroll to that tab.
    // This comes after the redraw, when the page has its full height again.
    if (ShopProxy::inst().shopType == none)
        mContentPane()->m_content->scrollPane()->setPos(0, ShopSys::inst().pagePosition);
}

void ShopView::OnHide() {
    ShopSys::inst().pagePosition = mContentPane()->m_content->scrollPane()->posY();
    ShopSys::inst().LeaveShopPage();
}

void ShopView::CrossMovie(MovieType type) {
    PATCHABLE(ShopView::CrossMovie, type);
    Slide(*this, type, [] { GuideSys::inst().OfferStep(); });
}

void ShopView::OnSwipeGesture(engine::Vec2 way) {
    PATCHABLE(ShopView::OnSwipeGesture, way);
    if (MainView* frame = uiWindowManager::inst().Showing<MainView>()) frame->SwipeView(way);
}

// ---- Changes of single tabs

void ShopView::ShopBuyRspd(const GC_Shop_Buy_Rspd& reply) {
    PATCHABLE(ShopView::ShopBuyRspd, reply);
    if (reply.errorCode != 0) return;
    if (reply.shopType == E_ShopBuyType::GOLD) RefreshItem(Kind::GOLD);
    if (reply.shopType == E_ShopBuyType::CARD) RefreshItem(Kind::CARD);
    if (reply.shopType == E_ShopBuyType::RECOMMEND_BOX) RefreshItem(Kind::RECOMMEND_BOX);
    if (reply.shopType != E_ShopBuyType::FORTUNE) return;
    // The fortune chest appears both in the tab of the chests and in the banner, and redrawing a
    // single tab doesn't touch the banner.
    RefreshItem(Kind::BOX);
    RefreshFortuneChest();
}

void ShopView::PiggyDataRspd(const GC_Shop_PiggyData_Rspd& reply) {
    PATCHABLE(ShopView::PiggyDataRspd, reply);
    if (reply.errorCode == 0) RefreshItem(Kind::PIG_BOX);
}

void ShopView::ShopFreeChestDataRspd(const GC_Shop_FreeChestData_Rspd& reply) {
    PATCHABLE(ShopView::ShopFreeChestDataRspd, reply);
    if (reply.errorCode == 0) RefreshItem(Kind::GRATIS_BOX);
}

// Redraws the card offers, because they show how many cards of each hero the player owns.
void ShopView::HeroesChanged() {
    PATCHABLE(ShopView::HeroesChanged);
    RefreshItem(Kind::CARD);
}

void ShopView::ShopCardRefreshRspd(const GC_Shop_CardRefresh_Rspd& reply) {
    PATCHABLE(ShopView::ShopCardRefreshRspd, reply);
    if (reply.errorCode == 0) RefreshItem(Kind::CARD);
}

void ShopView::UnlockHeadRspd(const GC_User_UnlockHead_Rspd& reply) {
    PATCHABLE(ShopView::UnlockHeadRspd, reply);
    if (reply.errorCode == 0) RefreshItem(Kind::AVATAR);
}

void ShopView::ActivityDataRspd(const GC_Activity_Data_Rspd& reply) {
    PATCHABLE(ShopView::ActivityDataRspd, reply);
    // If one of these offers has opened or closed, its call redraws the whole page. The remaining
    // calls then find their tabs in place and redraw only those.
    for (const Kind type : {Kind::SUPPLY_GIHT, Kind::GEMS, Kind::VIP_PASS, Kind::Subscribe}) RefreshItem(type);
}

// Redraws the tabs with adverts, as the player may have watched today's last one.
void ShopView::AdEndRspd(const GC_Ad_End_Rspd& reply) {
    PATCHABLE(ShopView::AdEndRspd, reply);
    if (reply.errorCode != 0) return;
    for (const Kind type : {Kind::GRATIS_BOX, Kind::CARD}) RefreshItem(type);
}

void ShopView::LotteryRefresh() {
    PATCHABLE(ShopView::LotteryRefresh);
    RefreshItem(Kind::LuckyXY);
}

// ---- Banners

void ShopView::LoadVfx() {
    PATCHABLE(ShopView::LoadVfx);
    UIVfxDatas::PlaceOnce(mContentPane()->m_content->m_vfx, "ui_flash_gold");
}

// Shows the backs or the faces of the fortune chest's cards. They may have stopped half turned.
static void showFortuneCards(const UI_DailyFortune& banner, bool showsBacks) {
    for (ui::Widget* card : {banner.m_hero1, banner.m_hero2, banner.m_hero3, banner.m_hero4}) card->setScale(1, 1);
    for (ui::Image* back : {banner.m_n11, banner.m_n12, banner.m_n13, banner.m_n14}) {
        // Only the backs change their alpha. At 1 they cover the faces, at 0 they reveal them.
        back->setAlpha(showsBacks ? 1 : 0);
        back->setScale(1, 1);
    }
}

void ShopView::RefreshFortuneChest() {
    PATCHABLE(ShopView::RefreshFortuneChest);
    static const TextId opensAtRank = 96001;
    // Comes first because the function returns early in several cases, and the level package's
    // banner must be updated in all of them.
    SetLevelPackgeInfo();
    using State = UI_DailyFortune::State;
    const UI_DailyFortune& banner = *mContentPane()->m_content->m_n9;
    const std::optional<DailyFortuneData>& fortune = ShopProxy::inst().shopDatas.dailyFortuneData;
    // With an unlockLevel of 10, a highest rank of 9 is locked and 10 is not. Without data this is
    // false, so the code for the locked state may use `fortune` unchecked.
    const bool isLocked = fortune && gameDataPorx::inst()._data.rankMax < fortune->unlockLevel;
    // A closed banner gets no new handler, so the one from its previous state has to go.
    banner.m_click->onClick.clear();
    if (fortune && fortune->opening && !isLocked) {
        const bool isLeft = fortune->buyCount < fortune->buyCountLimit;
        banner.m_state.show(isLeft ? State::sale : State::soldOut);
        banner.m_price->setText(ShopProxy::inst().PriceText(fortune->currencyType, fortune->currencyValue));
        FortuneCards<UI_DailyFortune>::Show(banner, fortune->poolList);
        // Starts the turning only on the first redraw since the cards were at rest. Later redraws
        // find `isPlay` set and don't start it a second time.
        if (!std::exchange(isPlay, true)) {
            showFortuneCards(banner, false);
            FortuneCards<UI_DailyFortune>::Turn(banner);
        }
        // Once the fortune chest is sold out, the banner leads to the tab with the other chests.
        return banner.m_click->onClick.set([isLeft] {
            if (isLeft) return ShopSys::inst().ShowDailyFortuneInfoView();
            ShopSys::inst().ShopSkipToView(Kind::BOX, E_ShopSkipFrom::NONE);
        });
    }
    banner.m_state.show(isLocked ? State::locked : State::closed);
    // Rest comes before the cards are reset to their backs, so that the turning doesn't change
    // them afterwards. Clearing `isPlay` lets the cards turn again when the chest next opens.
    FortuneCards<UI_DailyFortune>::Rest(banner);
    isPlay = false;
    showFortuneCards(banner, true);
    if (!isLocked) return;
    banner.m_n9->setVar("rank", std::to_string(fortune->unlockLevel))->applyVars();
    // Copies the rank, because the shop data may have been replaced by the time the player taps.
    banner.m_click->onClick.set([rank = fortune->unlockLevel] {
        MsgBoxController::inst().ShowMsgBox(
            {.content = opensAtRank(rank), .btnText = MsgBoxContent::ok, .allCancel = true});
    });
}

void ShopView::SetLevelPackgeInfo() {
    PATCHABLE(ShopView::SetLevelPackgeInfo);
    const std::optional<LevelPackageData>& package = ShopProxy::inst().shopDatas.levelPackageData;
    // A single purchase ends the sale of this package.
    const bool isOnSale = package && package->opening && package->isBuy < 1;
    mContentPane()->m_content->m_showTypeCon->setSelectedIndex(isOnSale ? 1 : 0);
    if (!isOnSale) return;
    const ShopUI::UI_baseLevelCom& banner = *mContentPane()->m_content->m_baselevel;
    banner.m_price->setText(ShopProxy::inst().GetProductPriceStr(package->shopId, package->currencyValue));
    // The place the player came from is looked up at the tap, not at the redraw, so it fits the
    // current visit.
    banner.m_click->onClick.set(
        [shopId = package->shopId] { ShopSys::inst().RechargeBuy(shopId, ShopSys::inst().GetShopOrderFrom()); });
    banner.m_cangetTxt->setVar("count", Helper::GetMoneyStr(package->totalGem))->applyVars();
    banner.m_percent->setText(std::to_string(package->sales) + "%");
    // The button's height on the screen is measured at the tap, since the page may have scrolled
    // after this redraw.
    const auto showLevels = [button = banner.m_tipsBtn] {
        ShopSys::inst().PopBaseLevelDeatilView(button->localToRoot(engine::Vec2{}).y);
    };
    banner.m_tipClick->onClick.set(showLevels);
    banner.m_tipsBtn->onClick.set(showLevels);
}

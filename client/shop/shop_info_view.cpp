/*
 * Sells the offer in ShopProxy's shopInfoData, which is either cards of a hero or a pack of gold.
 * OnShown() draws it, and listeners update the price when the player's data changes and close the
 * window when the cards are no longer offered. Card purchases check the offer again just before
 * the request, since a message box may have been open in between. PlayBuyCardAni() then lets the
 * cards fly and closes the window, and OnHide() presents a hero that the cards have unlocked.
 */
#include "client/shop/shop_info_view.h"

#include <algorithm>
#include <random>
#include <vector>

#include "client/config/hero_config.h"
#include "client/config/world_par_config.h"
#include "client/core/game_event_type.h"
#include "client/core/helper.h"
#include "client/core/music_manager.h"
#include "client/lobby/main_view.h"
#include "client/net/net_manager.h"
#include "client/player/game_data_porx.h"
#include "client/rewards/item_proxy.h"
#include "client/rewards/open_box_proxy.h"
#include "client/shop/shop_proxy.h"
#include "client/shop/shop_sys.h"
#include "client/ui/float_tips_controller.h"
#include "client/ui/msg_box_controller.h"
#include "client/ui/ui_hepler.h"
#include "client/ui/ui_vfx_datas.h"
#include "client/ui/ui_window_manager.h"
#include "engine/base/format.h"

using ShopUI::UI_buyCardItemVfx;
using ShopUI::UI_ShopInfoUI;

REGISTER_WINDOW(ShopInfoView, Layer::Dialog);

static constexpr Parameter goldForEachGem{10043};

void ShopInfoView::OnInit() {
    mContentPane()->m_goldCloseBtn->onClick.set({this, &ShopInfoView::Close});
    mContentPane()->m_buyBtn->onClick.set({this, &ShopInfoView::BuyCards});
    mContentPane()->m_goldBuyBtn->onClick.set({this, &ShopInfoView::BuyGold});
}

void ShopInfoView::AddListeners() {
    CloseOnEscape();
    // Whether the player can afford the offer depends on their currencies, so the price is drawn
    // again when these change.
    m_listening.to(gameDataPorx::inst().changed, this, &ShopInfoView::ShowPrice);
    m_listening.to(GameEventType::EVENT_SHOPDATA_REFRESH, this, &ShopInfoView::HideWhenGone);
    m_listening.to(this, &ShopInfoView::ItemNewRspd);
    m_listening.to(this, &ShopInfoView::ShopCardRefreshRspd);
}

void ShopInfoView::OnShown() {
    // These handlers are set at every showing and not in OnInit(), because PlayBuyCardAni() clears
    // them. Otherwise a window shown again could not be closed with them.
    mContentPane()->m_cover->onClick.set({this, &ShopInfoView::Close});
    mContentPane()->m_closeBtn->onClick.set({this, &ShopInfoView::Close});
    const ShopInfoData& offer = ShopProxy::inst().shopInfoData;
    ShowPrice();
    if (offer.type == E_ShopOrderType::CARD) ShowCards(offer);
    if (offer.type == E_ShopOrderType::GOLD) ShowGold(offer);
    UIVfxDatas::PlaceOnce(mContentPane()->m_vfx, "ui_epicshine", 72);
}

void ShopInfoView::OnHide() {
    ShopSys::inst().RefreshShopView();  // lights up the bought cards on the shop page
    const ShopInfoData& offer = ShopProxy::inst().shopInfoData;
    if (!m_isNewHero) return;
    OpenBoxProxy::inst().newItems.insert(offer.itemId);
    const std::vector<OneItem> hero{{offer.itemId, offer.count}};
    // While all windows are being kept hidden, the hero can't be presented now, so it is queued in
    // `later` instead.
    if (!uiWindowManager::inst().isHideAllWindow) return ShopSys::inst().ShowGotItems(hero);
    OpenBoxProxy::inst().later.push_back({E_ItemShowType::ShowAll, hero});
}

// Notes that the bought cards have unlocked a new hero. OnHide() then shows the hero.
void ShopInfoView::ItemNewRspd(const GC_Item_New_Rspd& reply) {
    PATCHABLE(ShopInfoView::ItemNewRspd, reply);
    const ShopInfoData& offer = ShopProxy::inst().shopInfoData;
    // The reply may concern an item from another source, so it counts only if it succeeded and
    // names the hero whose cards are on sale here.
    if (reply.errorCode == 0 && offer.type == E_ShopOrderType::CARD && reply.itemId == offer.itemId) m_isNewHero = true;
}

void ShopInfoView::Close() {
    PATCHABLE(ShopInfoView::Close);
    ShopSys::inst().HideShopInfoView(false);
}

void ShopInfoView::ShowPrice() {
    PATCHABLE(ShopInfoView::ShowPrice);
    const ShopInfoData& offer = ShopProxy::inst().shopInfoData;
    mContentPane()->m_CurrencyCount.show(gameDataPorx::inst().CheckCurrencyCount(offer.currencyType, offer.price));
    // Both buttons get the price, the one for cards and the one for gold, so this works for either
    // type of offer.
    for (const ShopUI::UI_ok_btn* button : {mContentPane()->m_buyBtn, mContentPane()->m_goldBuyBtn})
        button->m_title->setVar("url", ShopProxy::inst().GetCurrencyUrl(offer.currencyType, 0))
            ->setVar("price", engine::format("{0:N0}", offer.price))
            ->applyVars();
}

void ShopInfoView::ShowCards(const ShopInfoData& offer) {
    PATCHABLE(ShopInfoView::ShowCards, offer);
    UI_ShopInfoUI& view = *mContentPane();
    const Heroconfig* hero = HeroconfigManager::Instance().GetConfig(offer.itemId);
    view.m_shopType.show(UI_ShopInfoUI::ShopType::cards);
    for (ui::Loader* card : {view.m_icon, view.m_icon_2, view.m_icon_3})
        card->setUrl(UIHepler::GetItemSmallIcon(offer.itemId));
    view.m_cardCount->setVar("num", Helper::GetMoneyStr(offer.count))->applyVars();
    view.m_heroNameText->setText(hero ? UIHepler::GetString(hero->name) : "");
    view.m_Quality->setSelectedIndex(hero ? static_cast<int>(hero->quality) - 1 : 0);
    // The control has one page each for one card, two cards, and three or more: a count of 1 gives
    // 0, 2 gives 1, and 10 gives 2.
    view.m_CardNum->setSelectedIndex(std::clamp(offer.count - 1, 0, 2));

    const OneItem* own = ItemProxy::inst().GetItemData(offer.itemId);
    // A hero the player doesn't own yet shows as 0/1, since one card unlocks it. For an owned
    // hero, a needed count of 0 means that there is no further level.
    const int needed = own ? ItemProxy::inst().GetLevelUpCount(offer.itemId) : 1, cards = own ? own->count : 0;
    const bool isHighest = own && needed == 0;
    view.m_isHighest.show(isHighest);
    view.m_isMax.show(own && !isHighest && cards >= needed);
    // With 30 cards of 50 the bar stands at 60. At the highest level `needed` is 0, so the bar is
    // simply full and nothing is divided by zero.
    view.m_jindu->setValue(needed > 0 ? 100.0 * cards / needed : 100);
    view.m_parText->setText(isHighest ? Helper::GetMoneyStr(cards) : engine::format("{0:N0}/{1:N0}", cards, needed));
}

void ShopInfoView::ShowGold(const ShopInfoData& offer) {
    PATCHABLE(ShopInfoView::ShowGold, offer);
    mContentPane()->m_shopType.show(UI_ShopInfoUI::ShopType::gold);
    mContentPane()->m_icon_gold->setUrl(UIHepler::GetShopIcon(offer.shopId));
    mContentPane()->m_pirce->setVar("price", engine::format("{0:N0}", offer.count))->applyVars();
}

// ---- Buying

// Returns whether the shop still has the same cards at this position. A purchase request names only the position.
static bool isStillOffered(const ShopInfoData& offer) {
    const std::optional<CardShopData>& shop = ShopProxy::inst().shopDatas.cardShopData;
    // A negative position becomes a huge number in this cast, so the range check below rejects it
    // too.
    const size_t position = static_cast<size_t>(offer.pos);
    if (!shop || position >= shop->cardList.size()) return false;
    const ShopCardItem& card = shop->cardList[position];
    // Item, count, price and currency must all match, because other cards may have taken the same
    // position since the window opened.
    return card.itemId == offer.itemId && card.count == offer.count && card.currencyValue == offer.price &&
           card.currencyType == offer.currencyType;
}

void ShopInfoView::HideWhenGone() {
    PATCHABLE(ShopInfoView::HideWhenGone);
    const ShopInfoData& offer = ShopProxy::inst().shopInfoData;
    if (offer.type == E_ShopOrderType::CARD && !isStillOffered(offer))
        uiWindowManager::inst().ForceClose<ShopInfoView>();
}

void ShopInfoView::ShopCardRefreshRspd(const GC_Shop_CardRefresh_Rspd& reply) {
    PATCHABLE(ShopInfoView::ShopCardRefreshRspd, reply);
    HideWhenGone();
}

static void buyCards(const ShopInfoData& offer) {
    if (!isStillOffered(offer)) {  // the cards were replaced while the player bought the missing gold
        FloatTipsController::inst().ShowRefusal({});
        return ShopSys::inst().HideShopInfoView(false);
    }
    // The shop id is 0 because cards are identified by their position in the list.
    ShopSys::inst().BuyCommodity(0, E_ShopBuyType::CARD, offer.pos, offer.currencyType, offer.price, true);
}

void ShopInfoView::BuyCards() {
    PATCHABLE(ShopInfoView::BuyCards);
    if (m_DelayTimeCor.isRunning()) return;  // already bought: ignore taps while the cards fly
    // This must be a copy: the message box below may run its callback after shopInfoData has
    // changed.
    const ShopInfoData offer = ShopProxy::inst().shopInfoData;
    const gameData& player = gameDataPorx::inst()._data;
    const int missing = offer.price - player.coin, rate = valueOf(goldForEachGem);
    // The missing gold is converted to gems, rounded up: 250 gold at 100 per gem needs (250 + 99)
    // / 100 = 3 gems. The test for a positive rate has to come before the division.
    const bool canPayWithGems = offer.currencyType == E_CurrencyType::GOLD && missing > 0 && rate > 0 &&
                                (missing + rate - 1) / rate <= player.gems;
    // This covers players with enough gold, offers that don't cost gold, and players whose gems
    // can't make up the difference. BuyCommodity() deals with each of them.
    if (!canPayWithGems) return buyCards(offer);
    // Don't sell gold for cards that are about to be replaced.
    if (NetManager::inst().MustWaitFor(CG_Shop_CardRefresh_Rqst::wCmd)) return;
    MsgBoxController::inst().ShowGemBuyCoinTips(EGemBuyCoin::ShopBuyCard, offer.price, [offer] { buyCards(offer); });
}

void ShopInfoView::BuyGold() {
    PATCHABLE(ShopInfoView::BuyGold);
    const ShopInfoData offer = ShopProxy::inst().shopInfoData;
    ShopSys::inst().BuyCommodity(offer.shopId, E_ShopBuyType::GOLD, 0, offer.currencyType, offer.price, true);
}

// ---- The flight of bought cards

UI_buyCardItemVfx* ShopInfoView::GetCardItem() {
    PATCHABLE(ShopInfoView::GetCardItem);
    UI_buyCardItemVfx* card = UI_buyCardItemVfx::CreateInstance();
    mContentPane()->addChild(card);
    return card;
}

void ShopInfoView::RemoveCardItem(UI_buyCardItemVfx* item) {
    PATCHABLE(ShopInfoView::RemoveCardItem, item);
    item->dispose();
}

void ShopInfoView::PlayBuyCardAni(int cardId, int Count) {
    PATCHABLE(ShopInfoView::PlayBuyCardAni, cardId, Count);
    constexpr int maxCards = 20;
    constexpr float height = 1220, finalScale = 0.3f;
    // The generator has no seed, so the flights follow the same sequence after every start of the
    // program. They only need to differ from one another.
    static std::mt19937 random;
    MusicManager::inst().PlaySound("GetCards");
    // While the cards fly, only the back key closes the window.
    mContentPane()->m_closeBtn->onClick.clear();
    mContentPane()->m_cover->onClick.clear();
    MainView* frame = uiWindowManager::inst().Showing<MainView>();
    const engine::Vec2 start = mContentPane()->m_cardPoint->localToWidget(mContentPane(), {});
    // If the lobby isn't showing, there is no heroes tab to aim at, and the cards return to where
    // they started.
    const engine::Vec2 goal = frame ? frame->GetHeroesPos() : start;
    for (int i = 0; i < std::min(Count, maxCards); ++i) {
        UI_buyCardItemVfx* card = GetCardItem();
        const float offsetX = std::uniform_real_distribution(-800.f, 800.f)(random);
        const double seconds = std::uniform_real_distribution(0.5, 1.0)(random);
        // Positions refer to the card's top left corner, so half its size is subtracted to center
        // it on the starting point.
        card->setPosition(start.x - card->width() / 2, start.y - card->height() / 2);
        // The stars of the trail stay where the card was before, so start it only now.
        UIVfxDatas::PlaceTrail(card->m_vfx);
        // The first point bends the path. Its random horizontal offset of up to 800 to either side
        // spreads the cards out before they meet at the goal.
        card->curveTo({start.x + offsetX, height}, goal, seconds);
        // Shrinking takes as long as the flight, so its end also marks the card's arrival, and the
        // card can be removed.
        card->m_n0->scaleTo(finalScale, finalScale, seconds)->onComplete({this, [this, card] {
                                                                              RemoveCardItem(card);
                                                                          }});
    }
    // One second is the upper limit of the random flight times, so the window stays until the
    // cards have landed. While this handle is running, BuyCards() ignores further taps.
    m_DelayTimeCor = engine::runAfter(this, 1, [this] { Close(); });
}

// Shop tabs that sell hero cards, gems, gold, avatars and weekly packages.
#include <algorithm>

#include "client/account/game_ad_manager.h"
#include "client/activities/activity_proxy.h"
#include "client/config/hero_config.h"
#include "client/config/item_config.h"
#include "client/config/text_id.h"
#include "client/config/world_par_config.h"
#include "client/core/helper.h"
#include "client/core/music_manager.h"
#include "client/core/time_utils.h"
#include "client/player/game_data_porx.h"
#include "client/rewards/item_proxy.h"
#include "client/shop/shop_proxy.h"
#include "client/shop/shop_sys.h"
#include "client/shop/shop_tabs.h"
#include "client/ui/float_tips_controller.h"
#include "client/ui/ui_hepler.h"
#include "client/ui/ui_vfx_datas.h"
#include "client/ui/ui_window_manager.h"
#include "engine/base/format.h"
#include "ui_packages/ShopUI/UI_avatarItemCom.h"
#include "ui_packages/ShopUI/UI_cardItemCom.h"
#include "ui_packages/ShopUI/UI_supplyGigtItem.h"

using ShopUI::UI_cardItemCom;
using ShopUI::UI_currencyItemCom;

static std::string priceWithIcon(E_CurrencyType currency, int price) {
    return engine::format("<img src='{0}' width='54' height='54'/> {1:N0}",
                          ShopProxy::inst().GetCurrencyUrl(currency, 0), price);
}

// When an offer ends, the shop is reloaded until the next offer arrives, but for no more than this many seconds.
static constexpr int maxReloadSeconds = 30;

// If the player has just bought this offer, plays an effect around it, once. While the window of the purchase is open,
// it would hide the effect.
static void playEffectIfJustBought(ui::Graph* holder, const char* frame, int id, E_ShopBuyType type, float scale) {
    ShopProxy& shop = ShopProxy::inst();
    // The types number their offers differently: cards pass an item id here, gems and gold a shop
    // id. So the id counts only together with the type.
    if (shop.LastBuyShopId != id || shop.LastBuyShopType != type) return;
    // Returns before the purchase is forgotten, so that a refresh after the window has closed can
    // still play the effect. Once it plays, the id is reset, or the next refresh would repeat it.
    if (uiWindowManager::inst().IsAlreadyShowed("ShopInfoView")) return;
    shop.LastBuyShopId = -1;
    constexpr double duration = 1.6;
    UIVfxDatas::PlaceFor(duration, holder, frame, {}, scale);
}

// ---- Hero cards

static constexpr Parameter cardRanks[] = {Parameter{10004}, Parameter{10005}, Parameter{10006}};

void CardShopUI::RefreshGCom() {
    PATCHABLE(CardShopUI::RefreshGCom);
    const std::optional<CardShopData>& data = ShopProxy::inst().shopDatas.cardShopData;
    if (!data) return;
    std::string goods;
    // The key holds the ids and numbers of the cards but not buyCount. New cards bring the
    // animation and the sound, while buying one of them does not.
    for (const ShopCardItem& card : data->cardList) goods += engine::format("{0}x{1} ", card.itemId, card.count);
    if (IsNew(goods)) {
        com().m_born->play();
        MusicManager::inst().PlaySound("ShopFresh", 1, false, true);
    }
    UI_cardItemCom* const cells[] = {com().m_card1, com().m_card2, com().m_card3};
    // The index of the cell also picks the rank from cardRanks. RenderListItem reads the list
    // without checks and relies on this loop to pass an index within it.
    for (size_t i = 0; i < std::size(cells); ++i) {
        cells[i]->setVisible(i < data->cardList.size());
        if (i < data->cardList.size()) RenderListItem(static_cast<int>(i), *cells[i]);
    }
    const bool hasVideo = data->refreshOpening && gameDataPorx::inst()._data.adShopCardRefreshCount > 0;
    com().m_refreshCtrl->setSelectedIndex(data->refreshOpening ? 1 : 0);
    com().m_adRefreshCon->setSelectedIndex(hasVideo ? 1 : 0);
    com().m_adrefreshBtn->onClick.set([this, price = data->refreshCostGem] { RefreshEvent(price); });
    com().m_refreshBtn->onClick.set([this] { OnRefreshBtnClick(); });
    com().m_refreshPriceTxt->setText(engine::format("<img src='{0}' width='36' height='36'/> {1}",
                                                    ShopProxy::inst().GetCurrencyUrl(E_CurrencyType::GEMS, 0),
                                                    data->refreshCostGem));
    CountTo(com().m_newCardText, data->endTime);
}

void CardShopUI::RenderListItem(int index, UI_cardItemCom& obj) {
    PATCHABLE(CardShopUI::RenderListItem, index, obj);
    static const TextId cardOpensAtRank = 10001;
    const ShopCardItem offer = ShopProxy::inst().shopDatas.cardShopData->cardList[static_cast<size_t>(index)];
    const Heroconfig* hero = HeroconfigManager::Instance().GetConfig(offer.itemId);
    if (!hero) return obj.setVisible(false);
    obj.m_icon->setUrl(UIHepler::GetItemSmallIcon(hero->ID));
    obj.m_name->setText(UIHepler::GetString(hero->name));
    // Here the page number is the quality itself. The cards in FortuneCards are another component,
    // whose pages start one lower.
    obj.m_qualityCtr->setSelectedIndex(hero->quality);
    // A sold out card gets no new handler below. If the old one stayed, a click would still open
    // the purchase window.
    obj.onClick.clear();
    const int unlock = valueOf(cardRanks[index]);
    const bool isLocked = gameDataPorx::inst()._data.rankMax < unlock;
    // The lock goes before the stock: with an unlock rank of 5, a player at 4 sees the card as
    // locked, even if it has been bought up to its limit. At 5, with 1 of 3 bought, it is on sale.
    const bool isOnSale = !isLocked && offer.buyCount < offer.buyCountLimit;
    obj.m_state.show(isLocked   ? UI_cardItemCom::State::locked
                     : isOnSale ? UI_cardItemCom::State::sale
                                : UI_cardItemCom::State::soldOut);
    obj.m_Tips->setVar("level", std::to_string(unlock))->applyVars();
    if (isLocked) obj.onClick.set([unlock] { FloatTipsController::inst().ShowTips(cardOpensAtRank(unlock)); });
    if (isOnSale) {
        SetCards(offer, obj);
        // The first argument, a shop id for gold packs, is 0 for a card. The item id and the place
        // in the list name the offer instead. The handler keeps copies of both and doesn't need
        // the list at the time of the click.
        obj.onClick.set([offer, index] {
            ShopSys::inst().ShowShopInfoView(0, offer.itemId, E_ShopOrderType::CARD, offer.count, offer.currencyValue,
                                             offer.currencyType, index);
        });
    }
    UIVfxDatas::ShowShine(obj.m_rarevfx, isOnSale ? hero->quality : 0);
    // The numeric value of `colour` is the index, so the order must follow that enum. A new colour
    // needs an entry here, or the access runs past the end.
    static constexpr const char* frames[] = {"", "ui_borad_green", "ui_borad_red", "ui_borad_blue", "ui_borad_gold"};
    playEffectIfJustBought(obj.m_vfx, frames[static_cast<int>(hero->colour)], offer.itemId, E_ShopBuyType::CARD, 125);
}

void CardShopUI::SetCards(const ShopCardItem& offer, UI_cardItemCom& obj) {
    PATCHABLE(CardShopUI::SetCards, offer, obj);
    const OneItem* owned = ItemProxy::inst().GetItemData(offer.itemId);
    // A hero that the player doesn't own yet needs 1 card and has 0, which shows as "0/1". With 30
    // cards of 50, the text is "30/50" and the bar goes to 30 of 50. At the highest level the bar
    // gets 1 of 1, so it is full and its maximum is never 0.
    const int needed = owned ? LevelUpconfigManager::Instance().GetCost(offer.itemId, owned->level).cards : 1;
    const int cards = owned ? owned->count : 0;
    obj.m_numText->setVar("num", Helper::GetMoneyStr(offer.count))->applyVars();
    obj.m_price->setText(priceWithIcon(offer.currencyType, offer.currencyValue));
    // At the highest level, `needed` is 0. Show only how many cards the player owns.
    obj.m_parText->setText(needed > 0 ? engine::format("{0:N0}/{1:N0}", cards, needed) : Helper::GetMoneyStr(cards));
    obj.m_jindu->setMax(std::max(needed, 1));
    obj.m_jindu->setValue(needed > 0 ? cards : 1);
}

// Uses no tab, because RefreshEvent may need it after the shop page has closed. Offer, gems and
// cost are read at this moment. Having exactly the cost is enough; with less, the player is led to
// the gems.
static void buyNewCards() {
    const std::optional<CardShopData>& data = ShopProxy::inst().shopDatas.cardShopData;
    if (!data) return;
    if (gameDataPorx::inst()._data.gems < data->refreshCostGem)
        return ShopSys::inst().ShopSkipToView(E_ShopOrderType::GEMS, E_ShopSkipFrom::NONE);
    ShopProxy::inst().RefreshCardShop();
}

void CardShopUI::OnRefreshBtnClick() {
    PATCHABLE(CardShopUI::OnRefreshBtnClick);
    buyNewCards();
}

void CardShopUI::RefreshEvent(int price) {
    PATCHABLE(CardShopUI::RefreshEvent, price);
    static const TextId payOrWatch = 95031, newCards = 95035;
    // `price` is only for the text of the box; buyNewCards checks the current cost when the player
    // agrees. The box can outlive the tab, so the handler tests its own copy of gCom before it
    // uses `this`.
    AdBoxController::inst().ShowAdBox(
        payOrWatch, newCards, std::to_string(price),
        [this, layout = gCom] {
            if (layout)
                OnRefreshBtnClick();
            else
                buyNewCards();  // the shop page has closed since, and this tab with it
        },
        [] { GameAdManager::inst().playAdReward(EAdType::ShopCardRefresh, 0); });
}

// ---- Gems and gold

static void fitHeightToList(ShopUI::UI_currencyCom& tab) {
    constexpr float restHeight = 154;
    // The list has to take its new height before the tab reads it, so this runs after the list is
    // filled. A list of 600 gives a tab of 754.
    tab.m_list->resizeToFit();
    tab.setHeight(tab.m_list->height() + restHeight);
}

void GemsShopUI::RefreshGCom() {
    PATCHABLE(GemsShopUI::RefreshGCom);
    const std::optional<GemsShopData>& data = ShopProxy::inst().shopDatas.gemsShopData;
    if (!data) return;
    // Despite the name, page 1 is the look for gems and page 0 the one for gold. The items in the
    // list follow the same rule.
    com().m_isGold->setSelectedIndex(1);
    com().m_list->show(data->stoneList.size(), this, &GemsShopUI::RenderListItem);
    fitHeightToList(com());
}

void GemsShopUI::RenderListItem(int index, UI_currencyItemCom& item) {
    PATCHABLE(GemsShopUI::RenderListItem, index, item);
    const ShopStoneItem& pack = ShopProxy::inst().shopDatas.gemsShopData->stoneList[static_cast<size_t>(index)];
    item.m_isGold->setSelectedIndex(1);
    item.m_icon->setUrl(UIHepler::GetShopIcon(pack.shopId));
    item.m_itemNum->setText(engine::format("{0:N0}", pack.count));
    item.m_price->setText(ShopProxy::inst().GetProductPriceStr(pack.shopId, pack.currencyValue));
    const std::optional<ExtraGemPackageData>& bonus = ActivityProxy::inst().data.extraGemPackageData;
    // For a marked pack and an extraValue of 20, the badge shows "+20%". If the pack isn't marked,
    // or there is no data for the activity, percent is 0 and the badge is hidden.
    const int percent = pack.isExtraGem != 0 && bonus ? bonus->extraValue : 0;
    item.m_isBuff.show(percent > 0);
    item.m_addNum->setText(engine::format("+{0}%", percent));
    // Copies two fields instead of keeping `pack`, which is a reference into the shop data.
    // skipShopFrom is read at the click, not at the refresh. A plain pack also counts as an order
    // for extra gems if the player was sent here for them.
    item.onClick.set([shopId = pack.shopId, hasExtraGems = pack.isExtraGem != 0] {
        ShopSys& shop = ShopSys::inst();
        const bool isForExtraGems = hasExtraGems || shop.skipShopFrom == E_ShopSkipFrom::ExtraGem;
        shop.RechargeBuy(shopId, isForExtraGems ? E_OrderFrom::Gems_ExtraGemsSkip : shop.GetShopOrderFrom());
    });
    playEffectIfJustBought(item.m_vfx, "ui_borad_purple", pack.shopId, E_ShopBuyType::GEMS, 100);
}

void GoldShopUI::RefreshGCom() {
    PATCHABLE(GoldShopUI::RefreshGCom);
    const std::optional<GoldShopData>& data = ShopProxy::inst().shopDatas.goldShopData;
    if (!data) return;
    com().m_isGold->setSelectedIndex(0);
    com().m_list->show(data->coinList.size(), this, &GoldShopUI::RenderListItem);
    fitHeightToList(com());
}

void GoldShopUI::RenderListItem(int index, UI_currencyItemCom& item) {
    PATCHABLE(GoldShopUI::RenderListItem, index, item);
    const ShopCoinItem pack = ShopProxy::inst().shopDatas.goldShopData->coinList[static_cast<size_t>(index)];
    item.m_isGold->setSelectedIndex(0);
    item.m_isBuff.show(false);
    item.m_icon->setUrl(UIHepler::GetShopIcon(pack.shopId));
    item.m_itemNum->setText(engine::format("{0:N0}", pack.count));
    item.m_price->setText(priceWithIcon(pack.currencyType, pack.currencyValue));
    // Gem packs go straight to RechargeBuy. Gold has a price in a game currency and goes through
    // the info window, which is filled from this copy of the pack.
    item.onClick.set([pack] {
        ShopSys::inst().ShowShopInfoView(pack.shopId, pack.itemId, E_ShopOrderType::GOLD, pack.count,
                                         pack.currencyValue, pack.currencyType, 0);
    });
    playEffectIfJustBought(item.m_vfx, "ui_borad_gold", pack.shopId, E_ShopBuyType::GOLD, 100);
}

// ---- Avatars

// Returns whether tomorrow's offers can contain an avatar or frame that the player doesn't own and that isn't on sale
// today.
static bool canNewAvatarsCome(const AvatarData& today) {
    // One matching row is enough. If there is none, the tab hides its countdown, since waiting
    // would bring nothing new. UpdateRemainTime still runs then and reloads the shop when the
    // offer ends.
    return std::ranges::any_of(
        HeadPortraitConfigManager::Instance().GetAllConfig(), [&](const HeadPortraitConfig* row) {
            const bool isSold = row->type == E_HeadUnlockType::GOLD || row->type == E_HeadUnlockType::GEMS;
            return isSold && row->limit_rk <= gameDataPorx::inst()._data.rankMax &&
                   !ItemProxy::inst().CheckHavingItem(row->ID) &&
                   std::ranges::count(today.items, row->ID, &ShopHeadItem::headId) == 0;
        });
}

void AvatarShopUI::RefreshGCom() {
    PATCHABLE(AvatarShopUI::RefreshGCom);
    const std::optional<AvatarData>& data = ShopProxy::inst().shopDatas.avatarData;
    if (!data || !data->opening) return;
    std::string goods;
    for (const ShopHeadItem& head : data->items) goods += std::to_string(head.headId) + " ";
    if (IsNew(goods)) com().m_born->play();
    com().m_coungDown->setVisible(canNewAvatarsCome(*data));
    UpdateRemainTime();
    ShopUI::UI_avatarItemCom* const cells[] = {com().m_item1, com().m_item2, com().m_item3};
    for (size_t i = 0; i < std::size(cells); ++i) {
        cells[i]->setVisible(i < data->items.size());
        if (i < data->items.size()) SetHead(data->items[i], *cells[i]);
    }
}

void AvatarShopUI::SetHead(const ShopHeadItem& head, ShopUI::UI_avatarItemCom& item) {
    PATCHABLE(AvatarShopUI::SetHead, head, item);
    const HeadPortraitConfig* row = HeadPortraitConfigManager::Instance().GetConfig(head.headId);
    if (!row) return item.setVisible(false);
    const bool isForGems = head.unlockType == E_HeadUnlockType::GEMS,
               isOwned = ItemProxy::inst().CheckHavingItem(row->ID);
    item.m_icon->setUrl(UIHepler::GetItemBigIcon(row->ID));
    item.m_itemName->setText(UIHepler::GetString(row->name));
    item.m_ItemType->setSelectedIndex(head.itemType == 2 ? 1 : 0);
    item.m_price->setText(priceWithIcon(isForGems ? E_CurrencyType::GEMS : E_CurrencyType::GOLD, head.unlockValue));
    item.m_isOwned.show(isOwned);
    // An owned item ends up without a handler. If the one from before the purchase stayed, a click
    // would offer the same item again.
    item.onClick.clear();
    if (!isOwned) item.onClick.set([head] { ShopSys::inst().ShowShopAvatarInfoView(head); });
}

void AvatarShopUI::UpdateRemainTime() {
    PATCHABLE(AvatarShopUI::UpdateRemainTime);
    const std::optional<AvatarData>& data = ShopProxy::inst().shopDatas.avatarData;
    if (!data || !data->opening) return;
    // From 0 down to -29, each call requests the shop data again. From -30 on it gives up, so the
    // server isn't asked forever if no new offer comes. The label keeps its last text meanwhile.
    if (data->remainTime > 0) return com().m_refreshTimeText->setText(UIHepler::GetTimeStr(data->remainTime, 2));
    if (data->remainTime > -maxReloadSeconds) ShopProxy::inst().GetShopData();
}

// ---- Weekly packages

void SupplyGiftUI::RefreshGCom() {
    PATCHABLE(SupplyGiftUI::RefreshGCom);
    const std::optional<SupplyData>& data = ShopProxy::inst().shopDatas.supplyData;
    if (!data || !data->opening) return;
    // Works out the end only when remainTime differs from the value seen last. If 600 arrives at
    // server time 1000, the end is 1600. A refresh at 1100 with the same data must keep it, or the
    // end would move to 1700. UpdateRemainTime reads m_end, so it has to come after this.
    if (std::exchange(m_told, data->remainTime) != data->remainTime)
        m_end = static_cast<int>(TimeUtils::ServerTime()) + data->remainTime;
    UpdateRemainTime();
    ShopUI::UI_supplyGigtItem* const cells[] = {com().m_item1, com().m_item2, com().m_item3};
    for (size_t i = 0; i < std::size(cells); ++i) {
        cells[i]->setVisible(i < data->items.size());
        if (i < data->items.size()) SetSupplyItem(*cells[i], data->items[i]);
    }
}

void SupplyGiftUI::SetSupplyItem(ShopUI::UI_supplyGigtItem& item, const ShopSupplyGiftItem& data) {
    PATCHABLE(SupplyGiftUI::SetSupplyItem, item, data);
    const std::pair<ui::Loader*, ui::TextField*> contents[] = {{item.m_itemIcon_1, item.m_itemCountTxt_1},
                                                               {item.m_itemIcon_2, item.m_itemCountTxt_2},
                                                               {item.m_itemIcon_3, item.m_itemCountTxt_3}};
    // Runs over all three places even if the package has fewer rewards. The unused ones are
    // emptied, or they would still show what the cell held before.
    for (size_t i = 0; i < std::size(contents); ++i) {
        const bool hasItem = i < data.rewardList.size();
        contents[i].first->setUrl(hasItem ? UIHepler::GetItemBigIcon(data.rewardList[i].itemId) : "");
        contents[i].second->setText(hasItem ? engine::format("{0:N0}", data.rewardList[i].count) : "");
    }
    const bool isAllowed = data.isVip == 0 || ActivityProxy::inst().IsActivatePrivilege();
    const bool isLeft = data.buyCount < data.buyCountLimit;
    item.m_gift->setUrl(UIHepler::GetShopIcon(data.shopId));
    item.m_giftDescTxt->setText(UIHepler::GetString(data.packageName));
    item.m_prictTxt->setText(ShopProxy::inst().GetProductPriceStr(data.shopId, data.currencyValue));
    item.m_isVip.show(data.isVip != 0);
    // The label asks for a month card. Players with the subscription don't need one.
    item.m_forWhom->setVisible(!isAllowed);
    item.m_soldOutCtrl.show(!isLeft);
    // Grey marks a package that the player isn't entitled to. A sold out one keeps its colours and
    // has its own mark. Neither gets a click handler below.
    item.setGreyed(!isAllowed);
    item.onClick.clear();
    if (isAllowed && isLeft)
        item.onClick.set([shopId = data.shopId] { ShopSys::inst().RechargeBuy(shopId, E_OrderFrom::NONE); });
}

void SupplyGiftUI::UpdateRemainTime() {
    PATCHABLE(SupplyGiftUI::UpdateRemainTime);
    // With m_end at 1600, the label shows 60 seconds at 1540. From 1600 to 1629 each call reloads
    // the shop, and from 1630 on this stops until new data moves m_end.
    const int left = m_end - static_cast<int>(TimeUtils::ServerTime());
    if (left > 0)
        com().m_remainTimeTxt->setVar("time", UIHepler::GetTimeStr(left, 2))->applyVars();
    else if (left > -maxReloadSeconds)
        ShopProxy::inst().GetShopData();
}

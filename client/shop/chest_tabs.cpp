// Shop tabs that offer chests: free ones, the package for a new rank, and chests that cost gems.
#include <array>

#include "client/account/game_ad_manager.h"
#include "client/config/item_config.h"
#include "client/config/rank_config.h"
#include "client/config/text_id.h"
#include "client/config/world_par_config.h"
#include "client/core/music_manager.h"
#include "client/payment/goods.h"
#include "client/player/game_data_porx.h"
#include "client/rewards/chest_figure.h"
#include "client/shop/shop_proxy.h"
#include "client/shop/shop_sys.h"
#include "client/shop/shop_tabs.h"
#include "client/ui/float_tips_controller.h"
#include "client/ui/ui_hepler.h"
#include "client/ui/ui_vfx_datas.h"
#include "engine/base/format.h"
#include "ui_packages/ShopUI/UI_boxItemCom.h"

using ShopUI::UI_boxItemCom;

static const TextId chestOpensAtRank = 10001;

// ---- Free chests

void freeBoxUI::RefreshGCom() {
    PATCHABLE(freeBoxUI::RefreshGCom);
    const std::optional<FreeChestData>& data = ShopProxy::inst().shopDatas.freeChestData;
    // Until the data arrives, or while the offer is closed, the tab keeps whatever it showed
    // before.
    if (!data || !data->opening) return;
    constexpr int freeChestId = 10101;
    using State = ShopUI::UI_freeBox::FreeBoxState;
    // `none` means that the player has nothing to open yet. Only then can a video be offered, and
    // only `both` leaves the countdown out.
    const State state = data->chest1 && data->chest2 ? State::both
                        : data->chest1               ? State::first
                        : data->chest2               ? State::second
                                                     : State::none;
    const bool hasVideo = state == State::none && gameDataPorx::inst()._data.adFreeChestCount > 0;
    com().m_freeBoxState.show(state);
    com().m_canOpen.show(state == State::none);
    UIVfxDatas::PlaceOnce(com().m_openVfx, "ui_glow_freeChest", 1.6f);
    com().m_ADS.show(!hasVideo);
    // A handler from an earlier refresh would otherwise stay, and a click on the tab would still
    // start a video after a chest has become ready.
    com().onClick.clear();
    if (hasVideo) com().onClick.set([] { GameAdManager::inst().playAdReward(EAdType::FreeChest, 0); });
    const std::pair<ui::Loader*, bool> baskets[] = {{com().m_chest1, data->chest1}, {com().m_chest2, data->chest2}};
    // OpenFreeChest gets 1 for the first chest and 2 for the second, so `slot` has to grow for an
    // empty basket too. The handler copies it, because the variable changes on the next pass.
    for (int slot = 1; const auto& [picture, isReady] : baskets) {
        picture->setUrl(UIHepler::GetItemSmallIcon(freeChestId));
        picture->onClick.clear();
        if (isReady) picture->onClick.set([slot] { ShopSys::inst().OpenFreeChest(slot); });
        ++slot;
    }
    if (state != State::both) CountTo(com().m_timeCountDown, data->time);
}

// ---- The package for a new rank

void RankBoxUI::RefreshGCom() {
    PATCHABLE(RankBoxUI::RefreshGCom);
    const std::optional<RankChestData>& data = ShopProxy::inst().shopDatas.rankChestData;
    if (!data) return;
    const Goods goods = Goods::Of(data->rewardList);
    const int chest = goods.chest;
    ShopUI::UI_recommendCom& view = com();
    UIVfxDatas::PlaceOnce(view.m_vfx, "ui_flash_gold", 1.6f);
    const Rankconfig* rank = RankconfigManager::Instance().GetConfig(data->rank);
    const ShopConfig* row = ShopConfigManager::Instance().GetConfig(data->shopId);
    view.m_rankName->setVar("rankName", rank ? UIHepler::GetString(rank->name) : "")->applyVars();
    view.m_rebate->setVar("time", std::to_string(row ? row->sales : 1))->applyVars();
    view.m_goldNum->setText(engine::format("{0:N0}", goods.gold));
    view.m_gemsNum->setText(engine::format("{0:N0}", goods.gems));
    view.m_runeNum->setText(engine::format("{0:N0}", goods.runes));
    // Id 0 means that the package has no such item. Page 1 is the look without it, and the empty
    // url removes the picture of an earlier package.
    view.m_ShowHead->setSelectedIndex(goods.head == 0 ? 1 : 0);
    view.m_head->setUrl(goods.head == 0 ? "" : UIHepler::GetItemSmallIcon(goods.head));
    view.m_priceTxt->setText(ShopProxy::inst().GetProductPriceStr(data->shopId, data->currencyValue));
    view.m_BG->onClick.set([shopId = data->shopId] { ShopSys::inst().RechargeBuy(shopId, E_OrderFrom::NONE); });
    // Places the model only if the chest differs from the last one placed, not on every refresh.
    // The test for 0 comes first, so a package without a chest leaves m_shownChest alone: after
    // 501, 0, 501 the model is not placed again.
    if (chest != 0 && std::exchange(m_shownChest, chest) != chest) ChestFigure::Place(view.m_boxModel, chest);
    view.m_chestClick->onClick.set([this, chest] { ShwoChestInfo(chest); });
    view.m_iconBuilding->onClick.set([this, chest] { ShwoChestInfo(chest); });
    CountTo(view.m_timeText, data->endTime);
}

// Shows hours and whole minutes: 5430 seconds are 90 minutes, so H is 1 and M is 30. Less than a
// minute or a negative time gives 0 and 0. From 0 down, the base class is called too, with the
// time as it came in.
void RankBoxUI::SetCountDownText(ui::TextField* text, int time) {
    PATCHABLE(RankBoxUI::SetCountDownText, text, time);
    const int minutes = std::max(time, 0) / 60;
    text->setVar("H", std::to_string(minutes / 60))->setVar("M", std::to_string(minutes % 60))->applyVars();
    if (time < 1) ShopItemBase::SetCountDownText(text, time);
}

void RankBoxUI::ShwoChestInfo(int ChestId) {
    PATCHABLE(RankBoxUI::ShwoChestInfo, ChestId);
    ShopSys::inst().ShowBoxInfoView(ChestId);
}

// ---- Chests that cost gems

static constexpr Parameter chestRanks[] = {Parameter{10007}, Parameter{10008}, Parameter{10009}};

void BoxShopUI::RefreshGCom() {
    PATCHABLE(BoxShopUI::RefreshGCom);
    // The key is a constant, so other chests in the offer don't make it new again. The card tab
    // builds its key from the goods instead.
    if (IsNew("chests")) {
        com().m_born->play({}, 1, 0.12);
        MusicManager::inst().PlaySound("ShopFresh", 1, false, true);
    }
    const std::optional<ChestShopData>& data = ShopProxy::inst().shopDatas.chestShopData;
    UI_boxItemCom* const cells[] = {com().m_box1, com().m_box2, com().m_box3};
    // Cell, offer and rank parameter belong together by index: the second chest goes to m_box2 and
    // opens at the rank in chestRanks[1]. Without data all three cells are hidden, and a fourth
    // chest would not be shown.
    for (size_t i = 0; i < std::size(cells); ++i) {
        const bool hasOffer = data && i < data->chestList.size();
        cells[i]->setVisible(hasOffer);
        if (hasOffer) SetBoxItemInfo(data->chestList[i], *cells[i], valueOf(chestRanks[i]));
    }
}

void BoxShopUI::SetBoxItemInfo(const ShopChestItem& data, UI_boxItemCom& boxCom, int unlockRank) {
    PATCHABLE(BoxShopUI::SetBoxItemInfo, data, boxCom, unlockRank);
    const chestConfig* row = ChestconfigManager::Instance().GetConfig(data.itemId);
    boxCom.m_name->setText(row ? UIHepler::GetString(row->name) : "");
    boxCom.m_box->setUrl(UIHepler::GetItemSmallIcon(data.itemId));
    // SetFortuneChest switches this off when its chest is sold out, so each refresh has to switch
    // it on again first.
    boxCom.m_showLockCtrl.show(true);
    const bool isOpen = gameDataPorx::inst()._data.rankMax >= unlockRank;
    boxCom.m_lockCtr.show(isOpen);
    // A locked chest ends here: level and price stay untouched, and a click only tells the rank
    // that is needed. Reaching that rank exactly is enough to get past this.
    if (!isOpen) {
        boxCom.m_localTipsCtrl.show(false);
        boxCom.m_lockTips->setVar("rank", std::to_string(unlockRank))->applyVars();
        return boxCom.onClick.set([unlockRank] { FloatTipsController::inst().ShowTips(chestOpensAtRank(unlockRank)); });
    }
    boxCom.m_boxLevel->setVar("level", std::to_string(row ? row->limit_rk : 1))->applyVars();
    boxCom.m_unlockText->setText(ShopProxy::inst().PriceText(data.currencyType, data.currencyValue));
    constexpr int fortune = 4;
    if (row && row->type == fortune) return SetFortuneChest(boxCom);
    BoxInfoData info;
    info.shopId = data.shopId;
    info.itemId = data.itemId;
    info.minGold = data.coinCountMin;
    info.maxGold = data.coinCountMax;
    info.minGems = info.maxGems = data.gemCount;
    info.cardCount = data.cardCount;
    info.rareCardCount = data.cardCountQ2;
    info.taleCardCount = data.cardCountQ3;
    info.isBuy = true;
    info.currencyType = data.currencyType;
    info.price = data.currencyValue;
    // The handler owns a copy of `info`, so the window opens with the values of the last refresh.
    boxCom.onClick.set([info] { ShopSys::inst().ShowBoxInfoView(info); });
}

// The fortune chest can be bought only a few times a day. After that, it is shown as sold out.
void BoxShopUI::SetFortuneChest(UI_boxItemCom& boxCom) {
    PATCHABLE(BoxShopUI::SetFortuneChest, boxCom);
    const std::optional<DailyFortuneData>& data = ShopProxy::inst().shopDatas.dailyFortuneData;
    // Must come before the returns. Without daily data, or when the chest is sold out, the cell
    // gets no new handler, and the old one would still open the window.
    boxCom.onClick.clear();
    if (!data || !data->opening) return;
    if (data->buyCount < data->buyCountLimit)
        return boxCom.onClick.set([] { ShopSys::inst().ShowDailyFortuneInfoView(); });
    boxCom.m_showLockCtrl.show(false);
    boxCom.m_localTipsCtrl.show(true);
    boxCom.m_lockCtr.show(false);
}

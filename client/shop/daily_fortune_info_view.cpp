/*
 * Fills the window with the current fortune chest from ShopProxy and hands the purchase to
 * ShopSys. When the window appears, SetInfo draws the offer and keeps its hero ids in m_heroes,
 * and then the cards begin to turn. When the shop data is refreshed, ShopChanged compares these
 * ids with the new offer and either hides the window or leaves it as it is, without drawing it
 * again. The offer itself is not stored: SetInfo, BuyChest and ShopChanged each read it anew and
 * hide the window if it is gone or closed.
 */
#include "client/shop/daily_fortune_info_view.h"

#include "client/config/item_config.h"
#include "client/core/game_event_type.h"
#include "client/core/music_manager.h"
#include "client/rewards/chest_contents.h"
#include "client/rewards/chest_figure.h"
#include "client/shop/fortune_cards.h"
#include "client/shop/shop_proxy.h"
#include "client/shop/shop_sys.h"
#include "client/ui/ui_window_manager.h"
#include "ui_packages/ShopUI/UI_dailyCardCom.h"

using ShopUI::UI_DailyFortuneInfo;

REGISTER_WINDOW(DailyFortuneInfoView, Layer::Level);

void DailyFortuneInfoView::OnInit() {
    CloseBy({mContentPane()->m_cover, mContentPane()->m_boxClose});
    mContentPane()->m_cardBg->onClick.set({this, &DailyFortuneInfoView::SetCardTips});
    mContentPane()->m_buyBtn->onClick.set({this, &DailyFortuneInfoView::BuyChest});
}

void DailyFortuneInfoView::AddListeners() {
    m_listening.to(GameEventType::EVENT_SHOPDATA_REFRESH, this, &DailyFortuneInfoView::ShopChanged);
}

void DailyFortuneInfoView::OnShown() {
    UI_DailyFortuneInfo& view = *mContentPane();
    MusicManager::inst().PlaySound("ChestUnlock");
    SetInfo();
    view.m_t0->play();
    // The cards start to turn only after the opening transition has ended. Capturing by reference
    // works beyond this call, because `view` refers to the window's content and not to a local
    // copy.
    view.m_CardInit->play([&view] { FortuneCards<UI_DailyFortuneInfo>::Turn(view); });
}

static std::string heroIds(const DailyFortuneData& fortune) {
    std::string heroes;
    // The space keeps different lists apart: 12 and 3 give "12 3 ", while 1 and 23 give "1 23 ".
    // The order counts as well, so the same heroes in another order are a different offer.
    for (const OneItem& hero : fortune.poolList) heroes += std::to_string(hero.itemId) + " ";
    return heroes;
}

void DailyFortuneInfoView::SetInfo() {
    PATCHABLE(DailyFortuneInfoView::SetInfo);
    const std::optional<DailyFortuneData>& fortune = ShopProxy::inst().shopDatas.dailyFortuneData;
    if (!fortune || !fortune->opening) return Hide();
    UI_DailyFortuneInfo& view = *mContentPane();
    m_heroes = heroIds(*fortune);
    FortuneCards<UI_DailyFortuneInfo>::Show(view, fortune->poolList);
    ChestFigure::Place(view.m_chestModel, fortune->chestId);
    view.m_goldNum->setText(engine::format("{0:N0}", goldInChest(fortune->coinCountMax)));
    view.m_cardNum->setText(engine::format("{0:N0}", fortune->cardCount));
    view.m_rareNum->setText(engine::format("x{0:N0}", fortune->cardCountQ2));
    view.m_legendNum->setText(engine::format("x{0:N0}", fortune->cardCountQ3));
    view.m_hasLegends.show(fortune->cardCountQ3 > 0);
    const chestConfig* chest = ChestconfigManager::Instance().GetConfig(fortune->chestId);
    view.m_n30->setVar("gems", std::to_string(chest ? chest->gem : 0))->applyVars();
    view.m_buyBtn->setTitle(ShopProxy::inst().PriceText(fortune->currencyType, fortune->currencyValue));
}

void DailyFortuneInfoView::SetCardTips() {
    PATCHABLE(DailyFortuneInfoView::SetCardTips);
    mContentPane()->m_ShowTips.show(!mContentPane()->m_ShowTips.isOn());
}

void DailyFortuneInfoView::BuyChest() {
    PATCHABLE(DailyFortuneInfoView::BuyChest);
    const std::optional<DailyFortuneData>& fortune = ShopProxy::inst().shopDatas.dailyFortuneData;
    if (!fortune || !fortune->opening) return Hide();
    ShopSys::inst().BuyCommodity(0, E_ShopBuyType::FORTUNE, fortune->chestId, fortune->currencyType,
                                 fortune->currencyValue);
}

// Closes the window if the chest is sold out, or has other heroes than the window shows.
void DailyFortuneInfoView::ShopChanged() {
    PATCHABLE(DailyFortuneInfoView::ShopChanged);
    const std::optional<DailyFortuneData>& fortune = ShopProxy::inst().shopDatas.dailyFortuneData;
    const bool isSame = fortune && fortune->opening && heroIds(*fortune) == m_heroes;
    // Testing isSame first matters: it is false if there is no data, and then `fortune` is not
    // dereferenced here.
    if (!isSame || fortune->buyCount >= fortune->buyCountLimit) Hide();
}

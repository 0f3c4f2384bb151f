/*
 * Shows one avatar offer and carries out its purchase. SetData() remembers the avatar's id and
 * gives the buy button its own copy of the offer. BuyAvatar() compares the price with the player's
 * gems or coins and buys at once if they suffice. Otherwise a gem price closes the window and
 * leads to SeekGems(), while a gold price opens a message box that receives the same purchase as a
 * callback.
 */
#include "client/shop/shop_avatar_info_view.h"

#include "client/config/item_config.h"
#include "client/lobby/battle_main_sys.h"
#include "client/player/game_data_porx.h"
#include "client/shop/shop_proxy.h"
#include "client/shop/shop_sys.h"
#include "client/ui/msg_box_controller.h"
#include "client/ui/ui_hepler.h"
#include "client/ui/ui_window_manager.h"

REGISTER_WINDOW(ShopAvatarInfoView, Layer::Notice);

void ShopAvatarInfoView::OnInit() {
    CloseBy({mContentPane()->m_CloseBtn, mContentPane()->m_cover});
}

void ShopAvatarInfoView::SetData(const ShopHeadItem& data) {
    PATCHABLE(ShopAvatarInfoView::SetData, data);
    ShopUI::UI_ShopAvatarInfoUI& view = *mContentPane();
    m_avatar = data.headId;
    const HeadPortraitConfig* row = HeadPortraitConfigManager::Instance().GetConfig(data.headId);
    const bool isForGems = data.unlockType == E_HeadUnlockType::GEMS;
    // Item types start at 1 and the pages of the control at 0, so type 1 selects page 0.
    view.m_shopType->setSelectedIndex(data.itemType - 1);
    view.m_itemNameTxt->setText(row ? UIHepler::GetString(row->name) : "");
    view.m_decTxt->setText(row ? UIHepler::GetString(row->dec) : "");
    view.m_icon->setUrl(UIHepler::GetItemSmallIcon(data.headId));
    view.m_price->setText(
        ShopProxy::inst().PriceText(isForGems ? E_CurrencyType::GEMS : E_CurrencyType::GOLD, data.unlockValue));
    view.m_BuyBtn->onClick.set([this, data] { BuyAvatar(data); });
}

void ShopAvatarInfoView::HideIfItShows(int avatar) {
    PATCHABLE(ShopAvatarInfoView::HideIfItShows, avatar);
    if (avatar == m_avatar) Hide();
}

void ShopAvatarInfoView::BuyAvatar(const ShopHeadItem& data) {
    PATCHABLE(ShopAvatarInfoView::BuyAvatar, data);
    const gameData& player = gameDataPorx::inst()._data;
    // Holds the id by value, because the message box may run this after the offer passed in is
    // gone.
    const auto buy = [head = data.headId] { BattleMainSys::inst().BuyHead(head); };
    if (data.unlockType == E_HeadUnlockType::GEMS) {
        if (player.gems >= data.unlockValue) return buy();
        Hide();
        ShopSys::inst().SeekGems(E_ShopOrderType::GEMS);
    }
    if (data.unlockType == E_HeadUnlockType::GOLD) {
        if (player.coin >= data.unlockValue) return buy();
        MsgBoxController::inst().ShowGemBuyCoinTips(EGemBuyCoin::HeadBuy, data.unlockValue, buy);
    }
}

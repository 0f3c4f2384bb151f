/*
 * Fills the window that shows a chest's contents and, if it is for sale, its price. OnShown()
 * reads the chest from ShopProxy's boxInfoData, so that must be set before the window opens. It
 * then sets the title, the price and the list of contents, and places the chest's model. Buy()
 * reads the same data again when the button is clicked.
 */
#include "client/rewards/box_info_view.h"

#include "client/config/item_config.h"
#include "client/config/text_id.h"
#include "client/core/music_manager.h"
#include "client/player/game_data_porx.h"
#include "client/rewards/chest_contents.h"
#include "client/rewards/chest_figure.h"
#include "client/shop/shop_proxy.h"
#include "client/shop/shop_sys.h"
#include "client/ui/ui_hepler.h"
#include "client/ui/ui_window_manager.h"
#include "engine/base/format.h"
#include "ui_packages/ShopUI/UI_BoxItemInfoItem.h"

using ShopUI::UI_BoxInfo;
using ShopUI::UI_BoxItemInfoItem;

REGISTER_WINDOW(BoxInfoView, Layer::Matching);

static const TextId gold = 10002, gems = 10003, cards = 10004, rareCards = 10005, legendCards = 10006;

void BoxInfoView::OnInit() {
    CloseBy({mContentPane()->m_cover, mContentPane()->m_boxClose});
    // The handler is bound once here and holds no chest data, so it works for whichever chest the
    // window shows later.
    mContentPane()->m_buyBtn->onClick.set({this, &BoxInfoView::Buy});
}

void BoxInfoView::OnShown() {
    const BoxInfoData& box = ShopProxy::inst().boxInfoData;
    MusicManager::inst().PlaySound("ChestUnlock");
    SetTitle(box);
    SetPrice(box);
    setItems(box);
    ChestFigure::Place(mContentPane()->m_chestModel, box.itemId);
}

void BoxInfoView::SetTitle(const BoxInfoData& box) {
    PATCHABLE(BoxInfoView::SetTitle, box);
    UI_BoxInfo& view = *mContentPane();
    const Itemconfig* item = ItemconfigManager::Instance().GetConfig(box.itemId);
    const chestConfig* chest = ChestconfigManager::Instance().GetConfig(box.itemId);
    // The item row and the chest row are looked up separately, and either may be missing. The
    // title is then empty, or the win count stays hidden.
    view.m_tiptitle->setText(item ? UIHepler::GetString(item->name) : "");
    // The first rank at which this chest is won, or 0. The shop's chests have 0, because packages can contain them
    // before the shop sells them to the player.
    const int firstRank = item ? item->limit_rk : 0;
    view.m_ranktitle->setVisible(firstRank > 0);
    view.m_ranktitle->setVar("num", std::to_string(firstRank))->applyVars();
    // The id of a challenge chest ends with the number of wins that it is for.
    const bool forWins = chest && (chest->chest_type == 91 || chest->chest_type == 92);
    view.m_challengeChestCtrl.show(forWins);
    // An id that ends with 07 gives 7 wins. The text is set for other chests too, but the
    // controller above hides it for them.
    view.m_winCountTitle->setVar("num", std::to_string(box.itemId % 100))->applyVars();
}

void BoxInfoView::SetPrice(const BoxInfoData& box) {
    PATCHABLE(BoxInfoView::SetPrice, box);
    UI_BoxInfo& view = *mContentPane();
    const bool withMoney = box.currencyType == E_CurrencyType::LEGAL_TENDER;
    const int item = ShopProxy::ItemOf(box.currencyType);
    view.m_isBuy.show(!box.isBuy);
    view.m_showCurrency.show(!withMoney);
    // Real money always counts as enough, because the game can't know the player's funds. For
    // other currencies the owned amount decides: 250 owned for a price of 300 switches this off.
    view.m_currencyCountCtrl.show(withMoney || gameDataPorx::inst().GetItemCount(item) >= box.price);
    // A chest that is only shown needs no price or icon, so those keep their old values behind the
    // hidden controls.
    if (!box.isBuy) return;
    view.m_value->setText(engine::format("{0:N0}", box.price));
    if (!withMoney) view.m_icon->setUrl(ShopProxy::inst().GetCurrencyUrl(box.currencyType, 0));
}

void BoxInfoView::Buy() {
    PATCHABLE(BoxInfoView::Buy);
    // A copy, because buying may change the data of the window.
    const BoxInfoData box = ShopProxy::inst().boxInfoData;
    // Whoever opened the window can supply its own action, which then replaces the shop's purchase
    // entirely.
    if (box.BuyCallback) return box.BuyCallback();
    ShopSys::inst().BuyCommodity(box.shopId, E_ShopBuyType::BOX, box.itemId, box.currencyType, box.price);
}

namespace {
// One line of the list. `least` and `most` are equal if the amount is fixed, and `isGuaranteed`
// marks cards that are sure to be in the chest.
struct Content {
    std::string name, icon;
    int least, most;
    bool isGuaranteed = false;
};
}  // namespace

void BoxInfoView::setItems(const BoxInfoData& box) {
    PATCHABLE(BoxInfoView::setItems, box);
    std::vector<Content> contents;
    const auto add = [&](const Content& one) {
        // The upper end decides, so a range from 0 to 5 is listed and an amount of 0 is left out.
        if (one.most > 0) contents.push_back(one);
    };
    const auto icon = [](E_CurrencyType type) { return ShopProxy::inst().GetCurrencyUrl(type, 0); };
    // The talent bonus is applied to both ends of the range, so the window shows what this player
    // would get. The other amounts are used as they are in the box data.
    add({gold, icon(E_CurrencyType::GOLD), goldInChest(box.minGold), goldInChest(box.maxGold)});
    add({gems, icon(E_CurrencyType::GEMS), box.minGems, box.maxGems});
    add({cards, "ui://common/hero_card", box.cardCount, box.cardCount});  // cards of all qualities
    add({rareCards, icon(E_CurrencyType::RARE_CARD), box.rareCardCount, box.rareCardCount, true});
    add({legendCards, icon(E_CurrencyType::TALE_CARD), box.taleCardCount, box.taleCardCount, true});
    // Further items come from the chest's table row. Without that row the list ends with the lines
    // above, and items that have no row of their own are skipped.
    if (const chestConfig* chest = ChestconfigManager::Instance().GetConfig(box.itemId))
        for (const OneItem& item : otherItemsInChest(*chest))
            if (const Itemconfig* row = ItemconfigManager::Instance().GetConfig(item.itemId))
                add({UIHepler::GetString(row->name), UIHepler::GetItemSmallIcon(row->ID), item.count, item.count});
    ui::List& list = *mContentPane()->m_list;
    list.show<UI_BoxItemInfoItem>(contents, [](UI_BoxItemInfoItem& line, const Content& one) {
        line.m_isLeast.show(one.isGuaranteed);
        line.m_nameText->setText(one.name);
        line.m_icon->setUrl(one.icon);
        // 50 and 50 are shown as one number, 50 and 80 as "50 - 80".
        line.m_count->setText(one.least == one.most ? engine::format("{0:N0}", one.most)
                                                    : engine::format("{0:N0} - {1:N0}", one.least, one.most));
    });
    // Resize before the height is read below, because without a buy button the background's size
    // depends on it.
    list.resizeToFit();
    constexpr float edge = 60;
    // The background ends 60 below the buy button, or below the list if there is nothing to buy. A
    // button at 700 with height 80 and a background at 100 give 700 + 80 + 60 - 100 = 740.
    const float end =
        box.isBuy ? mContentPane()->m_buyBtn->y() + mContentPane()->m_buyBtn->height() : list.y() + list.height();
    mContentPane()->m_bg->setHeight(end + edge - mContentPane()->m_bg->y());
}

/*
 * Runs three small windows around the lucky wheel. In the ticket window, a new count passes
 * through Choose() to ShowCost(), which also decides whether the button buys or leads to the shop.
 * The record window requests the latest winners and draws one of two lists from the model, chosen
 * by a toggle. The rules window just adapts to the type of the wheel.
 */
#include "client/activities/lucky_wheel_dialogs.h"

#include <algorithm>

#include "client/activities/activity_proxy.h"
#include "client/activities/lucky_wheel_view.h"
#include "client/config/item_config.h"
#include "client/core/helper.h"
#include "client/player/game_data_porx.h"
#include "client/shop/shop_sys.h"
#include "client/ui/ui_hepler.h"
#include "client/ui/ui_window_manager.h"
#include "engine/base/format.h"

using ChallengeUI::UI_LuckyBuyItemView;
using ChallengeUI::UI_LyckyRecordView;
using ChallengeUI::UI_LyckyTipView;
using ChallengeUI::UI_recordItem;

REGISTER_WINDOW(LuckyBuyItemView, Layer::Result);
REGISTER_WINDOW(LuckyRecordView, Layer::Result);
REGISTER_WINDOW(LuckyTipView, Layer::Result);

// ---- Tickets

void LuckyBuyItemView::OnInit() {
    UI_LuckyBuyItemView& view = *mContentPane();
    CloseBy({view.m_cover, view.m_closeBtn});
    view.m_reduceBtn->onClick.set([this] { Choose(m_count - 1); });
    view.m_addBtn->onClick.set([this] { Choose(m_count + 1); });
    view.m_joinBtn->onClick.set({this, &LuckyBuyItemView::Buy});
}

void LuckyBuyItemView::AddListeners() {
    m_listening.to(gameDataPorx::inst().changed, this, &LuckyBuyItemView::ShowCost);
}

void LuckyBuyItemView::RefreshUI(ELotteryType type) {
    PATCHABLE(LuckyBuyItemView::RefreshUI, type);
    const std::optional<LotteryData>& wheel = ActivityProxy::inst().data.lotteryData;
    m_type = type;
    // The price is copied, so a change in the model shows after the next RefreshUI(). Choose(1)
    // must follow, as it draws the cost from this value.
    typeCost = wheel ? wheel->lotteryItemBuyCost : 0;
    mContentPane()->m_typeCon.show(type == ELotteryType::HighLevel);
    Choose(1);
}

void LuckyBuyItemView::Choose(int count) {
    PATCHABLE(LuckyBuyItemView::Choose, count);
    constexpr int maxCount = 999;
    // The buttons may ask for one step too far: 0 becomes 1 again, and 1000 becomes 999.
    m_count = std::clamp(count, 1, maxCount);
    mContentPane()->m_number->setText(engine::format("{0:N0}", m_count));
    ShowCost();
}

// Runs after a choice and when the player's data changes, so m_buyCon follows the gems. Three
// tickets at 20 gems cost 60: a player with 60 gems can buy, one with 59 can't.
void LuckyBuyItemView::ShowCost() {
    PATCHABLE(LuckyBuyItemView::ShowCost);
    const int cost = m_count * typeCost;
    mContentPane()->m_joinFeeGemCountTxt->setText(Helper::GetMoneyStr(cost));
    mContentPane()->m_buyCon.show(gameDataPorx::inst()._data.gems >= cost);
}

void LuckyBuyItemView::Buy() {
    PATCHABLE(LuckyBuyItemView::Buy);
    // Uses the state set by ShowCost() instead of comparing again, so a tap does what the button
    // shows. The window stays open after a purchase request.
    if (mContentPane()->m_buyCon.isOn()) return ActivityProxy::inst().GetLotteryBuyItem(m_type, m_count);
    Hide();
    uiWindowManager::inst().HideWindow<LuckyWheelView>();
    ShopSys::inst().SeekGems(E_ShopOrderType::GEMS);
}

// ---- Winners

void LuckyRecordView::OnInit() {
    UI_LyckyRecordView& view = *mContentPane();
    CloseBy({view.m_cover, view.m_closeBtn});
    view.m_typeCon->onChanged.set({this, &LuckyRecordView::RefreshUI});
}

void LuckyRecordView::OnShown() {
    ActivityProxy::inst().GetLotteryRecord();
    RefreshUI();
}

// RefreshUI() counts and ShowRecord() reads through this function, so both use the same list.
static const std::vector<LotteryRecord>& shownRecords(const UI_LyckyRecordView& view) {
    const ActivityModel& activities = ActivityProxy::inst().data;
    return view.m_typeCon.isOn() ? activities.userRecordList : activities.serverRecordList;
}

void LuckyRecordView::RefreshUI() {
    PATCHABLE(LuckyRecordView::RefreshUI);
    const size_t count = shownRecords(*mContentPane()).size();
    mContentPane()->m_haverecordCon.show(count > 0);
    mContentPane()->m_recodrList->show(count, this, &LuckyRecordView::ShowRecord);
}

void LuckyRecordView::ShowRecord(int index, UI_recordItem& line) {
    PATCHABLE(LuckyRecordView::ShowRecord, index, line);
    // The index comes from the count given in RefreshUI(), so redraw the list when the records
    // change; at() throws for an index past the end.
    const LotteryRecord& record = shownRecords(*mContentPane()).at(static_cast<size_t>(index));
    const bool isOwn = mContentPane()->m_typeCon.isOn();
    line.m_playername->setText(isOwn ? gameDataPorx::inst()._data.nickName : record.nickName);
    const Itemconfig* item = ItemconfigManager::Instance().GetConfig(record.itemId);
    line.m_itemname->setText(item ? engine::format("{0}X{1}", UIHepler::GetString(item->name), record.count) : "");
}

// ---- Rules

void LuckyTipView::OnInit() {
    CloseBy({mContentPane()->m_cover, mContentPane()->m_closeBtn});
}

void LuckyTipView::RefreshUI(ELotteryType type) {
    PATCHABLE(LuckyTipView::RefreshUI, type);
    mContentPane()->m_typeCon.show(type == ELotteryType::HighLevel);
}

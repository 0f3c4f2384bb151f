// Requests and replies of the two lucky wheels. The model holds only the wheel that was requested last.
#include "client/activities/activity_proxy.h"
#include "client/activities/activity_sys.h"
#include "client/activities/lucky_wheel_dialogs.h"
#include "client/activities/lucky_wheel_view.h"
#include "client/config/text_id.h"
#include "client/core/event_ctrl.h"
#include "client/core/game_event_type.h"
#include "client/ui/float_tips_controller.h"
#include "client/ui/ui_window_manager.h"

static const TextId newPrizes = 60015, ticketsBought = 98001, wheelIsStuck = 91010;

void ActivityProxy::ListenForWheel() {
    PATCHABLE(ActivityProxy::ListenForWheel);
    m_listening.to(this, &ActivityProxy::LotteryDataRspd);
    m_listening.to(this, &ActivityProxy::LotteryRefreshRspd);
    m_listening.to(this, &ActivityProxy::LotteryBuyItemRspd);
    m_listening.to(this, &ActivityProxy::LotteryDrawRspd);
    m_listening.to(this, &ActivityProxy::LotteryRecordRspd);
}

// ---- Requests

void ActivityProxy::GetLotteryData(ELotteryType type) {
    PATCHABLE(ActivityProxy::GetLotteryData, type);
    // LotteryDataRspd later asks this same object, through mayOpen(), whether the reply may open
    // the wheel or show a refusal.
    m_wheel.await();
    RenewLotteryData(type);
}

// Sends the same request as GetLotteryData but without await(), so this call doesn't announce a
// wheel to open. The reply still updates the model, and it counts as wanted if the wheel is
// already showing.
void ActivityProxy::RenewLotteryData(ELotteryType type) {
    PATCHABLE(ActivityProxy::RenewLotteryData, type);
    CG_Activity_LotteryData_Rqst{.lotteryType = type}.Send(0);
}

void ActivityProxy::GetLotteryRefresh(ELotteryType type) {
    PATCHABLE(ActivityProxy::GetLotteryRefresh, type);
    CG_Activity_LotteryRefresh_Rqst request{.lotteryType = type};
    // The timestamp that came with the wheel data in the model. The reply handlers change both
    // together, and both wheels share this one field.
    request.lastTs = m_wheelTime;
    request.Send(1);
}

void ActivityProxy::GetLotteryBuyItem(ELotteryType type, int count) {
    PATCHABLE(ActivityProxy::GetLotteryBuyItem, type, count);
    isQuickBuyLottery = false;
    CG_Activity_LotteryBuyItem_Rqst{.lotteryType = type, .buyCount = count}.Send(0);
}

void ActivityProxy::QuickGetLotteryBuyItem(ELotteryType type, int count) {
    PATCHABLE(ActivityProxy::QuickGetLotteryBuyItem, type, count);
    GetLotteryBuyItem(type, count);
    // Must come after GetLotteryBuyItem, which clears the flag. In the other order,
    // LotteryBuyItemRspd would take this for an ordinary purchase and skip the draw.
    isQuickBuyLottery = true;
}

void ActivityProxy::GetLotteryDraw(ELotteryType type, int times) {
    PATCHABLE(ActivityProxy::GetLotteryDraw, type, times);
    CG_Activity_LotteryDraw_Rqst request{.lotteryType = type, .times = times};
    request.lastTs = m_wheelTime;
    request.Send(0);
}

void ActivityProxy::GetLotteryRecord() {
    PATCHABLE(ActivityProxy::GetLotteryRecord);
    CG_Activity_LotteryRecord_Rqst().Send(0);
}

// ---- Replies

static LuckyWheelView* shownWheel() {
    // Null while the wheel's window isn't showing. A reply can arrive after the player has closed
    // it, so check the result before using it.
    return uiWindowManager::inst().Showing<LuckyWheelView>();
}

void ActivityProxy::SetLotteryData(const LotteryData& wheel) {
    PATCHABLE(ActivityProxy::SetLotteryData, wheel);
    // Store first, because SetLotteryFreeCount reads the wheel from the model, not from the
    // parameter.
    data.lotteryData = wheel;
    SetLotteryFreeCount();
}

// Only the copper wheel has free turns.
void ActivityProxy::SetLotteryFreeCount() {
    PATCHABLE(ActivityProxy::SetLotteryFreeCount);
    // For the other wheel, the last known count stays and no event is sent. For example, if the
    // copper wheel came with freeDraw 1, loading the other wheel leaves lotteryFreeCount at 1.
    if (!data.lotteryData || data.lotteryData->lotteryType != ELotteryType::CommonLevel) return;
    challengeActivityData.lotteryFreeCount = data.lotteryData->freeDraw;
    EventCtrl::inst().TriggerEvent(GameEventType::EVENT_LOTTERY_FREE_UPDATE);
}

void ActivityProxy::LotteryDataRspd(const GC_Activity_LotteryData_Rspd& reply) {
    PATCHABLE(ActivityProxy::LotteryDataRspd, reply);
    // Found out before the error check, because both outcomes depend on it. A reply that isn't
    // wanted still updates the model, but this handler shows nothing for it.
    const bool isWanted = m_wheel.mayOpen() || shownWheel();
    if (reply.errorCode != 0) {
        if (isWanted) FloatTipsController::inst().ShowRefusal(reply.message);
        return;
    }
    m_wheelTime = reply.timestamp;
    SetLotteryData(reply.lotteryData);
    if (isWanted && challengeActivityData.lotteryOpening == 1)
        ActivitySys::inst().OpenLotteryView(reply.lotteryData.lotteryType);
}

void ActivityProxy::LotteryRefreshRspd(const GC_Activity_LotteryRefresh_Rspd& reply) {
    PATCHABLE(ActivityProxy::LotteryRefreshRspd, reply);
    if (reply.errorCode != 0) return;
    FloatTipsController::inst().ShowTips(newPrizes);
    // Ignore the new prizes if the player has opened the other wheel since the request.
    if (data.lotteryData && data.lotteryData->lotteryType != reply.lotteryData.lotteryType) return;
    // Stays below the check for the other wheel. Otherwise the next request would send this
    // wheel's timestamp while the model holds the other wheel.
    m_wheelTime = reply.timestamp;
    SetLotteryData(reply.lotteryData);
    if (LuckyWheelView* view = shownWheel()) view->SetData();
}

void ActivityProxy::LotteryBuyItemRspd(const GC_Activity_LotteryBuyItem_Rspd& reply) {
    PATCHABLE(ActivityProxy::LotteryBuyItemRspd, reply);
    // Reads and clears the flag in one step, even for a refused purchase, so that one quick
    // purchase leads to at most one draw.
    const bool draws = std::exchange(isQuickBuyLottery, false);
    if (reply.errorCode != 0) return;
    m_wheelTime = reply.timestamp;
    SetLotteryData(reply.lotteryData);
    FloatTipsController::inst().ShowTips(ticketsBought);
    uiWindowManager::inst().HideWindow<LuckyBuyItemView>();
    LuckyWheelView* view = shownWheel();
    // The purchase is already in the model. Without the window, a quick purchase ends here and
    // doesn't draw.
    if (!view) return;
    view->RefreshUI(reply.lotteryData.lotteryType);
    if (draws) view->GetTenLucky();
}

void ActivityProxy::LotteryDrawRspd(const GC_Activity_LotteryDraw_Rspd& reply) {
    PATCHABLE(ActivityProxy::LotteryDrawRspd, reply);
    LuckyWheelView* view = shownWheel();
    if (reply.errorCode != 0) {
        // Only for a refusal without a text. GameManager::messageHandler already shows the
        // server's own message if the reply answers an action of the player.
        if (reply.message.empty()) FloatTipsController::inst().ShowTips(wheelIsStuck);
        if (view) view->CatchUp();  // the shown data may be outdated
        return;
    }
    m_wheelTime = reply.timestamp;
    SetLotteryData(reply.lotteryData);
    data.drawItems = reply.itemList;
    // The server has already made the draw, so the prizes are shown even if the window is gone.
    // Reveal is static and needs no view.
    if (view)
        view->GetLotteryResult(reply.results, reply.itemList);
    else
        LuckyWheelView::Reveal(reply.itemList);
}

void ActivityProxy::LotteryRecordRspd(const GC_Activity_LotteryRecord_Rspd& reply) {
    PATCHABLE(ActivityProxy::LotteryRecordRspd, reply);
    if (reply.errorCode != 0) return;
    data.serverRecordList = reply.serverRecordList;
    data.userRecordList = reply.userRecordList;
    if (LuckyRecordView* view = uiWindowManager::inst().Showing<LuckyRecordView>()) view->RefreshUI();
}

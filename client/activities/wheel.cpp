// The lucky wheel: two of them, of which the one asked for last is known.
#include "client/activities/activity_proxy.h"

void ActivityProxy::ListenForWheel() {}

void ActivityProxy::SetLotteryFreeCount() {}

void ActivityProxy::GetLotteryData(ELotteryType type) {
    PATCHABLE(ActivityProxy::GetLotteryData, type);
    CG_Activity_LotteryData_Rqst request;
    request.lotteryType = type;
    request.Send(0);
}

void ActivityProxy::GetLotteryRefresh(ELotteryType type) {
    PATCHABLE(ActivityProxy::GetLotteryRefresh, type);
    CG_Activity_LotteryRefresh_Rqst request;
    request.lotteryType = type;
    request.Send(1);
}

void ActivityProxy::GetLotteryBuyItem(ELotteryType type, int count) {
    PATCHABLE(ActivityProxy::GetLotteryBuyItem, type, count);
    CG_Activity_LotteryBuyItem_Rqst request;
    request.lotteryType = type;
    request.buyCount = count;
    request.Send(0);
}

void ActivityProxy::QuickGetLotteryBuyItem(ELotteryType type, int count) {
    PATCHABLE(ActivityProxy::QuickGetLotteryBuyItem, type, count);
    isQuickBuyLottery = true;
    GetLotteryBuyItem(type, count);
}

void ActivityProxy::GetLotteryDraw(ELotteryType type, int times) {
    PATCHABLE(ActivityProxy::GetLotteryDraw, type, times);
    CG_Activity_LotteryDraw_Rqst request;
    request.lotteryType = type;
    request.times = times;
    request.Send(0);
}

void ActivityProxy::GetLotteryRecord() {
    PATCHABLE(ActivityProxy::GetLotteryRecord);
    CG_Activity_LotteryRecord_Rqst().Send(0);
}

#include "client/ui/msg_box_controller.h"

#include <algorithm>
#include <cmath>

#include "client/config/string_config.h"
#include "client/config/world_par_config.h"
#include "client/player/game_data_porx.h"
#include "client/shop/shop_sys.h"
#include "client/ui/check_msg_box_view.h"
#include "client/ui/msg_box_view.h"
#include "client/ui/ui_hepler.h"
#include "client/ui/ui_window_manager.h"
#include "engine/base/format.h"

void MsgBoxController::ShowMsgBox(MsgBoxContent content) {
    box = std::move(content);
    isNetWorkErrTips = false;
    if (MsgBoxView* view = uiWindowManager::inst().Showing<MsgBoxView>())
        view->RefreshView();
    else
        uiWindowManager::inst().ShowWindow<MsgBoxView>();
}

void MsgBoxController::ShowCheckMsgBox(MsgBoxContent content) {
    box = std::move(content);
    isNetWorkErrTips = false;
    if (CheckMsgBoxView* view = uiWindowManager::inst().Showing<CheckMsgBoxView>())
        view->RefreshView();
    else
        uiWindowManager::inst().ShowWindow<CheckMsgBoxView>();
}

void MsgBoxController::ShowGemBuyCoinTips(EGemBuyCoin type, int coinCount, std::function<void()> callBack) {
    // Rates come with the server's tables; until then nothing can be offered.
    const int rate = WorldParconfigManager::Instance().GetValue(10043);
    if (rate <= 0) return;
    const gameData& player = gameDataPorx::inst()._data;
    const int gems =
        static_cast<int>(std::ceil(static_cast<float>(coinCount - player.coin) / static_cast<float>(rate)));
    if (player.gems < gems) return ShopSys::inst().ShopSkipToView(E_ShopOrderType::GOLD, E_ShopSkipFrom::NONE);
    MsgBoxContent content;
    content.title = UIHepler::GetString(95021);
    content.content = engine::format(UIHepler::GetString(95022), gems, gems * rate);
    content.btnText = UIHepler::GetString(92004);
    content.okBtnClick = [=] { ShopSys::inst().GemByCoin(type, gems, callBack); };
    content.allCancel = true;
    ShowMsgBox(std::move(content));
}

void MsgBoxController::ShowGemBuyRuneTips(int red, int yellow, int blue, int green, std::function<void()> callBack,
                                          std::function<void()> hideCallBack) {
    const int rate = WorldParconfigManager::Instance().GetValue(30001);
    if (rate <= 0) return;
    const gameData& player = gameDataPorx::inst()._data;
    red = std::max(0, red - player.runeData.spriteRed);
    yellow = std::max(0, yellow - player.runeData.spriteYellow);
    blue = std::max(0, blue - player.runeData.spriteBlue);
    green = std::max(0, green - player.runeData.spriteGreen);
    const int missing = red + yellow + blue + green, cost = rate * missing;
    const bool affordable = cost <= player.gems;
    MsgBoxContent content;
    content.title = UIHepler::GetString(95023);
    content.content = engine::format(UIHepler::GetString(affordable ? 95024 : 95025), cost, missing);
    content.btnText = UIHepler::GetString(92004);
    if (affordable)
        content.okBtnClick = [=] { ShopSys::inst().GemByRune(red, green, blue, yellow, callBack); };
    else
        content.okBtnClick = [=] {
            if (hideCallBack) hideCallBack();
            ShopSys::inst().ShopSkipToView(E_ShopOrderType::GEMS, E_ShopSkipFrom::NONE);
        };
    content.allCancel = true;
    ShowMsgBox(std::move(content));
}

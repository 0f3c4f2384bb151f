/*
 * Offers the modes for a battle with one friend, and shows the result after it. Each mode leads to
 * Invite(), which sends a request for the friend given to SetFriendData() and leaves the window
 * open. FriendSys closes it once the request has succeeded or an invitation turns out to be open.
 * The result window reads the outcome from PvpDataProxy when it is shown, and its closing leads
 * out of the battle.
 */
#include "client/social/friendly_battle_views.h"

#include <vector>

#include "client/activities/activity_proxy.h"
#include "client/activities/activity_sys.h"
#include "client/battle/board/game_play_controller.h"
#include "client/config/event_config.h"
#include "client/fight/pvp_data_proxy.h"
#include "client/lobby/battle_main_sys.h"
#include "client/ui/ui_hepler.h"
#include "client/ui/ui_vfx_datas.h"
#include "client/ui/ui_window_manager.h"
#include "engine/base/format.h"
#include "ui_packages/FriendUI/UI_FirendlyBattleContent.h"
#include "ui_packages/FriendUI/UI_specialModeCom.h"

REGISTER_WINDOW(FriendlyBattleView, Layer::Result);
REGISTER_WINDOW(FriendlyBattleOverView, Layer::Consent);

void FriendlyBattleView::OnInit() {
    CloseBy({mContentPane()->m_closeBtn, mContentPane()->m_cover});
    mContentPane()->m_contentList->m_battle_1v1->onClick.set({this, &FriendlyBattleView::OnBattle1V1Click});
}

void FriendlyBattleView::OnShown() {
    RefreshView();
}

void FriendlyBattleView::SetFriendData(const FriendData& data) {
    PATCHABLE(FriendlyBattleView::SetFriendData, data);
    // Nothing has to be drawn again, because the friend isn't shown here and only Invite() reads
    // the uid.
    _friendData = data;
}

int FriendlyBattleView::GetActivityChallengeRemainTime(EMatchType type) const {
    PATCHABLE(FriendlyBattleView::GetActivityChallengeRemainTime, type);
    const auto& modes = ActivityProxy::inst().challengeActivityData.newChallengeDatas;
    const auto mode = modes.find(type);
    // A mode without challenge data has no time left, and RefreshView() formats the 0 like any
    // other time.
    return mode == modes.end() ? 0 : mode->second.remainTime;
}

void FriendlyBattleView::RefreshView() {
    PATCHABLE(FriendlyBattleView::RefreshView);
    FriendUI::UI_FirendlyBattleContent& content = *mContentPane()->m_contentList;
    content.m_baseLineCom->m_modeCtrl.show(false);
    content.m_specialLineCom->m_modeCtrl.show(true);
    // The rows follow the order of matchMap. A tap hands over the mode itself and not its
    // position, so leaving out closed modes can't shift the choice.
    std::vector<EMatchType> openModes;
    for (const auto& [type, order] : ActivitySys::inst().matchMap)
        if (ActivitySys::inst().CheckShowChallengeType(order)) openModes.push_back(type);
    content.m_specialModeList->show<FriendUI::UI_specialModeCom>(
        openModes,
        [this](FriendUI::UI_specialModeCom& cell, EMatchType type) {
            const EventsBannerConfig* row =
                EventsBannerConfigManager::Instance().GetConfigByType(static_cast<int>(type));
            if (!row) return;
            cell.m_name->setText(UIHepler::GetString(row->name));
            cell.m_banner->setUrl("ui://common/" + row->resource);
            cell.m_icon->setUrl("ui://common/" + row->icon);
            const std::string left = UIHepler::GetTimeStr(GetActivityChallengeRemainTime(type), 2);
            cell.m_remainTimeTxt->setVar("remain", left)->applyVars();
        },
        [this](EMatchType type) { Invite(type); });
    // Comes after show(), because the height depends on the number of rows, and before the bounds
    // are updated, because they depend on the height.
    content.m_specialModeList->resizeToFit();
    content.m_n27->ensureBounds();
}

void FriendlyBattleView::OnBattle1V1Click() {
    PATCHABLE(FriendlyBattleView::OnBattle1V1Click);
    // The ordinary battle has its own button and doesn't depend on which special modes are open.
    Invite(EMatchType::Fight);
}

void FriendlyBattleView::Invite(EMatchType type) {
    PATCHABLE(FriendlyBattleView::Invite, type);
    FriendProxy::inst().FriendFightRequestRqst(_friendData.uid, type);
}

// ---- The result

void FriendlyBattleOverView::OnInit() {
    CloseBy({mContentPane()->m_okBtn});
    constexpr float aroundThePanel = 280;
    UIVfxDatas::PlaceOnce(mContentPane()->m_winVfx, "ui_ray_v", aroundThePanel);
}

void FriendlyBattleOverView::OnShown() {
    // The battle has ended, so a GiveUpView that is still open must not remain beside the result.
    uiWindowManager::inst().ForceClose("GiveUpView");
    GamePlayController::isInBattle = false;
    const bool isWin = PvpDataProxy::inst().isWin;
    // Both are set after a defeat too; otherwise a window that is shown again could keep the look
    // of an earlier win.
    mContentPane()->m_winCtrl.show(isWin);
    mContentPane()->m_content->m_winCtrl.show(isWin);
    if (isWin) mContentPane()->m_born->play();
}

void FriendlyBattleOverView::OnHide() {
    // Left out while all windows are being hidden together, because then the player hasn't closed
    // the result.
    if (!uiWindowManager::inst().isHideAllWindow) BattleMainSys::inst().CloseGameOver(true, false);
}

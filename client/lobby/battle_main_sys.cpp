#include "client/lobby/battle_main_sys.h"

#include "client/account/bind_views.h"
#include "client/account/setting_view.h"
#include "client/config/item_config.h"
#include "client/config/text_id.h"
#include "client/core/event_ctrl.h"
#include "client/core/game_event_type.h"
#include "client/lobby/battle_main_proxy.h"
#include "client/lobby/main_view.h"
#include "client/lobby/quiet_page_view.h"
#include "client/ui/float_tips_controller.h"
#include "client/ui/ui_window_manager.h"
#include "client/ui/wait_views.h"
#include "common/messages/account.h"
#include "common/messages/lobby.h"

static const TextId notPossible = 11022, newLook = 15001, giftIsComing = 11013, unknownCode = 11010, usedCode = 11011,
                    expiredCode = 11012;

void BattleMainSys::OnEnter() {
    PATCHABLE(BattleMainSys::OnEnter);
    m_listening.to(this, &BattleMainSys::UserDataChangeRspd);
    m_listening.to(this, &BattleMainSys::UserBindingRspd);
    m_listening.to(this, &BattleMainSys::UserChangeNameRspd);
    m_listening.to(this, &BattleMainSys::SetHeadRspd);
    m_listening.to(this, &BattleMainSys::CodeRewardRspd);
    m_listening.to(GameEventType::SHOW_WAITLOADING_EVENT, this, &BattleMainSys::ShowWaitLoadingView);
}

void BattleMainSys::ShowBattleMianView() {
    PATCHABLE(BattleMainSys::ShowBattleMianView);
    uiWindowManager& windows = uiWindowManager::inst();
    if (windows.GetWindow("BattleMainView")) {
        windows.ShowWindow("BattleMainView");
    } else if (QuietPageView* page = windows.ShowWindow<QuietPageView>()) {
        page->SetTab(static_cast<int>(MainUIType::FightUI));
    }
}

void BattleMainSys::ShowGetAsset() {
    PATCHABLE(BattleMainSys::ShowGetAsset);
    MainView* frame = uiWindowManager::inst().Showing<MainView>();
    if (!frame) return;
    auto& gains = BattleMainProxy::inst().changeDataDict;
    if (const auto gold = gains.extract(EUserDataChangeType::Coin))
        frame->GoldChange(gold.mapped().oldValue, gold.mapped().newValue);
    if (const auto gems = gains.extract(EUserDataChangeType::Gem))
        frame->GemChange(gems.mapped().oldValue, gems.mapped().newValue);
}

void BattleMainSys::UserDataChangeRspd(const GC_User_DataChange_Rspd& reply) {
    PATCHABLE(BattleMainSys::UserDataChangeRspd, reply);
    ShowGetAsset();
}

void BattleMainSys::ShowSettingView() {
    PATCHABLE(BattleMainSys::ShowSettingView);
    uiWindowManager::inst().ShowWindow<SettingView>();
}

void BattleMainSys::OpenChangeName() {
    PATCHABLE(BattleMainSys::OpenChangeName);
    if (!uiWindowManager::inst().IsAlreadyShowed<SettingView>())
        uiWindowManager::inst().ShowWindow<SettingView>(Layer::Rename);
    if (SettingView* view = uiWindowManager::inst().Showing<SettingView>()) view->OpenChangeNameUI();
}

void BattleMainSys::ShowBindView() {
    PATCHABLE(BattleMainSys::ShowBindView);
    uiWindowManager::inst().ShowWindow<BindAccountView>();
}

void BattleMainSys::ShowBindTipsView() {
    PATCHABLE(BattleMainSys::ShowBindTipsView);
    uiWindowManager::inst().ShowWindow<BindeTipsView>();
}

void BattleMainSys::ShowWaitLoadingView() {
    PATCHABLE(BattleMainSys::ShowWaitLoadingView);
    if (!uiWindowManager::inst().IsAlreadyShowed<WaitLoadingView>())
        uiWindowManager::inst().ShowWindow<WaitLoadingView>();
}

void BattleMainSys::UserChangeName(const std::string& newName) {
    PATCHABLE(BattleMainSys::UserChangeName, newName);
    CG_User_ChangeName_Rqst request;
    request.nickName = newName;
    request.Send(0);
}

void BattleMainSys::ChangeHead(int headId, int headFrame) {
    PATCHABLE(BattleMainSys::ChangeHead, headId, headFrame);
    CG_User_SetHead_Rqst request;
    request.head = headId;
    request.headFrame = headFrame;
    request.Send(0);
}

void BattleMainSys::BuyHead(int headId) {
    PATCHABLE(BattleMainSys::BuyHead, headId);
    const HeadPortraitConfig* row = HeadPortraitConfigManager::Instance().GetConfig(headId);
    CG_User_UnlockHead_Rqst request;
    if (row && row->is_frame == 0) request.head = headId;
    if (row && row->is_frame == 1) request.headFrame = headId;
    request.Send(1);
}

void BattleMainSys::CodeRewardRqst(const std::string& code) {
    PATCHABLE(BattleMainSys::CodeRewardRqst, code);
    CG_ActiveCode_Reward_Rqst request;
    request.activeCode = code;
    request.Send(0);
}

void BattleMainSys::UserBindingRspd(const GC_User_Binding_Rspd& reply) {
    PATCHABLE(BattleMainSys::UserBindingRspd, reply);
    if (reply.errorCode == 0 && reply.bindingType != 0) uiWindowManager::inst().HideWindow<BindAccountView>();
}

// What the server says about a refusal, or that it refused.
void BattleMainSys::ShowRefusal(const std::string& message) {
    PATCHABLE(BattleMainSys::ShowRefusal, message);
    FloatTipsController::inst().ShowTips(message.empty() ? std::string(notPossible) : message);
}

void BattleMainSys::UserChangeNameRspd(const GC_User_ChangeName_Rspd& reply) {
    PATCHABLE(BattleMainSys::UserChangeNameRspd, reply);
    if (reply.errorCode != 0) return ShowRefusal(reply.message);
    uiWindowManager::inst().HideWindow<SettingView>();
}

void BattleMainSys::SetHeadRspd(const GC_User_SetHead_Rspd& reply) {
    PATCHABLE(BattleMainSys::SetHeadRspd, reply);
    if (reply.errorCode != 0) return ShowRefusal(reply.message);
    FloatTipsController::inst().ShowTips(newLook);
    uiWindowManager::inst().HideWindow("HeadView");
}

void BattleMainSys::CodeRewardRspd(const GC_ActiveCode_Reward_Rspd& reply) {
    PATCHABLE(BattleMainSys::CodeRewardRspd, reply);
    if (reply.errorCode == 0) {
        FloatTipsController::inst().ShowTips(giftIsComing);
        uiWindowManager::inst().HideWindow<SettingView>();
        return;
    }
    switch (static_cast<EGiftCodeError>(reply.errorCode)) {
        case EGiftCodeError::Unknown:
            FloatTipsController::inst().ShowTips(unknownCode);
            break;
        case EGiftCodeError::Used:
            FloatTipsController::inst().ShowTips(usedCode);
            break;
        case EGiftCodeError::Expired:
            FloatTipsController::inst().ShowTips(expiredCode);
            break;
        default:
            ShowRefusal(reply.message);
    }
}

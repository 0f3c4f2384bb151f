/*
 * Runs the lobby's own part of the client: opens its windows, sends the player's small requests
 * and handles their replies. OnEnter subscribes the handlers, and a successful reply usually leads
 * to RefreshUser, a tip or the closing of the window that asked. Gains of gold, gems and runes
 * take another path: they wait in BattleMainProxy's changeDataDict until ShowGetAsset or
 * ShowGetRune finds the right window showing, and are then taken out and animated. Windows opened
 * here get no arguments, so a choice such as the chest's position is stored first.
 */
#include "client/lobby/battle_main_sys.h"

#include <algorithm>

#include "client/account/bind_views.h"
#include "client/account/setting_view.h"
#include "client/config/item_config.h"
#include "client/config/text_id.h"
#include "client/core/event_ctrl.h"
#include "client/core/game_event_type.h"
#include "client/fight/pvp_data_proxy.h"
#include "client/fight_ui/lack_of_power_view.h"
#include "client/guide/guide_sys.h"
#include "client/heroes/hero_up_tips_view.h"
#include "client/lobby/battle_main_proxy.h"
#include "client/lobby/battle_main_view.h"
#include "client/lobby/chest_info_view.h"
#include "client/lobby/head_view.h"
#include "client/lobby/main_view.h"
#include "client/lobby/rune_box_views.h"
#include "client/net/net_manager.h"
#include "client/player/game_data_porx.h"
#include "client/rewards/open_box_proxy.h"
#include "client/shop/shop_proxy.h"
#include "client/ui/float_tips_controller.h"
#include "client/ui/ui_window_manager.h"
#include "client/ui/wait_views.h"
#include "common/messages/account.h"
#include "common/messages/lobby.h"
#include "common/messages/player.h"

// The first text confirms a new portrait or frame in SetHeadRspd. The others report in
// CodeRewardRspd what became of a gift code.
static const TextId lookChanged = 15001, codeAccepted = 11013, unknownCode = 11010, usedCode = 11011,
                    expiredCode = 11012;

// The first five subscriptions name no event: the handler's parameter type is all that tells which
// reply it gets, so changing that type changes what it listens to. ShowWaitLoadingView takes no
// reply and therefore names its event.
void BattleMainSys::OnEnter() {
    PATCHABLE(BattleMainSys::OnEnter);
    m_listening.to(this, &BattleMainSys::UserDataChangeRspd);
    m_listening.to(this, &BattleMainSys::UserBindingRspd);
    m_listening.to(this, &BattleMainSys::UserChangeNameRspd);
    m_listening.to(this, &BattleMainSys::SetHeadRspd);
    m_listening.to(this, &BattleMainSys::CodeRewardRspd);
    m_listening.to(GameEventType::SHOW_WAITLOADING_EVENT, this, &BattleMainSys::ShowWaitLoadingView);
    ListenForLobby();
    ListenForRankings();
    ListenForPass();
    ListenForChallenges();
}

void BattleMainSys::ShowBattleMianView() {
    PATCHABLE(BattleMainSys::ShowBattleMianView);
    MainView::Open(E_MainViewRelevanceView::BATTLE_MAIN);
}

// Returns how much a currency has grown since its last animation, and counts that as shown. Leaves out what lies in
// chests whose contents the player hasn't seen yet.
static ChangeData takeUnseenGain(EUserDataChangeType type, E_CurrencyType currency) {
    // Example: gold went from 100 to 150, and 30 of it lies in an unseen chest. This returns 100
    // to 120 and keeps an entry from 120 to 150. Once the chest has been seen, the next call
    // returns 120 to 150 and removes the entry.
    auto& gains = BattleMainProxy::inst().battleMainData.changeDataDict;
    const auto gain = gains.find(type);
    if (gain == gains.end()) return {};
    ChangeData seen = gain->second;
    const int unseen = OpenBoxProxy::inst().Unseen(ShopProxy::ItemOf(currency));
    // Without the lower bound, a large unseen amount would make the counter run backwards: from
    // 100 to 150 with 80 unseen would give 70. With it the result is 100 to 100, so nothing grows
    // yet.
    seen.newValue = std::max(seen.newValue - unseen, seen.oldValue);
    gain->second.oldValue = seen.newValue;
    // While something is unseen the entry must stay, because it holds the rest of the gain for a
    // later call.
    if (unseen == 0) gains.erase(gain);
    return seen;
}

void BattleMainSys::ShowGetAsset() {
    PATCHABLE(BattleMainSys::ShowGetAsset);
    uiWindowManager& windows = uiWindowManager::inst();
    // Returning before anything is taken leaves the gains in changeDataDict, so they can still be
    // animated by a later call. The same holds when MainView isn't showing.
    for (const char* coveringWindow : {"OpenBoxView", "GameOverView", "RankInfoView"})
        if (windows.IsAlreadyShowed(coveringWindow)) return;
    if (MainView* frame = windows.Showing<MainView>()) {
        const ChangeData gold = takeUnseenGain(EUserDataChangeType::Coin, E_CurrencyType::GOLD);
        const ChangeData gems = takeUnseenGain(EUserDataChangeType::Gem, E_CurrencyType::GEMS);
        frame->GoldChange(gold.oldValue, gold.newValue);
        frame->GemChange(gems.oldValue, gems.newValue);
    }
    ShowGetRune();
}

// Also called directly when the fight page opens, so it checks for covering windows itself and
// doesn't rely on ShowGetAsset. All checks come before the first extract(), since an extracted
// gain can't be shown again.
void BattleMainSys::ShowGetRune() {
    PATCHABLE(BattleMainSys::ShowGetRune);
    uiWindowManager& windows = uiWindowManager::inst();
    BattleMainView* page = windows.Showing<BattleMainView>();
    if (!page || windows.IsAlreadyShowed("RankInfoView") || windows.IsAlreadyShowed("GameOverView")) return;
    // Returns 1 if the player has gained runes of this colour, however many: a single one flies.
    const auto gained = [](EUserDataChangeType rune) {
        // extract() removes the entry as it reads it, so each gain flies once. A gain of 5 gives
        // 1, and a colour without an entry gives 0.
        const auto gain = BattleMainProxy::inst().battleMainData.changeDataDict.extract(rune);
        return gain ? std::min(gain.mapped().changeValue, 1) : 0;
    };
    const int green = gained(EUserDataChangeType::SpriteGreen), red = gained(EUserDataChangeType::SpriteRed);
    const int blue = gained(EUserDataChangeType::SpriteBlue), yellow = gained(EUserDataChangeType::SpriteYellow);
    page->PlayGetRuneAni(green, red, blue, yellow);
}

// The reply's own fields aren't read here. The amounts to animate come from changeDataDict.
void BattleMainSys::UserDataChangeRspd(const GC_User_DataChange_Rspd& reply) {
    PATCHABLE(BattleMainSys::UserDataChangeRspd, reply);
    RefreshUser();
    ShowGetAsset();
}

void BattleMainSys::ShowSettingView() {
    PATCHABLE(BattleMainSys::ShowSettingView);
    uiWindowManager::inst().ShowWindow<SettingView>();
}

// Uses its own layer instead of the default one of ShowSettingView. The page for the name is
// selected only if ShowWindow returns a view. The guide also calls this, through
// BattleMainView::CrossMovie.
void BattleMainSys::OpenChangeName() {
    PATCHABLE(BattleMainSys::OpenChangeName);
    if (SettingView* view = uiWindowManager::inst().ShowWindow<SettingView>(Layer::Rename)) view->OpenChangeNameUI();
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
    uiWindowManager::inst().ShowWindow<WaitLoadingView>();
}

void BattleMainSys::ShowHeadView() {
    PATCHABLE(BattleMainSys::ShowHeadView);
    uiWindowManager::inst().ShowWindow<HeadView>();
}

void BattleMainSys::ShowBattleInfoView(int chestPos) {
    PATCHABLE(BattleMainSys::ShowBattleInfoView, chestPos);
    // Must be set before the window opens, as ShowWindow isn't told which chest was chosen.
    BattleMainProxy::inst().currentSelectChestPosition = chestPos;
    uiWindowManager::inst().ShowWindow<ChestInfoView>();
}

void BattleMainSys::ShowRuneBoxView() {
    PATCHABLE(BattleMainSys::ShowRuneBoxView);
    uiWindowManager::inst().ShowWindow<RuneBoxView>();
}

void BattleMainSys::ShowRuneBoxTipeView(E_RuneBoxTipsType type) {
    PATCHABLE(BattleMainSys::ShowRuneBoxTipeView, type);
    // Set before the window opens, for the same reason as the chest's position above: the type
    // says what the player is asked to confirm.
    currType = type;
    uiWindowManager::inst().ShowWindow<RuneBoxTipsView>();
}

void BattleMainSys::ShowHeroUpgradeTips() {
    PATCHABLE(BattleMainSys::ShowHeroUpgradeTips);
    // Don't remind players of level-ups before their first fight against a rival, or during the first tutorial fights.
    const bool isFirstFight = gameDataPorx::inst()._data.cup < 1 && PvpDataProxy::inst().fightId < 1;
    // Either way the player's tap on the battle button has an effect: without the reminder, the
    // search for a rival starts at once. A player with 0 cups who has a fightId of 3 no longer
    // counts as new, and gets the reminder if the guide is in the lobby.
    if (isFirstFight || !GuideSys::inst().isInLobby()) return ShowBattleMatchingView();
    uiWindowManager::inst().ShowWindow<HeroUpTipsView>();
}

void BattleMainSys::ShowLackOfPowerView() {
    PATCHABLE(BattleMainSys::ShowLackOfPowerView);
    uiWindowManager::inst().ShowWindow<LackOfPowerView>();
}

// ---- Requests

void BattleMainSys::GetBattleChestInfo(int interval) {
    PATCHABLE(BattleMainSys::GetBattleChestInfo, interval);
    // The interval goes to Send(), which holds back a request that follows the last one too soon.
    // The other requests here pass 0, so they have no minimum gap.
    CG_Chest_Info_Rqst().Send(interval);
}

void BattleMainSys::UnlockBattleChest(int index) {
    PATCHABLE(BattleMainSys::UnlockBattleChest, index);
    CG_Chest_Unlock_Rqst{.chestIdx = index}.Send(0);
}

void BattleMainSys::UserChangeName(const std::string& newName) {
    PATCHABLE(BattleMainSys::UserChangeName, newName);
    // Only the first new name is free. Until its reply arrives, the window doesn't show that the next one costs gems.
    if (gameDataPorx::inst()._data.canFreeName && NetManager::inst().MustWaitFor(CG_User_ChangeName_Rqst::wCmd)) return;
    CG_User_ChangeName_Rqst{.nickName = newName}.Send(0);
}

void BattleMainSys::ChangeHead(int headId, int headFrame) {
    PATCHABLE(BattleMainSys::ChangeHead, headId, headFrame);
    CG_User_SetHead_Rqst{.head = headId, .headFrame = headFrame}.Send(0);
}

void BattleMainSys::BuyHead(int headId) {
    PATCHABLE(BattleMainSys::BuyHead, headId);
    // Portraits and frames share one config table and one id range, so is_frame decides which
    // field of the request carries the id. The other field keeps its default.
    const HeadPortraitConfig* row = HeadPortraitConfigManager::Instance().GetConfig(headId);
    CG_User_UnlockHead_Rqst request;
    if (row && row->is_frame == 0) request.head = headId;
    if (row && row->is_frame == 1) request.headFrame = headId;
    request.Send(0);
}

void BattleMainSys::CodeRewardRqst(const std::string& code) {
    PATCHABLE(BattleMainSys::CodeRewardRqst, code);
    CG_ActiveCode_Reward_Rqst{.activeCode = code}.Send(0);
}

void BattleMainSys::UserBindingRspd(const GC_User_Binding_Rspd& reply) {
    PATCHABLE(BattleMainSys::UserBindingRspd, reply);
    if (reply.errorCode != 0) return;
    // A reply with type None leaves the window open, but the player's data is refreshed all the
    // same.
    if (reply.bindingType != ELoginType::None) uiWindowManager::inst().HideWindow<BindAccountView>();
    RefreshUser();
}

// Passes on the text that was sent, not the one now in the input field, which the player may have
// edited since. Does nothing if the settings are already closed.
static void closeSettingsAfter(const std::string& sentText) {
    if (SettingView* settings = uiWindowManager::inst().Showing<SettingView>()) settings->CloseAfter(sentText);
}

void BattleMainSys::UserChangeNameRspd(const GC_User_ChangeName_Rspd& reply) {
    PATCHABLE(BattleMainSys::UserChangeNameRspd, reply);
    if (reply.errorCode != 0) return;
    RefreshUser();
    const auto asked = NetManager::inst().AnsweredRequest<CG_User_ChangeName_Rqst>();
    // The reply is matched with its request to get the name that was sent. If no request is found,
    // the settings stay open.
    if (asked) closeSettingsAfter(asked->nickName);
}

void BattleMainSys::SetHeadRspd(const GC_User_SetHead_Rspd& reply) {
    PATCHABLE(BattleMainSys::SetHeadRspd, reply);
    if (reply.errorCode != 0) return;
    RefreshUser();
    FloatTipsController::inst().ShowTips(lookChanged);
    uiWindowManager::inst().HideWindow("HeadView");
}

void BattleMainSys::CodeRewardRspd(const GC_ActiveCode_Reward_Rspd& reply) {
    PATCHABLE(BattleMainSys::CodeRewardRspd, reply);
    if (reply.errorCode == 0) {
        FloatTipsController::inst().ShowTips(codeAccepted);
        const auto asked = NetManager::inst().AnsweredRequest<CG_ActiveCode_Reward_Rqst>();
        if (asked) closeSettingsAfter(asked->activeCode);
        return;
    }
    // Reached only after a failure. An error other than these three shows no tip here, and in all
    // cases of failure the settings stay open, so the player can correct the code.
    switch (reply.error<EGiftCodeError>()) {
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
            break;
    }
}

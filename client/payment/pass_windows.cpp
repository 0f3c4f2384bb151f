// Opens the windows of the season pass and of the hero upgrades, and handles the replies about the season pass.
#include "client/config/item_config.h"
#include "client/config/text_id.h"
#include "client/lobby/battle_main_proxy.h"
#include "client/lobby/battle_main_sys.h"
#include "client/payment/hero_flash_upgrade_view.h"
#include "client/payment/maze_pass_view.h"
#include "client/payment/offer_window.h"
#include "client/shop/shop_sys.h"
#include "client/ui/float_tips_controller.h"
#include "client/ui/ui_window_manager.h"
#include "engine/scene/routine.h"

// Payment replies also reach ActivitySys and ShopProxy, so PayBalanceRspd() here must leave other
// shop types alone.
void BattleMainSys::ListenForPass() {
    PATCHABLE(BattleMainSys::ListenForPass);
    m_listening.to(this, &BattleMainSys::MazeDataRspd);
    m_listening.to(this, &BattleMainSys::SeasonUnlockRspd);
    m_listening.to(this, &BattleMainSys::SeasonRewardRspd);
    m_listening.to(this, &BattleMainSys::PayBalanceRspd);
}

void BattleMainSys::ShowMazePassView(E_OrderFrom from) {
    PATCHABLE(BattleMainSys::ShowMazePassView, from);
    // If the window doesn't open, the origin is dropped.
    if (MazePassView* view = uiWindowManager::inst().ShowWindow<MazePassView>()) view->orderFrom = from;
}

void BattleMainSys::ShowHeroFlashUpgrad(E_HeroQulity quality) {
    PATCHABLE(BattleMainSys::ShowHeroFlashUpgrad, quality);
    if (HeroFlashUpgradeView* view = uiWindowManager::inst().ShowWindow<HeroFlashUpgradeView>()) view->SetInfo(quality);
}

// ---- Replies, which the model has already stored

static bool isNoChestOpening() {
    return !uiWindowManager::inst().IsAlreadyShowed("OpenBoxView");
}

// Runs the effect once the window of an opened chest has closed, if the season pass is open.
static engine::Routine playInSeasonPass(std::function<void(MazePassView&)> effect) {
    // Another handler of the same reply may open the chest's window after this routine starts.
    // Without this frame, the check below could pass too early and the effect would play behind
    // the chest.
    co_await engine::NextFrame();
    co_await engine::Until(&isNoChestOpening);
    // Looks the window up only now, because the player may have closed it during the wait. A
    // pointer taken earlier could be stale.
    if (MazePassView* view = uiWindowManager::inst().Showing<MazePassView>()) effect(*view);
}

void BattleMainSys::MazeDataRspd(const GC_Season_Data_Rspd& reply) {
    PATCHABLE(BattleMainSys::MazeDataRspd, reply);
    if (MazePassView* view = uiWindowManager::inst().Showing<MazePassView>()) view->Refresh();
}

// After an error, reload the pass, because the window may show old data.
void BattleMainSys::SeasonUnlockRspd(const GC_Season_Unlock_Rspd& reply) {
    PATCHABLE(BattleMainSys::SeasonUnlockRspd, reply);
    if (reply.errorCode != 0) BattleMainProxy::inst().SeasonInfoRqst();
}

void BattleMainSys::SeasonRewardRspd(const GC_Season_Reward_Rspd& reply) {
    PATCHABLE(BattleMainSys::SeasonRewardRspd, reply);
    // No tip and no effect after an error, since nothing was collected.
    if (reply.errorCode != 0) return BattleMainProxy::inst().SeasonInfoRqst();
    static const TextId collected = 60012;
    // A reward with a chest gets the chest's window instead of this tip.
    if (reply.chestId == 0) FloatTipsController::inst().ShowTips(collected);
    // The tier is read when the effect runs, not when the reply arrives. Leaving -1 behind keeps a
    // later effect from playing the same tier again. If the pass has been closed meanwhile,
    // rewardTier stays untouched.
    engine::startRoutine(playInSeasonPass(
        [](MazePassView& view) { view.PlayVFX(std::exchange(BattleMainProxy::inst().rewardTier, -1)); }));
}

void BattleMainSys::PayBalanceRspd(const GC_Pay_Balance_Rspd& reply) {
    PATCHABLE(BattleMainSys::PayBalanceRspd, reply);
    const ShopConfig* row = ShopConfigManager::Instance().GetConfig(reply.shopId);
    if (reply.errorCode != 0 || !row || row->shop_type != static_cast<int>(E_ShopType::MAZE_PASS)) return;
    // Comes before the check for a fight, so the info window closes in either case.
    ShopSys::inst().HideMazePassInfoView();
    if (!MayOpenAfterPayment()) return;
    // The pass must be opened before the routine starts, because playInSeasonPass() drops the
    // effect if it finds no open pass after its wait.
    ShowMazePassView(E_OrderFrom::NONE);
    engine::startRoutine(playInSeasonPass([](MazePassView& view) { view.ActivatePass(); }));
}

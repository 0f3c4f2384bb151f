/*
 * Remembers a level-up until the lobby can celebrate it, and times the badge for the shop's
 * rewards. The server's message only sets m_levelWaits; Celebrate, called every second, opens the
 * level window once BattleMainSys allows it. Several level-ups during the wait therefore lead to
 * one celebration.
 */
#include "client/lobby/base_home_sys.h"

#include "client/core/event_ctrl.h"
#include "client/core/game_event_type.h"
#include "client/core/music_manager.h"
#include "client/guide/guide_step.h"
#include "client/guide/guide_sys.h"
#include "client/guild/base_data_porx.h"
#include "client/lobby/base_level_views.h"
#include "client/lobby/battle_main_sys.h"
#include "client/lobby/main_view.h"
#include "client/ui/ui_window_manager.h"
#include "common/enums.h"
#include "common/messages/player.h"

void BaseHomeSys::OnEnter() {
    m_listening.to(this, &BaseHomeSys::UserDataChangeRspd);
    m_listening.to(GameEventType::TIME_KEEPING_SECOND_EVENT, this, &BaseHomeSys::Celebrate);
    m_listening.to(GameEventType::EVENT_MYSTERYGETREWARD, this, &BaseHomeSys::AwaitShopReward);
}

void BaseHomeSys::Forget() {
    m_levelWaits = false;
    m_shopReward.stop();
}

void BaseHomeSys::ShowBaseHomeView() {
    GuideSys& guide = GuideSys::inst();
    // In the lobby, a player who isn't past this step of the tutorial gets the step instead of the
    // window.
    if (guide.isInLobby() && !guide.isPast(GuideStep::firstLevel)) return guide.OfferStep();
    uiWindowManager::inst().ShowWindow<BaseBaseCarView>();
}

void BaseHomeSys::UserDataChangeRspd(const GC_User_DataChange_Rspd& reply) {
    if (reply.errorCode == 0 && reply.dataType == EUserDataChangeType::Level && reply.newValue > reply.oldValue)
        m_levelWaits = true;
}

// Shows the guild tab's badge when something bought in the gold mine's shop is ready. Only scripts open this shop. If
// several items aren't ready yet, only the last one counts.
void BaseHomeSys::AwaitShopReward() {
    for (const BaseShopItem& item : BaseDataPorx::inst().baseData.baseShop.itemList) {
        if (item.buyStatus != 1 || item.rewardTime <= 0) continue;
        // Only one handle is kept, and Forget couldn't stop a timer whose handle had been
        // overwritten.
        m_shopReward.stop();
        m_shopReward = engine::runAfter(item.rewardTime, [] {
            EventCtrl::inst().TriggerEvent(GameEventType::EVENT_SHOWRED, MainUIType::Guild, true, 3);
        });
    }
}

void BaseHomeSys::Celebrate() {
    if (!m_levelWaits || !BattleMainSys::inst().MayCelebrate()) return;
    // Cleared before the window opens, so the next second doesn't celebrate the same level again.
    m_levelWaits = false;
    ShowBaseHomeView();
    // ShowBaseHomeView may have offered a tutorial step instead, so the window is looked up and
    // can be missing. The sound plays either way.
    if (BaseBaseCarView* view = uiWindowManager::inst().Showing<BaseBaseCarView>()) view->Celebrate();
    MusicManager::inst().PlaySound("Upgrade1");
}

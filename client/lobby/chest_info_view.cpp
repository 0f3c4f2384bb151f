/*
 * Runs the window for a single chest of the lobby. The window keeps no chest of its own but looks
 * up BattleMainProxy's currentSelectChestPosition each time, so that position must be set before
 * the window is shown; hiding the window clears it. SetInfo() fills in everything from the current
 * chest data, while the timer event renews just the countdown, the advert's text and the gem
 * price. The buttons pass the chest's position on to the proxy, the lobby system or the advert
 * manager, or lead to the shop when gems or the queue privilege are lacking.
 */
#include "client/lobby/chest_info_view.h"

#include "client/account/game_ad_manager.h"
#include "client/activities/activity_proxy.h"
#include "client/config/item_config.h"
#include "client/config/text_id.h"
#include "client/core/game_event_type.h"
#include "client/core/music_manager.h"
#include "client/lobby/battle_main_proxy.h"
#include "client/lobby/battle_main_sys.h"
#include "client/lobby/chest_price.h"
#include "client/player/game_data_porx.h"
#include "client/rewards/chest_cards.h"
#include "client/rewards/chest_contents.h"
#include "client/rewards/chest_figure.h"
#include "client/shop/shop_sys.h"
#include "client/ui/float_tips_controller.h"
#include "client/ui/ui_hepler.h"
#include "client/ui/ui_window_manager.h"
#include "common/messages/payment.h"
#include "engine/base/format.h"

using BattleMainUI::UI_ChestInfo;
using QueueState = UI_ChestInfo::QueueStateCtrl;

REGISTER_WINDOW(ChestInfoView, Layer::Dialog);

static const TextId needMoreKeys = 80002, watchToSpeedUp = 100101, watchToOpen = 100102;
// The item id serves to name the key in a tip. With more than an hour left an advert is offered as
// a speed-up, otherwise as a way to open the chest.
static constexpr int keyItem = 17, hour = 3600;

void ChestInfoView::OnInit() {
    UI_ChestInfo& view = *mContentPane();
    CloseBy({view.m_closetipbg, view.m_boxClose});
    view.m_startUlockBtn->onClick.set({this, &ChestInfoView::StartUnlocking});
    view.m_unlockBtn->onClick.set({this, &ChestInfoView::OpenChest});
    view.m_keyUlockBtn->onClick.set({this, &ChestInfoView::OpenWithKeys});
    view.m_queueBtn->onClick.set({this, &ChestInfoView::Queue});
    view.m_getAdRewardBtn->onClick.set({this, &ChestInfoView::WatchAd});
}

void ChestInfoView::AddListeners() {
    m_listening.to(GameEventType::TIME_KEEPING_SECOND_EVENT, this, &ChestInfoView::UpdateTime);
}

void ChestInfoView::OnShown() {
    MusicManager::inst().PlaySound("ChestUnlock");
    SetInfo();
}

void ChestInfoView::OnHide() {
    // Slots count from 0, so -1 matches none of them.
    BattleMainProxy::inst().currentSelectChestPosition = -1;
}

// Looks the chest up afresh for each use, so a button acts on the data as it is at the moment of
// the tap. A slot whose chestId is 0 counts as empty, and callers get null for it just as for a
// missing chest.
const BattleChest* ChestInfoView::Selected() const {
    PATCHABLE(ChestInfoView::Selected);
    const BattleMainProxy& model = BattleMainProxy::inst();
    const BattleChest* chest = model.GetBattleChestByPosition(model.currentSelectChestPosition);
    return chest && chest->chestId != 0 ? chest : nullptr;
}

void ChestInfoView::SetInfo() {
    PATCHABLE(ChestInfoView::SetInfo);
    const BattleChest* chest = Selected();
    // A chest that is gone or ready has nothing left to offer here, so the window closes instead
    // of filling in.
    if (!chest || chest->isReady()) return Hide();
    const BattleChestInfo& info = *BattleMainProxy::inst().battleMainData.battleChestInfo;
    // The figure is placed only when the id differs from the last one shown, so a refresh of the
    // same chest leaves it alone. m_shownChest starts at 0, an id that Selected() never returns,
    // so the first chest gets its figure too.
    if (m_shownChest != chest->chestId) ChestFigure::Place(mContentPane()->m_chestModel, chest->chestId);
    m_shownChest = chest->chestId;
    SetContents(chest->chestId);
    SetState(*chest, info);
    SetQueueState(*chest, info);
    SetKeyUnlockState(*chest, info);
}

void ChestInfoView::SetContents(int chestId) {
    PATCHABLE(ChestInfoView::SetContents, chestId);
    const chestConfig* row = ChestconfigManager::Instance().GetConfig(chestId);
    if (!row) return;
    UI_ChestInfo& view = *mContentPane();
    view.m_tiptitle->setText(UIHepler::GetString(row->name));
    view.m_ranktitle->setVar("level", RanksOfChest(*row))->applyVars();
    // Both bounds go through goldInChest() before they are compared, so a range that comes out as
    // one value is shown as a single number.
    const int least = goldInChest(row->gold_min), most = goldInChest(row->gold_max);
    view.m_goldCountText->setText(least == most ? engine::format("{0:N0}", least)
                                                : engine::format("{0:N0} - {1:N0}", least, most));
    view.m_cardCountText->setText(engine::format("{0:N0}", cardsInChest(*row)));
    const auto guaranteedText = [](int count) { return count < 1 ? "—" : engine::format("x{0:N0}", count); };
    const GuaranteedCards cards = GuaranteedCards::In(*row);
    view.m_rareCardCountTxt->setText(guaranteedText(cards.rare));
    view.m_legendCardCountTxt->setText(guaranteedText(cards.legend));
}

void ChestInfoView::SetState(const BattleChest& chest, const BattleChestInfo& info) {
    PATCHABLE(ChestInfoView::SetState, chest, info);
    UI_ChestInfo& view = *mContentPane();
    // There are three cases: -1 means that no chest is being unlocked and this one may start, its
    // own position means that this chest is counting down, and another position means that it has
    // to wait. With 2 there, chest 2 shows its countdown and chest 0 shows the hint.
    const bool isFree = info.currentUnlockPosition == -1, isThis = info.currentUnlockPosition == chest.position;
    const bool hasAdvert = isThis && chest.canAd;
    view.m_freeUnlock.show(info.freeUnlock);
    view.m_state.show(!isFree);
    view.m_canUnlock.show(isFree);
    view.m_selfUnlocking.show(isThis);
    view.m_isShowTips.show(!isFree && !isThis);
    view.m_showAdBtn.show(hasAdvert);
    view.m_startUnlocakTime->setText(UIHepler::GetTimeStr(chest.cdTime, 2));
    // UpdateTime() returns early for a chest that is still locked, so its price has to be set
    // here.
    ShowPrice(chest.cdTime);
    UpdateTime();
}

void ChestInfoView::ShowPrice(int seconds) {
    PATCHABLE(ChestInfoView::ShowPrice, seconds);
    // OpenChest() compares this stored value with the player's gems, so the check uses the number
    // on the button. With 601 seconds left, (601 + 599) / 600 gives 2, which is twice the price of
    // ten minutes.
    price = gemsToOpenNow(seconds);
    mContentPane()->m_unlocakPrice->setText(engine::format("{0:N0}", price));
}

void ChestInfoView::UpdateTime() {
    PATCHABLE(ChestInfoView::UpdateTime);
    const BattleChest* chest = Selected();
    if (!chest) return Hide();
    // Before unlocking has begun there is no countdown to renew, and the texts from SetState()
    // stay.
    if (!chest->isUnlock) return;
    if (chest->cdTime < 1) return Hide();
    mContentPane()->m_countDownText->setText(UIHepler::GetTimeStr(chest->cdTime, 2));
    // WatchAd() uses the same limit, so the text matches the kind of advert that plays. At exactly
    // 3600 seconds it is already the one that opens the chest.
    mContentPane()->m_adText->setText(chest->cdTime > hour ? watchToSpeedUp : watchToOpen);
    ShowPrice(chest->cdTime);
}

void ChestInfoView::SetQueueState(const BattleChest& chest, const BattleChestInfo& info) {
    PATCHABLE(ChestInfoView::SetQueueState, chest, info);
    const bool isOtherUnlocking = info.currentUnlockPosition != -1 && info.currentUnlockPosition != chest.position;
    QueueState state = QueueState::none;
    // The order matters: a chest that is queued already shows that, even if the player has the
    // privilege. Only after that does the privilege decide between queuing for free and the offer.
    if (isOtherUnlocking && chest.queuing)
        state = QueueState::queued;
    else if (isOtherUnlocking && ActivityProxy::inst().IsActivatePrivilege())
        state = QueueState::free;
    else if (isOtherUnlocking)
        state = QueueState::offer;
    mContentPane()->m_queueStateCtrl.show(state);
}

void ChestInfoView::SetKeyUnlockState(const BattleChest& chest, const BattleChestInfo& info) {
    PATCHABLE(ChestInfoView::SetKeyUnlockState, chest, info);
    // Keys are no option for a chest that is counting down already, nor for one without a price in
    // keys.
    const bool offered = info.keyOpening && chest.costKey > 0 && info.currentUnlockPosition != chest.position;
    mContentPane()->m_useKeyCtrl.show(offered);
    mContentPane()->m_keyUnlocakPrice->setText(engine::format("{0}/{1}", info.keyCount, chest.costKey));
    mContentPane()->m_keyEnough.show(info.keyCount >= chest.costKey);
}

// ---- Ways to open the chest

void ChestInfoView::StartUnlocking() {
    PATCHABLE(ChestInfoView::StartUnlocking);
    if (const BattleChest* chest = Selected()) BattleMainSys::inst().UnlockBattleChest(chest->position);
}

void ChestInfoView::OpenChest() {
    PATCHABLE(ChestInfoView::OpenChest);
    const BattleChest* chest = Selected();
    if (!chest) return;
    const bool free = BattleMainProxy::inst().battleMainData.battleChestInfo->freeUnlock;
    // Free unlocking skips the comparison with the gems. The second argument is true only when
    // gems pay for the chest.
    if (free || gameDataPorx::inst()._data.gems >= price)
        return BattleMainProxy::inst().OpenBattleChest(chest->position, !free);
    Hide();
    ShopSys::inst().SeekGems(E_ShopOrderType::GEMS);
}

void ChestInfoView::OpenWithKeys() {
    PATCHABLE(ChestInfoView::OpenWithKeys);
    const BattleChest* chest = Selected();
    if (!chest) return;
    // With too few keys no request is sent, and the player gets a tip that names the key.
    if (BattleMainProxy::inst().battleMainData.battleChestInfo->keyCount >= chest->costKey)
        return BattleMainProxy::inst().ChestKeyOpenRqst(chest->position);
    const Itemconfig* key = ItemconfigManager::Instance().GetConfig(keyItem);
    FloatTipsController::inst().ShowTips(needMoreKeys(key ? UIHepler::GetString(key->name) : ""));
}

void ChestInfoView::Queue() {
    PATCHABLE(ChestInfoView::Queue);
    const BattleChest* chest = Selected();
    if (chest && ActivityProxy::inst().IsActivatePrivilege())
        return BattleMainProxy::inst().BattleChestQueueRqst(chest->position);
    Hide();
    ShopSys::inst().ShowMonthCardView(E_OrderFrom::Subscription_BattleChestInfo);
}

void ChestInfoView::WatchAd() {
    PATCHABLE(ChestInfoView::WatchAd);
    const BattleChest* chest = Selected();
    if (!chest) return;
    // The position is handed over before the advert starts, because playAdReward() is told only
    // the kind of advert.
    GameAdManager::inst().chestIndex = chest->position;
    GameAdManager::inst().playAdReward(chest->cdTime > hour ? EAdType::ChestSpeedUp : EAdType::ChestOpen, 0);
}

// The four slots for chests on the lobby's main page.
#include <charconv>

#include "client/account/sdk_manager.h"
#include "client/activities/activity_proxy.h"
#include "client/config/item_config.h"
#include "client/core/music_manager.h"
#include "client/lobby/battle_main_proxy.h"
#include "client/lobby/battle_main_sys.h"
#include "client/lobby/battle_main_view.h"
#include "client/lobby/chest_price.h"
#include "client/net/server_event_proxy.h"
#include "client/rewards/chest_cards.h"
#include "client/rewards/chest_figure.h"
#include "client/ui/ui_hepler.h"
#include "client/ui/ui_vfx_datas.h"
#include "engine/base/format.h"
#include "engine/scene/routine.h"
#include "ui_packages/BattleMainUI/UI_battleBoxItem.h"
#include "ui_packages/BattleMainUI/UI_RankUpKeyVfx.h"

using BattleMainUI::UI_battleBoxItem;
using BattleMainUI::UI_RankUpKeyVfx;

using Slot = UI_battleBoxItem::StateCtr;
using Lock = UI_battleBoxItem::LockStateCtrl;

void BattleMainView::RefreshChest() {
    PATCHABLE(BattleMainView::RefreshChest);
    if (m_flyingKeys > 0) return;  // each slot is updated when its key arrives
    // SetBattleBoxItem() sets no handler for an empty slot, so old ones must go first, or a tap
    // would still refer to a chest that is gone.
    for (UI_battleBoxItem* slot : chestItems) slot->onClick.clear();
    const auto& info = BattleMainProxy::inst().battleMainData.battleChestInfo;
    if (!info) return;
    // Chests with a position beyond the four slots are skipped.
    for (const BattleChest& chest : info->battleChestList)
        if (chest.position < static_cast<int>(chestItems.size()))
            SetBattleBoxItem(*chestItems[static_cast<size_t>(chest.position)], chest);
    ShakeReadyChests();
}

// The checks go from general to special. While nothing is being unlocked, any chest may start.
// Otherwise a chest can join the queue only with the privilege and while the queue is empty: if
// chest 0 is unlocking, chest 2 shows mayQueue until chest 1 is queued, and then it shows waits.
static Lock lockState(const BattleChestInfo& info, const BattleChest& chest) {
    if (info.currentUnlockPosition == -1) return Lock::free;
    if (chest.queuing) return Lock::queued;
    const bool mayQueue = ActivityProxy::inst().IsActivatePrivilege() && info.currentUnlockPosition != chest.position &&
                          info.currentQueuingPosition == -1;
    return mayQueue ? Lock::mayQueue : Lock::waits;
}

void BattleMainView::SetBattleBoxItem(UI_battleBoxItem& slot, const BattleChest& chest) {
    PATCHABLE(BattleMainView::SetBattleBoxItem, slot, chest);
    const chestConfig* row = ChestconfigManager::Instance().GetConfig(chest.chestId);
    // This must be read before the next line changes the controller, or a chest that has just
    // arrived could no longer be told from one that was there already.
    const bool isNew = row && slot.m_HideCtr.shows(UI_battleBoxItem::HideCtr::empty);
    slot.m_HideCtr.show(row);
    if (!row) return slot.m_stateCtr.show(Slot::empty);
    if (isNew) slot.m_t0->play();
    const int position = chest.position;
    // The handler keeps a copy of the position rather than the chest, because it runs long after
    // this call.
    slot.onClick.set([position] { BattleMainSys::inst().ShowBattleInfoView(position); });
    slot.m_level->setVar("level", RanksOfChest(*row))->applyVars();
    slot.m_isSpeedUp.show(chest.isSpeedUp);
    slot.m_lockStateCtrl.show(lockState(*BattleMainProxy::inst().battleMainData.battleChestInfo, chest));
    ChestFigure::Show(slot.m_chest, chest.chestId);

    const std::string time = UIHepler::GetTimeStr(chest.cdTime, 2);
    if (chest.isReady()) {
        slot.m_stateCtr.show(Slot::ready);
        // Takes over the tap from the handler above: a ready chest opens at once, without the
        // window and without gems.
        slot.onClick.set([position] { BattleMainProxy::inst().OpenBattleChest(position, false); });
    } else if (chest.isUnlock) {
        slot.m_stateCtr.show(Slot::unlocking);
        slot.m_countDownText->setText(time);
        slot.m_countDownText2->setText(time);
        // Uses the same formula as the chest's window, so both show the same price for the same
        // time.
        slot.m_PriceText->setVar("price", engine::format("{0:N0}", gemsToOpenNow(chest.cdTime)))->applyVars();
    } else {
        slot.m_stateCtr.show(Slot::locked);
        slot.m_unlockTime->setText(time);
    }
}

// Looks at another slot every two seconds, and shakes its chest if the player can open it.
void BattleMainView::ShakeReadyChests() {
    PATCHABLE(BattleMainView::ShakeReadyChests);
    ++m_chestChecks;
    // Each slot has its turn once in eight calls: call 2 looks at slot 1, call 4 at slot 2, call 6
    // at slot 3 and call 8 at slot 0.
    const auto slotInTurn = static_cast<size_t>(m_chestChecks / 2 % 4);
    if (m_chestChecks % 2 == 0 && chestItems[slotInTurn]->m_stateCtr.shows(Slot::ready))
        ChestFigure::Shake(chestItems[slotInTurn]->m_chest);
}

// ---- A new rank unlocks chests

void BattleMainView::PlayOpenAllChestAni() {
    PATCHABLE(BattleMainView::PlayOpenAllChestAni);
    const auto places = ServerEventProxy::inst().GetServerEventDataByType(EServerEventType::RankUpUnlockChest);
    if (!places || places->empty()) return;
    int number = 0;
    // Reads numbers that are separated by one character. In "0,2", from_chars() stops at the
    // comma, ++at steps over it, and the next round reads 2. Where no number starts, place stays
    // -1 and the loop moves on by one character.
    for (const char *at = places->data(), *end = at + places->size(); at < end; ++at) {
        int place = -1;
        at = std::from_chars(at, end, place).ptr;
        // Only keys that are really sent raise the number, so a place that is left out causes no
        // gap in their starting times.
        if (place >= 0 && place < static_cast<int>(chestItems.size())) SendKey(number++, place);
    }
    // The keys are counted as flying by now, so a RefreshChest() that follows new data leaves the
    // slots alone until the keys arrive.
    BattleMainSys::inst().GetBattleChestInfo(0);
    SDKManager::inst().TryUserReview();
}

void BattleMainView::SendKey(int number, int place) {
    PATCHABLE(BattleMainView::SendKey, number, place);
    UI_RankUpKeyVfx* key = UI_RankUpKeyVfx::CreateInstance();
    // Returns before the key is counted; otherwise the count would never fall back to 0 and
    // RefreshChest() would stay blocked.
    if (!key) return;
    mContentPane()->addChild(key);
    key->setVisible(false);
    // The pivot also serves as the anchor, so the positions below refer to the key's centre.
    key->setPivot(0.5f, 0.5f, true);
    const ui::Widget& rank = *mContentPane()->m_rankIcon;
    key->setPosition(rank.x() + rank.width() / 2, rank.y() + rank.height() / 2);
    UI_battleBoxItem& slot = *chestItems.at(static_cast<size_t>(place));
    const auto arrive = [this, key, place, &slot] {
        --m_flyingKeys;
        key->dispose();
        MusicManager::inst().PlaySound("AddKey2");
        // Looks the chest up on arrival rather than at the start, so the slot shows the newest
        // data.
        if (const BattleChest* chest = BattleMainProxy::inst().GetBattleChestByPosition(place))
            SetBattleBoxItem(slot, *chest);
        slot.m_t0->play();
    };
    // Counts the key now and not when it appears, so the slots are held back during the delay as
    // well.
    ++m_flyingKeys;
    // The keys start 0.2 seconds apart. With a flight of 0.5 seconds, the first arrives after
    // about 0.7 seconds and the second after about 0.9.
    engine::runAfter(key, 0.2 * (number + 1), [key, &slot, arrive] {
        constexpr float smallScale = 0.2f;
        key->setVisible(true);
        MusicManager::inst().PlaySound("buff_fight");
        UIVfxDatas::PlaceTrail(key->m_vfx);
        key->m_n2->scaleTo(smallScale, smallScale, 0.5);
        key->moveTo(slot.x() + slot.width() / 2, slot.y() + slot.height() / 2, 0.5)->onComplete(arrive);
    });
}

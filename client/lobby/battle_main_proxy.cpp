/*
 * Holds the lobby's data in battleMainData and keeps it in step with the server. OnEnter
 * subscribes the handlers. The request methods send a message and leave the data alone; it changes
 * when the reply arrives, and the reply handlers here ignore a reply with an error code. Between
 * replies UpdateTime counts the remaining seconds down and asks the server again when a countdown
 * ends. Gains and new ranks are collected until the lobby has shown them.
 */
#include "client/lobby/battle_main_proxy.h"

#include <algorithm>

#include "client/account/account_prox.h"
#include "client/account/sdk_manager.h"
#include "client/config/item_config.h"
#include "client/config/rank_config.h"
#include "client/core/event_ctrl.h"
#include "client/core/game_event_type.h"
#include "client/lobby/battle_main_sys.h"
#include "client/net/net_manager.h"
#include "client/player/game_data_porx.h"
#include "client/rewards/open_box_proxy.h"
#include "client/shop/shop_sys.h"
#include "common/messages/fight.h"
#include "common/messages/heroes.h"
#include "common/messages/player.h"
#include "common/messages/ranking.h"

void BattleMainProxy::OnEnter() {
    PATCHABLE(BattleMainProxy::OnEnter);
    // The type of the handler's parameter decides which message it receives, so a new reply needs
    // a handler and a line here.
    m_listening.to(this, &BattleMainProxy::UserDataRspd);
    m_listening.to(this, &BattleMainProxy::UserDataChangeRspd);
    m_listening.to(this, &BattleMainProxy::FightChestKeyOpenRspd);
    m_listening.to(this, &BattleMainProxy::ChestInfoRspd);
    m_listening.to(this, &BattleMainProxy::ChestUnlockRspd);
    m_listening.to(this, &BattleMainProxy::ChestOpenRspd);
    m_listening.to(this, &BattleMainProxy::ChestRewardListRspd);
    m_listening.to(this, &BattleMainProxy::ChestRspd);
    m_listening.to(this, &BattleMainProxy::ChestKeyOpenRspd);
    m_listening.to(this, &BattleMainProxy::MazeDataRspd);
    m_listening.to(this, &BattleMainProxy::SeasonUnlockRspd);
    m_listening.to(this, &BattleMainProxy::SeasonRewardRspd);
    m_listening.to(this, &BattleMainProxy::RuneBoxDataRspd);
    m_listening.to(this, &BattleMainProxy::RuneBoxActiveRspd);
    m_listening.to(this, &BattleMainProxy::RuneBoxLevelUpRspd);
    m_listening.to(this, &BattleMainProxy::RuneBoxOpenRspd);
    m_listening.to(GameEventType::EVENT_SHOWRED, this, &BattleMainProxy::KeepTabNews);
    m_listening.to(GameEventType::TIME_KEEPING_SECOND_EVENT, this, &BattleMainProxy::UpdateTime);
    m_listening.to(NetManager::inst().CatchUpHandler, this, &BattleMainProxy::CatchUp);
    ListenForRankings();
}

void BattleMainProxy::Forget() {
    PATCHABLE(BattleMainProxy::Forget);
    *this = BattleMainProxy();
    // The notification is held by SDKManager, so resetting the fields doesn't touch it.
    // SetBattleChest passes the same 0 when no chest is unlocking.
    SDKManager::inst().LoacalNotifier(EPush_Type::UNLOCK_CHETS, 0);
}

void BattleMainProxy::CatchUp() {
    PATCHABLE(BattleMainProxy::CatchUp);
    // Without an account there is no player whose data could be loaded.
    if (!AccountProx::inst().haveplayerAccount()) return;
    BattleMainSys::inst().GetBattleChestInfo(0);
    CG_RuneBox_Data_Rqst().Send(0);
    SeasonInfoRqst();
    // The season ranking is loaded again only if it was loaded before; the chests, the rune box
    // and the season pass are requested in any case.
    if (battleMainData.seasonRankingData) CG_WeekRank_Data_Rqst().Send(0);
}

// ---- Chests

const BattleChest* BattleMainProxy::GetBattleChestByPosition(int pos) const {
    PATCHABLE(BattleMainProxy::GetBattleChestByPosition, pos);
    if (!battleMainData.battleChestInfo) return nullptr;
    const std::vector<BattleChest>& chests = battleMainData.battleChestInfo->battleChestList;
    const auto found = std::ranges::find(chests, pos, &BattleChest::position);
    // The pointer leads into battleChestList, which SetBattleChest clears and fills again. Don't
    // keep it beyond the next reply about chests.
    return found == chests.end() ? nullptr : &*found;
}

bool BattleMainProxy::HasReadyChest() const {
    PATCHABLE(BattleMainProxy::HasReadyChest);
    const auto& info = battleMainData.battleChestInfo;
    // This can become true without a reply, because UpdateTime lowers cdTime and a chest is ready
    // once that is below 1.
    return info && std::ranges::any_of(info->battleChestList, &BattleChest::isReady);
}

// Builds all slots anew from the server's list and works out from it which chest is unlocking,
// which is queued and whether a slot is free. Fields that aren't in the list, such as keyCount,
// keep their values.
void BattleMainProxy::SetBattleChest(const std::vector<ChestListItem>& chestList) {
    PATCHABLE(BattleMainProxy::SetBattleChest, chestList);
    // A reply with a list may come before the first ChestInfoRspd. The other fields then have
    // their defaults until that arrives.
    if (!battleMainData.battleChestInfo) battleMainData.battleChestInfo.emplace();
    BattleChestInfo& info = *battleMainData.battleChestInfo;
    info.battleChestList.clear();
    info.currentUnlockPosition = info.currentQueuingPosition = -1;
    // Assumed until the loop meets an empty slot, which has chestId 0.
    info.isMax = true;
    int readyIn = 0;
    for (const ChestListItem& item : chestList) {
        // The size before the insertion is the index of the new entry. Empty slots are added too,
        // so positions match the order of the server's list.
        const int position = static_cast<int>(info.battleChestList.size());
        info.battleChestList.push_back({item.chestId, item.cdTime, position, item.isUnlock != 0, item.canAd == 1,
                                        item.speedUp == 1, item.queuing == 1, item.costKey});
        if (item.queuing == 1) info.currentQueuingPosition = position;
        if (item.chestId == 0) info.isMax = false;
        // Only chests that are still unlocking get past this line: those not begun have isUnlock
        // 0, and finished ones have cdTime 0.
        if (item.isUnlock == 0 || item.cdTime == 0) continue;
        info.currentUnlockPosition = position;
        // Finds the shortest wait, where 0 means that none was found yet. Waits of 600 and then
        // 300 seconds take readyIn from 0 to 600 to 300, and the notification is set for 300.
        readyIn = readyIn > 0 ? std::min(readyIn, item.cdTime) : item.cdTime;
    }
    SDKManager::inst().LoacalNotifier(EPush_Type::UNLOCK_CHETS, readyIn);
}

void BattleMainProxy::ChestInfoRspd(const GC_Chest_Info_Rspd& reply) {
    PATCHABLE(BattleMainProxy::ChestInfoRspd, reply);
    if (reply.errorCode != 0) return;
    // OpenBattleChest sends this time back as lastTs, so that the server can tell which prices the
    // player saw.
    m_chestTime = reply.timestamp;
    // Must run before the next line, since it creates battleChestInfo if there is none.
    SetBattleChest(reply.chestList);
    BattleChestInfo& info = *battleMainData.battleChestInfo;
    info.rankUpSpeedRemainTime = reply.rankUpSpeedRemainTime;
    info.talentUnlockCd = reply.talentUnlockCd;
    info.talentUnlockState = reply.talentUnlockState;
    info.keyCount = reply.keyCount;
    info.keyOpening = reply.keyOpening == 1;
}

// This reply and the next three bring the whole list of chests, so the slots are rebuilt and not
// changed one by one.
void BattleMainProxy::ChestUnlockRspd(const GC_Chest_Unlock_Rspd& reply) {
    PATCHABLE(BattleMainProxy::ChestUnlockRspd, reply);
    if (reply.errorCode == 0) SetBattleChest(reply.chestList);
}

void BattleMainProxy::ChestOpenRspd(const GC_Chest_Open_Rspd& reply) {
    PATCHABLE(BattleMainProxy::ChestOpenRspd, reply);
    if (reply.errorCode == 0) SetBattleChest(reply.chestList);
}

void BattleMainProxy::ChestRspd(const GC_Chest_Queue_Rspd& reply) {
    PATCHABLE(BattleMainProxy::ChestRspd, reply);
    if (reply.errorCode == 0) SetBattleChest(reply.chestList);
}

void BattleMainProxy::ChestKeyOpenRspd(const GC_Chest_KeyOpen_Rspd& reply) {
    PATCHABLE(BattleMainProxy::ChestKeyOpenRspd, reply);
    if (reply.errorCode == 0) SetBattleChest(reply.chestList);
}

// Shows what was in a chest that the server opened by itself, such as the chest of a new rank.
void BattleMainProxy::ChestRewardListRspd(const GC_Chest_RewardList_Rspd& reply) {
    PATCHABLE(BattleMainProxy::ChestRewardListRspd, reply);
    if (reply.errorCode != 0) return;
    constexpr int rankChest = 5;
    const chestConfig* chest = ChestconfigManager::Instance().GetConfig(reply.chestId);
    // Chests of other types, and those without a row in the config, open on screen at once. Only a
    // chest of type 5 goes on to the queue in OpenBoxProxy, to be shown later.
    if (!chest || chest->type != rankChest) return ShopSys::inst().ShowOpenChest(reply.itemList, reply.chestId);
    OpenBoxProxy::inst().ofRanks.push_back({E_ItemShowType::OpenChest, reply.itemList, reply.chestId});
    gameDataPorx::inst().changed.raise();  // redraws gold and gems, which must not include this chest yet
}

void BattleMainProxy::FightChestKeyOpenRspd(const GC_Fight_ChestKey_Rspd& reply) {
    PATCHABLE(BattleMainProxy::FightChestKeyOpenRspd, reply);
    // Without chest data there is nowhere to store the flag. Dropping it is harmless, as
    // ChestInfoRspd brings it along with the data.
    if (reply.errorCode == 0 && battleMainData.battleChestInfo)
        battleMainData.battleChestInfo->keyOpening = reply.keyOpening == 1;
}

void BattleMainProxy::OpenBattleChest(int index, bool usGem) {
    PATCHABLE(BattleMainProxy::OpenBattleChest, index, usGem);
    // While a reset of the talents waits for its reply, the chest may cost more than the player sees.
    if (usGem && NetManager::inst().MustWaitFor(CG_Talent_Reset_Rqst::wCmd)) return;
    CG_Chest_Open_Rqst request{.chestIdx = index, .useGem = usGem ? 1 : 0};
    request.lastTs = m_chestTime;
    request.Send(0);
}

void BattleMainProxy::ChestKeyOpenRqst(int index) {
    PATCHABLE(BattleMainProxy::ChestKeyOpenRqst, index);
    CG_Chest_KeyOpen_Rqst{.chestIdx = index}.Send(0);
}

// The slot isn't marked as queued here. That happens in ChestRspd, when the server sends the new
// list.
void BattleMainProxy::BattleChestQueueRqst(int pos) {
    PATCHABLE(BattleMainProxy::BattleChestQueueRqst, pos);
    CG_Chest_Queue_Rqst{.chestIdx = pos}.Send(0);
}

// ---- The rune box

void BattleMainProxy::RuneBoxDataRspd(const GC_RuneBox_Data_Rspd& reply) {
    PATCHABLE(BattleMainProxy::RuneBoxDataRspd, reply);
    // As in the next three handlers, the whole box is replaced, which also restarts the countdown
    // of nextRefreshTime in UpdateTime.
    if (reply.errorCode == 0) battleMainData.runeBoxData = reply.runeBoxData;
}

void BattleMainProxy::RuneBoxActiveRspd(const GC_RuneBox_Active_Rspd& reply) {
    PATCHABLE(BattleMainProxy::RuneBoxActiveRspd, reply);
    if (reply.errorCode == 0) battleMainData.runeBoxData = reply.runeBoxData;
}

void BattleMainProxy::RuneBoxLevelUpRspd(const GC_RuneBox_LevelUp_Rspd& reply) {
    PATCHABLE(BattleMainProxy::RuneBoxLevelUpRspd, reply);
    if (reply.errorCode == 0) battleMainData.runeBoxData = reply.runeBoxData;
}

void BattleMainProxy::RuneBoxOpenRspd(const GC_RuneBox_Open_Rspd& reply) {
    PATCHABLE(BattleMainProxy::RuneBoxOpenRspd, reply);
    if (reply.errorCode == 0) battleMainData.runeBoxData = reply.runeBoxData;
}

// Once nextRefreshTime is below 1, UpdateTime calls this each second until a reply brings a new
// time.
void BattleMainProxy::RuneBoxDataRqst() {
    PATCHABLE(BattleMainProxy::RuneBoxDataRqst);
    CG_RuneBox_Data_Rqst().Send(5);
}

void BattleMainProxy::RuneBoxActiveRqst() {
    PATCHABLE(BattleMainProxy::RuneBoxActiveRqst);
    CG_RuneBox_Active_Rqst().Send(1);
}

void BattleMainProxy::RuneBoxLevelUpRqst() {
    PATCHABLE(BattleMainProxy::RuneBoxLevelUpRqst);
    CG_RuneBox_LevelUp_Rqst().Send(1);
}

void BattleMainProxy::RuneBoxOpenRqst() {
    PATCHABLE(BattleMainProxy::RuneBoxOpenRqst);
    CG_RuneBox_Open_Rqst().Send(1);
}

// ---- The season pass

static void addReward(std::map<int, OneItem>& rewards, int itemId, int count) {
    // A new entry starts with a count of 0, so rewards of the same item add up: 10 and then 5 give
    // 15.
    OneItem& item = rewards[itemId];
    item.itemId = itemId;
    item.count += count;
}

void BattleMainProxy::MazeDataRspd(const GC_Season_Data_Rspd& reply) {
    PATCHABLE(BattleMainProxy::MazeDataRspd, reply);
    if (reply.errorCode != 0) return;
    MazeData& maze = battleMainData.mazeData;
    // Everything from the last reply is dropped, so that rewardDict doesn't count twice. The three
    // -1 mean "not found yet"; the loop replaces each of them at its first match and then leaves
    // it alone.
    maze = {reply.passport, reply.rankList, {}, -1, -1, -1, reply.passport.nextUnlockRankTime};
    for (size_t i = 0; i < reply.rankList.size(); ++i) {
        const SeasonRank& step = reply.rankList[i];
        const SeasonRank* next = i + 1 < reply.rankList.size() ? &reply.rankList[i + 1] : nullptr;
        // Reached without a match only at the last step, for example when the free rewards of all
        // steps are active. It also protects the next line: with next null, currntTire is already
        // set there and next isn't read.
        if (maze.currntTire == -1 && !next) maze.currntTire = step.id;
        // The current step is the one after the last active step. With ids 1 to 4 and
        // freeRewardIsActive 1, 1, 0, 0, the second step matches and currntTire becomes 3.
        if (maze.currntTire == -1 && step.freeRewardIsActive > 0 && next->freeRewardIsActive == 0)
            maze.currntTire = next->id;
        // With isUnlock 1, 1, 0 this gives the id of the third step. If all steps are unlocked it
        // stays -1.
        if (maze.lockTire == -1 && next && step.isUnlock == 1 && next->isUnlock == 0) maze.lockTire = next->id;
        // One open reward is enough, free or VIP: it must be active and not claimed yet.
        const bool isClaimable = (step.freeRewardIsActive == 1 && step.freeRewardIsReward == 0) ||
                                 (step.vipRewardIsActive == 1 && step.vipRewardIsReward == 0);
        if (maze.awardTire == -1 && isClaimable) maze.awardTire = static_cast<int>(i);
        // The totals cover every step, whether its rewards are claimed, active or still locked.
        addReward(maze.rewardDict, step.freeRewardItemId, step.freeRewardItemCount);
        addReward(maze.rewardDict, step.vipRewardItemId, step.vipRewardItemCount);
    }
}

void BattleMainProxy::SeasonUnlockRspd(const GC_Season_Unlock_Rspd& reply) {
    PATCHABLE(BattleMainProxy::SeasonUnlockRspd, reply);
    // The step isn't changed here; loading the whole pass again lets MazeDataRspd work out the
    // current, locked and claimable steps together.
    if (reply.errorCode == 0) SeasonInfoRqst();
}

void BattleMainProxy::SeasonRewardRspd(const GC_Season_Reward_Rspd& reply) {
    PATCHABLE(BattleMainProxy::SeasonRewardRspd, reply);
    if (reply.errorCode != 0) return;
    // A chestId of 0 means that the reward has no chest to open.
    if (reply.chestId != 0) ShopSys::inst().ShowOpenChest(reply.itemList, reply.chestId);
    // Set before the request, so it is already known when the new season data arrives.
    rewardTier = reply.id;
    SeasonInfoRqst();
}

void BattleMainProxy::SeasonInfoRqst() {
    PATCHABLE(BattleMainProxy::SeasonInfoRqst);
    CG_Season_Data_Rqst().Send(0);
}

void BattleMainProxy::SeasonUnlockRqst(int id) {
    PATCHABLE(BattleMainProxy::SeasonUnlockRqst, id);
    CG_Season_Unlock_Rqst{.id = id}.Send(0);
}

void BattleMainProxy::SeasonRewardRqst(int id, int free, int vip) {
    PATCHABLE(BattleMainProxy::SeasonRewardRqst, id, free, vip);
    CG_Season_Reward_Rqst{.id = id, .rewardFree = free, .rewardVip = vip}.Send(0);
}

// ---- Gains, ranks and time

void BattleMainProxy::UserDataChangeRspd(const GC_User_DataChange_Rspd& reply) {
    PATCHABLE(BattleMainProxy::UserDataChangeRspd, reply);
    if (reply.errorCode != 0) return;
    const EUserDataChangeType type = reply.dataType;
    // Amounts that can add up go to NoteGain and ranks to NoteRank. The number of keys is simply
    // overwritten, and other types are ignored.
    switch (type) {
        case EUserDataChangeType::Exp:
        case EUserDataChangeType::Coin:
        case EUserDataChangeType::Gem:
        case EUserDataChangeType::Cup:
        case EUserDataChangeType::SpriteGreen:
        case EUserDataChangeType::SpriteRed:
        case EUserDataChangeType::SpriteBlue:
        case EUserDataChangeType::SpriteYellow:
            return NoteGain(type, reply);
        case EUserDataChangeType::Rank:
            return NoteRank(reply);
        case EUserDataChangeType::ChestKey:
            if (battleMainData.battleChestInfo) battleMainData.battleChestInfo->keyCount = reply.newValue;
            return;
        default:
            return;
    }
}

void BattleMainProxy::UserDataRspd(const GC_User_Data_Rspd& reply) {
    PATCHABLE(BattleMainProxy::UserDataRspd, reply);
    // The starting point for NoteRank, which pays gold only for ranks above it.
    if (reply.errorCode == 0) m_bestRank = reply.rankMax;
}

void BattleMainProxy::NoteRank(const GC_User_DataChange_Rspd& reply) {
    PATCHABLE(BattleMainProxy::NoteRank, reply);
    // Adds the gold of each rank reached for the first time. From a best rank of 4, a rise to 6
    // adds the gold of 5 and 6. Falling back and reaching 6 again adds nothing. A rank without a
    // row gives no gold but still counts as reached.
    for (; m_bestRank < reply.newValue; ++m_bestRank)
        if (const Rankconfig* row = RankconfigManager::Instance().GetConfig(m_bestRank + 1)) rankGold += row->gold;
    // Must come before rankChange is updated below, since it records whether the lost rank was
    // still unseen. RankIsBack needs this.
    if (reply.newValue < reply.oldValue) m_wasNew = rankChange;
    // With no new rank waiting to be shown, a loss or an unchanged rank leaves nothing to record.
    if (!rankChange && reply.newValue <= reply.oldValue) return;
    // Several changes count as one, from the rank that the player saw last. If the new rank is lost before they see it,
    // there is nothing to celebrate.
    if (!rankChange) oldLevel = reply.oldValue;
    newLevel = reply.newValue;
    // Going from 3 to 4 and then to 5 gives oldLevel 3 and newLevel 5. A fall back to 3 makes this
    // 3 > 3, so nothing is left to show.
    rankChange = newLevel > oldLevel;
}

void BattleMainProxy::RankIsBack() {
    PATCHABLE(BattleMainProxy::RankIsBack);
    // Expects that NoteRank has already handled the regained rank. If the player had seen rank 5
    // before losing it, m_wasNew is false and the celebration is dropped. If rank 5 was still
    // unseen, m_wasNew is true and it stays.
    rankChange = rankChange && m_wasNew;
}

void BattleMainProxy::NoteGain(EUserDataChangeType type, const GC_User_DataChange_Rspd& reply) {
    PATCHABLE(BattleMainProxy::NoteGain, type, reply);
    // The player has already spent a part of the gain, so don't show it any more.
    if (reply.oldValue >= reply.newValue) {
        battleMainData.changeDataDict.erase(type);
        return;
    }
    // The first gain of a type creates the entry, and later ones are merged into it below.
    // ChangeData takes the new value before the old one.
    const auto [entry, isNew] =
        battleMainData.changeDataDict.try_emplace(type, ChangeData{reply.newValue, reply.oldValue, reply.changeValue});
    if (isNew) return;
    // Keeps the lowest start, so that one animation covers all gains. 100 to 150 and then 150 to
    // 180 become 100 to 180, with a changeValue of 80.
    entry->second.oldValue = std::min(entry->second.oldValue, reply.oldValue);
    entry->second.newValue = reply.newValue;
    entry->second.changeValue += reply.changeValue;
}

void BattleMainProxy::KeepTabNews(MainUIType tab, bool isShow, int num) {
    PATCHABLE(BattleMainProxy::KeepTabNews, tab, isShow, num);
    // Badges that are switched off are stored too, so an older one doesn't come back.
    battleMainData.tabBadges[tab] = {isShow, num};
}

// Runs once a second. The counters hold seconds, so calling it from elsewhere would make them run
// too fast.
void BattleMainProxy::UpdateTime() {
    PATCHABLE(BattleMainProxy::UpdateTime);
    if (battleMainData.battleChestInfo) {
        BattleChestInfo& info = *battleMainData.battleChestInfo;
        // Reload the chests when the hours of faster unlocking after a new rank end: times and prices rise.
        if (info.rankUpSpeedRemainTime > 0 && --info.rankUpSpeedRemainTime == 0)
            BattleMainSys::inst().GetBattleChestInfo(0);
        // Only the chest that is unlocking counts down. If there is none, currentUnlockPosition is
        // -1 and matches no slot, as these start at 0.
        for (BattleChest& chest : info.battleChestList)
            if (chest.position == info.currentUnlockPosition && --chest.cdTime < 1)
                BattleMainSys::inst().GetBattleChestInfo(5);
    }
    MazeData& maze = battleMainData.mazeData;
    // The test for more than 0 makes the end count once: 2 becomes 1, then 0, which triggers the
    // request, and after that the counter rests at 0.
    const bool isDay = maze.lockRemainTime > 0 && --maze.lockRemainTime == 0;
    // Computed apart from isDay on purpose: joined with || in one expression, this countdown would
    // miss a second whenever the other one ends.
    const bool isOver = maze.passport && maze.passport->seasonRemainTime > 0 && --maze.passport->seasonRemainTime == 0;
    // One request is enough even if both end in the same second, since the reply renews both
    // counters.
    if (isDay || isOver) SeasonInfoRqst();
    // The lobby shows a badge if the player can activate the new box.
    if (battleMainData.runeBoxData && --battleMainData.runeBoxData->nextRefreshTime < 1) RuneBoxDataRqst();
}

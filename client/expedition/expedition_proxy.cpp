/*
 * Holds the client's model of expeditions: it sends requests, stores what the server answers, and
 * counts the time down in between. Replies with a list go through StoreList() to
 * SetExpeditionListData(), which builds new objects, lets KeepPrepared() carry over what the
 * player has chosen, sorts the list and triggers EVENT_EXPEDITION_UPDATE. Dispatch and reward
 * requests name expeditions by index, so they wait while a reply that may move the indexes is
 * pending. OnEnter() must run first, because it connects the replies, the clock and the changes of
 * heroes to their handlers.
 */
#include "client/expedition/expedition_proxy.h"

#include <algorithm>

#include "client/config/task_config.h"
#include "client/core/event_ctrl.h"
#include "client/core/game_event_type.h"
#include "client/heroes/hero_proxy.h"
#include "client/heroes/talent_proxy.h"
#include "client/net/net_manager.h"
#include "client/ui/ui_window_manager.h"

// ---- One expedition

// Returns `value`, reduced by the player's talents with this effect.
static int reducedByTalents(int value, int effect) {
    // Multiplies before it divides, because the integer division drops the fraction: 55 with
    // talents worth 10 gives 5500 - 550 = 4950, and then 49.
    return value * (100 - TalentProxy::inst().ValueOf(effect)) / 100;
}

// Needs `cfg`. SetExpeditionListData() creates no expedition without a config row, so the pointer
// is set for those in the list.
int ExpeditionData::power() const {
    constexpr int lessPowerEffect = 25;
    return reducedByTalents(cfg->power, lessPowerEffect);
}

int ExpeditionData::seconds() const {
    constexpr int lessTimeEffect = 24, hour = 3600;
    // The config gives hours. Converting them to seconds first keeps parts of an hour: 3 hours
    // with talents worth 10 become 9720 seconds, which is 2.7 hours.
    return reducedByTalents(cfg->time * hour, lessTimeEffect);
}

// Resets the four helper fields together, since they describe one choice. Afterwards helperPower()
// returns 0.
void ExpeditionData::ClearAssist() {
    guildAssistPlayerIndex = -1;
    guildAssistUid.clear();
    guildAssistNickName.clear();
    guildAssistHero = nullptr;
}

// ---- All expeditions

void ExpeditionProxy::OnEnter() {
    PATCHABLE(ExpeditionProxy::OnEnter);
    m_listening.to(this, &ExpeditionProxy::ExpeditionDataRspd);
    m_listening.to(this, &ExpeditionProxy::ExpeditionRefreshRspd);
    m_listening.to(this, &ExpeditionProxy::ExpeditionDispatchRspd);
    m_listening.to(this, &ExpeditionProxy::ExpeditionRewardRspd);
    m_listening.to(this, &ExpeditionProxy::ExpeditionGuildHelperListRspd);
    m_listening.to(GameEventType::TIME_KEEPING_SECOND_EVENT, this, &ExpeditionProxy::UpdateRemainTime);
    m_listening.to(NetManager::inst().CatchUpHandler, this, &ExpeditionProxy::CatchUp);
    // The chosen teams hold pointers to heroes, so they must be checked again when the heroes
    // change.
    m_listening.to(heroProxy::inst().changed, this, &ExpeditionProxy::CallBackAbsent);
}

void ExpeditionProxy::Forget() {
    PATCHABLE(ExpeditionProxy::Forget);
    *this = ExpeditionProxy();
}

// Works the teams out anew at each call, because they depend on the heroes and talents of the
// moment. 2 rewards to take and possible teams for 3 expeditions give 5.
int ExpeditionProxy::RedPoint() const {
    PATCHABLE(ExpeditionProxy::RedPoint);
    return data.canRewardCount + static_cast<int>(GetTasksHeroTeams().size());
}

// Searches for the index instead of using it as a position, because the list is sorted by state
// and may lack tasks that the client doesn't know. Returns null if nothing matches, as with -1.
ExpeditionRef ExpeditionProxy::GetExpeditionDataByIndex(int index) const {
    PATCHABLE(ExpeditionProxy::GetExpeditionDataByIndex, index);
    const auto found = std::ranges::find(data.expedtionDatas, index, &ExpeditionData::index);
    return found == data.expedtionDatas.end() ? nullptr : *found;
}

ExpeditionRef ExpeditionProxy::GetCurrSelectExpeditionData() const {
    PATCHABLE(ExpeditionProxy::GetCurrSelectExpeditionData);
    const ExpeditionRef expedition = GetExpeditionDataByIndex(currSelectExpeditionIndex);
    return expedition && expedition->state == EExpeditionState::NotFight ? expedition : nullptr;
}

// ---- Requests

void ExpeditionProxy::ExpeditionDataRqst() {
    PATCHABLE(ExpeditionProxy::ExpeditionDataRqst);
    CG_Expedition_Data_Rqst().Send(0);
}

// Sends the time of the list that the player sees, because the server may have renewed it. Sends at most one request a
// second. Otherwise the second tap of a double tap would cost gems, even if the first was free.
void ExpeditionProxy::ExpeditionRefreshRqst() {
    PATCHABLE(ExpeditionProxy::ExpeditionRefreshRqst);
    CG_Expedition_Refresh_Rqst request;
    request.lastTs = m_listTime;
    request.Send(1);
}

// If the list of expeditions is about to change, asks the player to wait, and returns true. The indexes on the screen
// may be wrong by then.
static bool mustWaitForExpeditions() {
    NetManager& net = NetManager::inst();
    // The || stops at the first request that is pending, so the second isn't asked about in that
    // case.
    return net.MustWaitFor(CG_Expedition_Reward_Rqst::wCmd) || net.MustWaitFor(CG_Expedition_Refresh_Rqst::wCmd);
}

// -1 isn't looked up here; it goes to the server as it is.
void ExpeditionProxy::ExpeditionRewardRqst(int index) {
    PATCHABLE(ExpeditionProxy::ExpeditionRewardRqst, index);
    if (mustWaitForExpeditions()) return;
    CG_Expedition_Reward_Rqst{.taskIndex = index}.Send(0);
}

// Sends the time of the list that the player sees. The server may have a newer one, with other expeditions at these
// indexes.
void ExpeditionProxy::ExpeditionDispatchRqst(const std::vector<ExpeditionDispatch>& dispatchList) {
    PATCHABLE(ExpeditionProxy::ExpeditionDispatchRqst, dispatchList);
    if (mustWaitForExpeditions()) return;
    CG_Expedition_Dispatch_Rqst request;
    request.lastTs = m_listTime;
    request.dispatchList = dispatchList;
    request.Send(0);
}

void ExpeditionProxy::ExpeditionGuildHelperListRqst() {
    PATCHABLE(ExpeditionProxy::ExpeditionGuildHelperListRqst);
    CG_Guild_HelperList_Rqst().Send(0);
}

// ---- Replies

template <class Reply>
void ExpeditionProxy::StoreList(const Reply& reply) {
    PATCHABLE(ExpeditionProxy::StoreList<Reply>, reply);
    // After an error the old list, its time and the chosen teams all stay as they were.
    if (reply.errorCode != 0) return;
    data.refreshGem = reply.manualRefreshCostGem;
    data.remainTime = reply.autoRefreshRemainTime;
    data.level = reply.level;
    data.exp = reply.exp;
    // Not all replies have these fields. Where one is missing, the branch isn't compiled and the
    // stored value stays.
    if constexpr (requires { reply.isOpening; }) data.openging = reply.isOpening == 1;
    if constexpr (requires { reply.guildHelpCount; }) {
        data.guildAssistCount = reply.guildHelpCount;
        data.guildAssistLimit = reply.guildHelpCountLimit;
    }
    // The list comes last, because SetExpeditionListData() triggers the update event. Its
    // listeners then find the price, the level and the list's time already up to date.
    m_listTime = reply.timestamp;
    SetExpeditionListData(reply.taskList);
}

void ExpeditionProxy::ExpeditionDataRspd(const GC_Expedition_Data_Rspd& reply) {
    PATCHABLE(ExpeditionProxy::ExpeditionDataRspd, reply);
    StoreList(reply);
}

void ExpeditionProxy::ExpeditionRefreshRspd(const GC_Expedition_Refresh_Rspd& reply) {
    PATCHABLE(ExpeditionProxy::ExpeditionRefreshRspd, reply);
    StoreList(reply);
}

void ExpeditionProxy::ExpeditionDispatchRspd(const GC_Expedition_Dispatch_Rspd& reply) {
    PATCHABLE(ExpeditionProxy::ExpeditionDispatchRspd, reply);
    StoreList(reply);
}

void ExpeditionProxy::ExpeditionRewardRspd(const GC_Expedition_Reward_Rspd& reply) {
    PATCHABLE(ExpeditionProxy::ExpeditionRewardRspd, reply);
    StoreList(reply);
}

void ExpeditionProxy::ExpeditionGuildHelperListRspd(const GC_Guild_HelperList_Rspd& reply) {
    PATCHABLE(ExpeditionProxy::ExpeditionGuildHelperListRspd, reply);
    if (reply.errorCode != 0) return;
    // UpdateRemainTime() counts this down, once a second.
    data.guildAssistRemainTime = reply.nextRefreshTime;
    data.assistPlayerDatas.clear();
    for (const HelperListItem& helper : reply.helperList) {
        std::vector<HeroRef> heroes;
        for (const OneHero& hero : helper.heroList) heroes.push_back(heroProxy::OneHero2HeroInfoData(hero));
        data.assistPlayerDatas.push_back({.uid = helper.userId,
                                          .nickName = helper.nickName,
                                          .guildName = helper.guildName,
                                          .guildId = helper.guildBadge,
                                          .avatarId = helper.head,
                                          .avatarFrameId = helper.headFrame,
                                          .cup = helper.cup,
                                          .heroes = HeroTeamData(heroes)});
    }
}

// Gives 0 to a reward to take, 1 to an expedition that hasn't started, and 2 to the rest. The sort
// is stable, so expeditions with the same key stay in the server's order.
static int expeditionSortKey(const ExpeditionRef& expedition) {
    if (expedition->state == EExpeditionState::CanReward) return 0;
    return expedition->state == EExpeditionState::NotFight ? 1 : 2;
}

void ExpeditionProxy::SetExpeditionListData(const std::vector<ExpeditionTask>& taskList) {
    PATCHABLE(ExpeditionProxy::SetExpeditionListData, taskList);
    // Moves the old objects out, so that the new list starts empty while KeepPrepared() can still
    // read the player's choices.
    const std::vector<ExpeditionRef> before = std::exchange(data.expedtionDatas, {});
    data.canRewardCount = data.notFightCount = data.dispatchCount = 0;
    for (size_t i = 0; i < taskList.size(); ++i) {
        const ExpeditionTask& task = taskList[i];
        const ExpeditionRewardConfig* row = ExpeditionRewardConfigManager::Instance().GetConfig(task.taskId);
        if (!row) continue;  // this version of the game doesn't know it
        const auto expedition = std::make_shared<ExpeditionData>();
        expedition->id = task.taskId;
        // The position in the server's list, counted with the skipped tasks. If the second of
        // three tasks is unknown, the other two keep the indexes 0 and 2, which the server expects
        // in requests.
        expedition->index = static_cast<int>(i);
        expedition->itemId = task.taskRewardItemId;
        expedition->count = task.taskRewardItemCount;
        expedition->remainTime = task.taskStateRemainTime;
        expedition->cfg = row;
        expedition->state = task.taskState;
        // Starts with an empty team rather than null, because CallBackAbsent() uses the team
        // without checking the pointer.
        expedition->dispatchHeroTeam = std::make_shared<HeroTeamData>();
        data.expedtionDatas.push_back(expedition);
        // Picks the counter for this state by reference. Skipped tasks are in none of the three,
        // so the counters add up to the size of the list.
        int& count = task.taskState == EExpeditionState::CanReward  ? data.canRewardCount
                     : task.taskState == EExpeditionState::NotFight ? data.notFightCount
                                                                    : data.dispatchCount;
        ++count;
    }
    // Must come before the event, or its listeners would see empty teams and an old selection.
    KeepPrepared(before);
    std::ranges::stable_sort(data.expedtionDatas, {}, expeditionSortKey);
    EventCtrl::inst().TriggerEvent(GameEventType::EVENT_EXPEDITION_UPDATE);
}

// Copies the chosen teams to the new list, for expeditions that haven't started. The expedition that is being prepared
// may have a new index.
void ExpeditionProxy::KeepPrepared(const std::vector<ExpeditionRef>& before) {
    PATCHABLE(ExpeditionProxy::KeepPrepared, before);
    // Clears the selection, which comes back only if its expedition is found below and still
    // hasn't started. The local copy keeps the old index for comparison while the member already
    // gets the new one.
    const int selected = std::exchange(currSelectExpeditionIndex, -1);
    for (const ExpeditionRef& old : before) {
        // Matches by id, because an index may belong to another expedition after a change. If the
        // selected one moves from index 2 to 0, the selection becomes 0. The team object itself is
        // handed over, not a copy, so whoever holds it still changes the team in use.
        const auto now = std::ranges::find(data.expedtionDatas, old->id, &ExpeditionData::id);
        if (now == data.expedtionDatas.end() || old->state != EExpeditionState::NotFight ||
            (*now)->state != EExpeditionState::NotFight)
            continue;
        if (old->index == selected) currSelectExpeditionIndex = (*now)->index;
        (*now)->dispatchHeroTeam = old->dispatchHeroTeam;
        (*now)->guildAssistPlayerIndex = old->guildAssistPlayerIndex;
        (*now)->guildAssistUid = old->guildAssistUid;
        (*now)->guildAssistNickName = old->guildAssistNickName;
        (*now)->guildAssistHero = old->guildAssistHero;
    }
}

// Removes heroes from the chosen teams if they can't go any more.
void ExpeditionProxy::CallBackAbsent() {
    PATCHABLE(ExpeditionProxy::CallBackAbsent);
    for (const ExpeditionRef& expedition : data.expedtionDatas)
        for (auto& [colour, hero] : expedition->dispatchHeroTeam->heroes) {
            // Fetches the hero again by ID, so that the team gets the current object with its
            // current power. A hero who is gone or may not go leaves an empty slot; the colour
            // stays in the map, which is safe to do inside the loop.
            hero = hero ? heroProxy::inst().GetHeroById(hero->ID) : nullptr;
            if (hero && !MayGo(*hero)) hero = nullptr;
        }
}

// ---- Time

void ExpeditionProxy::UpdateRemainTime() {
    PATCHABLE(ExpeditionProxy::UpdateRemainTime);
    if (!data.openging) return;
    if (data.remainTime > 0) --data.remainTime;
    if (data.guildAssistRemainTime > 0) --data.guildAssistRemainTime;
    // Becomes true when the list is to be renewed or an expedition ends in this second. However
    // many are due, one request follows. The |= evaluates its right side even if the flag is
    // already set; with || the expeditions after the first due one would miss a second.
    bool isDue = data.remainTime == 0;
    for (const ExpeditionRef& expedition : data.expedtionDatas)
        if (expedition->state == EExpeditionState::Fighting) isDue |= --expedition->remainTime == 0;
    if (isDue) ExpeditionDataRqst();
}

void ExpeditionProxy::CatchUp() {
    PATCHABLE(ExpeditionProxy::CatchUp);
    if (data.openging) ExpeditionDataRqst();
    // Asks for helpers only while their window is open, because ShowExpeditionAssistView()
    // requests them at each opening anyway.
    if (uiWindowManager::inst().IsAlreadyShowed("ExpeditionAssistView")) ExpeditionGuildHelperListRqst();
}

OFFER_FIELD(ExpeditionData::id);
OFFER_FIELD(ExpeditionData::index);
OFFER_FIELD(ExpeditionData::itemId);
OFFER_FIELD(ExpeditionData::count);
OFFER_FIELD(ExpeditionData::remainTime);
OFFER_FIELD(ExpeditionData::state);
OFFER(ExpeditionData::power);
OFFER(ExpeditionData::seconds);
OFFER(HeroTeamData::GetTeamPower);

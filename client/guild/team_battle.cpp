// The team battle of a guild: its data, requests and windows.
#include <algorithm>

#include "client/config/text_id.h"
#include "client/core/game_event_type.h"
#include "client/core/helper.h"
#include "client/fight_ui/matching_battle_view.h"
#include "client/guild/guild_hall_view.h"
#include "client/guild/guild_proxy.h"
#include "client/guild/guild_sys.h"
#include "client/guild/guild_team_battle_view.h"
#include "client/guild/guild_team_lists.h"
#include "client/guild/guild_team_work_view.h"
#include "client/lobby/battle_main_sys.h"
#include "client/ui/float_tips_controller.h"
#include "client/ui/ui_window_manager.h"
#include "common/messages/fight.h"

// In TellOfTeamFight, campProgress and the two castle texts take a value. The other two texts are
// shown as they stand.
static const TextId prizeCollected = 60012, campProgress = 60039, campWithoutProgress = 60040, castleRecord = 60041,
                    castleWithoutRecord = 60042;

// ---- Data

void GuildProxy::ListenForTeamBattle() {
    PATCHABLE(GuildProxy::ListenForTeamBattle);
    // No message is named here: the parameter type of each handler decides which one it receives.
    // Only the last registration names its event.
    m_listening.to(this, &GuildProxy::GuildTeamBattleDataRspd);
    m_listening.to(this, &GuildProxy::GuildTeamBattleJoinRspd);
    m_listening.to(this, &GuildProxy::GuildTeamBattleRewardListDataRspd);
    m_listening.to(this, &GuildProxy::GuildTeamBattleRewardClaimedDataRspd);
    m_listening.to(this, &GuildProxy::GuildTeamBattleGuildRankDataRspd);
    m_listening.to(this, &GuildProxy::GuildTeamBattlePersonRankDataRspd);
    m_listening.to(this, &GuildProxy::GuildTeamBattleHeroListDataRspd);
    m_listening.to(this, &GuildProxy::SpotRefusedRspd);
    m_listening.to(this, &GuildProxy::LookFromHall);
    m_listening.to(GameEventType::TIME_KEEPING_SECOND_EVENT, this, &GuildProxy::PassTeamBattleTime);
}

// Counts down the remaining times. While the map is open, loads it again when the battle begins or ends, and every 15
// seconds for what other members have achieved.
void GuildProxy::PassTeamBattleTime() {
    PATCHABLE(GuildProxy::PassTeamBattleTime);
    constexpr int maxMapAge = 15;
    // These refer to the stored reply itself, so the countdown changes what
    // GuildTeamWorkView::UpdateTime shows.
    int& secondsToEnd = m_GuildTeamBattleData.rewardTime;
    int& secondsToStart = m_GuildTeamBattleData.nextOpenTime;
    // A time of 1 reaches 0 in this tick. The test must precede the countdown: a test for 0
    // afterwards would be true again on every later tick, and the map would be loaded each second.
    const bool isPhaseOver = secondsToEnd == 1 || secondsToStart == 1;
    if (secondsToEnd > 0) --secondsToEnd;
    if (secondsToStart > 0) --secondsToStart;
    // The age grows only while the map is open, since the first condition ends the test otherwise.
    // Counted from the last load, ticks 1 to 14 return here and tick 15 goes on, unless the end of
    // a phase comes first.
    if (!uiWindowManager::inst().IsAlreadyShowed<GuildTeamWorkView>() || (++m_teamMapAge < maxMapAge && !isPhaseOver))
        return;
    LookAtTeamBattle();
}

bool GuildProxy::HasTeamPrizes() const {
    PATCHABLE(GuildProxy::HasTeamPrizes);
    // Only rewards in the state Achieved count. An empty list, as before the first reply, gives
    // false.
    return std::ranges::count(m_GuildTeamRewardData.personRewardList, EGuildTeamBattleRewardState::Achieved,
                              &GuildTeamBattleReward::rewardState) > 0;
}

// ---- Requests

void GuildProxy::GetGuild_TeamBattleDataRqst() {
    PATCHABLE(GuildProxy::GetGuild_TeamBattleDataRqst);
    // Notes that the player is waiting for the map, so that the reply may open it. Background
    // loads call LookAtTeamBattle directly and leave the map closed if it is closed.
    m_teamMap.await();
    LookAtTeamBattle();
}

void GuildProxy::LookAtTeamBattle() {
    PATCHABLE(GuildProxy::LookAtTeamBattle);
    // Any load restarts the 15 seconds, so a periodic one never follows close behind another.
    m_teamMapAge = 0;
    CG_Guild_TeamBattleData_Rqst().Send(0);
}

void GuildProxy::GetGuild_TeamBattleJoinRqst() {
    PATCHABLE(GuildProxy::GetGuild_TeamBattleJoinRqst);
    CG_Guild_TeamBattleJoin_Rqst().Send(0);
}

void GuildProxy::GetGuild_TeamBattleRewardListRqst() {
    PATCHABLE(GuildProxy::GetGuild_TeamBattleRewardListRqst);
    // Lets the reply open the reward window. The callers that only want fresh data use
    // LookForTeamPrizes, whose reply opens nothing by itself.
    m_teamPrizes.await();
    LookForTeamPrizes();
}

void GuildProxy::LookForTeamPrizes() {
    PATCHABLE(GuildProxy::LookForTeamPrizes);
    CG_Guild_TeamBattleRewardList_Rqst().Send(0);
}

void GuildProxy::GetGuild_TeamBattleRewardClaimedRqst(int index) {
    PATCHABLE(GuildProxy::GetGuild_TeamBattleRewardClaimedRqst, index);
    CG_Guild_TeamBattleRewardClaimed_Rqst{.personOrGuild = 1, .rewardIndex = index}.Send(0);
}

void GuildProxy::GetGuild_TeamBattleGuildRankRqst() {
    PATCHABLE(GuildProxy::GetGuild_TeamBattleGuildRankRqst);
    m_teamRanks.await();
    CG_Guild_TeamBattleGuildRank_Rqst().Send(0);
}

void GuildProxy::GetGuild_TeamBattlePersonRankRqst() {
    PATCHABLE(GuildProxy::GetGuild_TeamBattlePersonRankRqst);
    CG_Guild_TeamBattlePersonRank_Rqst().Send(0);
}

void GuildProxy::GetGuild_TeamBattleHeroListRqst() {
    PATCHABLE(GuildProxy::GetGuild_TeamBattleHeroListRqst);
    CG_Guild_TeamBattleHeroList_Rqst().Send(0);
}

// ---- Replies

void GuildProxy::GuildTeamBattleDataRspd(const GC_Guild_TeamBattleData_Rspd& reply) {
    PATCHABLE(GuildProxy::GuildTeamBattleDataRspd, reply);
    uiWindowManager& windows = uiWindowManager::inst();
    // True if the player has asked for the map or has it open. Otherwise the new data is stored
    // without opening anything, and a refusal isn't shown.
    const bool isWanted = m_teamMap.mayOpen() || windows.IsAlreadyShowed<GuildTeamWorkView>();
    if (reply.errorCode != 0) {
        // Close the battle's windows. They would show camps that the player can no longer attack.
        windows.ForceClose<GuildTeamBattleView, GuildTeamFinalView, GuildTeamWorkView>();
        if (isWanted) FloatTipsController::inst().ShowRefusal(reply.message);
        return;
    }
    // Keeps the old data for the comparisons below. The new data must be in place before
    // OpenGuildTeamView, which draws from the member and not from the reply.
    const GC_Guild_TeamBattleData_Rspd before = std::exchange(m_GuildTeamBattleData, reply);
    if (isWanted) GuildSys::inst().OpenGuildTeamView();
    // An id of 0 means that the player is in no battle yet, so this asks to join. The id itself
    // comes with a later load of the map, and each reply that still has 0 asks again.
    if (reply.selfBattleId == 0) GetGuild_TeamBattleJoinRqst();
    // A new battle or more progress can change the rewards. A periodic reply with the same values
    // doesn't load them again.
    if (reply.selfBattleId != before.selfBattleId || reply.personPercent != before.personPercent) LookForTeamPrizes();
    // Clears the flag, so a fight is reported once. A refused reply has returned above and leaves
    // it set for the next good one.
    if (std::exchange(m_tellsOfTeamFight, false)) TellOfTeamFight(before);
}

void GuildProxy::TeamFightIsOver() {
    PATCHABLE(GuildProxy::TeamFightIsOver);
    // Only takes note. The result of the fight isn't known until the next battle data arrives and
    // can be compared with the old.
    m_tellsOfTeamFight = true;
}

void GuildProxy::TellOfTeamFight(const GC_Guild_TeamBattleData_Rspd& before) {
    PATCHABLE(GuildProxy::TellOfTeamFight, before);
    const GC_Guild_TeamBattleData_Rspd& now = m_GuildTeamBattleData;
    if (now.selfBattleId != before.selfBattleId) return;  // a new battle, or no earlier data to compare with
    const int percent = now.personPercent - before.personPercent, damage = now.levelFinal.damage;
    // A fight at the castle uses up a ticket, so going from 3 tickets to 2 shows that it took
    // place there.
    const bool wasAtCastle = now.finalChallengeTicket < before.finalChallengeTicket;
    // With a former damage of 5000, a new value of 6200 is a record, while an unchanged 5000 is
    // not.
    const TextId& atCastle = damage > before.levelFinal.damage ? castleRecord : castleWithoutRecord;
    // The castle is checked first, as a fight there isn't measured by progress. For a camp, going
    // from 40 to 55 percent reports 15.
    const std::string news = wasAtCastle   ? atCastle(Helper::GetMoneyStr(damage))
                             : percent > 0 ? campProgress(percent)
                                           : std::string(campWithoutProgress);
    FloatTipsController::inst().ShowTips(news);
}

// Loads the rewards while the hall is open, because it shows whether the player can claim any.
void GuildProxy::LookFromHall(const GC_Guild_Data_Rspd& reply) {
    PATCHABLE(GuildProxy::LookFromHall, reply);
    if (reply.errorCode == 0 && reply.guildTeamBattleUnlock > 0 &&
        uiWindowManager::inst().IsAlreadyShowed<GuildHallView>())
        LookForTeamPrizes();
}

void GuildProxy::GuildTeamBattleJoinRspd(const GC_Guild_TeamBattleJoin_Rspd& reply) {
    // Takes nothing from the reply: the battle's data comes with the map.
    PATCHABLE(GuildProxy::GuildTeamBattleJoinRspd, reply);
}

void GuildProxy::GuildTeamBattleRewardListDataRspd(const GC_Guild_TeamBattleRewardList_Rspd& reply) {
    PATCHABLE(GuildProxy::GuildTeamBattleRewardListDataRspd, reply);
    const bool opensWindow = m_teamPrizes.mayOpen();
    if (reply.errorCode != 0) {
        if (opensWindow) FloatTipsController::inst().ShowRefusal(reply.message);
        return;
    }
    // Comes before the calls below. They don't pass the reply on, so the windows can only find the
    // new list here.
    m_GuildTeamRewardData = reply;
    GuildSys::inst().RefreshHallView();
    // An open reward window is redrawn even if the player didn't ask, for example after a claim,
    // when the list is loaded again.
    if (opensWindow || uiWindowManager::inst().IsAlreadyShowed<GuildTeamRewardView>())
        GuildSys::inst().OpenTeamRewadView();
}

// Loads the list again, also after a refusal: it shows what the player can still claim.
void GuildProxy::GuildTeamBattleRewardClaimedDataRspd(const GC_Guild_TeamBattleRewardClaimed_Rspd& reply) {
    PATCHABLE(GuildProxy::GuildTeamBattleRewardClaimedDataRspd, reply);
    if (reply.errorCode == 0) FloatTipsController::inst().ShowTips(prizeCollected);
    LookForTeamPrizes();
}

void GuildProxy::GuildTeamBattleGuildRankDataRspd(const GC_Guild_TeamBattleGuildRank_Rspd& reply) {
    PATCHABLE(GuildProxy::GuildTeamBattleGuildRankDataRspd, reply);
    const bool opensWindow = m_teamRanks.mayOpen();
    if (reply.errorCode != 0) return FloatTipsController::inst().ShowRefusal(reply.message);
    m_GuildTeamRankData = reply;
    // The ranking window opens below without waiting for this second reply, whose handler stores
    // the data and touches no window.
    GetGuild_TeamBattlePersonRankRqst();
    if (opensWindow) GuildSys::inst().OpenTeamRankingView();
}

void GuildProxy::GuildTeamBattlePersonRankDataRspd(const GC_Guild_TeamBattlePersonRank_Rspd& reply) {
    PATCHABLE(GuildProxy::GuildTeamBattlePersonRankDataRspd, reply);
    // A refusal keeps the ranks from the last good reply and isn't shown to the player.
    if (reply.errorCode == 0) m_GuildTeamPersonRank = reply;
}

void GuildProxy::GuildTeamBattleHeroListDataRspd(const GC_Guild_TeamBattleHeroList_Rspd& reply) {
    PATCHABLE(GuildProxy::GuildTeamBattleHeroListDataRspd, reply);
    if (reply.errorCode == 0) m_GuildTeamHeroList = reply;
}

// Other members may have taken the camp in the meantime, so load the map again.
void GuildProxy::SpotRefusedRspd(const GC_Match_Register_Rspd& reply) {
    PATCHABLE(GuildProxy::SpotRefusedRspd, reply);
    // Needs no await, because the reply redraws a map that is already open.
    if (reply.errorCode != 0 && uiWindowManager::inst().IsAlreadyShowed<GuildTeamWorkView>()) LookAtTeamBattle();
}

// ---- Windows

// Returns the window, and opens it if necessary. Returns null during a fight or the search for one, when a late reply
// must not open a window.
template <class View>
static View* openTeamWindow() {
    uiWindowManager& windows = uiWindowManager::inst();
    // Comes before the check for a fight, so a window that is already open can still be refreshed
    // during one. Only opening a new window is held back.
    if (View* shown = windows.Showing<View>()) return shown;
    const bool isBusy = BattleMainSys::inst().m_IsInbattle || windows.IsAlreadyShowed<MatchingBattleView>();
    return isBusy ? nullptr : windows.ShowWindow<View>();
}

// Opens the team battle's map with the last known data and requests new data. The progress bars then grow from the old
// values to the new ones.
void GuildSys::GuildTeamFightResultView() {
    PATCHABLE(GuildSys::GuildTeamFightResultView);
    // Without a battle id there is no earlier data to draw, so the map stays closed until the
    // reply.
    if (GuildProxy::inst().m_GuildTeamBattleData.guildBattleId > 0) OpenGuildTeamView();
    // An open map only needs new data. If it isn't open, for lack of data or because the player is
    // busy, the request below has to await, or its reply wouldn't open the map.
    if (uiWindowManager::inst().IsAlreadyShowed<GuildTeamWorkView>()) return GuildProxy::inst().LookAtTeamBattle();
    GuildProxy::inst().GetGuild_TeamBattleDataRqst();
}

void GuildSys::OpenGuildTeamView() {
    PATCHABLE(GuildSys::OpenGuildTeamView);
    // A map that has just opened has drawn only its notice, and one that was open still shows old
    // data; RefreshUI is needed in both cases.
    if (GuildTeamWorkView* view = openTeamWindow<GuildTeamWorkView>()) view->RefreshUI();
}

void GuildSys::OpenTeamRewadView() {
    PATCHABLE(GuildSys::OpenTeamRewadView);
    if (GuildTeamRewardView* view = openTeamWindow<GuildTeamRewardView>()) view->RefreshUI();
}

void GuildSys::OpenTeamRankingView() {
    PATCHABLE(GuildSys::OpenTeamRankingView);
    openTeamWindow<GuildTeamRankView>();
}

void GuildSys::OpenTeamBattleView(GuildSpotType type, const GuildTeamBattleLevel& level) {
    PATCHABLE(GuildSys::OpenTeamBattleView, type, level);
    if (GuildTeamBattleView* view = openTeamWindow<GuildTeamBattleView>()) view->RefreshUI(type, level);
}

void GuildSys::OpenTeamChooseHeroView(int bonusHero, int combat) {
    PATCHABLE(GuildSys::OpenTeamChooseHeroView, bonusHero, combat);
    if (auto* view = openTeamWindow<GuildTeamChooseHeroView>()) view->SetSuperHero(bonusHero, combat);
}

void GuildSys::OpenTeamTipView() {
    PATCHABLE(GuildSys::OpenTeamTipView);
    // RefreshUI is empty in this window, so opening it is enough.
    openTeamWindow<GuildTeamTipView>();
}

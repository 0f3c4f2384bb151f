// The search for a rival.
#include "client/battle/board/game_play_controller.h"
#include "client/config/text_id.h"
#include "client/core/game_config.h"
#include "client/core/logger.h"
#include "client/fight/pvp_data_proxy.h"
#include "client/fight_ui/matching_battle_view.h"
#include "client/guide/guide_sys.h"
#include "client/lobby/battle_main_sys.h"
#include "client/net/net_manager.h"
#include "client/player/game_data_porx.h"
#include "client/ui/float_tips_controller.h"
#include "client/ui/ui_hepler.h"
#include "client/ui/ui_window_manager.h"
#include "engine/files/files.h"

static const TextId rivalStaysAway = 70061, friendStaysAway = 70062;

static void endSearch(bool found) {
    if (auto* view = uiWindowManager::inst().Showing<MatchingBattleView>()) view->StopReduceTIme(found);
}

void PvpDataProxy::MatchRegisterRqst(EMatchType type, int heroId, int guildbattletype, const std::string& heroIds) {
    PATCHABLE(PvpDataProxy::MatchRegisterRqst, type, heroId, guildbattletype, heroIds);
    sought = {.matchType = type, .heroId = heroId, .params1 = guildbattletype, .params2 = heroIds};
    m_register.start(sought);
}

void PvpDataProxy::MatchResultRqst() {
    PATCHABLE(PvpDataProxy::MatchResultRqst);
    if (!matchKey) return MatchRegisterRqst(m_matchType, sought.heroId, sought.params1, sought.params2);
    CG_Match_Result_Rqst{.matchKey = *matchKey}.Send(0);
}

void PvpDataProxy::MatchCancelRqst() {
    PATCHABLE(PvpDataProxy::MatchCancelRqst);
    m_register.stop();
    // Withdraw a search whose reply is still missing. Otherwise this reply would replace the player's next search.
    const bool mayHaveBegun = NetManager::inst().Withdraw(CG_Match_Register_Rqst::wCmd);
    const std::string key = matchKey.value_or("");
    if (key.empty() && !mayHaveBegun) return Logger::info("取消匹配matchKey为空");
    CG_Match_Cancel_Rqst{.matchKey = key}.Send(0);
}

void PvpDataProxy::StopSearch() {
    PATCHABLE(PvpDataProxy::StopSearch);
    MatchCancelRqst();
    matchKey.reset();
}

// Runs if the rival never joined. Leaves the fight, which doesn't count, and searches for another rival.
void PvpDataProxy::LookForAnother() {
    PATCHABLE(PvpDataProxy::LookForAnother);
    awaited = Awaited::Nothing;
    m_IsResetBoard = false;
    storedRoom.remove();
    BattleMainSys& lobby = BattleMainSys::inst();
    if (GamePlayController::isInBattle) lobby.CloseGameOver(true, false);
    uiWindowManager::inst().HideWindow<MatchingBattleView>();
    if (lobby._isFriendlyBattleMatch) return FloatTipsController::inst().ShowTips(friendStaysAway);
    // After a restart of the game, the search's parameters are gone, so it can't be repeated.
    if (MatchResultData.matchUserId.empty()) return FloatTipsController::inst().ShowTips(UIHepler::GetString(cutShort));
    FloatTipsController::inst().ShowTips(rivalStaysAway);
    lobby.ShowMatchingView(false);
    const CG_Match_Register_Rqst last = sought;
    MatchRegisterRqst(static_cast<EMatchType>(last.matchType), last.heroId, last.params1, last.params2);
}

void PvpDataProxy::FriendlyBattleMatch(const std::string& key) {
    PATCHABLE(PvpDataProxy::FriendlyBattleMatch, key);
    // Withdraw a search that the player has started since they accepted the invitation. It would cancel the fight.
    NetManager::inst().Withdraw(CG_Match_Register_Rqst::wCmd);
    matchKey = key;
    m_register.start(CG_Match_Result_Rqst{.matchKey = key});
}

void PvpDataProxy::MatchRegisterRspd(const GC_Match_Register_Rspd& reply) {
    PATCHABLE(PvpDataProxy::MatchRegisterRspd, reply);
    m_register.stop();
    if (reply.errorCode != 0) {
        if (!reply.message.empty()) FloatTipsController::inst().ShowRefusal(reply.message);
        return endSearch(false);
    }
    Logger::info("战斗数据：MatchRegister");
    matchKey = reply.matchKey;
    m_MatchTime = reply.matchTime;
    auto* view = uiWindowManager::inst().Showing<MatchingBattleView>();
    if (!view) return StopSearch();  // the player cancelled before the reply arrived
    view->SetMatchTime();
    if (!GuideSys::inst().isOpeningOver() && GameConfig::m_IsGuide)
        endSearch(true);  // the tutorial has a fixed rival
    else
        MatchResultRqst();
}

void PvpDataProxy::MatchResultRspd(const GC_Match_Result_Rspd& reply) {
    PATCHABLE(PvpDataProxy::MatchResultRspd, reply);
    // Without a key, the search was cancelled or has already succeeded, so ignore the reply.
    if (reply.errorCode != 0 || !matchKey) return;
    if (!uiWindowManager::inst().IsAlreadyShowed<MatchingBattleView>()) return StopSearch();
    Logger::info("战斗数据：MatchResult");
    if (reply.matchResult != 1) return Logger::info("继续匹配");
    m_register.stop();
    if (reply.matchUserId.empty()) {
        Logger::info("匹配结束,找不到对手");
        return endSearch(false);
    }
    MatchResultData = {.result = reply.errorCode,
                       .matchUserId = reply.matchUserId,
                       .roomKey = reply.roomKey,
                       .matchUserNickName = reply.matchUserNickName,
                       .matchUserGuildName = reply.matchUserGuildName,
                       .matchUserGuildBadge = reply.matchUserGuildBadge,
                       .matchUserHead = reply.matchUserHead,
                       .matchUserAvatarFrame = reply.matchUserHeadFrame,
                       .matchUserCup = reply.matchUserCup,
                       .matchUserHeroList = reply.matchUserHeroList,
                       .selfHeroList = reply.selfHeroList};
    m_matchType = reply.matchType;
    if (m_matchType != EMatchType::Training) storedRoom.set(reply.roomKey);
    endSearch(true);
    matchKey.reset();
}

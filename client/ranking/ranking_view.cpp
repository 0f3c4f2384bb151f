/*
 * Draws the ranking window from the data cached in BattleMainProxy and requests whatever is
 * missing. BattleMainSys::rankingType is the shared state that selects the tab: the tab control
 * writes it, LockTabs may correct it, and nearly every drawing step reads it. RefreshView is the
 * centre: it settles the tab, fills the list, the player's own row and the hint about the next
 * better place, and finally the top three. Drawing and taps get their rows from Players() and
 * Guilds(), of which at most one is non-null. Within each tab, the own row must be drawn before
 * the hint, because drawing it clears the hint.
 */
#include "client/ranking/ranking_view.h"

#include <algorithm>
#include <array>
#include <charconv>

#include "client/config/rank_config.h"
#include "client/config/text_id.h"
#include "client/config/world_par_config.h"
#include "client/core/game_event_type.h"
#include "client/core/helper.h"
#include "client/guild/guild_proxy.h"
#include "client/guild/guild_sys.h"
#include "client/lobby/battle_main_proxy.h"
#include "client/lobby/battle_main_sys.h"
#include "client/player/game_data_porx.h"
#include "client/ui/float_tips_controller.h"
#include "client/ui/ui_hepler.h"
#include "client/ui/ui_vfx_datas.h"
#include "client/ui/ui_window_manager.h"
#include "engine/base/format.h"
#include "engine/toolkit/scroll_pane.h"
#include "ui_packages/BattleMainUI/UI_gourpRankIcon.h"

using BattleMainUI::UI_rankingView;
using BattleMainUI::UI_rankItem;

REGISTER_WINDOW(RankingView, Layer::Dialog);

// The first two are the ranks that open the season tab and the guild tab. The third is printed as
// the upper limit in member counts such as "12/30".
static constexpr Parameter seasonRank{41}, guildRank{40004}, maxMembers{40002};
static const TextId bestOfAll = 100703, noGuild = 50007, members = 100714;
static constexpr const char* noBadge = "ui://0al9flw1w3wibw";

static const BattleMainData& model() {
    return BattleMainProxy::inst().battleMainData;
}
static int ownRank() {
    return gameDataPorx::inst()._data.rank;
}
// An empty guild id means that the player is in no guild.
static bool hasGuild() {
    return !gameDataPorx::inst()._data.guildId.empty();
}
// An empty badge gives the placeholder picture, so callers need no check of their own.
static std::string badgeUrl(const std::string& badge) {
    return badge.empty() ? noBadge : UIHepler::GetGuildBadgePath(badge);
}

void RankingView::OnInit() {
    UI_rankingView& view = *mContentPane();
    view.m_rankList->setVirtual();
    CloseBy({view.m_closeBtn, view.m_closetipbg});
    view.m_rewardRankingBtn->onClick.set({this, &RankingView::ShowRewardRanking});
    view.m_rewardBtn->onClick.set({this, &RankingView::GetSeasonReward});
    view.m_lockClick->onClick.set({this, &RankingView::ShowLockedTips});
    view.m_guildlockClick->onClick.set({this, &RankingView::ShowGuildLockedTips});
    view.m_aheadBg->onClick.set({this, &RankingView::ShowAhead});
    view.m_rankingTypeCtrl->onChanged.set({this, &RankingView::OnTypeCtrlChange});
}

void RankingView::AddListeners() {
    m_listening.to(this, &RankingView::GuildEntered);
    // Two handlers run every second: one redraws the remaining time of the season, the other
    // repeats the request for a list that is still missing.
    m_listening.to(GameEventType::TIME_KEEPING_SECOND_EVENT, this, &RankingView::SetCountDown);
    m_listening.to(GameEventType::TIME_KEEPING_SECOND_EVENT, this, &RankingView::AskForList);
}

void RankingView::OnShown() {
    UIVfxDatas::PlaceOnce(mContentPane()->m_vfx, "ui_flash_gold");
    // Draws from the cache right away, so the window does not stay blank until a reply comes.
    RefreshView();
}

// ---- Tabs

void RankingView::OnTypeCtrlChange() {
    PATCHABLE(RankingView::OnTypeCtrlChange);
    // The pages of the control must stand in the order of E_RankingType's values. RefreshView
    // relies on the same match when it casts the other way.
    const auto type = static_cast<E_RankingType>(mContentPane()->m_rankingTypeCtrl->selectedIndex());
    // Store the type first, since RefreshView reads it. LockTabs may then set the shared field
    // back to the cups, but the local copy keeps the tapped tab, and the requests below go by that
    // copy.
    BattleMainSys::inst().rankingType = type;
    RefreshView();
    // All tabs share one list widget, so the scroll position of the previous tab must not carry
    // over.
    mContentPane()->m_rankList->scrollPane()->scrollTop();
    if (type == E_RankingType::SeasonRanking) BattleMainProxy::inst().WeekRankDataRqst();
    if (type == E_RankingType::GuildRanking) BattleMainProxy::inst().GuildRankRqst();
}

void RankingView::GuildEntered(const GC_Guild_Enter_Rspd& reply) {
    PATCHABLE(RankingView::GuildEntered, reply);
    // Joining a guild changes which guild counts as the player's own, so the guild ranking is
    // requested again. A reply with an error changes nothing.
    if (reply.errorCode == 0) BattleMainProxy::inst().GuildRankRqst();
}

void RankingView::RefreshView() {
    PATCHABLE(RankingView::RefreshView);
    static const TextId season = 100712;
    // Only the guild tab switches this off, for players without a guild. Resetting it here keeps
    // that state from leaking into the other tabs.
    mContentPane()->m_hasGuild.show(true);
    mContentPane()->m_seasonRakingText->setText(season);
    const bool hasSeason = model().seasonRankingData && model().seasonRankingData->opening;
    // This happens on every tab, because LockTabs needs the season's data to decide whether the
    // season tab is open.
    if (!hasSeason) BattleMainProxy::inst().WeekRankDataRqst();
    // This must come before the type is read below, since it may replace a locked tab by the cups.
    LockTabs();
    mContentPane()->m_rankingTypeCtrl->setSelectedIndex(static_cast<int>(BattleMainSys::inst().rankingType));
    switch (BattleMainSys::inst().rankingType) {
        case E_RankingType::CupRanking:
            SetCupRankingData();
            break;
        case E_RankingType::SeasonRanking:
            SetSeasonRankingData();
            break;
        case E_RankingType::GuildRanking:
            SetGuildRankingData();
            break;
    }
    // One call serves all three tabs, as it takes its rows from Players() and Guilds().
    SetStage();
}

void RankingView::LockTabs() {
    PATCHABLE(RankingView::LockTabs);
    const auto& season = model().seasonRankingData;
    // Someone who already takes part in the open season keeps the tab even below the needed rank.
    // If the tab needed rank 5, a player of rank 3 with an entry could still open it, and one
    // without an entry could not.
    const bool takesPart = season && season->opening && season->entry;
    const bool isSeasonLocked = !takesPart && ownRank() < valueOf(seasonRank);
    // Membership counts in the same way: a guild member sees the guild tab at any rank.
    const bool areGuildsLocked = !hasGuild() && ownRank() < valueOf(guildRank);
    // The two controls have opposite senses: this one is shown when its tab is locked, the next
    // one when its tab is open.
    mContentPane()->m_seasonRakingActivateStateCtrl.show(isSeasonLocked);
    mContentPane()->m_guildActiveCon.show(!areGuildsLocked);
    // If the tab of the last visit is locked now, show the ranking by cups.
    E_RankingType& type = BattleMainSys::inst().rankingType;
    // Since type is a reference, the assignment changes the shared field, and RefreshView draws
    // the cups in this same pass.
    if ((type == E_RankingType::SeasonRanking && isSeasonLocked) ||
        (type == E_RankingType::GuildRanking && areGuildsLocked))
        type = E_RankingType::CupRanking;
}

// Requests a missing list again. The last request may have been refused, or dropped because it came too soon.
void RankingView::AskForList() {
    PATCHABLE(RankingView::AskForList);
    constexpr int pause = 3;
    // A list that has arrived empty still gives a non-null pointer, so the requests stop as soon
    // as there is an answer, even if nobody is ranked.
    if (Players() || Guilds()) return;
    switch (BattleMainSys::inst().rankingType) {
        case E_RankingType::CupRanking:
            CG_RankList_Data_Rqst().Send(pause);
            return;
        case E_RankingType::SeasonRanking:
            return BattleMainProxy::inst().WeekRankDataRqst();
        case E_RankingType::GuildRanking:
            CG_Guild_RankList_Rqst().Send(pause);
            return;
    }
}

static void showNeededRank(Parameter opensAt) {
    static const TextId opensAtRank = 96001;
    // Calling the text id with the rank puts that number into the translated sentence.
    FloatTipsController::inst().ShowTips(opensAtRank(valueOf(opensAt)));
}

void RankingView::ShowLockedTips() {
    PATCHABLE(RankingView::ShowLockedTips);
    showNeededRank(seasonRank);
}

void RankingView::ShowGuildLockedTips() {
    PATCHABLE(RankingView::ShowGuildLockedTips);
    showNeededRank(guildRank);
}

// ---- Cups

void RankingView::SetCupRankingData() {
    PATCHABLE(RankingView::SetCupRankingData);
    const auto& ranking = model().rankingData;
    mContentPane()->m_titleText->setText(bestOfAll);
    // Until the ranking arrives the count is 0 and isKnown is false, so the list is blank but does
    // not claim that nobody is ranked.
    SetList(ranking ? ranking->RankingList.size() : 0, ranking.has_value());
    // Without a ranking, the row is built with place 0, which means unranked, and the cups known
    // locally. This call also clears the hint and m_ahead, so both are set after it.
    SetPlayerRankingData(ranking ? ranking->playerData : RankInfoData::Own(0, gameDataPorx::inst()._data.cup));
    SetGourpData();
    // The hint shows the difference in score: with 5200 ahead and 5000 of one's own, SetAhead gets
    // 200.
    if (ranking && ranking->ahead)
        SetAhead(ranking->ahead->name, ranking->ahead->rankSoure - ranking->playerData.rankSoure);
    // An empty id makes a tap on the hint do nothing.
    m_ahead = ranking && ranking->ahead ? ranking->ahead->userid : "";
}

void RankingView::SetGourpData() {
    PATCHABLE(RankingView::SetGourpData);
    UI_rankingView& view = *mContentPane();
    // The config of the player's own rank supplies an icon and a name first, so that both are
    // filled even before the ranking arrives.
    if (const Rankconfig* row = RankconfigManager::Instance().GetConfig(ownRank())) {
        view.m_n5->setUrl("ui://common/" + row->group_resource);
        view.m_groupName->setText(UIHepler::GetString(row->group_name));
    }
    const GroupConfig* group =
        model().rankingData ? RankconfigManager::Instance().GetGroupConfig(model().rankingData->group) : nullptr;
    // Without a known group, the name set above stays. Otherwise the ranking's group replaces it
    // and also supplies the row of rank icons.
    if (!group) return;
    view.m_groupName->setText(UIHepler::GetString(group->name));
    view.m_groupRankIconList->show<BattleMainUI::UI_gourpRankIcon>(
        group->rankList, [](BattleMainUI::UI_gourpRankIcon& icon, int rank) {
            icon.m_gourpRankIcon->setUrl(UIHepler::GetRnakIcon(rank));
        });
}

// ---- The season

void RankingView::SetSeasonRankingData() {
    PATCHABLE(RankingView::SetSeasonRankingData);
    static const TextId notTakingPart = 100710;
    const auto& season = model().seasonRankingData;
    // The season's data can be there without its list, so both are checked. Only then does an
    // empty list mean that nobody is ranked.
    const bool isKnown = season && season->RankingList;
    SetList(isKnown ? season->RankingList->size() : 0, isKnown);
    const GroupConfig* group = season ? RankconfigManager::Instance().GetGroupConfig(season->group) : nullptr;
    mContentPane()->m_titleText->setText(group ? UIHepler::GetString(group->name) : "");
    // Page 0 is the neutral state. It stays if the function returns early, so that no page of an
    // earlier draw remains.
    mContentPane()->m_seasonRankingStateCtrl->setSelectedIndex(0);
    SetPlayerRankingData(season ? season->playerData : RankInfoData::Own(0, 0));
    // Return before SetSeasonState, which dereferences the season without a check. AskForList
    // repeats this request while the list is missing.
    if (!isKnown) return BattleMainProxy::inst().WeekRankDataRqst();
    SetSeasonState();
    // Whoever does not take part gets no place and a note instead of the hint. SetOwnPlace has
    // already emptied m_ahead, so tapping the note opens nobody.
    if (!season->entry) {
        mContentPane()->m_rank->setText("");
        return TellPlace(notTakingPart);
    }
    // Places count from 1 and indices from 0, so the row one place above is at place - 2: for
    // place 5 that is index 3, the fourth row. A negative place becomes 0 first, as the cast would
    // turn it into a huge number.
    const size_t place = static_cast<size_t>(std::max(season->playerData.ranking, 0));
    // Test for less than 2 before subtracting, because an unsigned 0 - 2 would wrap around. The
    // second test covers players ranked below the end of the list: with 100 rows, place 101 still
    // finds its neighbour at index 99, but place 102 does not.
    if (place < 2 || place - 2 >= season->RankingList->size()) return;
    const RankInfoData& ahead = season->RankingList->at(place - 2);
    SetAhead(ahead.name, ahead.rankSoure - season->playerData.rankSoure);
    m_ahead = ahead.userid;
}

// Selects the layout's page for the season's state.
void RankingView::SetSeasonState() {
    PATCHABLE(RankingView::SetSeasonState);
    static const TextId rewardSoFar = 100708, yourReward = 100707, notTakingPart = 100710, isCollected = 100709;
    // The caller must have checked that the season is there.
    const SeasonRankingData& season = *model().seasonRankingData;
    // The values are page indices of the layout, from none = 0 to collected = 7. A new or moved
    // name shifts those after it, so the order has to follow the layout.
    enum Page { none, lastReward, running, calculatingForOthers, calculating, over, reward, collected } page = none;
    switch (season.rankingState) {
        case EWeekRankStatus::NotStart:
            break;
        case EWeekRankStatus::Starting:
            // If a reward is waiting while a season runs, it takes precedence over the plain page
            // of the running season.
            page = season.reward ? lastReward : running;
            break;
        case EWeekRankStatus::Calculating:
            page = season.entry ? calculating : calculatingForOthers;
            break;
        case EWeekRankStatus::Rewarding:
            // Entry is tested first: without it the page is over, whatever reward says. With it, a
            // waiting reward gives reward, and none left gives collected.
            page = !season.entry ? over : season.reward ? reward : collected;
            break;
    }
    mContentPane()->m_seasonRankingStateCtrl->setSelectedIndex(page);
    if (page == over) mContentPane()->m_rewardTips2Txt->setText(notTakingPart);
    if (page == lastReward) mContentPane()->m_rewardTips2Txt->setText(rewardSoFar);
    if (page == reward || page == collected) mContentPane()->m_rewardTips2Txt->setText(yourReward);
    // The prize is drawn on these three pages only. On the collected page, a note follows the
    // amount.
    if (page == lastReward || page == reward) SetSeasonReward("");
    if (page == collected) SetSeasonReward(isCollected);
    // Fill in the time now, or the label would show old text until the next second's event.
    SetCountDown();
}

void RankingView::SetSeasonReward(const std::string& suffix) {
    PATCHABLE(RankingView::SetSeasonReward, suffix);
    const auto& award = model().seasonRankingData->award;
    // Only the first item of the award is shown. Without an award or items, a default item stands
    // in, so the lines below need no further checks.
    const OneItem prize = award && !award->awards.empty() ? award->awards[0] : OneItem();
    mContentPane()->m_rewardIcon->setUrl(UIHepler::GetItemSmallIcon(prize.itemId));
    // Item id 0 counts as no prize and leaves the text blank, without the suffix.
    mContentPane()->m_rewardCountTxt->setText(prize.itemId == 0 ? "" : Helper::GetMoneyStr(prize.count) + suffix);
}

void RankingView::SetCountDown() {
    PATCHABLE(RankingView::SetCountDown);
    static const TextId endsIn = 100704, counting = 100705, nextIn = 100706;
    const auto& season = model().seasonRankingData;
    // The event comes every second on every tab, so anything but a loaded season on its own tab is
    // ignored.
    if (BattleMainSys::inst().rankingType != E_RankingType::SeasonRanking || !season || !season->RankingList) return;
    ui::TextField& text = *mContentPane()->m_rewardTipsTxt;
    switch (season->rankingState) {
        case EWeekRankStatus::NotStart:
            return;
        case EWeekRankStatus::Starting:
            // The remaining time is only read here; this function does not count it down.
            return text.setText(std::string(endsIn) + GetTimeString(season->remainTime));
        case EWeekRankStatus::Calculating:
            return text.setText(counting);
        case EWeekRankStatus::Rewarding:
            return text.setText(std::string(nextIn) + GetTimeString(season->remainTime));
    }
}

// Returns the time in its largest unit and the next smaller one, such as "2h0m".
std::string RankingView::GetTimeString(int seconds) const {
    PATCHABLE(RankingView::GetTimeString, seconds);
    // The units stand in the same order as the values, from the largest to the smallest, because
    // one index serves both arrays.
    static const TextId units[] = {10010, 10007, 10008, 10009};
    const std::array<int, 4> values = UIHepler::GetTimeFormatValue(seconds);
    // The search leaves out the last value. If the first three are 0, it ends at index 3, so {0,
    // 0, 0, 45} gives the smallest unit alone, and a time of 0 still gives a text.
    const size_t first = static_cast<size_t>(
        std::find_if(values.begin(), values.end() - 1, [](int value) { return value > 0; }) - values.begin());
    // The smallest unit has none after it, and the check on first keeps the index inside the
    // arrays. For {0, 2, 0, 5}, first is 1: the 2 and the 0 are shown and the 5 is dropped.
    return units[first](values[first]) + (first < 3 ? units[first + 1](values[first + 1]) : "");
}

void RankingView::ShowRewardRanking() {
    PATCHABLE(RankingView::ShowRewardRanking);
    BattleMainSys::inst().ShowWeekRewardView();
}

void RankingView::GetSeasonReward() {
    PATCHABLE(RankingView::GetSeasonReward);
    BattleMainProxy::inst().WeekRankRewardRqst();
}

// ---- Guilds

void RankingView::SetGuildRankingData() {
    PATCHABLE(RankingView::SetGuildRankingData);
    const auto& ranking = model().guildRankData;
    mContentPane()->m_titleText->setText(bestOfAll);
    SetList(ranking ? ranking->rankList.size() : 0, ranking.has_value());
    // The player may have left the guild since the ranking arrived.
    const GuildRankData own = ranking && hasGuild() ? *ranking : GuildRankData();
    // This clears the hint and m_ahead through SetOwnPlace, so it runs before SetAhead. It also
    // runs without a ranking, to show the guild's name and badge from GuildProxy.
    SetGuildPlayerInfo(own);
    if (!ranking) return BattleMainProxy::inst().GuildRankRqst();
    // The same step from place to index as in the season: place 2 looks at index 0. Unranked
    // guilds and the first place return here and keep what SetOwnPlace wrote.
    const size_t place = static_cast<size_t>(std::max(own.selfGuildRank, 0));
    if (place < 2 || place - 2 >= ranking->rankList.size()) return;
    const RankListItem& ahead = ranking->rankList.at(place - 2);
    SetAhead(ahead.guildName, ahead.cup - own.selfGuildCup);
    m_ahead = ahead.guildId;
}

void RankingView::SetGuildPlayerInfo(const GuildRankData& ranking) {
    PATCHABLE(RankingView::SetGuildPlayerInfo, ranking);
    UI_rankingView& view = *mContentPane();
    SetOwnPlace(ranking.selfGuildRank);
    view.m_hasGuild.show(hasGuild());
    const GuildData& own = GuildProxy::inst().mData;
    // While the ranking has no name for the guild, the name from GuildProxy is used. The badge
    // below falls back in the same way.
    const std::string& name = ranking.selfGuildName.empty() ? own.guildName : ranking.selfGuildName;
    view.m_playerName->setText(hasGuild() ? name : std::string(noGuild));
    // The player tabs use this same text field and may have switched the effect on, so it is
    // switched off for a guild's name.
    UIHepler::SetGTextFlash(view.m_playerName, false);
    view.m_guildName->setText(hasGuild() ? std::string(members) : "");
    view.m_guildnumber->setText(engine::format("{0}/{1}", ranking.selfGuildMemberListSize, valueOf(maxMembers)));
    view.m_cupNum->setText(Helper::GetMoneyStr(ranking.selfGuildCup));
    // A player without a guild passes on an empty badge here, which badgeUrl turns into the
    // placeholder.
    view.m_guild_badgebg2->setUrl(
        badgeUrl(ranking.selfGuildBadge.empty() && hasGuild() ? own.guildBadge : ranking.selfGuildBadge));
}

// ---- The player's own row

void RankingView::SetOwnPlace(int place) {
    PATCHABLE(RankingView::SetOwnPlace, place);
    static const TextId nobodyAhead = 100717;
    // Places below 1 mean unranked and leave the text blank.
    mContentPane()->m_rank->setText(place < 1 ? "" : Helper::GetPlaceStr(place));
    // Pages 1 to 3 belong to the first three places. Page 0 covers everyone else, so place 4 and
    // an unranked player both get it.
    mContentPane()->m_selfRank->setSelectedIndex(place >= 1 && place <= 3 ? place : 0);
    // Only the first place gets a text here. For the others the hint is cleared, and the caller
    // fills it if it knows who is ahead.
    TellPlace(place == 1 ? std::string(nobodyAhead) : "");
    // The id must not outlive the row it belonged to, or a tap could open somebody from another
    // tab. Callers set it again afterwards.
    m_ahead.clear();
}

void RankingView::TellPlace(const std::string& text) {
    PATCHABLE(RankingView::TellPlace, text);
    mContentPane()->m_aheadTxt->setText(text);
    // The background is also what the player taps for ShowAhead, so it disappears together with
    // the text.
    mContentPane()->m_aheadBg->setVisible(!text.empty());
}

void RankingView::SetPlayerRankingData(const RankInfoData& rankInfo) {
    PATCHABLE(RankingView::SetPlayerRankingData, rankInfo);
    UI_rankingView& view = *mContentPane();
    // Do this first: it resets the hint and m_ahead, which the callers fill after this function
    // returns.
    SetOwnPlace(rankInfo.ranking);
    UIHepler::SetAvatarAndFrame(view.m_headIcon, rankInfo.headPortraitId, rankInfo.avatarFrameId);
    view.m_playerName->setText(rankInfo.name);
    UIHepler::SetGTextFlash(view.m_playerName, rankInfo.isActivePassport);
    view.m_cupNum->setText(Helper::GetMoneyStr(rankInfo.rankSoure));
    view.m_rankIcon->setUrl(UIHepler::GetRnakIcon(rankInfo.rankLevel));
    view.m_guildName->setText(rankInfo.guildId.empty() ? std::string(noGuild) : rankInfo.guildName);
    view.m_guild_badgebg->setUrl(badgeUrl(rankInfo.guildId));
}

void RankingView::SetAhead(const std::string& name, int by) {
    PATCHABLE(RankingView::SetAhead, name, by);
    static const TextId isAhead = 100715, cameFirst = 100716;
    // A positive difference is named together with the number. On equal scores the difference is
    // 0, and the text says instead that the other one came first.
    TellPlace(by > 0 ? isAhead(name, engine::format("{0:N0}", by)) : cameFirst(name));
}

void RankingView::ShowAhead() {
    PATCHABLE(RankingView::ShowAhead);
    if (m_ahead.empty()) return;
    const auto* guilds = Guilds();
    // A null guild list means a player tab, where m_ahead holds a user id. The details then open
    // beside the hint, not beside a row.
    if (!guilds) return ShowPlayer(m_ahead, *mContentPane()->m_aheadBg);
    // The guild is looked up by its id, so a list that has changed order since the hint was drawn
    // still gives the right row. If it is gone, the tap does nothing.
    const auto guild = std::ranges::find(*guilds, m_ahead, &RankListItem::guildId);
    if (guild != guilds->end()) TapRow(static_cast<int>(guild - guilds->begin()));
}

// ---- The list

const std::vector<RankInfoData>* RankingView::Players() const {
    // The result points into the proxy's data and is fetched anew for each use. Do not store it,
    // since a new reply may replace the list.
    PATCHABLE(RankingView::Players);
    if (BattleMainSys::inst().rankingType == E_RankingType::CupRanking)
        return model().rankingData ? &model().rankingData->RankingList : nullptr;
    const auto& season = model().seasonRankingData;
    const bool isSeasonTab = BattleMainSys::inst().rankingType == E_RankingType::SeasonRanking;
    return isSeasonTab && season && season->RankingList ? &*season->RankingList : nullptr;
}

const std::vector<RankListItem>* RankingView::Guilds() const {
    PATCHABLE(RankingView::Guilds);
    const bool isGuildTab = BattleMainSys::inst().rankingType == E_RankingType::GuildRanking;
    return isGuildTab && model().guildRankData ? &model().guildRankData->rankList : nullptr;
}

// Fills the list. If the list has arrived and is empty, a text says that nobody is ranked.
void RankingView::SetList(size_t count, bool isKnown) {
    PATCHABLE(RankingView::SetList, count, isKnown);
    mContentPane()->m_nobody->setVisible(isKnown && count == 0);
    // Only the count is passed on. RendererRankItem fetches each row by its index, so the count
    // must come from the list of the current tab.
    mContentPane()->m_rankList->show(count, this, &RankingView::RendererRankItem, [this](int index) { TapRow(index); });
}

void RankingView::SetStage() {
    PATCHABLE(RankingView::SetStage);
    UI_rankingView& view = *mContentPane();
    // The order matters: cell 0 shows the first row of the list, cell 1 the second and cell 2 the
    // third.
    BattleMainUI::UI_AvatarCom* const cells[] = {view.m_first, view.m_second, view.m_third};
    const auto* players = Players();
    const auto* guilds = Guilds();
    for (size_t i = 0; i < std::size(cells); ++i) {
        // At most one of the two is true, because one list is null on each tab. With fewer than
        // three rows, the remaining cells are hidden.
        const bool isPlayer = players && i < players->size(), isGuild = guilds && i < guilds->size();
        cells[i]->setVisible(isPlayer || isGuild);
        if (isPlayer)
            UIHepler::SetAvatarAndFrame(cells[i], players->at(i).headPortraitId, players->at(i).avatarFrameId);
        if (!isGuild) continue;
        cells[i]->m_headIcon->setUrl(badgeUrl(guilds->at(i).guildBadge));
        // A guild has no frame, so remove the one that a player may have left in this cell.
        cells[i]->m_headFrame->setUrl("");
    }
    view.m_crown->setVisible(view.m_first->visible());
}

void RankingView::RendererRankItem(int index, UI_rankItem& row) {
    PATCHABLE(RankingView::RendererRankItem, index, row);
    const size_t position = static_cast<size_t>(index);
    row.m_rankingTypeCtrl->setSelectedIndex(static_cast<int>(BattleMainSys::inst().rankingType));
    // Indices 0 to 2 have pages of their own and all later rows share page 3. Index 7, for
    // example, gets page 3 and the number 8.
    row.m_rankNum->setSelectedIndex(std::min(index, 3));
    row.m_rankNumText->setText(std::to_string(index + 1));
    // The position is checked against the current list, so an index past its end fills in no data.
    if (const auto* players = Players(); players && position < players->size()) RenderPlayer((*players)[position], row);
    if (const auto* guilds = Guilds(); guilds && position < guilds->size()) RenderGuild((*guilds)[position], row);
}

void RankingView::RenderPlayer(const RankInfoData& player, UI_rankItem& row) {
    PATCHABLE(RankingView::RenderPlayer, player, row);
    // For guards, the name field holds the key of a text, which has to be looked up. Other names
    // are shown as they are.
    row.m_nameText->setText(player.isGuard ? UIHepler::GetString(player.name) : player.name);
    UIHepler::SetGTextFlash(row.m_nameText, player.isActivePassport);
    row.m_rankScoreText->setText(Helper::GetMoneyStr(player.rankSoure));
    UIHepler::SetAvatarAndFrame(row.m_headIcon, player.headPortraitId, player.avatarFrameId);
    row.m_rankIcon->setUrl(UIHepler::GetRnakIcon(player.rankLevel));
    row.m_guildName->setText(player.guildId.empty() ? std::string(noGuild) : player.guildName);
    row.m_guild_badgeicon->setUrl(badgeUrl(player.guildId));
}

void RankingView::RenderGuild(const RankListItem& guild, UI_rankItem& row) {
    PATCHABLE(RankingView::RenderGuild, guild, row);
    row.m_nameText->setText(guild.guildName);
    UIHepler::SetGTextFlash(row.m_nameText, guild.activePassport == 1);
    row.m_rankScoreText->setText(Helper::GetMoneyStr(guild.cup));
    row.m_rankIcon->setUrl(UIHepler::GetRnakIcon(guild.rank));
    row.m_membertxt->setText(members);
    row.m_guild_badgeicon->setUrl(badgeUrl(guild.guildBadge));
    row.m_guildNumber->setText(engine::format("{0}/{1}", guild.memberListSize, valueOf(maxMembers)));
}

void RankingView::TapRow(int index) {
    PATCHABLE(RankingView::TapRow, index);
    const size_t position = static_cast<size_t>(index);
    if (const auto* players = Players(); players && position < players->size()) {
        // The row's widget gives the position for the details. If the list has no widget for this
        // index, the tap is ignored.
        if (const UI_rankItem* row = mContentPane()->m_rankList->row<UI_rankItem>(index))
            ShowPlayer((*players)[position].userid, *row);
    }
    const auto* guilds = Guilds();
    if (!guilds || position >= guilds->size()) return;
    const std::string& id = (*guilds)[position].guildId;
    int guild = 0;
    const auto [end, error] = std::from_chars(id.data(), id.data() + id.size(), guild);
    // The id is text, but the guild window takes a number. The whole string must parse: "12a"
    // stops at the letter and is rejected, as are an empty id and a number too large for int.
    if (error == std::errc() && end == id.data() + id.size()) GuildSys::inst().ShowGuildInfoViewByGuildId(guild, true);
}

// Shows a player's details beside the tapped widget.
void RankingView::ShowPlayer(const std::string& userId, const ui::Widget& place) {
    PATCHABLE(RankingView::ShowPlayer, userId, place);
    // Hands over the height of the tapped widget, converted to root coordinates, before the
    // player's data is requested.
    GuildSys::inst().SetShowSample(place.localToRoot(engine::Vec2{}).y, true);
    GuildProxy::inst().GuildMemberInfo(userId);
}

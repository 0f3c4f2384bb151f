/*
 * Draws two windows about the season: the notice that one has started or ended, and the table of
 * prizes by place. Both read the season cached in BattleMainProxy, which may be absent, so each
 * drawing step checks it first. For the notice, BattleMainSys sets seasonState before the window
 * opens, and OnShown picks the page from it. Drawing a page marks it as seen in the preferences,
 * and BattleMainSys asks WasSeen before it shows a notice again. The end page also closes by
 * itself when its time runs out or the reward is gone.
 */
#include "client/ranking/season_views.h"

#include <algorithm>

#include "client/config/rank_config.h"
#include "client/config/text_id.h"
#include "client/core/game_event_type.h"
#include "client/core/helper.h"
#include "client/lobby/battle_main_proxy.h"
#include "client/lobby/battle_main_sys.h"
#include "client/ui/auto_pop_view_sys.h"
#include "client/ui/ui_hepler.h"
#include "client/ui/ui_window_manager.h"
#include "engine/base/format.h"
#include "engine/files/files.h"

REGISTER_WINDOW(SeasonRankingsTipsView, Layer::Level);
REGISTER_WINDOW(seasonRankingRewardView, Layer::Top);

// Places up to 1000 are shown exactly and later ones as the text below, so the two constants must
// change together.
static constexpr int lastExactPlace = 1000;
static constexpr const char* lowerPlaces = "1000+";

static const std::optional<SeasonRankingData>& season() {
    return BattleMainProxy::inst().battleMainData.seasonRankingData;
}

// ---- Start and end of a season

static std::string seenKey(bool isOver, int seasonId) {
    // Start and end have separate keys for each season: season 7 uses "seasonRankingStart_7" and
    // "seasonRankingEnd_7". Seeing one notice therefore does not suppress the other.
    return (isOver ? "seasonRankingEnd_" : "seasonRankingStart_") + std::to_string(seasonId);
}

bool SeasonRankingsTipsView::WasSeen(bool isOver, int seasonId) {
    return engine::Preferences::getInt(seenKey(isOver, seasonId)) != 0;
}

void SeasonRankingsTipsView::OnInit() {
    CloseBy({mContentPane()->m_closeBtn});
    mContentPane()->m_okBtn->onClick.set({this, &SeasonRankingsTipsView::ShowWeekRankView});
    mContentPane()->m_getAwardBtn->onClick.set({this, &SeasonRankingsTipsView::GetReward});
}

void SeasonRankingsTipsView::AddListeners() {
    m_listening.to(this, &SeasonRankingsTipsView::SeasonChanged);
    m_listening.to(GameEventType::TIME_KEEPING_SECOND_EVENT, this, &SeasonRankingsTipsView::SetCoolDown);
}

void SeasonRankingsTipsView::OnShown() {
    const E_SeasonRankingState state = BattleMainSys::inst().seasonState;
    if (state == E_SeasonRankingState::Accounting) return;
    mContentPane()->m_stateCtrl.show(state == E_SeasonRankingState::Reward);
    state == E_SeasonRankingState::Reward ? SetEndInfo() : SetStartInfo();
}

void SeasonRankingsTipsView::OnHide() {
    // Open the lobby's next notice, unless the player has gone on to the ranking.
    if (BattleMainSys::inst().MayCelebrate()) AutoPopViewSys::inst().CheckPopView();
}

bool SeasonRankingsTipsView::ShowGroup(ui::Loader& icon, const SeasonRankingData& season) {
    PATCHABLE(SeasonRankingsTipsView::ShowGroup, icon, season);
    const GroupConfig* group = RankconfigManager::Instance().GetGroupConfig(season.group);
    // Without the group there is neither an icon nor a name, and the callers close the window on
    // false.
    if (!group) return false;
    icon.setUrl("ui://common/" + group->resource);
    mContentPane()->m_enterTipsTxt->setVar("group", UIHepler::GetString(group->name))->applyVars();
    return true;
}

void SeasonRankingsTipsView::SetStartInfo() {
    PATCHABLE(SeasonRankingsTipsView::SetStartInfo);
    // The season is checked before it is dereferenced. Closing here skips the mark below, so a
    // notice that could not be drawn does not count as seen.
    if (!season() || !ShowGroup(*mContentPane()->m_enterGroupIcon, *season())) return Hide();
    // The pattern has one part each for positive, negative and zero values: 30 becomes "+30", -20
    // stays "-20" and 0 has no sign.
    const auto change = [](int points) { return engine::format("{0:+#;-#;0}", points); };
    mContentPane()->m_winScoreTxt->setText(change(season()->victoryScore));
    mContentPane()->m_loseScoreTxt->setText(change(season()->defeateScore));
    engine::Preferences::setInt(seenKey(false, season()->seasonId), 1);
}

static std::string placesText(const SeasonRankingAward& award) {
    static const TextId onePlace = 100701, severalPlaces = 100702;
    // Equal ends are tested first, so an award for a single place names that place exactly, even
    // beyond 1000. A range from 4 to 10 shows both ends, and one that starts at 1001 shows
    // "1000+".
    if (award.endRanking == award.startRanking) return onePlace(award.startRanking);
    return award.startRanking > lastExactPlace ? lowerPlaces : severalPlaces(award.startRanking, award.endRanking);
}

void SeasonRankingsTipsView::SetEndInfo() {
    PATCHABLE(SeasonRankingsTipsView::SetEndInfo);
    if (!season() || !season()->award || !ShowGroup(*mContentPane()->m_endGroupIcon, *season())) return Hide();
    const int place = season()->playerData.ranking;
    const SeasonRankingAward& award = *season()->award;
    mContentPane()
        ->m_endRankTxt->setVar("ranking", place > lastExactPlace ? lowerPlaces : std::to_string(place))
        ->applyVars();
    mContentPane()->m_awardCountTxt->setText(Helper::GetMoneyStr(award.awards.empty() ? 0 : award.awards[0].count));
    mContentPane()->m_awardRankTxt->setText(placesText(award));
    // Mark it before SetCoolDown, which may close the window at once if no time is left.
    engine::Preferences::setInt(seenKey(true, season()->seasonId), 1);
    SetCoolDown();
}

void SeasonRankingsTipsView::SetCoolDown() {
    PATCHABLE(SeasonRankingsTipsView::SetCoolDown);
    // The event also comes while the start page is up, which has no countdown, so only the end
    // page goes on.
    if (!season() || !season()->award || BattleMainSys::inst().seasonState != E_SeasonRankingState::Reward) return;
    mContentPane()->m_nextSeasonTipsTxt->setVar("cd", UIHepler::GetTimeStr(season()->remainTime, 2))->applyVars();
    // Once less than a second is left, the offer on this page is over and the window closes.
    if (season()->remainTime < 1) Hide();
}

// Closes the window if the player has collected the reward on another device.
void SeasonRankingsTipsView::SeasonChanged(const GC_WeekRank_Data_Rspd& reply) {
    PATCHABLE(SeasonRankingsTipsView::SeasonChanged, reply);
    // The cached season is read, not the reply. On the end page, a missing reward flag means there
    // is nothing left to collect.
    if (BattleMainSys::inst().seasonState == E_SeasonRankingState::Reward && season() && !season()->reward) Hide();
}

void SeasonRankingsTipsView::ShowWeekRankView() {
    PATCHABLE(SeasonRankingsTipsView::ShowWeekRankView);
    // Open the ranking before hiding this window. OnHide asks MayCelebrate(), and the ranking
    // should already be up then, so that no further notice pops up over it.
    BattleMainSys::inst().ShowRankingView(E_RankingType::SeasonRanking);
    Hide();
}

void SeasonRankingsTipsView::GetReward() {
    PATCHABLE(SeasonRankingsTipsView::GetReward);
    // This only sends the request. The window stays open until SeasonChanged finds that no reward
    // is waiting.
    BattleMainProxy::inst().WeekRankRewardRqst();
}

// ---- Prizes

void seasonRankingRewardView::OnInit() {
    CloseBy({mContentPane()->m_closeBtn, mContentPane()->m_closetipbg});
}

void seasonRankingRewardView::OnShown() {
    SetData();
}

void seasonRankingRewardView::SetData() {
    PATCHABLE(seasonRankingRewardView::SetData);
    const bool isKnown = season() && season()->rankingAwards;
    // A count of 0 empties the list while the prizes are unknown. It also keeps the row renderer
    // from running without data.
    mContentPane()->m_list->show(isKnown ? season()->rankingAwards->size() : 0, this,
                                 &seasonRankingRewardView::RendererRankRewardItem);
    const GroupConfig* group = season() ? RankconfigManager::Instance().GetGroupConfig(season()->group) : nullptr;
    mContentPane()->m_groupNameTxt->setText(group ? UIHepler::GetString(group->name) : "");
    // Ask after drawing, so the window shows its empty state meanwhile. RefrshWeekRewardView calls
    // this function again to fill it.
    if (!isKnown) BattleMainProxy::inst().WeekRankConfigRqst();
}

void seasonRankingRewardView::RendererRankRewardItem(int index, BattleMainUI::UI_rankRewardItem& row) {
    PATCHABLE(seasonRankingRewardView::RendererRankRewardItem, index, row);
    // There is no check here because SetData asks for rows only when the awards are known, and its
    // count keeps the index in range.
    const SeasonRankingAward& range = season()->rankingAwards->at(static_cast<size_t>(index));
    const OneItem prize = range.awards.empty() ? OneItem() : range.awards[0];
    row.m_rewardIcon->setUrl(UIHepler::GetItemSmallIcon(prize.itemId));
    row.m_rewaradCountTxt->setText(Helper::GetMoneyStr(prize.count));
    // The first three rows have pages of their own and the rest share page 3. This goes by the
    // row's index, not by the places it covers.
    row.m_rank->setSelectedIndex(std::min(index, 3));
    // The cases follow the order of placesText, but give bare numbers: 1 to 1 is "1", 4 to 10 is
    // "4-10" and 1001 to 5000 is "1000+".
    const std::string place = range.startRanking == range.endRanking ? std::to_string(range.startRanking)
                              : range.startRanking > lastExactPlace
                                  ? lowerPlaces
                                  : engine::format("{0}-{1}", range.startRanking, range.endRanking);
    row.m_rankNumTxt->setText(place);
    row.m_rankNum2Txt->setText(place);
}

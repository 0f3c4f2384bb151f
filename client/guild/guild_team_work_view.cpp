/*
 * Draws the map of the team battle, with its countdowns and its notice, and closes the two tip
 * windows. The views hold no battle data of their own: each refresh reads the last reply that
 * GuildProxy has stored, so a new reply must be stored before RefreshUI is called. RefreshUI
 * redraws the whole map, while SetInfo alone suffices when only the notice may have changed, and
 * UpdateTime runs on the second event. A tap on a camp or the castle leads on to its battle window
 * if the player has joined, and otherwise to a tip.
 */
#include "client/guild/guild_team_work_view.h"

#include <array>

#include "client/config/text_id.h"
#include "client/core/game_event_type.h"
#include "client/core/helper.h"
#include "client/guild/guild_proxy.h"
#include "client/guild/guild_sys.h"
#include "client/guild/guild_team_battle_view.h"
#include "client/ui/float_tips_controller.h"
#include "client/ui/ui_hepler.h"
#include "client/ui/ui_window_manager.h"

using Guild::UI_Guild_TeamWorkView;
using LevelState = EGuildTeamBattleLevelState;

REGISTER_WINDOW(GuildTeamWorkView, Layer::Level);
REGISTER_WINDOW(GuildTeamTipView, Layer::Level);
REGISTER_WINDOW(GuildTeamFinalTipView, Layer::Level);

static const TextId joinFirst = 60032;
// The castle's row follows those of the camps, so mapCampCount is also its index in the list.
static constexpr int mapCampCount = 4, unitsOfTime = 2;

static const GC_Guild_TeamBattleData_Rspd& teamBattle() {
    return GuildProxy::inst().m_GuildTeamBattleData;
}

// Returns a camp by its position on the map: 0 green, 1 red, 2 blue, 3 yellow.
static const GuildTeamBattleLevel& campAt(int index) {
    const GC_Guild_TeamBattleData_Rspd& battle = teamBattle();
    // Holds pointers, so no level is copied. An index outside 0 to 3 makes at() throw; the castle
    // isn't in here but in levelFinal.
    const std::array all = {&battle.level1, &battle.level2, &battle.level3, &battle.level4};
    return *all.at(static_cast<size_t>(index));
}

void GuildTeamWorkView::OnInit() {
    UI_Guild_TeamWorkView& view = *mContentPane();
    CloseBy({view.m_exitBtn});
    view.m_rankBtn->onClick.set([] { GuildProxy::inst().GetGuild_TeamBattleGuildRankRqst(); });
    view.m_rewardBtn->onClick.set([] { GuildProxy::inst().GetGuild_TeamBattleRewardListRqst(); });
    view.m_info_btn->onClick.set([] { GuildSys::inst().OpenTeamTipView(); });
    // The rows are made once and then fetched by index in SpotInfo and FinalSpotInfo. The camps
    // must therefore come first, as rows 0 to 3, and the castle last, as row 4.
    for (int i = 0; i < mapCampCount; ++i) view.m_spotsList->addItemFromPool(Guild::UI_spotItem::URL);
    view.m_spotsList->addItemFromPool(Guild::UI_finalspotItem::URL);
}

void GuildTeamWorkView::AddListeners() {
    m_listening.to(GameEventType::TIME_KEEPING_SECOND_EVENT, this, &GuildTeamWorkView::UpdateTime);
    m_listening.to(this, &GuildTeamWorkView::PrizesRspd);
}

void GuildTeamWorkView::PrizesRspd(const GC_Guild_TeamBattleRewardList_Rspd& reply) {
    PATCHABLE(GuildTeamWorkView::PrizesRspd, reply);
    // The reply is only checked for an error. SetInfo asks HasTeamPrizes, which reads the list in
    // GuildProxy.
    if (reply.errorCode == 0) SetInfo();
}

void GuildTeamWorkView::OnShown() {
    // Draws the notice only. The camps and the castle wait for RefreshUI, which
    // GuildSys::OpenGuildTeamView calls as soon as it has the window.
    SetInfo();
}

void GuildTeamWorkView::RefreshUI() {
    PATCHABLE(GuildTeamWorkView::RefreshUI);
    SetInfo();
    UpdateTime();
    for (int i = 0; i < mapCampCount; ++i) SpotInfo(i);
    FinalSpotInfo();
}

void GuildTeamWorkView::SetInfo() {
    PATCHABLE(GuildTeamWorkView::SetInfo);
    // The values are page numbers of m_havejoinCon, so their order must match its pages.
    enum Notice { Waiting, Elsewhere, Rewards };
    const GC_Guild_TeamBattleData_Rspd& battle = teamBattle();
    UI_Guild_TeamWorkView& view = *mContentPane();
    // Both ids must be set before they are compared. Ids 7 and 9 mean another battle than the
    // guild's, but 0 and 9 only that the player has none yet.
    const bool isElsewhere =
        battle.selfBattleId > 0 && battle.guildBattleId > 0 && battle.selfBattleId != battle.guildBattleId;
    const bool isRewarding = battle.currentState == EGuildTeamBattleState::Rewarding;
    const bool hasPrizes = GuildProxy::inst().HasTeamPrizes();
    view.m_isOpenCon.show(!isElsewhere && !isRewarding && battle.currentState != EGuildTeamBattleState::Waiting);
    // Being elsewhere outranks the rewards. A player with nothing to claim gets the Waiting page
    // even in the Rewarding state.
    view.m_havejoinCon->setSelectedIndex(isElsewhere ? Elsewhere : isRewarding && hasPrizes ? Rewards : Waiting);
    view.m_hasPrizesCon.show(hasPrizes);
    // Difficulties count from 1 and pages from 0, so difficulty 3 selects page 2. With 0, the page
    // stays as it was.
    if (battle.guildBattleDifficulty > 0) view.m_difficultCon->setSelectedIndex(battle.guildBattleDifficulty - 1);
}

void GuildTeamWorkView::UpdateTime() {
    PATCHABLE(GuildTeamWorkView::UpdateTime);
    const auto show = [](ui::TextField* text, int seconds) {
        // A time that has run out leaves the last text standing. The seconds themselves are
        // counted down in GuildProxy::PassTeamBattleTime.
        if (seconds > 0) text->setVar("time", UIHepler::GetTimeStr(seconds, unitsOfTime))->applyVars();
    };
    show(mContentPane()->m_overtime, teamBattle().rewardTime);
    show(mContentPane()->m_refreshtime, teamBattle().nextOpenTime);
}

bool GuildTeamWorkView::SpotAllClaimed() const {
    PATCHABLE(GuildTeamWorkView::SpotAllClaimed);
    for (int i = 0; i < mapCampCount; ++i)
        if (campAt(i).state != LevelState::Finished) return false;
    return true;
}

// Shows a camp. A taken one can't be attacked until all four are taken; from then on, players can improve their own
// results.
void GuildTeamWorkView::SpotInfo(int index) {
    PATCHABLE(GuildTeamWorkView::SpotInfo, index);
    constexpr double growSeconds = 0.6;
    auto* spot = mContentPane()->m_spotsList->row<Guild::UI_spotItem>(index);
    if (!spot) return;
    const GuildTeamBattleLevel& camp = campAt(index);
    // With three camps finished, those three are done and can't be tapped. Once the fourth is
    // finished too, isDone is false for all of them, so a change to one camp requires that all
    // four rows be redrawn.
    const bool isDone = camp.state == LevelState::Finished && !SpotAllClaimed();
    spot->m_typeCon->setSelectedIndex(index);
    spot->m_isCompleted.show(isDone);
    spot->m_combat->setVar("count", Helper::GetMoneyStr(camp.combat))->applyVars();
    spot->m_barnumber->setVar("number", std::to_string(camp.percent) + "%")->applyVars();
    spot->m_yazhibar->setMax(100);
    spot->m_yazhibar->tweenValue(camp.percent, growSeconds);
    if (camp.superiorHeroId > 0) spot->m_itemicon->setUrl(UIHepler::GetItemSmallIcon(camp.superiorHeroId));
    // The row outlives the refresh. Without this, a camp taken since the last one would keep its
    // old click handler.
    spot->onClick.clear();
    if (!isDone) spot->onClick.set([this, index] { OnSpotClick(index); });
}

void GuildTeamWorkView::FinalSpotInfo() {
    PATCHABLE(GuildTeamWorkView::FinalSpotInfo);
    auto* spot = mContentPane()->m_spotsList->row<Guild::UI_finalspotItem>(mapCampCount);
    if (!spot) return;
    const GuildTeamBattleLevel& last = teamBattle().levelFinal;
    const bool isLocked = last.state == LevelState::Locked;
    spot->m_isLocked.show(isLocked);
    spot->m_herolist->show(last.heroList.size(), this, &GuildTeamWorkView::FinalHeroRender);
    spot->m_combat->setVar("count", Helper::GetMoneyStr(last.damage))->applyVars();
    spot->onClick.clear();
    if (!isLocked) spot->onClick.set({this, &GuildTeamWorkView::OnFinalSpotClick});
}

void GuildTeamWorkView::FinalHeroRender(int index, Guild::UI_fianlworkHeroItem& row) {
    PATCHABLE(GuildTeamWorkView::FinalHeroRender, index, row);
    const std::vector<OneHero>& heroes = teamBattle().levelFinal.heroList;
    // The list is read anew here, so a row beyond its present end just keeps its icon.
    if (static_cast<size_t>(index) < heroes.size())
        row.m_icon->setUrl(UIHepler::GetItemSmallIcon(heroes[static_cast<size_t>(index)].heroId));
}

void GuildTeamWorkView::OnSpotClick(int index) {
    PATCHABLE(GuildTeamWorkView::OnSpotClick, index);
    if (teamBattle().isJoin == 0) return FloatTipsController::inst().ShowTips(joinFirst);
    // The map position doubles as the GuildSpotType, so that enum has to number the camps in the
    // same order as campAt.
    GuildSys::inst().OpenTeamBattleView(static_cast<GuildSpotType>(index), campAt(index));
}

// FinalSpotInfo attaches this only while the castle isn't locked, so the lock isn't checked again.
void GuildTeamWorkView::OnFinalSpotClick() {
    PATCHABLE(GuildTeamWorkView::OnFinalSpotClick);
    if (teamBattle().isJoin == 0) return FloatTipsController::inst().ShowTips(joinFirst);
    uiWindowManager::inst().ShowWindow<GuildTeamFinalView>();
}

void GuildTeamTipView::OnInit() {
    CloseBy({mContentPane()->m_closetipbg});
}

void GuildTeamFinalTipView::OnInit() {
    CloseBy({mContentPane()->m_closetipbg});
}

/*
 * Fills two windows of the guild team battle, the ranking and the rewards, each with one tab for
 * guilds and one for persons. Both draw from replies stored in GuildProxy. SwitchViewType records
 * the tab in m_Type, fills the header and sets the length of the list; the row renderers then read
 * m_Type to pick the same stored list and index into it. The tab must therefore be recorded before
 * the list is shown. The one request sent from here claims a personal reward.
 */
#include "client/guild/guild_team_lists.h"

#include <algorithm>

#include "client/config/text_id.h"
#include "client/config/world_par_config.h"
#include "client/core/helper.h"
#include "client/guild/guild_proxy.h"
#include "client/guild/guild_sys.h"
#include "client/ui/ui_hepler.h"
#include "client/ui/ui_vfx_datas.h"
#include "client/ui/ui_window_manager.h"

using Guild::UI_Guild_TeamRankingView;
using Guild::UI_Guild_TeamRewardView;
using Guild::UI_guildrankItem;
using Guild::UI_guildTeamRewardItem;

REGISTER_WINDOW(GuildTeamRankView, Layer::Level);
REGISTER_WINDOW(GuildTeamRewardView, Layer::Level);

static const TextId notJoined = 60031, membersLabel = 100714;
static constexpr Parameter maxGuildMembers{40002};

// Puts the members before the configured limit: 27 members with a limit of 50 give "27/50".
static std::string memberCountText(int members) {
    return std::to_string(members) + "/" + std::to_string(valueOf(maxGuildMembers));
}

// ---- Ranking

void GuildTeamRankView::OnInit() {
    UI_Guild_TeamRankingView& view = *mContentPane();
    CloseBy({view.m_closetipbg, view.m_closeBtn});
    view.m_guildRakingBtn->onClick.set([this] { SwitchViewType(EGuildTeamRankTyep::Guild); });
    view.m_selfRakingBtn->onClick.set([this] { SwitchViewType(EGuildTeamRankTyep::Person); });
    UIVfxDatas::PlaceOnce(view.m_vfx, "ui_flash_gold");
}

void GuildTeamRankView::AddListeners() {
    m_listening.to(this, &GuildTeamRankView::PersonRankRspd);
}

void GuildTeamRankView::OnShown() {
    // Each opening starts with the guilds. If the members' tab was open last, this counts as a
    // change of tab and the list returns to the top.
    SwitchViewType(EGuildTeamRankTyep::Guild);
}

// The ranking of members arrives after that of the guilds. Show it if its tab is open.
void GuildTeamRankView::PersonRankRspd(const GC_Guild_TeamBattlePersonRank_Rspd& reply) {
    PATCHABLE(GuildTeamRankView::PersonRankRspd, reply);
    // Passing the current tab redraws it without counting as a change, so the player keeps their
    // scroll position.
    if (reply.errorCode == 0 && m_Type == EGuildTeamRankTyep::Person) SwitchViewType(m_Type);
}

void GuildTeamRankView::SwitchViewType(EGuildTeamRankTyep type) {
    PATCHABLE(GuildTeamRankView::SwitchViewType, type);
    // Stores the new tab and compares the former one in a single step. RankItemRender depends on
    // the stored value, so this must come before the list is shown.
    const bool isNewTab = std::exchange(m_Type, type) != type;
    UI_Guild_TeamRankingView& view = *mContentPane();
    view.m_typeCon.show(type == EGuildTeamRankTyep::Person);
    const GuildProxy& guilds = GuildProxy::inst();
    const bool isGuild = type == EGuildTeamRankTyep::Guild;
    if (isGuild)
        SetGuildPlayerInfo(guilds.m_GuildTeamRankData);
    else
        SetSelfPlayerInfo(guilds.m_GuildTeamPersonRank);
    // The length must come from the list that RankItemRender will read for this tab, because it
    // takes each row by index with a range check.
    view.m_rankList->show(
        isGuild ? guilds.m_GuildTeamRankData.rankList.size() : guilds.m_GuildTeamPersonRank.rankList.size(), this,
        &GuildTeamRankView::RankItemRender);
    // A position in one ranking means nothing in the other, so a new tab starts at the top.
    if (isNewTab) view.m_rankList->scrollToView(0);
}

static void showOwnPlace(UI_Guild_TeamRankingView& view, int place) {
    view.m_rank->setText(Helper::GetPlaceStr(place));
    // Pages 1 to 3 are for the first three places and page 0 is for all others, so place 2 gives
    // page 2 and place 12 gives page 0.
    view.m_selfRank->setSelectedIndex(place >= 1 && place <= 3 ? place : 0);
}

void GuildTeamRankView::SetGuildPlayerInfo(const GC_Guild_TeamBattleGuildRank_Rspd& data) {
    PATCHABLE(GuildTeamRankView::SetGuildPlayerInfo, data);
    UI_Guild_TeamRankingView& view = *mContentPane();
    showOwnPlace(view, data.selfGuildRank);
    view.m_cupNum->setText(Helper::GetMoneyStr(data.selfGuildScore));
    view.m_guildnumber->setText(memberCountText(data.selfGuildMemberListSize));
    view.m_guildName->setText(data.selfGuildName);
    view.m_guild_badgebg->setUrl(UIHepler::GetGuildBadgePath(data.selfGuildBadge));
    view.m_guildmembertxt->setText(membersLabel);
    ui::Loader* const icons[] = {view.m_rank1Icon, view.m_rank2Icon, view.m_rank3Icon};
    ui::TextField* const counts[] = {view.m_rank1txt, view.m_rank2txt, view.m_rank3txt};
    // All three slots are written each time, even with fewer rewards, so that none keeps an old
    // icon or count.
    for (size_t i = 0; i < 3; ++i) {
        const bool isThere = i < data.rewardList.size();
        icons[i]->setUrl(isThere ? UIHepler::GetItemSmallIcon(data.rewardList[i].itemId) : "");
        counts[i]->setText(isThere ? Helper::GetMoneyStr(data.rewardList[i].count) : "");
    }
}

void GuildTeamRankView::SetSelfPlayerInfo(const GC_Guild_TeamBattlePersonRank_Rspd& data) {
    PATCHABLE(GuildTeamRankView::SetSelfPlayerInfo, data);
    UI_Guild_TeamRankingView& view = *mContentPane();
    showOwnPlace(view, data.selfRank);
    view.m_guildName->setText(data.selfInfo.nickName);
    UIHepler::SetAvatarAndFrame(view.m_headIcon, data.selfInfo.head, data.selfInfo.headFrame);
    // A member's score is a percentage, while a guild's is an amount, so the two are formatted
    // differently.
    view.m_personcupNum->setText(std::to_string(data.selfInfo.score) + "%");
    view.m_rankIcon->setUrl(UIHepler::GetRnakIcon(data.selfInfo.rank));
    view.m_personmembertxt->setText(GuildSys::inst().GetMemberJob(data.selfInfo.memberJob));
}

// Draws a row of either ranking. The parts common to both come first, then the guild's branch
// returns before the member's data is read.
void GuildTeamRankView::RankItemRender(int index, UI_guildrankItem& row) {
    PATCHABLE(GuildTeamRankView::RankItemRender, index, row);
    constexpr int withoutMedal = 3;
    const auto place = static_cast<size_t>(index);
    row.m_rankingTypeCtrl.show(m_Type != EGuildTeamRankTyep::Person);
    // The medals here count from 0, unlike those of the player's own place: the first three rows
    // give pages 0 to 2, and from the fourth on the page stays 3.
    row.m_rankNum->setSelectedIndex(std::min(index, withoutMedal));
    row.m_rankNumText->setText(std::to_string(index + 1));
    if (m_Type == EGuildTeamRankTyep::Guild) {
        const GuildTeamBattleGuildRankItem& guild = GuildProxy::inst().m_GuildTeamRankData.rankList.at(place);
        row.m_guild_badgeicon->setUrl(UIHepler::GetGuildBadgePath(guild.guildBadge));
        row.m_nameText->setText(guild.guildName);
        row.m_rankguildScoreText->setText(Helper::GetMoneyStr(guild.score));
        row.m_guildNumber->setText(memberCountText(guild.memberListSize));
        row.m_membertxt->setText(membersLabel);
        return;
    }
    const GuildTeamBattlePersonRankItem& member = GuildProxy::inst().m_GuildTeamPersonRank.rankList.at(place);
    row.m_nameText->setText(member.nickName);
    UIHepler::SetAvatarAndFrame(row.m_headIcon, member.head, member.headFrame);
    row.m_guildName->setText(GuildSys::inst().GetMemberJob(member.memberJob));
    // Members who didn't take part get a text in place of a percentage. It is converted explicitly
    // so that both branches give a string.
    row.m_rankScoreText->setText(member.isJoin ? std::to_string(member.score) + "%" : std::string(notJoined));
}

// ---- Rewards

void GuildTeamRewardView::OnInit() {
    UI_Guild_TeamRewardView& view = *mContentPane();
    CloseBy({view.m_closetipbg, view.m_closeBtn});
    view.m_guildBtn->onClick.set([this] { SwitchViewType(EGuildTeamRewardTyep::Guild); });
    view.m_selfBtn->onClick.set([this] { SwitchViewType(EGuildTeamRewardTyep::Person); });
    UIVfxDatas::PlaceOnce(view.m_vfx, "ui_flash_gold");
}

void GuildTeamRewardView::OnShown() {
    const int difficulty = GuildProxy::inst().m_GuildTeamBattleData.guildBattleDifficulty;
    // Difficulties count from 1 and pages from 0, so difficulty 2 selects page 1. At zero or below
    // there is no matching page and the current one stays.
    if (difficulty > 0) mContentPane()->m_diffcultCon->setSelectedIndex(difficulty - 1);
}

void GuildTeamRewardView::RefreshUI() {
    PATCHABLE(GuildTeamRewardView::RefreshUI);
    // Draws the current tab again from the stored replies, so call it once new data is in
    // GuildProxy.
    SwitchViewType(m_Type);
}

void GuildTeamRewardView::SwitchViewType(EGuildTeamRewardTyep type) {
    PATCHABLE(GuildTeamRewardView::SwitchViewType, type);
    // Must be stored before the list is shown, because RewardRender chooses the kind of row by it.
    m_Type = type;
    UI_Guild_TeamRewardView& view = *mContentPane();
    const GuildProxy& guilds = GuildProxy::inst();
    const bool isPerson = type == EGuildTeamRewardTyep::Person;
    view.m_typeCon.show(isPerson);
    // The personal progress comes ready from the server, while that of the guild is added up from
    // the camps.
    if (isPerson)
        view.m_jinduTxt->setVar("count", std::to_string(guilds.m_GuildTeamBattleData.personPercent) + "%")->applyVars();
    else
        SetGuildAllPercent();
    // The list for the length must be the one that RewardRender indexes for the same tab.
    const auto& rewards =
        isPerson ? guilds.m_GuildTeamRewardData.personRewardList : guilds.m_GuildTeamRewardData.guildRewardList;
    view.m_rankList->show(rewards.size(), this, &GuildTeamRewardView::RewardRender);
}

void GuildTeamRewardView::SetGuildAllPercent() {
    PATCHABLE(GuildTeamRewardView::SetGuildAllPercent);
    const GC_Guild_TeamBattleData_Rspd& battle = GuildProxy::inst().m_GuildTeamBattleData;
    // A sum and not an average, so it can pass 100: camps at 100, 80, 40 and 0 percent give 220%.
    // The castle isn't included.
    const int sum = battle.level1.percent + battle.level2.percent + battle.level3.percent + battle.level4.percent;
    mContentPane()->m_jinduTxt->setVar("count", std::to_string(sum) + "%")->applyVars();
}

void GuildTeamRewardView::RewardRender(int index, UI_guildTeamRewardItem& row) {
    PATCHABLE(GuildTeamRewardView::RewardRender, index, row);
    const GC_Guild_TeamBattleRewardList_Rspd& all = GuildProxy::inst().m_GuildTeamRewardData;
    const bool isGuild = m_Type == EGuildTeamRewardTyep::Guild;
    row.m_rankingTypeCtrl.show(isGuild);
    // A row may have shown a personal reward before. Clearing its handler keeps a guild row from
    // claiming that reward.
    row.m_GetRewardBtn->onClick.clear();
    if (isGuild)
        ShowGuildReward(all.guildRewardList.at(static_cast<size_t>(index)), row);
    else
        ShowPersonReward(all.personRewardList.at(static_cast<size_t>(index)), row);
}

void GuildTeamRewardView::ShowGuildReward(const GuildTeamBattleReward& reward, UI_guildTeamRewardItem& row) {
    PATCHABLE(GuildTeamRewardView::ShowGuildReward, reward, row);
    // Guild rewards can't be claimed here, so the state goes back to the first page, whatever a
    // personal reward left in this row.
    row.m_getstateCon->setSelectedIndex(0);
    row.m_guildjinduTxt->setText(std::to_string(reward.rewardCondition) + "%");
    Guild::UI_teamRewardItem* const slots[] = {row.m_item1, row.m_item2};
    // The row has two slots. One without an item is hidden, and items after the second aren't
    // shown.
    for (size_t i = 0; i < 2; ++i) {
        slots[i]->setVisible(i < reward.itemList.size());
        if (i >= reward.itemList.size()) continue;
        slots[i]->m_itemicon->setUrl(UIHepler::GetItemSmallIcon(reward.itemList[i].itemId));
        slots[i]->m_number->setText(Helper::GetMoneyStr(reward.itemList[i].count));
    }
}

void GuildTeamRewardView::ShowPersonReward(const GuildTeamBattleReward& reward, UI_guildTeamRewardItem& row) {
    PATCHABLE(GuildTeamRewardView::ShowPersonReward, reward, row);
    constexpr int titles = 5;
    // The state's number is used directly as the page, so the controller's pages must keep the
    // order of the enum.
    row.m_getstateCon->setSelectedIndex(static_cast<int>(reward.rewardState));
    // Titles exist for rewards 1 to 5, on pages 0 to 4. Any other index leaves the title as it
    // was.
    if (reward.rewardIndex >= 1 && reward.rewardIndex <= titles)
        row.m_rewardTitleCon->setSelectedIndex(reward.rewardIndex - 1);
    row.m_personjinduTxt->setText(std::to_string(reward.rewardCondition) + "%");
    // The row has room for one item, so only the first is shown.
    if (!reward.itemList.empty()) {
        row.m_personItemicon->setUrl(UIHepler::GetItemSmallIcon(reward.itemList[0].itemId));
        row.m_n53->setVar("count", Helper::GetMoneyStr(reward.itemList[0].count))->applyVars();
    }
    // The handler copies the index, because the reward is a reference into a stored list that may
    // be replaced before the click.
    row.m_GetRewardBtn->onClick.set(
        [index = reward.rewardIndex] { GuildProxy::inst().GetGuild_TeamBattleRewardClaimedRqst(index); });
}

#include "client/ranking/history_view.h"

#include <algorithm>

#include "client/config/text_id.h"
#include "client/core/date_time.h"
#include "client/core/helper.h"
#include "client/core/time_utils.h"
#include "client/lobby/battle_main_proxy.h"
#include "client/ui/ui_hepler.h"
#include "client/ui/ui_vfx_datas.h"
#include "client/ui/ui_window_manager.h"
#include "engine/base/format.h"

using BattleMainUI::UI_History;

REGISTER_WINDOW(HistoryView, Layer::Dialog);

void HistoryView::OnInit() {
    PATCHABLE(HistoryView::OnInit);
    mContentPane()->m_closeBtn->onClick.set({this, &HistoryView::Hide});
    mContentPane()->m_closetipbg->onClick.set({this, &HistoryView::Hide});
    mContentPane()->m_list->setVirtual();
}

void HistoryView::OnShown() {
    PATCHABLE(HistoryView::OnShown);
    UIVfxDatas::PlaceOnce(mContentPane()->m_vfx, "ui_flash_gold");
    Refresh();
}

void HistoryView::Refresh() {
    PATCHABLE(HistoryView::Refresh);
    const size_t count = BattleMainProxy::inst().battleMainData.historyList.size();
    mContentPane()->m_list->show(count, this, &HistoryView::RendererItem);
}

// Returns how long ago a fight was, in the largest unit, such as "3 hours ago".
static std::string ageOf(int time) {
    static const TextId daysAgo = 12001, hoursAgo = 12002, minutesAgo = 12003, secondsAgo = 12004;
    const TimeSpan age = TimeSpan::seconds(static_cast<double>(std::max<int64_t>(TimeUtils::ServerTime() - time, 1)));
    if (age.Days() > 0) return daysAgo(age.Days());
    if (age.Hours() > 0) return hoursAgo(age.Hours());
    return age.Minutes() > 0 ? minutesAgo(age.Minutes()) : secondsAgo(age.Seconds());
}

namespace {
struct SideOfATicket {
    ui::TextField *name, *guild, *score;
    ui::Button* avatar;
    ui::Loader* badge;
    ui::Graph* frames[4];
    ui::Loader *heroes[4], *badges[4];
    ui::TextField* powers[4];
};
}  // namespace

static void showSide(const SideOfATicket& side, const HistoryPlayerInfoData& player) {
    side.name->setText(player.name);
    UIHepler::SetGTextFlash(side.name, player.isActivePassport);
    UIHepler::SetAvatarAndFrame(side.avatar, player.headPortraitId, player.avatarFrame);
    side.score->setText(Helper::GetMoneyStr(player.rankSoure));
    side.guild->setText(player.guildName);
    side.badge->setUrl(UIHepler::GetGuildBadgePath(player.guildBadge));
    for (size_t i = 0; i < std::size(side.heroes); ++i) {
        const HistoryHeroInfoData* hero = i < player.heros.size() ? &player.heros[i] : nullptr;
        for (ui::Widget* part :
             std::initializer_list<ui::Widget*>{side.frames[i], side.heroes[i], side.badges[i], side.powers[i]})
            part->setVisible(hero);
        if (!hero) continue;
        side.heroes[i]->setUrl(UIHepler::GetItemSmallIcon(hero->heroId));
        side.badges[i]->setUrl(UIHepler::GetPowerIcon(hero->ATK));
        side.powers[i]->setText(Helper::GetMoneyStr(hero->ATK));
    }
}

void HistoryView::RendererItem(int index, UI_History& ticket) {
    PATCHABLE(HistoryView::RendererItem, index, ticket);
    static const TextId forCups = 12005, withoutCups = 12006;
    const HistoryData& fight = BattleMainProxy::inst().battleMainData.historyList.at(static_cast<size_t>(index));
    ticket.m_win.show(!fight.victory);
    showSide({ticket.m_OwnName,
              ticket.m_own_guild_name,
              ticket.m_ownScore,
              ticket.m_ownHeadIcon,
              ticket.m_own_guild_badgebg,
              {ticket.m_ownFrame1, ticket.m_ownFrame2, ticket.m_ownFrame3, ticket.m_ownFrame4},
              {ticket.m_ownHero1, ticket.m_ownHero2, ticket.m_ownHero3, ticket.m_ownHero4},
              {ticket.m_ownATK1, ticket.m_ownATK2, ticket.m_ownATK3, ticket.m_ownATK4},
              {ticket.m_ownATK1_Text, ticket.m_ownATK2_Text, ticket.m_ownATK3_Text, ticket.m_ownATK4_Text}},
             fight.own);
    showSide({ticket.m_enemyName,
              ticket.m_enemy_guild_name,
              ticket.m_enemyScore,
              ticket.m_enemyHeadIcon,
              ticket.m_enemy_guild_badgebg,
              {ticket.m_enemyFrame1, ticket.m_enemyFrame2, ticket.m_enemyFrame3, ticket.m_enemyFrame4},
              {ticket.m_enemyHero1, ticket.m_enemyHero2, ticket.m_enemyHero3, ticket.m_enemyHero4},
              {ticket.m_enemyATK1, ticket.m_enemyATK2, ticket.m_enemyATK3, ticket.m_enemyATK4},
              {ticket.m_enemyATK1_Text, ticket.m_enemyATK2_Text, ticket.m_enemyATK3_Text, ticket.m_enemyATK4_Text}},
             fight.enemy);
    const int cups = fight.own.AddScoure;
    ticket.m_changeScore->setText(engine::format("{0:+#;-#;#}", cups));
    ticket.m_ownWin->setVar("type", cups == 0 ? withoutCups : forCups)->applyVars();
    ticket.m_time->setText(ageOf(fight.time));
}

/*
 * Lists past fights from BattleMainProxy's historyList, one row for each. Refresh gives the list
 * only the count; RendererItem then fetches a fight by its index and fills both sides of the row
 * through showPlayer, which works on a bundle of widgets so that one routine serves the player and
 * the enemy. The window keeps no copy of the fights, so a changed list needs another Refresh.
 */
#include "client/ranking/history_view.h"

#include "client/config/text_id.h"
#include "client/core/helper.h"
#include "client/lobby/battle_main_proxy.h"
#include "client/ui/ui_hepler.h"
#include "client/ui/ui_vfx_datas.h"
#include "client/ui/ui_window_manager.h"
#include "engine/base/format.h"

using BattleMainUI::UI_History;

REGISTER_WINDOW(HistoryView, Layer::Dialog);

void HistoryView::OnInit() {
    CloseBy({mContentPane()->m_closeBtn, mContentPane()->m_closetipbg});
    // A virtual list reuses its row widgets while scrolling, so RendererItem has to set or hide
    // each part that an earlier fight may have filled.
    mContentPane()->m_list->setVirtual();
}

void HistoryView::OnShown() {
    UIVfxDatas::PlaceOnce(mContentPane()->m_vfx, "ui_flash_gold");
    Refresh();
}

void HistoryView::Refresh() {
    PATCHABLE(HistoryView::Refresh);
    const size_t count = BattleMainProxy::inst().battleMainData.historyList.size();
    mContentPane()->m_list->show(count, this, &HistoryView::RendererItem);
}

namespace {
// RendererItem fills this by position, so the order there must match the order here. Swapping two
// members of the same type, such as name and guild, would still compile but show the wrong text.
struct PlayerWidgets {
    ui::TextField *name, *guild, *score;
    ui::Button* avatar;
    ui::Loader* badge;
    ui::Graph* frames[4];
    ui::Loader *heroes[4], *badges[4];
    ui::TextField* powers[4];
};
}  // namespace

static void showPlayer(const PlayerWidgets& widgets, const HistoryPlayerInfoData& player) {
    widgets.name->setText(player.name);
    UIHepler::SetGTextFlash(widgets.name, player.isActivePassport);
    UIHepler::SetAvatarAndFrame(widgets.avatar, player.headPortraitId, player.avatarFrame);
    widgets.score->setText(Helper::GetMoneyStr(player.rankSoure));
    widgets.guild->setText(player.guildName);
    widgets.badge->setUrl(UIHepler::GetGuildBadgePath(player.guildBadge));
    // The slots are fixed at four. With 3 heroes, the fourth slot's frame, portrait, badge and
    // power are hidden; a fifth hero would not be shown. Visibility is set both ways, because a
    // reused row may have had the slot hidden.
    for (size_t i = 0; i < std::size(widgets.heroes); ++i) {
        const HistoryHeroInfoData* hero = i < player.heros.size() ? &player.heros[i] : nullptr;
        for (ui::Widget* part : std::initializer_list<ui::Widget*>{widgets.frames[i], widgets.heroes[i],
                                                                   widgets.badges[i], widgets.powers[i]})
            part->setVisible(hero);
        if (!hero) continue;
        widgets.heroes[i]->setUrl(UIHepler::GetItemSmallIcon(hero->heroId));
        widgets.badges[i]->setUrl(UIHepler::GetPowerIcon(hero->ATK));
        widgets.powers[i]->setText(Helper::GetMoneyStr(hero->ATK));
    }
}

void HistoryView::RendererItem(int index, UI_History& row) {
    PATCHABLE(HistoryView::RendererItem, index, row);
    static const TextId forCups = 12005, withoutCups = 12006;
    const HistoryData& fight = BattleMainProxy::inst().battleMainData.historyList.at(static_cast<size_t>(index));
    // This controller is on for a lost fight, not for a won one.
    row.m_win.show(!fight.victory);
    showPlayer({row.m_OwnName,
                row.m_own_guild_name,
                row.m_ownScore,
                row.m_ownHeadIcon,
                row.m_own_guild_badgebg,
                {row.m_ownFrame1, row.m_ownFrame2, row.m_ownFrame3, row.m_ownFrame4},
                {row.m_ownHero1, row.m_ownHero2, row.m_ownHero3, row.m_ownHero4},
                {row.m_ownATK1, row.m_ownATK2, row.m_ownATK3, row.m_ownATK4},
                {row.m_ownATK1_Text, row.m_ownATK2_Text, row.m_ownATK3_Text, row.m_ownATK4_Text}},
               fight.own);
    showPlayer({row.m_enemyName,
                row.m_enemy_guild_name,
                row.m_enemyScore,
                row.m_enemyHeadIcon,
                row.m_enemy_guild_badgebg,
                {row.m_enemyFrame1, row.m_enemyFrame2, row.m_enemyFrame3, row.m_enemyFrame4},
                {row.m_enemyHero1, row.m_enemyHero2, row.m_enemyHero3, row.m_enemyHero4},
                {row.m_enemyATK1, row.m_enemyATK2, row.m_enemyATK3, row.m_enemyATK4},
                {row.m_enemyATK1_Text, row.m_enemyATK2_Text, row.m_enemyATK3_Text, row.m_enemyATK4_Text}},
               fight.enemy);
    const int cups = fight.own.AddScoure;
    // The pattern has a section each for gains, losses and zero, so 30 reads +30 and -20 reads
    // -20.
    row.m_changeScore->setText(engine::format("{0:+#;-#;#}", cups));
    // A fight that changed no cups gets a text of its own.
    row.m_ownWin->setVar("type", cups == 0 ? withoutCups : forCups)->applyVars();
    row.m_time->setText(Helper::FormatTimeAgo(fight.time));
}

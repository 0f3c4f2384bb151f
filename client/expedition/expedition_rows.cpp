/*
 * Draws the parts that the expedition windows share: hero cards, rewards, list rows, progress and
 * power bars, and the price button. The functions keep no state; they take the data as arguments
 * or read it from ExpeditionProxy. ShowErrand() draws a whole row with the help of ShowReward(),
 * ShowWay() and HoursOf(), and connects its button to ExpeditionSys or ExpeditionProxy. Rows and
 * cards may show something else from before, so the functions also reset what the new content
 * doesn't use.
 */
#include "client/expedition/expedition_rows.h"

#include <algorithm>
#include <cmath>

#include "client/config/item_config.h"
#include "client/config/task_config.h"
#include "client/config/text_id.h"
#include "client/core/helper.h"
#include "client/core/music_manager.h"
#include "client/core/time_utils.h"
#include "client/expedition/expedition_sys.h"
#include "client/ui/ui_hepler.h"
#include "client/ui/ui_vfx_datas.h"
#include "engine/base/format.h"
#include "engine/toolkit/list.h"
#include "engine/toolkit/scroll_pane.h"

using ExpeditionUI::UI_ExpeditionItem;
using ExpeditionUI::UI_ExpeditionItemBar;
using ExpeditionUI::UI_ExpeditionItemBar_2;
using ExpeditionUI::UI_HeroCom;
using Seat = UI_HeroCom::StausCtrl;

static const TextId backHome = 100901;

void ExpeditionUIExtension::SetBaseInfo(UI_HeroCom* com, const HeroInfoData& heroData) {
    // Qualities count from 1 and the controller's pages from 0, so quality 3 selects page 2.
    com->m_qualityCtrl->setSelectedIndex(heroData.quality - 1);
    com->m_icon->setUrl(UIHepler::GetItemSmallIcon(heroData.ID));
    com->m_name->setText(heroData.name);
    com->m_level->setUrl(UIHepler::GetPowerIcon(heroData.combat));
    com->m_levelText->setText(std::to_string(heroData.combat));
    UIVfxDatas::ShowShine(com->m_rareVfx, heroData.quality);
}

// An empty seat must drop its effect, or the shine of the hero who sat there would stay.
void ExpeditionUIExtension::ShowSeat(UI_HeroCom* seat, const HeroRef& hero) {
    seat->m_stausCtrl.show(hero ? Seat::hero : Seat::empty);
    if (hero)
        SetBaseInfo(seat, *hero);
    else
        seat->m_rareVfx->setSceneObject(nullptr);
}

void ExpeditionUIExtension::ShowReward(const ExpeditionData& expedition, ui::Switch<> isHero, UI_HeroCom* card,
                                       ui::Loader* icon) {
    const Itemconfig* item = ItemconfigManager::Instance().GetConfig(expedition.itemId);
    // An item without a config row counts as no hero and gets an icon. Past the next line `item`
    // is therefore not null.
    isHero.show(item && item->type == E_ItemType::HERO);
    if (!isHero.isOn()) return icon->setUrl(UIHepler::GetItemBigIcon(expedition.itemId));
    card->m_stausCtrl.show(Seat::hero);
    card->m_qualityCtrl->setSelectedIndex(item->quality - 1);
    card->m_icon->setUrl(UIHepler::GetItemSmallIcon(item->ID));
    // The reward is a kind of hero, not one that the player owns, so the card shows neither name
    // nor power.
    card->m_nameBg->setVisible(false);
    card->m_name->setText("");
    card->m_level->setUrl("");
    card->m_levelText->setText("");
    UIVfxDatas::ShowShine(card->m_rareVfx, item->quality);
}

void ExpeditionUIExtension::ShowErrand(UI_ExpeditionItem& row, const ExpeditionData& expedition) {
    row.m_qualityCtrl->setSelectedIndex(expedition.cfg->star);
    row.m_itemNameTxt->setText(UIHepler::GetString(expedition.cfg->reward));
    ShowReward(expedition, row.m_isHeroCtrl, row.m_heroItem, row.m_itemIcon);
    row.m_itemCountTxt->setText(Helper::GetMoneyStr(expedition.count));
    row.m_statusCtrl->setSelectedIndex(static_cast<int>(expedition.state));
    // Removes the action of an earlier drawing. An expedition under way sets none, so its button
    // would otherwise keep the old one.
    row.m_startBtn->onClick.clear();
    // The handlers copy the index instead of referring to the expedition, because the next reply
    // replaces the objects.
    const int index = expedition.index;
    switch (expedition.state) {
        case EExpeditionState::NotFight:
            row.m_timeTxt->setVar("time", HoursOf(expedition))->applyVars();
            row.m_startBtn->onClick.set([index] { ExpeditionSys::inst().ShowExpeditionDispatchView(index); });
            break;
        case EExpeditionState::Fighting:
            row.m_cdTxt->setText(TimeUtils::SecondsToTimeString(expedition.remainTime));
            // With 9720 seconds in all and 2720 left, 7000 are walked. seconds() uses the talents
            // of this moment, so the difference can be negative after they change; ShowWay() then
            // shows 0.
            ShowWay(*row.m_cdBar, expedition.seconds() - expedition.remainTime, expedition.seconds());
            break;
        case EExpeditionState::CanReward:
            row.m_cdTxt->setText(backHome);
            ShowWay(*row.m_cdBar, 1, 1);
            row.m_startBtn->onClick.set([index] { ExpeditionProxy::inst().ExpeditionRewardRqst(index); });
            break;
    }
}

// Delays each row by 0.1 seconds for each visible row above it. Rows scrolled out at the top don't
// count: if the third row is the first visible one, it starts at once, the fourth after 0.1 and
// the fifth after 0.2 seconds.
void ExpeditionUIExtension::PlayRows(ui::List& list) {
    constexpr double rowDelay = 0.1;
    const float top = list.scrollPane()->position().y;
    int visibleRows = 0;  // visible rows above this one
    for (int i = 0; auto* row = list.row<UI_ExpeditionItem>(i); ++i) {
        row->m_t0->stop();
        row->m_t1->play();
        row->m_t0->play({}, 1, visibleRows * rowDelay);
        if (row->y() + row->height() > top) ++visibleRows;
    }
}

void ExpeditionUIExtension::ShowWay(UI_ExpeditionItemBar& bar, int walked, int whole) {
    constexpr double wagon = 0.28;  // length of the wagon, as a part of the way; the bar begins with this length
    // The negative minimum leaves room for the wagon. For a way of 100 the bar runs from -28 to
    // 100, so at the start 28 of 128 parts are filled.
    bar.setMin(-wagon * whole);
    bar.setMax(whole);
    bar.setValue(std::max(walked, 0));
}

void ExpeditionUIExtension::ShowPrice(ExpeditionUI::UI_ExpeditionRefreshBtn& button) {
    const int gems = ExpeditionProxy::inst().data.refreshGem;
    button.setGreyed(ExpeditionProxy::inst().data.notFightCount == 0);
    button.m_isFree.show(gems == 0);
    button.m_joinFeeGemCountTxt->setText(engine::format("{0:N0}", gems));
}

void ExpeditionUIExtension::ShowPower(UI_ExpeditionItemBar_2& bar, int needed, int team, int help) {
    // The maximum grows if the team and helper have more than is needed, so their share stays
    // within the bar.
    bar.setMax(std::max(needed, team + help));
    bar.setValue(team);
    bar.m_showAssistPowerCtrl.show(help > 0);
    if (help < 1) return;
    const float full = bar.width() - bar.fullBarInset();
    const float share = static_cast<float>((team + help) / bar.max());
    bar.m_bar_di->setWidth(std::nearbyint(full * std::min(share, 1.f)));
    // Centre the text in the helper's part of the bar. If it doesn't fit, align it with the bar's end.
    ui::TextField& text = *bar.m_assistPowerTxt;
    text.setText(engine::format("+{0}", help));
    // Needed 1000, team 700 and help 200 on a bar of 200 give own 140 and added 40. A text of
    // width 30 starts at 145, one of 50 at 140, and one of 70 at 130, where it ends with the bar.
    // The text is set before this, because its width counts here.
    const float own = bar.m_bar->width(), added = bar.m_bar_di->width() - own;
    const float at = own + text.width() > full ? full - text.width() : own + std::max((added - text.width()) / 2, 0.f);
    text.setX(bar.m_bar->x() + at);
}

void ExpeditionUIExtension::ShowNewLevel(ui::Graph* place) {
    UIVfxDatas::Place(place, "ui_base_lvup", {-35, 584, 1});
    MusicManager::inst().PlaySound("BaseLevelUp");
}

std::string ExpeditionUIExtension::HoursOf(const ExpeditionData& expedition) {
    // One tenth of an hour is 360 seconds, and adding 180 rounds to the nearest tenth. 9720
    // seconds give 27 and "2.7"; 10800 give 30 and "3", without a decimal.
    const int tenths = (expedition.seconds() + 180) / 360;
    return tenths % 10 == 0 ? std::to_string(tenths / 10) : engine::format("{0}.{1}", tenths / 10, tenths % 10);
}

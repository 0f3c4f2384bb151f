/*
 * Fills the window that compares a level with the next one, and the list of the rewards for all
 * levels. SetBaseCarData and SetFushiData both read m_level, so it must be set before they run.
 * OnShown sets it to the player's own level, and Celebrate to the one before, so that the new
 * level appears as the next. If the table has no row for m_level, both methods leave their part of
 * the window as it is.
 */
#include "client/lobby/base_level_views.h"

#include <algorithm>

#include "client/config/rank_config.h"
#include "client/config/task_config.h"
#include "client/config/text_id.h"
#include "client/core/helper.h"
#include "client/core/music_manager.h"
#include "client/guide/guide_sys.h"
#include "client/player/game_data_porx.h"
#include "client/ui/ui_hepler.h"
#include "client/ui/ui_vfx_datas.h"
#include "client/ui/ui_window_manager.h"
#include "engine/base/format.h"
#include "ui_packages/ShopUI/UI_baselevelitem.h"

using BaseHomeUI::UI_BaseHomeCar;

REGISTER_WINDOW(BaseBaseCarView, Layer::Level);
REGISTER_WINDOW(BaseLevelDeatilTipView, Layer::Dialog);

static const TextId levelReached = 100311;

void BaseBaseCarView::OnInit() {
    CloseBy({mContentPane()->m_retipbg, mContentPane()->m_closebtn});
}

void BaseBaseCarView::OnShown() {
    m_level = gameDataPorx::inst()._data.level;
    SetBaseCarData();
    SetFushiData();
}

void BaseBaseCarView::SetBaseCarData() {
    PATCHABLE(BaseBaseCarView::SetBaseCarData);
    UI_BaseHomeCar& view = *mContentPane();
    const gameData& player = gameDataPorx::inst()._data;
    const Baseconfig* now = BaseconfigManager::Instance().GetLevelConfig(m_level);
    const Baseconfig* next = BaseconfigManager::Instance().GetLevelConfig(m_level + 1);
    if (!now) return;
    // While an earlier level is shown, the player's experience already counts towards a later one.
    // The finished level therefore shows a full bar, such as 200/200.
    const int exp = m_level < player.level ? now->exp : player.exp;
    view.m_level.show(next ? UI_BaseHomeCar::Level::next : UI_BaseHomeCar::Level::highest);
    view.m_expprocess->setMax(std::max(now->exp, 1));  // the highest level needs no experience; its bar is full
    view.m_expprocess->setValue(exp);
    view.m_expText->setText(next ? engine::format("{0:N0}/{1:N0}", exp, now->exp) : Helper::GetMoneyStr(exp));
    view.m_desc->setText(UIHepler::GetString(now->dec));
    view.m_leveldown->setText(std::to_string(m_level));
    // On the highest level both sides show the same number, and the gain in health below is 0.
    view.m_levelright->setText(std::to_string(next ? m_level + 1 : m_level));
    view.m_yetnum->setText(Helper::GetMoneyStr(now->health_point));
    // The second number is the gain and not the next total: 1000 now and 1150 on the next level
    // give "1,000 + 150".
    view.m_nownum->setText(
        engine::format("{0:N0} + {1:N0}", now->health_point, next ? next->health_point - now->health_point : 0));
}

// Shows how many runes of each colour the player can hold, now and on the next level.
void BaseBaseCarView::SetFushiData() {
    PATCHABLE(BaseBaseCarView::SetFushiData);
    UI_BaseHomeCar& view = *mContentPane();
    // The value equals the maximum, so these bars are full: they stand for what the player can
    // hold, not for the runes they have.
    const auto show = [](int limit, std::initializer_list<ui::ProgressBar*> bars,
                         std::initializer_list<ui::TextField*> texts) {
        for (ui::ProgressBar* bar : bars) {
            bar->setMax(limit);
            bar->setValue(limit);
        }
        for (ui::TextField* text : texts) text->setText(Helper::GetMoneyStr(limit));
    };
    const Baseconfig* now = BaseconfigManager::Instance().GetLevelConfig(m_level);
    const Baseconfig* next = BaseconfigManager::Instance().GetLevelConfig(m_level + 1);
    if (!now) return;
    // Talents and subscriptions raise the limit by the same number on every level.
    const gameData& player = gameDataPorx::inst()._data;
    // The bonus is worked out from the player's own level even while Celebrate shows the one
    // before, because the limit in runeData is compared with that level's row. A limit of 1300
    // against 1000 in the table gives 300, which is added on both sides. Green serves for all four
    // colours.
    const Baseconfig* ownLevel = BaseconfigManager::Instance().GetLevelConfig(player.level);
    const int bonus = ownLevel ? std::max(0, player.runeData.spriteGreenLimit - ownLevel->stone_max) : 0;
    show(now->stone_max + bonus, {view.m_yellowBar, view.m_redBar, view.m_greenBar, view.m_blueBar},
         {view.m_yellowText, view.m_redText, view.m_greenText, view.m_blueText});
    // On the highest level the right side repeats the present limits.
    show((next ? next : now)->stone_max + bonus,
         {view.m_yellowBar_r, view.m_redBar_r, view.m_greenBar_r, view.m_blueBar_r},
         {view.m_yellowText_r, view.m_redText_r, view.m_greenText_r, view.m_blueText_r});
}

// Needs the window to be shown already, since OnShown would set m_level back to the player's own
// level.
void BaseBaseCarView::Celebrate() {
    PATCHABLE(BaseBaseCarView::Celebrate);
    // At level 5 this shows 4 as the present level, and the title announces 5. It doesn't go below
    // 1, the first level.
    m_level = std::max(1, gameDataPorx::inst()._data.level - 1);
    SetBaseCarData();
    SetFushiData();
    mContentPane()->m_titlemid->setText(levelReached(m_level + 1));
    mContentPane()->m_risen.show(true);
    ShowVfx();
}

void BaseBaseCarView::ShowVfx() {
    PATCHABLE(BaseBaseCarView::ShowVfx);
    UIVfxDatas::Place(mContentPane()->m_vfx, "ui_base_lvup", {});
    MusicManager::inst().PlaySound("BaseLevelUp");
}

void BaseBaseCarView::OnHide() {
    GuideSys::inst().OfferStep();
}

void BaseLevelDeatilTipView::OnInit() {
    CloseBy({mContentPane()->m_closetipbg});
}

// The table lists the rewards in the order of the levels: the first is for level 1.
void BaseLevelDeatilTipView::OnShown() {
    constexpr int levelReward = 99;
    std::vector<const AchieveConfig*> rewards;
    for (const AchieveConfig* row : AchieveconfigManager::Instance().GetAllConfig())
        if (row->type == levelReward) rewards.push_back(row);
    const std::vector<const Baseconfig*>& levels = BaseconfigManager::Instance().GetAllConfig();
    // The rewards are copied into the renderer, so it doesn't depend on this local list.
    mContentPane()->m_levelList->show<ShopUI::UI_baselevelitem>(
        levels, [rewards](ShopUI::UI_baselevelitem& line, const Baseconfig* level, int index) {
            const auto at = static_cast<size_t>(index);
            line.m_level->setVar("level", std::to_string(level->level))->applyVars();
            // Rewards are matched by position, so index 0 pairs the first level with the first
            // reward. Levels beyond the last reward get an empty text.
            line.m_rewardCount->setText(at < rewards.size() ? Helper::GetMoneyStr(rewards[at]->award) : "");
            line.m_n0->setVisible(index % 2 == 0);
        });
}

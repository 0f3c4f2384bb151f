/*
 * Compares the player's best hero power and base level with the values expected at their rank, and
 * turns the gaps into an estimated chance to win. Opening the window first records the daily flag
 * and then fills in all texts through SetInfo. The two buttons lead to the heroes or to the search
 * for a battle, and each closes this window after opening the other.
 */
#include "client/fight_ui/lack_of_power_view.h"

#include <algorithm>

#include "client/config/hero_config.h"
#include "client/config/rank_config.h"
#include "client/config/world_par_config.h"
#include "client/core/helper.h"
#include "client/core/player_prefs.h"
#include "client/heroes/hero_sys.h"
#include "client/lobby/battle_main_sys.h"
#include "client/player/game_data_porx.h"
#include "client/ui/ui_hepler.h"
#include "client/ui/ui_window_manager.h"
#include "engine/base/format.h"

using BattleMainUI::UI_LackOfPowerUI;

REGISTER_WINDOW(LackOfPowerView, Layer::Notice);

static constexpr Parameter usualChance{50}, lowestChance{51}, lostPerLevel{52}, lostPerPower{53};

void LackOfPowerView::OnInit() {
    CloseBy({mContentPane()->m_closetipbg});
    mContentPane()->m_ToHeroBtn->onClick.set({this, &LackOfPowerView::ToHeroes});
    mContentPane()->m_ToBattleBtn->onClick.set({this, &LackOfPowerView::ToBattle});
}

void LackOfPowerView::OnShown() {
    // Set on opening and not on closing, so the warning counts as shown however the player leaves
    // it.
    PlayerPrefsUtil::SetDailyFlag(E_DailyFlag::LackOfPower, true);
    SetInfo();
}

void LackOfPowerView::SetInfo() {
    PATCHABLE(LackOfPowerView::SetInfo);
    UI_LackOfPowerUI& view = *mContentPane();
    const gameData& player = gameDataPorx::inst()._data;
    const Rankconfig* rank = RankconfigManager::Instance().GetConfig(player.rank);
    // Without a configuration for this rank there is no target to compare with, so the widgets
    // keep what they showed before.
    if (!rank) return;
    const int power = HeroSys::inst().GetCurMaxCombat();
    const int targetPower =
        HeroconfigManager::Instance().GetHeroCombatByQulity(E_HeroQulity::General, rank->ai_heroes_floor1);
    const int targetLevel = rank->ai_base_floor;
    view.m_n9->setUrl(UIHepler::GetRnakIcon(player.rank));
    view.m_currentBaseLvTxt->setText(std::to_string(player.level));
    view.m_currentHeroLvTxt->setText(Helper::GetMoneyStr(power));
    view.m_targetBaseLvTxt->setText(std::to_string(targetLevel));
    view.m_targetHeroLvTxt->setText(Helper::GetMoneyStr(targetPower));

    // Power and levels above the target don't count.
    const int missingPower = std::max(0, targetPower - power), missingLevels = std::max(0, targetLevel - player.level);
    const int usual = valueOf(usualChance);
    // Each missing point and level lowers the usual chance by its configured amount. If the usual
    // chance were 50, with 1 lost per power point and 2 per level, then 10 missing points and 3
    // missing levels would give 50 - 10 - 6 = 34. With no gap the result is exactly the usual
    // chance.
    const int chance = usual - valueOf(lostPerPower) * missingPower - valueOf(lostPerLevel) * missingLevels;
    // Reaching the target exactly counts as fine, because the gap is then 0.
    view.m_powerCtrl.show(missingPower > 0 ? UI_LackOfPowerUI::PowerCtrl::short_ : UI_LackOfPowerUI::PowerCtrl::fine);
    view.m_baseCtrl.show(missingLevels > 0 ? UI_LackOfPowerUI::BaseCtrl::short_ : UI_LackOfPowerUI::BaseCtrl::fine);
    view.m_targetWinRateTxt->setText(engine::format("{0}%", usual));
    // Large gaps can push the sum below zero, so the lowest chance is applied here, just before it
    // is shown.
    view.m_currentWinRateTxt->setText(engine::format("{0}%", std::max(chance, valueOf(lowestChance))));
}

void LackOfPowerView::ToHeroes() {
    PATCHABLE(LackOfPowerView::ToHeroes);
    HeroSys::inst().ShowHeroView();
    Hide();
}

void LackOfPowerView::ToBattle() {
    PATCHABLE(LackOfPowerView::ToBattle);
    BattleMainSys::inst().ShowBattleMatchingView();
    Hide();
}

#pragma once

#include <string>

#include "client/expedition/expedition_proxy.h"
#include "engine/toolkit/list.h"
#include "ui_packages/ExpeditionUI/UI_ExpeditionItem.h"
#include "ui_packages/ExpeditionUI/UI_ExpeditionItemBar_2.h"
#include "ui_packages/ExpeditionUI/UI_ExpeditionRefreshBtn.h"
#include "ui_packages/ExpeditionUI/UI_HeroCom.h"

// Functions to draw what several windows of expeditions have in common.
struct ExpeditionUIExtension {
    // Shows the hero's name, picture and power. The caller sets the card's status.
    static void SetBaseInfo(ExpeditionUI::UI_HeroCom* com, const HeroInfoData& heroData);
    // Shows a hero of the team, or an empty slot if `hero` is null.
    static void ShowSeat(ExpeditionUI::UI_HeroCom* seat, const HeroRef& hero);
    // Shows the reward of an expedition: a hero's card, or the icon of an item.
    static void ShowReward(const ExpeditionData& expedition, ui::Switch<> isHero, ExpeditionUI::UI_HeroCom* card,
                           ui::Loader* icon);
    // Shows an expedition in the list, and sets what its button does.
    static void ShowErrand(ExpeditionUI::UI_ExpeditionItem& row, const ExpeditionData& expedition);
    // Lets the rows slide in one after another.
    static void PlayRows(ui::List& list);
    // Moves the wagon on the progress bar.
    static void ShowWay(ExpeditionUI::UI_ExpeditionItemBar& bar, int walked, int whole);
    // Shows the price for replacing the expeditions. The button is grey if there is none to replace.
    static void ShowPrice(ExpeditionUI::UI_ExpeditionRefreshBtn& button);
    // Shows the power of the team, and what a helper adds to it.
    static void ShowPower(ExpeditionUI::UI_ExpeditionItemBar_2& bar, int needed, int team, int help);
    // Plays the effect of a new expedition level, above `place`.
    static void ShowNewLevel(ui::Graph* place);
    // Returns the duration in hours, such as "3" or "2.7".
    static std::string HoursOf(const ExpeditionData& expedition);
};

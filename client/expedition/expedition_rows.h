#pragma once

#include <string>

#include "client/expedition/expedition_proxy.h"
#include "ui_packages/ExpeditionUI/UI_ExpeditionItem.h"
#include "ui_packages/ExpeditionUI/UI_ExpeditionItemBar_2.h"
#include "ui_packages/ExpeditionUI/UI_ExpeditionRefreshBtn.h"
#include "ui_packages/ExpeditionUI/UI_HeroCom.h"

// What several windows of expeditions show alike.
struct ExpeditionUIExtension {
    // Who he is. What he is doing, the card's status says.
    static void SetBaseInfo(ExpeditionUI::UI_HeroCom* com, const HeroInfoData& heroData);
    // A hero, or an empty seat.
    static void ShowSeat(ExpeditionUI::UI_HeroCom* seat, const HeroRef& hero);
    // What an errand brings: a hero's card, or a thing.
    static void ShowReward(const ExpeditionData& errand, ui::Switch<> isHero, ExpeditionUI::UI_HeroCom* card,
                           ui::Loader* icon);
    // An errand in the list, with what its button does.
    static void ShowErrand(ExpeditionUI::UI_ExpeditionItem& row, const ExpeditionData& errand);
    // They come in one after another.
    static void PlayRows(ui::List& list);
    // How far the wagon is on its way.
    static void ShowWay(ExpeditionUI::UI_ExpeditionItemBar& bar, int walked, int whole);
    // What other errands cost.
    static void ShowPrice(ExpeditionUI::UI_ExpeditionRefreshBtn& button);
    // How strong the team is, and how far somebody's help brings it.
    static void ShowPower(ExpeditionUI::UI_ExpeditionItemBar_2& bar, int needed, int team, int help);
    // On the sign with the level, which hangs above this place.
    static void ShowNewLevel(ui::Graph* place);
    // "3", or "2.7" with talents.
    static std::string HoursOf(const ExpeditionData& errand);
    static std::string Clock(int seconds);
};

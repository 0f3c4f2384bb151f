#pragma once

#include "client/heroes/hero_data.h"
#include "ui_packages/HeroUI/UI_heroitem.h"

// Fills in a hero's card, which all windows use: picture, power, and the cards that the player has and needs.
struct HeroCard {
    static void Show(HeroUI::UI_heroitem& card, const HeroInfoData& hero);
    // Updates only the bar with the cards. Returns whether they are enough for the next level.
    static bool ShowCards(HeroUI::UI_heroitem& card, int heroId);
    // Shows a shining frame in the hero's colour for a moment.
    static void Glow(HeroUI::UI_heroitem& card, E_HeroColor colour);
};

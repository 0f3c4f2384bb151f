#pragma once

#include "client/heroes/hero_data.h"
#include "ui_packages/HeroUI/UI_heroitem.h"

// A hero's card as every window shows it: his picture and power, and how many cards he has of those that he needs.
struct HeroCard {
    static void Show(HeroUI::UI_heroitem& card, const HeroInfoData& hero);
    // The bar alone. Whether the cards are enough for the next level.
    static bool ShowCards(HeroUI::UI_heroitem& card, int heroId);
    // A frame of light in his colour, for a moment.
    static void Glow(HeroUI::UI_heroitem& card, E_HeroColor colour);
};

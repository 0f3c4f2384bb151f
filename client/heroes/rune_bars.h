#pragma once

#include "ui_packages/HeroUI/UI_runeBarCom.h"

// How many runes of each colour the player has, and how many have room.
void ShowRuneBars(HeroUI::UI_runeBarCom& green, HeroUI::UI_runeBarCom& red, HeroUI::UI_runeBarCom& blue,
                  HeroUI::UI_runeBarCom& yellow);

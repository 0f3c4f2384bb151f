#pragma once

#include "ui_packages/HeroUI/UI_runeBarCom.h"

// Shows how many runes of each colour the player has, and how many they can hold.
void ShowRuneBars(HeroUI::UI_runeBarCom& green, HeroUI::UI_runeBarCom& red, HeroUI::UI_runeBarCom& blue,
                  HeroUI::UI_runeBarCom& yellow);

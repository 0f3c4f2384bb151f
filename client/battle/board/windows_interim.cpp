/*
 * Gives two view methods empty weak bodies that yield to strong definitions.
 */
#include "client/fight_ui/battle_limit_view.h"
#include "client/fight_ui/skill_info_tip_view.h"
#define WEAK __attribute__((weak))
WEAK void BattleLimitView::SetMatchType(EMatchType) {}
WEAK void SkillInfoTipView::SetSkillInfo(int, piecesprite*) {}

/*
 * Fills the four rune bars from the player's rune data, with one table that pairs each bar with
 * its count and limit. A row's position in the table is also the colour index given to the bar, so
 * the rows must stay in the order green, red, blue, yellow.
 */
#include "client/heroes/rune_bars.h"

#include <algorithm>

#include "client/player/game_data_porx.h"
#include "engine/base/format.h"

void ShowRuneBars(HeroUI::UI_runeBarCom& green, HeroUI::UI_runeBarCom& red, HeroUI::UI_runeBarCom& blue,
                  HeroUI::UI_runeBarCom& yellow) {
    const RuneData& runes = gameDataPorx::inst()._data.runeData;
    const struct {
        HeroUI::UI_runeBarCom& bar;
        int count, limit;
    } bars[] = {{green, runes.spriteGreen, runes.spriteGreenLimit},
                {red, runes.spriteRed, runes.spriteRedLimit},
                {blue, runes.spriteBlue, runes.spriteBlueLimit},
                {yellow, runes.spriteYellow, runes.spriteYellowLimit}};
    constexpr int least = 5;  // a shorter bar would lose its shape
    for (int colour = 0; const auto& [bar, count, limit] : bars) {
        bar.m_color->setSelectedIndex(colour);
        bar.m_runeBar->m_color->setSelectedIndex(colour++);
        bar.m_runeBar->setMax(limit);
        // Only the bar is raised to the minimum. With 2 runes it stands at 5, while the text still
        // says 2.
        bar.m_runeBar->setValue(std::max(count, least));
        bar.m_countText->setText(engine::format("{0:N0}", count));
    }
}

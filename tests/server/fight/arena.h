/*
 * Reads the rule tables from the source tree and finds legal lines by a random walk over the
 * board, so that a seeded Dice is enough to drive a whole fight.
 */
#pragma once

#include <fstream>
#include <memory>
#include <sstream>

#include "server/fight/fight.h"
#include "server/fight/round.h"
#include "tools/source_dir.h"

// Fights to try things in.
inline fight::Rulebook readRules() {
    return fight::Rulebook([](const std::string& table) {
        std::ifstream file(sourceDir() + "/content/tables/" + table + ".csv");
        std::stringstream text;
        text << file.rdbuf();
        return text.str();
    });
}

// Any legal line for the mover, short ones and long ones.
inline std::string anyLine(const fight::Fight& fight, fight::Dice& dice) {
    // A walk that doesn't end as a legal line is thrown away whole, and a new one starts from a
    // newly rolled cell.
    for (;;) {
        fight::Cells line;
        line.add(dice.roll(fight::half));
        const size_t length = static_cast<size_t>(3 + dice.roll(6));
        // The tries are limited because a walk can be boxed in by its own cells or by other
        // colours and never reach its length.
        for (int tries = 0; tries < 30 && line.size() < length; ++tries) {
            const fight::Cells& next = fight::beside(line[line.size() - 1]);
            fight::Cells longer = line;
            longer.add(next[static_cast<size_t>(dice.roll(static_cast<int>(next.size())))]);
            bool fits = !line.has(longer[longer.size() - 1]);
            const int colour = fight::lineColour(fight.state(), longer);
            for (const int cell : longer) {
                const int own = fight.state().cells[static_cast<size_t>(cell)].colour;
                fits = fits && (own == fight::wild || own == colour);
            }
            if (fits) line = longer;
        }
        if (fight::isLine(fight.match(), fight.state(), line)) return fight::cellTexts(line);
    }
}

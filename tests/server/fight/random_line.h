/*
 * Gives the fight tests real rules and random input. The rulebook asks for tables by name and gets
 * their CSV text from the source tree, while lines grow cell by cell on the fight's current board
 * until the game's own check accepts one.
 */
#pragma once

#include <fstream>
#include <memory>
#include <sstream>

#include "server/fight/fight.h"
#include "server/fight/round.h"
#include "tools/source_dir.h"

// Reads the rules of fights from the game's tables.
inline fight::Rulebook readRules() {
    return fight::Rulebook([](const std::string& table) {
        std::ifstream file(sourceDir() + "/content/tables/" + table + ".csv");
        std::stringstream text;
        text << file.rdbuf();
        return text.str();
    });
}

// Returns a random valid line of three to eight pieces for the mover.
inline std::string randomLine(const fight::Fight& fight, fight::Dice& dice) {
    for (;;) {
        fight::CellList line;
        line.add(dice.roll(fight::half));
        // A roll stays below its argument, as the index into the neighbours needs, so this gives 3
        // + 0 to 3 + 5.
        const size_t length = static_cast<size_t>(3 + dice.roll(6));
        for (int tries = 0; tries < 30 && line.size() < length; ++tries) {
            const fight::CellList& next = fight::neighbours(line[line.size() - 1]);
            fight::CellList longer = line;
            longer.add(next[static_cast<size_t>(dice.roll(static_cast<int>(next.size())))]);
            bool fits = !line.contains(longer[longer.size() - 1]);
            const int colour = fight::lineColour(fight.state(), longer);
            for (const int cell : longer) {
                const int own = fight.state().cells[static_cast<size_t>(cell)].colour;
                fits = fits && (own == fight::wild || own == colour);
            }
            if (fits) line = longer;
        }
        // Thirty tries can leave a line too short. The search then starts again from a new cell,
        // so it ends only if the board holds a valid line.
        if (fight::isValidLine(fight.constants(), fight.state(), line)) return fight::joinCellCoordinates(line);
    }
}

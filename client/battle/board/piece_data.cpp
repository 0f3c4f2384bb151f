/*
 * Moves a piece and gives its hero to the row's owner.
 */
#include "client/battle/board/piece_data.h"

void pieceData::setPoint(int px, int py) {
    x = px;
    y = py;
    if (heros) heros->campType = py < 5 ? CampType::Camp_A : CampType::Camp_B;
}

#pragma once

#include <string>
#include <vector>

#include "common/messages/social.h"
#include "server/handler.h"

namespace server {

// A letter to a player. What is in it is his once he takes it out:
//
//     post(context, id, {.row = 2});
//     post(context, id, {.row = 5, .values = {"3"}, .gifts = {{60, 20}}});  // "You came in as number {0}"
struct Letter {
    int row = 0;                       // of server/data/letters.csv: the texts in all languages, and gifts
    std::vector<std::string> values;   // for {0}, {1} and {2} in the texts; players' own words are safe there
    std::vector<OneItem> gifts;        // beside those of the row
    int days = 0;                      // until it goes with all that is in it; 0: as long as others
    std::vector<OneMailDetail> texts;  // in the place of those of the row
};

// He hears of it at once when he plays, else at his next login.
void post(Context& context, const std::string& playerId, const Letter& letter);

}  // namespace server

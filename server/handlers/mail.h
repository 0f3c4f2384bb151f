#pragma once

#include <string>
#include <vector>

#include "common/messages/social.h"
#include "server/handler.h"

namespace server {

// A mail to a player, with optional gifts that the player can claim:
//
//     sendMail(context, id, {.row = 2});
//     sendMail(context, id, {.row = 5, .values = {"3"}, .gifts = {{60, 20}}});  // "You came in as number {0}"
struct NewMail {
    int row = 0;  // row of server/data/letters.csv, which contains the texts in all languages, and often gifts
    std::vector<std::string> values;   // for {0}, {1} and {2} in the texts; markup in them is escaped
    std::vector<OneItem> gifts;        // added to the row's own gifts
    int days = 0;                      // days until the mail and its gifts are deleted; 0: the usual number
    std::vector<OneMailDetail> texts;  // replace the row's texts, unless this is empty
};

// The client is told about the mail at its next heartbeat or login. Residents (simulated players) receive none.
void sendMail(Context& context, const std::string& playerId, const NewMail& content);
// Returns whether the player can still claim this item from a mail.
bool hasMailWithGift(Context& context, const std::string& playerId, int itemId);

}  // namespace server

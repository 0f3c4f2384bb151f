#include <sstream>

#include "common/messages/server.h"
#include "server/handler.h"

namespace server {

// "coin 100", "gem -5", "exp 20", "cup 30", "guide 99": amounts are added, the guide's step is set.
static void runCommand(Visit& visit, const CG_GM_Cmd_Rqst& request) {
    if (!visit.options.debug) {
        visit.answer<GC_GM_Cmd_Rspd>(1, "This server takes no debug commands");
        return;
    }
    std::istringstream words(request.command);
    std::string name;
    int amount = 0;
    words >> name >> amount;
    bool known = true;
    if (name == "coin")
        known = visit.change(Amount::Coin, amount);
    else if (name == "gem")
        known = visit.change(Amount::Gem, amount);
    else if (name == "exp")
        known = visit.change(Amount::Exp, amount);
    else if (name == "cup")
        known = visit.change(Amount::Cup, amount);
    else if (name == "guide")
        visit.player->guideId = amount;
    else
        known = false;
    visit.answer<GC_GM_Cmd_Rspd>(known ? 0 : 1, known ? "" : "Unknown command, or too little to take away");
}
static const Handles<&runCommand> command;

}  // namespace server

#include <map>
#include <sstream>

#include "common/messages/server.h"
#include "server/handler.h"

namespace server {

// "coin 100", "gem -5", "exp 20", "cup 30", "key 1": the amounts are added. Features know more.
static void runCommand(Visit& visit, const CG_GM_Cmd_Rqst& request) {
    if (!visit.options.debug) {
        visit.refuse<GC_GM_Cmd_Rspd>(EServerError::Refused, "This server takes no debug commands");
        return;
    }
    static const std::map<std::string, Amount> amounts = {{"coin", Amount::Coin},
                                                          {"gem", Amount::Gem},
                                                          {"exp", Amount::Exp},
                                                          {"cup", Amount::Cup},
                                                          {"key", Amount::ChestKey}};
    std::istringstream words(request.command);
    std::string name;
    int amount = 0;
    words >> name >> amount;
    const auto kind = amounts.find(name);
    bool known = kind != amounts.end() && visit.change(kind->second, amount);
    DebugCommand::run(visit, name, amount, known);
    if (known)
        visit.answer<GC_GM_Cmd_Rspd>();
    else
        visit.refuse<GC_GM_Cmd_Rspd>(EServerError::Refused, "Unknown command, or too little to take away");
}
static const Handles<&runCommand> command;

}  // namespace server

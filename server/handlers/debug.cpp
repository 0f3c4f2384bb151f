#include <map>
#include <sstream>

#include "common/messages/server.h"
#include "server/handler.h"

namespace server {

// "coin 100", "gem -5", "exp 20", "cup 30", "key 1": the amounts are added. Features know more.
static void runCommand(Context& context, const CG_GM_Cmd_Rqst& request) {
    if (!context.options.debug) {
        context.refuse<GC_GM_Cmd_Rspd>(EServerError::Refused, "This server takes no debug commands");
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
    bool known = kind != amounts.end() && context.change(kind->second, amount);
    DebugCommand::run(context, name, amount, known);
    if (known)
        context.reply<GC_GM_Cmd_Rspd>();
    else
        context.refuse<GC_GM_Cmd_Rspd>(EServerError::Refused, "Unknown command, or too little to take away");
}
static const Handles<&runCommand> command;

namespace {
struct ClockBook {
    int ahead = 0;  // seconds; stays, for records tell the time that was reached
    FIELDS(ClockBook, ahead)
};
}  // namespace

// "time 86400" lets a day go by.
static void moveClock(Context& context, const std::string& name, int seconds, bool& known) {
    if (name != "time" || seconds < 0) return;
    known = true;
    context.book<ClockBook>("clock").ahead += seconds;
    context.world.ahead += 1000LL * seconds;
}
static const DebugCommand timeLapse{&moveClock};

static void setClock(Context& context) {
    context.world.ahead = 1000LL * context.readBook<ClockBook>("clock").ahead;
}
static const AtStart clockStart{&setClock, -10};

}  // namespace server

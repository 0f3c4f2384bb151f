#include <map>
#include <sstream>

#include "common/messages/server.h"
#include "server/handler.h"

namespace server {

// The debug commands "coin 100", "gem -5", "exp 20", "cup 30" and "key 1" add to the player's amounts. Features add
// further commands with DebugCommand.
static void runDebugCommand(Context& context, const CG_GM_Cmd_Rqst& request) {
    if (!context.options.debug)
        return context.refuse<GC_GM_Cmd_Rspd>(EServerError::Refused, "This server takes no debug commands");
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
    bool isHandled = kind != amounts.end() && context.change(kind->second, amount);
    DebugCommand::run(context, name, amount, isHandled);
    if (isHandled)
        context.reply<GC_GM_Cmd_Rspd>();
    else
        context.refuse<GC_GM_Cmd_Rspd>(EServerError::Refused, "Unknown command, or too little to take away");
}
static const RegisterHandler<&runDebugCommand> runDebugCommandHandler;

namespace {
struct ClockBook {
    int ahead = 0;  // seconds; stored, because times in other records are those of the advanced clock
    FIELDS(ClockBook, ahead)
};
}  // namespace

// The debug command "time 86400" advances the server's clock by a day.
static void runTimeCommand(Context& context, const std::string& name, int seconds, bool& isHandled) {
    if (name != "time" || seconds < 0) return;
    isHandled = true;
    context.editBook<ClockBook>("clock").ahead += seconds;
    context.serverState.clockOffset += 1000LL * seconds;
}
static const DebugCommand runTimeCommandHook{&runTimeCommand};

static void restoreClockOffset(Context& context) {
    context.serverState.clockOffset = 1000LL * context.readBook<ClockBook>("clock").ahead;
}
static const AtServerStart restoreClockOffsetHook{&restoreClockOffset, -10};

}  // namespace server

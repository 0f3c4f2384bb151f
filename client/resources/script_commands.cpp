/*
 * Decides whether a network command belongs to the scripts by searching a list taken from their
 * global MsgWhiteList, and registers this test with NetManager during static initialization.
 */
#include "client/resources/script_commands.h"

#include <algorithm>

#include "client/net/net_manager.h"
#include "client/resources/orvel_manager.h"
#include "engine/base/log.h"

bool CSCallLuaConfig::BlackListContainsMsgcmd(int msgcmd) {
    // An empty list counts as not read yet, so calls made before the scripts define the global
    // look for it again.
    if (_msgBlackList.empty())
        if (const engine::ScriptValue commands = OrvelManager::inst().GetGlobal("MsgWhiteList"))
            engine::tryOrLog("MsgWhiteList", [&] { _msgBlackList = commands.as<std::vector<int>>(); });
    return std::ranges::find(_msgBlackList, msgcmd) != _msgBlackList.end();
}
OFFER(CSCallLuaConfig::BlackListContainsMsgcmd);
OFFER(CSCallLuaConfig::WhitListContainsMsgcmd);

// The variable exists for its initializer, which installs the filter. The singleton is first used
// when a command is tested.
static const bool isScriptFilterSet = (NetManager::belongsToScripts = [](int command) {
    return CSCallLuaConfig::inst().BlackListContainsMsgcmd(command);
});

#pragma once

#include <vector>

#include "client/core/singleton.h"

// Tells which commands' replies only scripts handle. Their global list MsgWhiteList names them, and is read once.
class CSCallLuaConfig : public Singleton<CSCallLuaConfig> {
  public:
    bool BlackListContainsMsgcmd(int msgcmd);
    bool WhitListContainsMsgcmd(int msgcmd) { return BlackListContainsMsgcmd(msgcmd); }

  private:
    std::vector<int> _msgBlackList;
};

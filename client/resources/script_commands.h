#pragma once

#include <vector>

#include "client/core/singleton.h"

// Tells which commands' replies only scripts handle. Their global list MsgWhiteList names them, and is read once.
class CSCallLuaConfig : public Singleton<CSCallLuaConfig> {
  public:
    bool BlackListContainsMsgcmd(int msgcmd) { return contains(_msgBlackList, msgcmd); }
    bool WhitListContainsMsgcmd(int msgcmd) { return contains(_msgWhitList, msgcmd); }

  private:
    static bool contains(std::vector<int>& list, int msgcmd);
    std::vector<int> _msgWhitList, _msgBlackList;
};

#pragma once

#include <vector>

#include "client/core/singleton.h"

// Commands whose replies belong to scripts alone: their global list MsgWhiteList, as it was when it was first read.
class CSCallLuaConfig : public Singleton<CSCallLuaConfig> {
  public:
    bool BlackListContainsMsgcmd(int msgcmd) { return contains(_msgBlackList, msgcmd); }
    bool WhitListContainsMsgcmd(int msgcmd) { return contains(_msgWhitList, msgcmd); }

  private:
    static bool contains(std::vector<int>& list, int msgcmd);
    std::vector<int> _msgWhitList, _msgBlackList;
};

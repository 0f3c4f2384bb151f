#pragma once

#include <string>

#include "common/own_port.h"

struct ClientOptions {
    std::string gate = "http://127.0.0.1:" + std::to_string(ownPort()) + "/gate";
    int width = 540, height = 960;
    bool grows = true;  // on a large screen
    bool offScreen = false;
    bool log = false;            // information lines too
    bool saveLog = false;        // all lines in an hourly file in the player's data folder
    bool debugInput = false;     // shows the field for debug commands, and asks a guest who he is
    bool isAssetBundle = false;  // as players get it: assets in bundles, and updates
    bool isHotFixLua = false;    // installs script patches
    bool readsAhead = true;      // what the first fight needs; without it each thing is read when it is first seen
};

// The whole client in one object: opens the screen, starts the native side and the entry object, and takes all down
// again. The frame loop is its owner's.
class Client {
  public:
    bool start(const ClientOptions& options);
    ~Client();

  private:
    bool m_started = false;
};

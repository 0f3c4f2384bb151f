#pragma once

#include <string>

#include "common/own_port.h"

struct ClientOptions {
    std::string gate = "http://127.0.0.1:" + std::to_string(ownPort()) + "/gate";
    int width = 540, height = 960;
    bool grows = true;  // the window is larger on a large screen
    bool offScreen = false;
    bool log = false;            // logs information lines too
    bool saveLog = false;        // writes all log lines to hourly files in the player's data folder
    bool debugInput = false;     // shows the field for debug commands, and asks guests which account to use
    bool isAssetBundle = false;  // as in a release: assets come in bundles and are updated
    bool isHotFixLua = false;    // installs script patches
    bool readsAhead = true;      // preloads the first fight's assets, instead of loading each at its first use
};

// The whole client in one object: opens the screen, starts the native SDK and the entry object, and shuts everything
// down again. Its owner runs the frame loop.
class Client {
  public:
    bool start(const ClientOptions& options);
    ~Client();

  private:
    bool m_started = false;
};
